#include "effects/effect_source.h"

#include <algorithm>
#include <cstdio>
#include <numbers>

#include "core/text_scanners.h"
#include "effects/if_else.h"
#include "platform/plain_text.h"

namespace korvane {
namespace {

constexpr size_t sourceLimit = 1 << 16, statementLimit = 1023;
constexpr int vertexConstantLimit = 128, pixelConstantLimit = 8, textureLimit = 16, passLimit = 4;

struct FormatWord {
    std::string_view word;
    uint32_t bit;
};

constexpr FormatWord formatWords[] = {
    {"XYZ", VERTEX_XYZ},           {"NORMAL", VERTEX_NORMAL}, {"DIFFUSE", VERTEX_DIFFUSE},
    {"SPECULAR", VERTEX_SPECULAR}, {"TEX0", VERTEX_TEX0},     {"TEX1", VERTEX_TEX1},
    {"TEX2", VERTEX_TEX2},         {"BLEND", VERTEX_BLEND},   {"MORPH", VERTEX_MORPH},
};

constexpr FormatWord requirementWords[] = {{"SHADERS", REQUIRES_SHADERS},
                                           {"MULTITEXTURE", REQUIRES_MULTITEXTURE},
                                           {"DOT3", REQUIRES_DOT3}};

constexpr std::string_view sectionWords[effectSectionCount] = {
    "[POSITION]", "[DIFFUSE]",  "[SPECULAR]", "[MAPPING0]", "[MAPPING1]",
    "[MAPPING2]", "[MAPPING3]", "[MAPPING4]", "[SHADER]"};

constexpr std::string_view passWords[passLimit] = {"[PASS0]", "[PASS1]", "[PASS2]", "[PASS3]"};

// What functions are computed with, and where SCALAR_ZERO, _ONE, _PI and _HALF stand.
struct BuiltinConstant {
    std::string_view name;
    std::array<float, 4> value;
};

constexpr float pi = std::numbers::pi_v<float>;
constexpr BuiltinConstant builtinConstants[] = {
    {"trigo_mod", {pi, 1 / (2 * pi), 2 * pi, 3 * pi / 2}},
    {"trigo_cst", {0, pi / 2, 1, pi}},
    {"trigo_cst2", {1 / 6.0f, 1 / 120.0f, 1 / 5040.0f, 0.5f}},
    {"trigo_cst3", {1 / 3.0f, 2 / 15.0f, 17 / 315.0f, 0}},
    {"trigo_cst4", {-1 / 3.0f, 1 / 5.0f, -1 / 7.0f, 0}},
};

bool bracketsMatch(std::string_view text) {
    std::string open;
    for (const char c : text) {
        if (c == '(' || c == '[') open += c;
        if (c != ')' && c != ']') continue;
        if (open.empty() || open.back() != (c == ')' ? '(' : '[')) return false;
        open.pop_back();
    }
    return open.empty();
}

// Steps return false after the first fault, which stays.
class Reader {
public:
    explicit Reader(std::string_view text) : text_(text) {}

    Result<EffectSource> read() {
        if (text_.size() > sourceLimit) return refused("the effect is too long");
        source_.techniques.resize(1);
        for (size_t place = skipBlanks(); place < text_.size(); place = skipBlanks()) {
            const std::string word = stripAllWhitespace(*readNextWord(text_, position_));
            if (word[0] == '[' && !readSection(convertToUpperCase(word))) return *fault_;
        }
        if (!techniqueFound_) source_.techniques.clear();
        for (const BuiltinConstant& each : builtinConstants)
            if (!addVertexConstant({.name = std::string(each.name), .value = each.value},
                                   text_.size()))
                return *fault_;
        return std::move(source_);
    }

private:
    bool fail(size_t place, const std::string& reason) {
        if (!fault_) fault_ = refusedAt(text_, place, reason);
        return false;
    }

    size_t skipBlanks() {
        while (position_ < text_.size() && isWhitespace(text_[position_])) ++position_;
        return position_;
    }

    bool atHeader() { return skipBlanks() < text_.size() && text_[position_] == '['; }

    struct Word {
        size_t place;
        std::string text;
    };

    // Up to the next header.
    std::vector<Word> readWords() {
        std::vector<Word> words;
        while (!atHeader() && position_ < text_.size()) {
            const size_t place = position_;
            words.push_back({place, stripAllWhitespace(*readNextWord(text_, position_))});
        }
        return words;
    }

    bool readSection(const std::string& header) {
        const auto among = [&](auto& words) {
            return size_t(std::find(std::begin(words), std::end(words), header) -
                          std::begin(words));
        };
        if (header == "[TECHNIQUE]") return readTechnique();
        if (header == "[VERTEXFORMAT]") {
            source_.vertexFormat = readBits(formatWords);
            return true;
        }
        if (header == "[DEFINES]") return readDefines();
        if (header == "[MACROS]") return readMacroSection();
        if (header == "[RENDER_STATE]") return readRenderStates();
        if (const size_t number = among(passWords); number < passLimit) {
            passNumber_ = number;
            currentPass();
            return true;
        }
        if (const size_t number = among(sectionWords); number < effectSectionCount) {
            auto statements = readSectionStatements();
            if (!statements) return false;
            currentPass().sections[number] = std::move(*statements);
        }
        return true;
    }

    template <size_t count>
    uint32_t readBits(const FormatWord (&known)[count]) {
        uint32_t bits = 0;
        for (const Word& word : readWords())
            for (const FormatWord& each : known)
                if (convertToUpperCase(word.text) == each.word) bits |= each.bit;
        return bits;
    }

    // What stands before the first technique belongs to it.
    bool readTechnique() {
        if (techniqueFound_) source_.techniques.emplace_back();
        techniqueFound_ = true;
        passNumber_ = 0;
        currentPass();
        source_.techniques.back().requirements = readBits(requirementWords);
        return true;
    }

    EffectPassSource& currentPass() {
        auto& passes = source_.techniques.back().passes;
        if (passes.size() <= passNumber_) passes.resize(passNumber_ + 1);
        return passes[passNumber_];
    }

    bool readRenderStates() {
        const std::vector<Word> words = readWords();
        std::vector<std::string> texts;
        for (const Word& word : words) texts.push_back(word.text);
        RenderStateBlock block;
        if (const auto fault = parseRenderStateSection(texts, source_.textureNames, block))
            return fail(words[fault->word].place, fault->reason);
        currentPass().renderStates = std::move(block);
        return true;
    }

    // --- Defines --------------------------------------------------------------------------------

    bool readDefines() {
        while (!atHeader() && position_ < text_.size()) {
            const std::string kind =
                convertToUpperCase(stripAllWhitespace(*readNextWord(text_, position_)));
            if (kind != "MATRIX" && kind != "VECTOR" && kind != "DWORD" && kind != "CONST" &&
                kind != "PSCONST" && kind != "TEXTURE")
                continue;
            const auto piece = readPiece(false);
            if (!piece) return false;
            if (piece->end == '{' || piece->end == '}')
                return fail(piece->place, "a define ends with ';'");
            if (!readDefine(kind, piece->text, piece->place)) return false;
        }
        return true;
    }

    bool readDefine(const std::string& kind, const std::string& text, size_t place) {
        const std::string name = text.substr(0, text.find_first_of("=["));
        if (!isName(name)) return fail(place, "'" + name + "' cannot be a name");
        if (kind == "TEXTURE") {
            if (source_.textureNames.size() == textureLimit)
                return fail(place, "too many textures");
            source_.textureNames.push_back(name);
            return true;
        }
        EffectConstant constant{.name = name};
        if (kind == "MATRIX") constant.kind = EffectConstant::matrix;
        if (kind == "DWORD") constant.kind = EffectConstant::dword;
        if (kind == "CONST" || kind == "PSCONST") {
            const size_t equals = text.find('=');
            constant.value = readCommaSeparatedFloats(
                equals == text.npos ? std::string_view()
                                    : std::string_view(text).substr(equals + 1));
            if (kind == "CONST") return addVertexConstant(constant, place);
            if (source_.pixelConstants.size() == pixelConstantLimit)
                return fail(place, "a pixel program has no more than 8 constants");
            constant.firstRegister = int(source_.pixelConstants.size());
            source_.pixelConstants.push_back(constant);
            return true;
        }
        const auto count = extractBracketed(text);
        if (!count) return addVertexConstant(constant, place);
        constant.array = name;
        constant.arrayLength = scanInt(*count).value_or(0);
        if (constant.arrayLength < 1 || constant.arrayLength > vertexConstantLimit)
            return fail(place, "'" + text + "' has no sensible length");
        for (int i = 0; i < constant.arrayLength; ++i) {
            constant.name = name + std::to_string(i);
            constant.arrayIndex = i;
            if (!addVertexConstant(constant, place)) return false;
        }
        return true;
    }

    bool addVertexConstant(EffectConstant constant, size_t place) {
        constant.firstRegister = constantRegisterCount_;
        constantRegisterCount_ += constant.registerCount();
        if (constantRegisterCount_ > vertexConstantLimit)
            return fail(place, "the defines need more than 128 registers");
        source_.constants.push_back(std::move(constant));
        return true;
    }

    // --- Statements -----------------------------------------------------------------------------

    struct Piece {
        size_t place;
        std::string text; // without blanks
        char end;         // one of ";{}\n", or 0 at the end of the source
    };

    // A line break ends only what is no head of a block.
    std::optional<Piece> readPiece(bool linesEnd) {
        Piece piece{skipBlanks(), {}, 0};
        bool lineBegins = false;
        for (; position_ < text_.size(); ++position_) {
            const char c = text_[position_];
            if (c == '\n') lineBegins = true;
            const bool head = piece.text == "else" || piece.text.starts_with("if(");
            if (c == ';' || c == '{' || c == '}' || (c == '\n' && linesEnd && !head)) {
                piece.end = c;
                ++position_;
                break;
            }
            if (isWhitespace(c)) continue;
            if (c == '[' && lineBegins) {
                fail(position_, "';' is missing before a section");
                return std::nullopt;
            }
            lineBegins = false;
            piece.text += c;
            if (piece.text.size() > statementLimit) {
                fail(piece.place, "a statement is too long");
                return std::nullopt;
            }
        }
        return piece;
    }

    bool appendStatement(const Piece& piece, std::vector<EffectStatement>& statements) {
        if (piece.text.empty()) return true;
        if (!bracketsMatch(piece.text)) return fail(piece.place, "a bracket has no partner");
        const size_t equals = piece.text.find('=');
        if (equals == std::string::npos)
            statements.push_back({piece.place, {}, piece.text});
        else
            statements.push_back(
                {piece.place, piece.text.substr(0, equals), piece.text.substr(equals + 1)});
        return true;
    }

    std::optional<std::vector<EffectStatement>> readSectionStatements() {
        std::vector<EffectStatement> statements;
        while (!atHeader() && position_ < text_.size()) {
            const auto piece = readPiece(false);
            if (!piece || !readStatement(*piece, false, statements)) return std::nullopt;
        }
        return statements;
    }

    // Up to the '}' that ends a macro or a branch.
    std::optional<std::vector<EffectStatement>> readBlock(bool linesEnd, bool nested) {
        std::vector<EffectStatement> statements;
        const size_t begin = position_;
        for (;;) {
            const auto piece = readPiece(linesEnd);
            if (!piece) return std::nullopt;
            if (piece->end == '}')
                return appendStatement(*piece, statements) ? std::optional(statements)
                                                           : std::nullopt;
            if (piece->end == 0) {
                fail(begin, "a '{' has no '}'");
                return std::nullopt;
            }
            if (nested && piece->end == '{') {
                fail(piece->place, "an if cannot stand in another");
                return std::nullopt;
            }
            if (!readStatement(*piece, linesEnd, statements)) return std::nullopt;
        }
    }

    bool readStatement(const Piece& piece, bool linesEnd,
                       std::vector<EffectStatement>& statements) {
        if (piece.end == '}') return fail(piece.place, "a '}' has no '{'");
        if (piece.end != '{') return appendStatement(piece, statements);

        const std::string_view head = piece.text;
        if (!head.starts_with("if(") || !isWrappedInParentheses(head.substr(2)) ||
            !bracketsMatch(head))
            return fail(piece.place, "only an if is followed by '{'");
        auto thenBlock = readBlock(linesEnd, true);
        if (!thenBlock) return false;

        std::vector<EffectStatement> elseBlock;
        const size_t behind = position_;
        skipBlanks();
        if (text_.substr(position_).starts_with("else")) {
            const auto next = readPiece(linesEnd);
            if (!next) return false;
            if (next->text == "else" && next->end == '{') {
                auto block = readBlock(linesEnd, true);
                if (!block) return false;
                elseBlock = std::move(*block);
            } else {
                position_ = behind;
            }
        }
        const auto selection =
            compileIfElse(piece.place, head.substr(3, head.size() - 4), *thenBlock, elseBlock);
        if (!selection) return fail(piece.place, selection.reason());
        statements.insert(statements.end(), selection->begin(), selection->end());
        return true;
    }

    // "Name(parameter) { statements, and the name of the value }", one statement a line.
    bool readMacroSection() {
        while (!atHeader() && position_ < text_.size()) {
            const auto head = readPiece(false);
            if (!head) return false;
            const size_t open = head->text.find('(');
            if (head->end != '{' || open == std::string::npos || head->text.back() != ')')
                return fail(head->place, "a macro begins with its name and '(parameter) {'");
            EffectMacro macro;
            macro.name = head->text.substr(0, open);
            macro.parameters =
                splitEffectArguments(head->text.substr(open + 1, head->text.size() - open - 2));
            if (!isName(macro.name) ||
                !std::all_of(macro.parameters.begin(), macro.parameters.end(), isName))
                return fail(head->place, "'" + head->text + "' cannot be a macro");
            auto body = readBlock(true, false);
            if (!body) return false;
            macro.body = std::move(*body);
            source_.macros.push_back(std::move(macro));
        }
        return true;
    }

    const std::string_view text_;
    size_t position_ = 0;
    EffectSource source_;
    bool techniqueFound_ = false;
    size_t passNumber_ = 0;
    int constantRegisterCount_ = 0;
    std::optional<Refusal> fault_;
};

} // namespace

Result<EffectSource> readEffectSource(std::string_view text) { return Reader(text).read(); }

bool isNameLetter(char c) { return isLetter(c) || isDigit(c) || c == '_'; }

bool isName(std::string_view text) {
    return !text.empty() && !isDigit(text[0]) &&
           std::all_of(text.begin(), text.end(), isNameLetter);
}

Refusal refusedAt(std::string_view source, size_t place, const std::string& reason) {
    const auto begin = source.begin();
    const auto line = 1 + std::count(begin, begin + std::min(place, source.size()), '\n');
    return refused("line " + std::to_string(line) + ": " + reason);
}

std::string formatNumbers(const std::array<float, 4>& values, std::string_view ending) {
    std::string text;
    for (const float value : values) {
        char number[64];
        std::snprintf(number, sizeof number, "%2.4f", double(value));
        text.append(text.empty() ? "" : ",").append(number).append(ending);
    }
    return text;
}

std::vector<std::string> splitEffectArguments(std::string_view text) {
    std::vector<std::string> arguments;
    size_t position = 0;
    while (const auto argument = readUntilCharOutsideParens(',', text, position))
        arguments.push_back(*argument);
    return arguments;
}

} // namespace korvane
