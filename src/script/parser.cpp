#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>
#include <unordered_set>

#include "script/syntax.h"

namespace korvane {
namespace {

using Expression = ScriptNode;
using Statement = ScriptStatement;
using Declaration = ScriptDeclaration;

constexpr int maxNesting = 200;
constexpr uint32_t maxElements = 1 << 24; // every subscript is exact as a float

struct SyntaxError {};
struct FunctionHeadInBody {};

// While the digits fit an int they are read as one and divided: stored scripts are tuned to the
// values that come out. Other numbers are read as C reads them.
bool readNumber(std::string_view text, Expression& number) {
    uint32_t digits = 0;
    bool fits = true;
    int decimals = -1;
    size_t i = 0;
    for (; i < text.size(); ++i) {
        if (text[i] == '.' && decimals < 0) {
            decimals = 0;
            continue;
        }
        if (text[i] < '0' || text[i] > '9') break;
        fits = fits && digits <= (INT32_MAX - 9) / 10;
        digits = digits * 10 + (text[i] - '0');
        if (decimals >= 0) ++decimals;
    }
    const bool plain = i == text.size();
    number.kind = decimals < 0 && plain ? Expression::Kind::Int : Expression::Kind::Float;
    number.intValue = static_cast<int32_t>(digits);
    number.floatValue = static_cast<float>(number.intValue);
    int32_t whole = 0;
    const char* const end = text.data() + text.size();
    if (plain && decimals < 0) {
        if (std::from_chars(text.data(), end, whole).ec == std::errc()) return true;
        number.kind = Expression::Kind::Float; // too large for an int
    }
    if (plain && fits) {
        number.floatValue /= static_cast<float>(std::pow(10.0, decimals));
        return true;
    }

    if (text.substr(0, 2) == "0x") {
        const auto read = std::from_chars(text.data() + 2, end, digits, 16);
        number.kind = Expression::Kind::Int;
        number.intValue = static_cast<int32_t>(digits);
        number.floatValue = static_cast<float>(number.intValue);
        return read.ec == std::errc() && read.ptr == end;
    }
    const auto read = std::from_chars(text.data(), end, number.floatValue);
    return read.ec == std::errc() && (read.ptr == end || (read.ptr + 1 == end && *read.ptr == 'f'));
}

int32_t characterCode(std::string_view written) {
    if (written == "\\0") return 0;
    if (written == "\\'") return '\'';
    return static_cast<uint8_t>(written[0]);
}

Expression joined(Expression::Kind kind, Expression first) {
    Expression list;
    list.kind = kind;
    list.line = first.line;
    list.text = first.text;
    list.calls = first.calls;
    list.items.push_back(std::move(first));
    return list;
}

void append(Expression& list, Expression item) {
    list.calls = list.calls || item.calls;
    list.items.push_back(std::move(item));
}

// A leading minus subtracts from 0.
Expression negated(Expression value) {
    if (value.kind == Expression::Kind::Int || value.kind == Expression::Kind::Float) {
        value.intValue = static_cast<int32_t>(0u - static_cast<uint32_t>(value.intValue));
        value.floatValue = 0 - value.floatValue;
        return value;
    }
    Expression zero;
    zero.line = value.line;
    Expression difference = joined(Expression::Kind::Difference, std::move(zero));
    append(difference, std::move(value));
    return difference;
}

// Of an array: 64, or 8*8. Not a number when it has to be computed.
double sizeOf(const Expression& e) {
    if (e.kind == Expression::Kind::Int) return e.intValue;
    const bool isProduct =
        e.kind == Expression::Kind::Product && e.signs.find_first_not_of('*') == e.signs.npos;
    if (!isProduct && e.kind != Expression::Kind::Sum) return NAN;
    double size = isProduct ? 1 : 0;
    for (const Expression& item : e.items)
        size = isProduct ? size * sizeOf(item) : size + sizeOf(item);
    return size;
}

class Parser {
public:
    Parser(const std::vector<ScriptToken>& tokens, ScriptMessages& messages)
        : tokens_(tokens), messages_(messages) {}

    // What stands before the first '{' is no part of the script, nor what follows its '}'.
    ScriptSyntax parse() {
        warnOfQuotes();
        while (!atEnd() && !is("{")) ++at_;
        // Its author may have put the script into braces of their own.
        int opened = 0;
        while (accept("{")) ++opened;
        while (!atEnd() && (!is("}") || skippedBraces_ > 0)) {
            try {
                parseProgramPart();
            } catch (const SyntaxError&) {
                recover();
            } catch (const FunctionHeadInBody&) { // the next part is that function
            }
        }
        const size_t last = at_;
        if (atEnd()) warn(last, "accolades missing ???"); // every function has its own
        while (opened-- > 0 && accept("}")) {
        }
        if (!atEnd()) warn(last, "too many }, the script ends here");
        return std::move(syntax_);
    }

private:
    using Kind = ScriptToken::Kind;

    enum class Scope { Function, Outside };

    // "He said \"run\"" is a text, a word, a \ and another text.
    void warnOfQuotes() {
        for (size_t i = 0; i + 1 < tokens_.size(); ++i) {
            const std::string_view text = tokens_[i].text;
            if (tokens_[i].kind == Kind::Text && text.ends_with('\\') &&
                tokens_[i + 1].kind != Kind::Sign)
                warn(i, "a text cannot hold a quotation mark: it ends there, also behind a \\");
        }
    }

    struct Nesting {
        explicit Nesting(Parser& parser) : depth(parser.depth_) {
            if (depth == maxNesting) parser.fail(parser.at_, "nested too deep...");
            ++depth;
        }
        ~Nesting() { --depth; }
        int& depth;
    };

    const ScriptToken& token(size_t ahead = 0) const {
        return tokens_[std::min(at_ + ahead, tokens_.size() - 1)];
    }
    bool atEnd() const { return token().kind == Kind::End; }
    bool is(std::string_view sign, size_t ahead = 0) const {
        return token(ahead).kind == Kind::Sign && token(ahead).text == sign;
    }
    bool isWord(std::string_view word, size_t ahead = 0) const {
        return token(ahead).kind == Kind::Name && token(ahead).text == word;
    }
    bool accept(std::string_view sign) {
        const bool found = is(sign);
        at_ += found;
        return found;
    }
    bool acceptWord(std::string_view word) {
        const bool found = isWord(word);
        at_ += found;
        return found;
    }

    // The source from a token up to the end of its statement.
    std::string_view sourceFrom(size_t index) const {
        const char* start = tokens_[index].text.data();
        const std::string_view rest(start, tokens_.back().text.data() - start);
        return rest.substr(0, rest.find_first_of(";\n{"));
    }
    // Of the statement that a token belongs to, as far as it stands on one line.
    size_t statementStart(size_t index) const {
        const auto isBorder = [](const ScriptToken& token) {
            return token.kind == Kind::Sign &&
                   (token.text == ";" || token.text == "{" || token.text == "}");
        };
        while (index > 0 && !isBorder(tokens_[index - 1]))
            if (tokens_[--index].startsLine) break;
        return index;
    }
    void report(size_t index, const char* message) {
        messages_.reportScriptMessage(tokens_[index].line, sourceFrom(index), message);
    }
    void warn(size_t index, const char* message) {
        messages_.warning(tokens_[index].line, sourceFrom(index), message);
    }
    [[noreturn]] void fail(size_t index, const char* message) {
        report(index, message);
        throw SyntaxError();
    }
    void expect(std::string_view sign, size_t start, const char* message = "syntax error...") {
        if (!accept(sign)) fail(start, message);
    }
    // Behind a call or a head, where one ')' too many has always been forgiven.
    void skipClosing(size_t start) {
        if (is(")")) warn(start, "too many )");
        while (accept(")")) {
        }
    }

    // Goes on behind the statement that failed, blocks in it included.
    void recover() {
        equalsCompares_ = false;
        for (int braces = 0; !atEnd(); ++at_) {
            if (is("}") && braces == 0) return;
            braces += is("{") - is("}");
            if (braces == 0 && (is("}") || is(";"))) {
                ++at_;
                return;
            }
        }
    }

    // --- the program ---

    void parseProgramPart() {
        const size_t start = at_;
        if (accept(";")) return;
        if (isWord("struct") && is("{", 2)) return parseScriptStruct();
        if (is("{") || is("}")) { // of something unknown: its end is not that of the program
            skippedBraces_ += is("{") - is("}");
            ++at_;
            return;
        }
        const auto type = parseType();
        if (skipToFunctionName()) return parseFunction();
        if (type && type->kind != ScriptKind::None)
            return parseDeclarations(*type, Scope::Outside, syntax_.globals);
        at_ = start;
        skipLine("ignored outside a function");
    }

    // The word before '(' names a function, whatever words stand before it on its line.
    bool skipToFunctionName() {
        for (size_t ahead = 0; token(ahead).kind == Kind::Name || is("*", ahead); ++ahead) {
            if (ahead > 0 && token(ahead).startsLine) break;
            if (token(ahead).kind != Kind::Name || !is("(", ahead + 1)) continue;
            at_ += ahead;
            return true;
        }
        return false;
    }

    void skipLine(const char* reason) {
        warn(at_, reason);
        while (!atEnd()) {
            ++at_;
            if (token().startsLine || is("}") || is("{")) return;
        }
    }

    void parseScriptStruct() {
        const size_t start = at_;
        ScriptStructText text{token(1).text, {}};
        structNames_.insert(text.name);
        at_ += 3;
        while (!accept("}")) {
            if (atEnd()) fail(start, "accolades missing ???");
            const auto type = parseType();
            if (type && (type->kind == ScriptKind::Int || type->kind == ScriptKind::Float))
                parseDeclarations(*type, Scope::Outside, text.members);
            else if (!accept(";"))
                skipLine("members are int, float or arrays of them");
        }
        syntax_.structs.push_back(std::move(text));
    }

    void parseFunction() {
        const size_t start = at_;
        ScriptFunctionText function;
        function.name = token().text;
        function.line = token().line;
        at_ += 2;
        if (isWord("void") && is(")", 1)) ++at_;
        while (!accept(")")) {
            if (!function.params.empty()) expect(",", start);
            function.params.push_back(parseParameter(start));
        }
        if (function.params.size() > maxScriptParams) report(start, "more than 12 parameters...");
        if (accept(";") && !is("{")) return; // only announced, its body follows later
        if (!is("{")) fail(start, "accolades missing ???");
        syntax_.functions.push_back(std::move(function));
        syntax_.functions.back().body = parseBlock();
    }

    Declaration parseParameter(size_t start) {
        Declaration param;
        const auto type = parseType();
        if (!type || type->kind == ScriptKind::None) fail(start, "unknown type of parameter...");
        param.type = *type;
        param.line = token().line;
        if (token().kind == Kind::Name) param.name = tokens_[at_++].text;
        if (accept("[")) {
            param.isArray = true;
            if (token().kind == Kind::Number) ++at_;
            expect("]", start);
        }
        return param;
    }

    // --- declarations ---

    std::optional<ScriptType> parseType() {
        size_t ahead = 0;
        while (isWord("const", ahead) || isWord("static", ahead) || isWord("unsigned", ahead))
            ++ahead;
        if (token(ahead).kind != Kind::Name) return std::nullopt;
        const std::string_view word = token(ahead).text;
        const bool namesNext = token(ahead + 1).kind == Kind::Name;
        ScriptType type;
        if (word == "int") {
            type.kind = ScriptKind::Int;
        } else if (word == "float") {
            type.kind = ScriptKind::Float;
        } else if (word == "char") {
            const bool isText = is("*", ahead + 1) || is("[", ahead + 2);
            type.kind = isText ? ScriptKind::Text : ScriptKind::Int;
        } else if (word == "vector" || word == "matrix" ||
                   (namesNext && structNames_.count(word))) {
            type = {ScriptKind::Struct, word};
        } else if (word == "struct" && namesNext) {
            type = {ScriptKind::Struct, token(++ahead).text};
        } else if (word != "void") {
            return std::nullopt;
        }
        at_ += ahead + 1;
        while (accept("*")) {
        }
        return type;
    }

    void parseDeclarations(const ScriptType& type, Scope scope,
                           std::vector<Declaration>& declarations) {
        const char* const message = "error in definition...";
        const size_t start = at_;
        do {
            while (accept("*")) {
            }
            if (token().kind != Kind::Name) fail(start, message);
            Declaration declaration;
            declaration.type = type;
            declaration.line = token().line;
            declaration.name = tokens_[at_++].text;
            if (accept("[")) {
                declaration.isArray = true;
                declaration.count = is("]") ? 0 : parseArraySize(start);
                expect("]", start, message);
            }
            if (accept("=")) parseInitialValue(declaration, scope, start);
            if (declaration.count == 0)
                declaration.count = std::max(declaration.values.size(), declaration.text.size());
            if (declaration.count == 0) fail(start, message);
            declarations.push_back(std::move(declaration));
        } while (accept(","));
        if (scope == Scope::Function || !endsStatement()) expect(";", start, message);
    }

    uint32_t parseArraySize(size_t start) {
        const double size = sizeOf(parseSum());
        if (!(size >= 1 && size <= maxElements)) fail(start, "error in definition...");
        return static_cast<uint32_t>(size);
    }

    void parseInitialValue(Declaration& declaration, Scope scope, size_t start) {
        if (accept("{")) {
            while (!accept("}")) {
                if (endsValue(0))
                    declaration.values.emplace_back();
                else if (auto computed = parseValue(declaration, scope))
                    declaration.elements.push_back(
                        {declaration.values.size() - 1, std::move(*computed)});
                while (!endsValue(0)) ++at_;
                if (!is("}") && !accept(",")) fail(start, "error in definition...");
            }
            return;
        }
        if (endsValue(0)) fail(start, "error in definition...");
        if (token().kind == Kind::Text && (endsValue(1) || token(1).startsLine))
            declaration.text = tokens_[at_++].text;
        else if (auto computed = parseValue(declaration, scope))
            declaration.value.push_back(std::move(*computed));
    }

    bool endsValue(size_t ahead) const {
        return is(";", ahead) || is(",", ahead) || is("}", ahead) || token(ahead).kind == Kind::End;
    }

    // Adds the leading number to the values, so "2+3" gives 2. What has no such number, or in a
    // function holds a name, has to be computed instead and is returned.
    std::optional<Expression> parseValue(Declaration& declaration, Scope scope) {
        const size_t first = at_;
        std::string number = takeNumber();
        const size_t behindNumber = at_;
        bool hasName = false;
        for (int brackets = 0; !endsValue(0) || (brackets > 0 && is(",")); ++at_) {
            if (scope == Scope::Outside && token().startsLine) break;
            brackets += is("(") - is(")");
            hasName = hasName || token().kind == Kind::Name;
        }
        const bool isComputed = number.empty() || (hasName && scope == Scope::Function);
        declaration.values.push_back(isComputed ? "" : std::move(number));
        if (!isComputed) {
            if (at_ != behindNumber) warn(first, "only its first number counts here");
            return std::nullopt;
        }
        at_ = first;
        return parseCondition();
    }

    // The number that stands here as written, or an empty text.
    std::string takeNumber() {
        const std::string sign = is("-") ? "-" : "";
        const size_t place = is("-") || is("+") ? 1 : 0;
        const ScriptToken& number = token(place);
        if (number.kind != Kind::Number && number.kind != Kind::Character) return {};
        at_ += place + 1;
        if (number.kind == Kind::Number) return sign + std::string(number.text);
        return sign + std::to_string(characterCode(number.text));
    }

    // --- statements ---

    Statement statement(Statement::Kind kind) const {
        Statement made;
        made.kind = kind;
        made.line = token().line;
        return made;
    }

    Statement parseBlock() {
        const Nesting nesting(*this);
        Statement block = statement(Statement::Kind::Block);
        const size_t start = at_;
        expect("{", start);
        while (!accept("}")) {
            if (atEnd()) fail(start, "accolades missing ???");
            try {
                block.parts.push_back(parseStatement());
            } catch (const SyntaxError&) {
                recover();
            }
        }
        return block;
    }

    Statement parseStatement() {
        const size_t start = at_;
        Statement made = statement(Statement::Kind::Block);
        if (is("{")) return parseBlock();
        if (accept(";")) return made;
        if (isWord("if")) return parseIf();
        if (isWord("else") || isWord("elseif")) fail(start, "no if matching else...");
        if (acceptWord("for")) return parseFor();
        if (acceptWord("while")) {
            const Nesting nesting(*this);
            made.kind = Statement::Kind::TYPE_WHILE;
            made.expressions.push_back(parseHead(start));
            made.parts.push_back(parseStatement());
            return made;
        }
        if (acceptWord("switch")) {
            made.kind = Statement::Kind::TYPE_SWITCH;
            made.expressions.push_back(parseHead(start));
            made.parts.push_back(parseBlock());
            return made;
        }
        if (acceptWord("case")) {
            made.kind = Statement::Kind::TYPE_CASE;
            made.expressions.push_back(parseSum());
            expect(":", start);
            return made;
        }
        if (isWord("default") && is(":", 1)) {
            at_ += 2;
            made.kind = Statement::Kind::Default;
            return made;
        }
        if (isWord("struct") && is("{", 2)) fail(start, "structure definition inside function...");
        if (const auto type = parseType()) return parseLocal(*type, start);

        if (acceptWord("do")) {
            const Nesting nesting(*this);
            made.kind = Statement::Kind::DoWhile;
            made.parts.push_back(parseStatement());
            if (!acceptWord("while")) fail(start, "syntax error...");
            made.expressions.push_back(parseHead(at_ - 1));
        } else if (acceptWord("break")) {
            made.kind = Statement::Kind::TYPE_BREAK;
        } else if (acceptWord("continue")) {
            made.kind = Statement::Kind::Continue;
        } else if (acceptWord("return")) {
            made.kind = Statement::Kind::TYPE_RETOUR;
            if (!endsStatement()) made.expressions.push_back(parseCondition());
        } else {
            made = parseSimple();
        }
        skipClosing(start);
        if (!endsStatement()) fail(start, "syntax error...");
        accept(";");
        return made;
    }

    // A line break will do.
    bool endsStatement() const { return is(";") || is("}") || token().startsLine; }

    // The condition or value in parentheses behind a word. There, '=' compares.
    Expression parseHead(size_t start) {
        expect("(", start);
        equalsCompares_ = true;
        Expression value = parseCondition();
        equalsCompares_ = false;
        expect(")", start);
        skipClosing(start);
        if (isOperator()) { // (a==1) && (b==2) needs one more pair
            report(start, "syntax error...");
            while (!atEnd() && !is("{") && !is("}") && !is(";")) ++at_;
            if (is("}")) throw SyntaxError();
        }
        return value;
    }

    // What joins two values, and so cannot begin a statement.
    bool isOperator() const {
        static const std::unordered_set<std::string_view> operators = {
            "&&", "||", "==", "!=", "<=", ">=", "<", ">", "=", "+", "-", "*", "/", "%", "^", "|"};
        return token().kind == Kind::Sign && operators.count(token().text) > 0;
    }

    Statement parseIf() {
        const Nesting nesting(*this);
        Statement made = statement(Statement::Kind::TYPE_CONDITION);
        while (isWord("if") || isWord("elseif")) {
            const size_t start = at_++;
            made.expressions.push_back(parseHead(start));
            made.parts.push_back(parseStatement());
            if (is(";") && (isWord("else", 1) || isWord("elseif", 1))) ++at_;
            if (!isWord("elseif") && !acceptWord("else")) return made;
        }
        made.parts.push_back(parseStatement());
        return made;
    }

    Statement parseFor() {
        const Nesting nesting(*this);
        const size_t start = at_ - 1;
        Statement made = statement(Statement::Kind::TYPE_FOR);
        expect("(", start);
        if (const auto type = parseType()) {
            made.parts.push_back(parseLocal(*type, start));
        } else {
            made.parts.push_back(parseSimpleList(";"));
            expect(";", start);
        }
        if (!is(";")) {
            equalsCompares_ = true;
            made.expressions.push_back(parseCondition());
            equalsCompares_ = false;
        }
        expect(";", start);
        made.parts.push_back(parseSimpleList(")"));
        expect(")", start);
        skipClosing(start);
        made.parts.push_back(parseStatement());
        return made;
    }

    Statement parseSimpleList(std::string_view end) {
        Statement list = statement(Statement::Kind::Block);
        if (is(end)) return list;
        do list.parts.push_back(parseSimple());
        while (accept(","));
        return list;
    }

    Statement parseLocal(const ScriptType& type, size_t start) {
        if (token().kind == Kind::Name && is("(", 1)) {
            report(start, "accolades missing ???");
            at_ = start;
            throw FunctionHeadInBody();
        }
        if (type.kind == ScriptKind::None) fail(start, "error in definition...");
        Statement made = statement(Statement::Kind::Declare);
        parseDeclarations(type, Scope::Function, made.declarations);
        return made;
    }

    // An assignment or a call.
    Statement parseSimple() {
        const size_t start = at_;
        Statement made = statement(Statement::Kind::Step);
        if (is("++") || is("--")) {
            made.sign = tokens_[at_++].text[0];
            made.expressions.push_back(parseOperand());
            return made;
        }
        if (token().kind != Kind::Name) return ignoreStatement(start);
        made.expressions.push_back(parseOperand());
        const Expression::Kind kind = made.expressions[0].kind;
        if (kind == Expression::Kind::Call || kind == Expression::Kind::Method) {
            made.kind = Statement::Kind::TYPE_ACTION;
            return made;
        }
        const std::string_view sign = token().kind == Kind::Sign ? token().text : "";
        if (sign == "++" || sign == "--") {
            made.sign = sign[0];
            ++at_;
            return made;
        }
        if (sign == "=" || sign == "==") return parseAssignment(std::move(made));
        if (sign.size() != 2 || sign[1] != '=' ||
            std::string_view("+-*/%").find(sign[0]) == sign.npos)
            return ignoreStatement(start);
        ++at_;
        made.kind = Statement::Kind::TYPE_OPERATION;
        made.sign = sign[0];
        made.expressions.push_back(parseCondition());
        return made;
    }

    // a = b = c; gives b its value first.
    Statement parseAssignment(Statement made) {
        made.kind = Statement::Kind::TYPE_OPERATION;
        made.sign = '=';
        std::vector<Expression>& chain = made.expressions;
        while (accept("=") || accept("==")) chain.push_back(parseCondition());
        if (chain.size() == 2) return made;

        Statement all = statement(Statement::Kind::Block);
        for (size_t i = chain.size() - 1; i > 0; --i) {
            Statement one = statement(Statement::Kind::TYPE_OPERATION);
            one.sign = '=';
            one.expressions.push_back(chain[i - 1]);
            one.expressions.push_back(std::move(chain[i]));
            all.parts.push_back(std::move(one));
        }
        return all;
    }

    Statement ignoreStatement(size_t start) {
        warn(start, "this does nothing");
        while (!atEnd() && (at_ == start || !endsStatement()) && !is("{")) ++at_;
        return statement(Statement::Kind::Block);
    }

    // --- expressions ---

    // Made of the token at the position.
    Expression expression(Expression::Kind kind) const {
        Expression made;
        made.kind = kind;
        made.line = token().line;
        made.text = token().text;
        return made;
    }

    Expression parseCondition() {
        const size_t start = at_;
        Expression first = parseComparison();
        if (!is("&&") && !is("||")) return first;
        Expression list = joined(Expression::Kind::Condition, std::move(first));
        while (is("&&") || is("||")) {
            list.signs += tokens_[at_++].text[0];
            append(list, parseComparison());
        }
        if (list.signs.find("&|") != list.signs.npos)
            warn(start, "a && b || c means a && (b || c) here: use parentheses");
        return list;
    }

    Expression parseComparison() {
        Expression left = parseSum();
        const std::string_view sign = token().kind == Kind::Sign ? token().text : "";
        char code = 0;
        if (sign == "==" || (sign == "=" && equalsCompares_)) code = '=';
        if (sign == "!=" || sign == "<" || sign == ">") code = sign[0];
        if (sign == "<=") code = '[';
        if (sign == ">=") code = ']';
        if (!code) return left;
        ++at_;
        Expression comparison = joined(Expression::Kind::Comparison, std::move(left));
        comparison.signs = code;
        append(comparison, parseSum());
        return comparison;
    }

    Expression parseSum() {
        Expression first = parseDifference();
        if (!is("+")) return first;
        Expression sum = joined(Expression::Kind::Sum, std::move(first));
        while (accept("+")) append(sum, parseDifference());
        return sum;
    }

    Expression parseDifference() {
        Expression first = accept("-") ? negated(parseProduct()) : parseProduct();
        if (!is("-")) return first;
        Expression difference = joined(Expression::Kind::Difference, std::move(first));
        while (accept("-")) append(difference, parseProduct());
        return difference;
    }

    Expression parseProduct() {
        Expression first = parseOperand();
        const auto isNext = [this] { return is("*") || is("/") || is("%") || is("^") || is("|"); };
        if (!isNext()) {
            first.isOperand = true;
            return first;
        }
        Expression product = joined(Expression::Kind::Product, std::move(first));
        while (isNext()) {
            product.signs += tokens_[at_++].text;
            append(product, parseOperand());
        }
        return product;
    }

    Expression parseOperand() {
        const Nesting nesting(*this);
        const size_t start = at_;
        if (accept("-")) return negated(parseOperand());
        if (accept("+")) return parseOperand();
        if (accept("!")) return joined(Expression::Kind::Not, parseOperand());
        if (accept("(")) {
            Expression inner = parseCondition();
            expect(")", start);
            return inner;
        }
        if (token().kind == Kind::Name) return is("(", 1) ? parseCall() : parseName();

        Expression literal = expression(Expression::Kind::Int);
        if (token().kind == Kind::Number) {
            if (!readNumber(literal.text, literal))
                fail(start, "unknown operand or variable not initialized...");
        } else if (token().kind == Kind::Character) {
            literal.intValue = characterCode(literal.text);
            literal.floatValue = static_cast<float>(literal.intValue);
        } else if (token().kind == Kind::Text) {
            literal.kind = Expression::Kind::Text;
        } else {
            fail(statementStart(start), "syntax error...");
        }
        ++at_;
        return literal;
    }

    Expression parseName() {
        const size_t start = at_;
        Expression name = expression(Expression::Kind::Name);
        ++at_;
        const auto parseSubscript = [&](std::vector<Expression>& subscript) {
            if (!accept("[")) return;
            subscript.push_back(parseCondition());
            name.calls = name.calls || subscript[0].calls;
            expect("]", start);
        };
        const auto writtenSoFar = [&] {
            const std::string_view last = tokens_[at_ - 1].text;
            return std::string_view(name.text.data(), last.data() + last.size());
        };
        parseSubscript(name.subscript);
        name.written = writtenSoFar();
        if (!is(".") || token(1).kind != Kind::Name) return name;
        ++at_;
        if (is("(", 1)) {
            Expression method = parseCall();
            method.kind = Expression::Kind::Method;
            method.items.insert(method.items.begin(), std::move(name));
            return method;
        }
        name.member = tokens_[at_++].text;
        parseSubscript(name.memberSubscript);
        name.written = writtenSoFar();
        return name;
    }

    Expression parseCall() {
        const size_t start = at_;
        Expression call = expression(Expression::Kind::Call);
        call.calls = true;
        at_ += 2;
        while (!accept(")")) {
            if (!call.items.empty()) expect(",", start);
            call.items.push_back(parseCondition());
        }
        return call;
    }

    const std::vector<ScriptToken>& tokens_;
    ScriptMessages& messages_;
    ScriptSyntax syntax_;
    std::unordered_set<std::string_view> structNames_;
    size_t at_ = 0;
    int depth_ = 0;
    int skippedBraces_ = 0; // open ones outside functions
    bool equalsCompares_ = false;
};

} // namespace

ScriptSyntax parseScript(const std::vector<ScriptToken>& tokens, ScriptMessages& messages) {
    return Parser(tokens, messages).parse();
}

} // namespace korvane
