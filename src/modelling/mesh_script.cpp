#include "modelling/mesh_script.h"

#include <algorithm>
#include <optional>

#include "core/flip.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/partial_copies.h"
#include "core/spherify.h"
#include "core/tessellation.h"
#include "core/text_scanners.h"
#include "modelling/booleans.h"
#include "modelling/primitives.h"
#include "modelling/rebuild.h"

namespace korvane {
namespace {

class MeshGenScript {
public:
    MeshGenScript(std::string_view script, const std::array<const Object*, 4>& inputs)
        : script_(script) {
        for (size_t i = 0; i < inputs.size(); ++i) {
            if (!inputs[i]) continue;
            objects_[i] = duplicateObject(*inputs[i]);
            objects_[i]->solid = nullptr; // a script knows only the mesh
        }
    }

    Result<void> run() {
        while (position_ < script_.size()) {
            const std::string target = readMeshGenWord();
            if (target == "END") break;
            const int line = line_;
            if (auto done = runStatement(target); !done)
                return refused("line " + std::to_string(line) + ": " + done.reason());
        }
        return {};
    }

    std::optional<Object>& result() { return objects_.back(); }

    std::vector<std::string> warnings;

private:
    using Colour = std::array<float, 3>;

    // A command reads its own arguments.
    struct ObjectCommand {
        std::string_view name;
        Result<void> (MeshGenScript::*run)(std::optional<Object>& target);
    };
    static const std::array<ObjectCommand, 19> objectCommands;

    // Ends at a single blank or line end.
    std::string readMeshGenWord() {
        if (position_ > 0 && position_ <= script_.size() && script_[position_ - 1] == '\n') ++line_;
        const size_t start = std::min(position_, script_.size());
        const size_t end = std::min(script_.find_first_of(" \n", start), script_.size());
        position_ = end + 1;
        return std::string(script_.substr(start, end - start));
    }

    void warn(const std::string& what) {
        warnings.push_back("line " + std::to_string(line_) + ": " + what);
    }

    // The place of OBJ1 to OBJ4, A0 to A3 and such, or -1 for another word.
    static int numbered(std::string_view word, std::string_view name, char first) {
        if (word.size() != name.size() + 1 || word.substr(0, name.size()) != name) return -1;
        const int number = word.back() - first;
        return number >= 0 && number < 4 ? number : -1;
    }

    template <class Number>
    Number checked(const std::string& word, std::optional<Number> number) {
        if (!number) warn("\"" + word + "\" is no number");
        return number.value_or(Number());
    }

    float toNumber(const std::string& word) { return checked(word, scanFloat(word)); }
    float readNumber() { return toNumber(readMeshGenWord()); }

    // A number too large for its kind stays large, for somebody to refuse it.
    int32_t readInt() {
        const std::string word = readMeshGenWord();
        const auto number = scanInt(word);
        if (const auto large = scanFloat(word); !number && large)
            return *large > 0 ? INT32_MAX : INT32_MIN;
        return checked(word, number);
    }

    Vec3 readVector() {
        const float x = readNumber(), y = readNumber(), z = readNumber();
        return {x, y, z};
    }

    // A number or the content of a register.
    float readValue() {
        const std::string word = readMeshGenWord();
        const int number = numbered(word, "A", '0');
        return number >= 0 ? registers_[number] : toNumber(word);
    }

    Colour readColour() {
        const std::string word = readMeshGenWord();
        const int number = numbered(word, "RGB", '0');
        if (number < 0) warn("\"" + word + "\" is no colour");
        return number >= 0 ? colours_[number] : Colour{};
    }

    std::optional<Object>& objectNamed(const std::string& word) {
        const int number = numbered(word, "OBJ", '1');
        return number >= 0 ? objects_[number] : result();
    }

    std::optional<Object>& readObject() { return objectNamed(readMeshGenWord()); }

    Result<void> runStatement(const std::string& target) {
        const std::string command = readMeshGenWord();
        if (const int number = numbered(target, "A", '0'); number >= 0) {
            changeRegister(registers_[number], command);
            return {};
        }
        if (const int number = numbered(target, "RGB", '0'); number >= 0) {
            const float red = toNumber(command), green = readNumber(), blue = readNumber();
            colours_[number] = {red, green, blue};
            return {};
        }
        if (command == "BOOLEEN") return combineSolids(target == "ADD");
        for (const ObjectCommand& known : objectCommands)
            if (known.name == command) return (this->*known.run)(objectNamed(target));
        warn("unknown command \"" + command + "\"");
        return {};
    }

    void changeRegister(float& value, const std::string& command) {
        if (command == "NEG") {
            value = -value;
        } else if (command == "MOV") {
            value = readValue();
        } else if (command == "RADIUS") {
            const std::optional<Object>& object = readObject();
            value = object ? computeBoundingRadius(*object) : 0;
        } else if (command == "ADD" || command == "SUB" || command == "MUL" || command == "DIV") {
            const float a = readValue(), b = readValue();
            if (command == "ADD") value = a + b;
            if (command == "SUB") value = a - b;
            if (command == "MUL") value = a * b;
            if (command == "DIV" && b != 0) value = a / b;
            if (command == "DIV" && b == 0) warn("a division by 0");
        } else {
            warn("unknown command \"" + command + "\"");
        }
    }

    static Result<void> put(std::optional<Object>& target, Result<Object> made) {
        if (!made) return made.refusal();
        target = std::move(*made);
        return {};
    }

    Result<void> makeCube(std::optional<Object>& target) {
        const auto [x, y, z] = readVector();
        return put(target, buildScriptBoxMesh(x, y, z));
    }

    Result<void> makeSphere(std::optional<Object>& target) {
        const float radius = readNumber();
        return put(target, buildSphereZMesh(radius, readInt()));
    }

    Result<void> makePlane(std::optional<Object>& target) {
        return put(target, buildGroundQuadMesh(readNumber()));
    }

    Result<void> makeCylinder(std::optional<Object>& target) {
        const float height = readNumber(), radius = readNumber();
        return put(target, buildCylinderZMesh(height, radius, readInt()));
    }

    Result<void> doNothing(std::optional<Object>&) { return {}; }

    Result<void> turnInsideOut(std::optional<Object>& target) {
        if (target) target = duplicateObjectFlipped(*target);
        return {};
    }

    Result<void> tesselate(std::optional<Object>& target) {
        return target ? put(target, tesselateObject(*target)) : Result<void>();
    }

    Result<void> tesselateTagged(std::optional<Object>& target) {
        const uint32_t tag = uint32_t(readInt());
        return target ? put(target, tesselateTaggedFaces(*target, tag)) : Result<void>();
    }

    Result<void> copy(std::optional<Object>& target) {
        if (const auto& source = readObject()) target = duplicateObject(*source);
        return {};
    }

    Result<void> copyTagged(std::optional<Object>& target) {
        const auto& source = readObject();
        const uint32_t tag = uint32_t(readInt());
        if (source) target = duplicateTaggedFaces(*source, tag);
        return {};
    }

    Result<void> join(std::optional<Object>& target) {
        VertexFacePool pool;
        for (int i = 0; i < 2; ++i) {
            std::optional<Object>& part = readObject();
            if (!part) continue;
            computeObjectWorldGeometry(*part);
            if (auto fits = appendObjectToPoolWorld(pool, *part); !fits) return fits;
        }
        target = createObjectFromPool(pool);
        return {};
    }

    // Each operand becomes its piece of the union, or of the first without the second.
    Result<void> combineSolids(bool isUnion) {
        std::optional<Object>&a = readObject(), &b = readObject();
        if (!a || !b || &a == &b || a->faces.empty() || b->faces.empty()) return {};
        // Only bodies may look either way, and the shapes of a script look outwards. Of two bodies
        // the first is cut from the second.
        a->attribute = b->attribute = kindPlain;
        auto pieces = isUnion ? csgBooleanObjects(*a, *b, BooleanOperation::add)
                              : csgBooleanObjects(*b, *a, BooleanOperation::subtract);
        if (!pieces) return pieces.refusal();
        a = std::move(isUnion ? pieces->a : pieces->b);
        b = std::move(isUnion ? pieces->b : pieces->a);
        for (auto* piece : {&a, &b})
            if (*piece) (*piece)->solid = nullptr;
        return {};
    }

    Result<void> clearTagsByTexture(std::optional<Object>& target) {
        const int32_t texture = readInt();
        if (!target) return {};
        for (Face& face : target->faces)
            if (face.texture == texture) face.tag = 0;
        return {};
    }

    Result<void> clearTags(std::optional<Object>& target) {
        if (target) setAllFaceTags(*target, 0);
        return {};
    }

    Result<void> setTexture(std::optional<Object>& target) {
        const int32_t texture = readInt();
        if (target) setAllFacesTexture(*target, int16_t(texture));
        return {};
    }

    Result<void> setPosition(std::optional<Object>& target) {
        const Vec3 position = readVector();
        if (target) target->position = position;
        return {};
    }

    Result<void> setRotation(std::optional<Object>& target) {
        const Vec3 rotation = readVector();
        if (target) target->rotation = rotation;
        return {};
    }

    Result<void> makeRound(std::optional<Object>& target) {
        if (target) target = spherifyObject(*target);
        return {};
    }

    // Vertex colours that run from one to another along an axis.
    Result<void> shade(std::optional<Object>& target) {
        const std::string word = readMeshGenWord();
        const int axis = word == "X" ? 0 : word == "Y" ? 1 : word == "Z" ? 2 : -1;
        if (axis < 0) warn("\"" + word + "\" is no axis");
        const float low = readValue(), high = readValue();
        const Colour from = readColour(), to = readColour();
        if (!target || axis < 0) return {};
        for (Vertex& vertex : target->vertices) {
            const float place = vertex.localPosition[axis];
            const float t = place <= low ? 0 : place >= high ? 1 : (place - low) / (high - low);
            for (int i = 0; i < 3; ++i) vertex.colour[i] = from[i] + (to[i] - from[i]) * t;
            vertex.colour[3] = 1;
        }
        return {};
    }

    const std::string_view script_;
    size_t position_ = 0;
    int line_ = 1;
    std::array<std::optional<Object>, 5> objects_; // OBJ1 to OBJ4 and the result
    std::array<float, 4> registers_{};
    std::array<Colour, 4> colours_{};
};

constexpr std::array<MeshGenScript::ObjectCommand, 19> MeshGenScript::objectCommands{{
    {"CUBE", &MeshGenScript::makeCube},
    {"SPHERE", &MeshGenScript::makeSphere},
    {"PLANE", &MeshGenScript::makePlane},
    {"CYLINDER", &MeshGenScript::makeCylinder},
    {"CENTER", &MeshGenScript::doNothing},
    {"INVERSE", &MeshGenScript::turnInsideOut},
    {"TESSELATE", &MeshGenScript::tesselate},
    {"DUPLICATE", &MeshGenScript::copy},
    {"ADD", &MeshGenScript::join},
    {"DUPLICATE_SELECTED", &MeshGenScript::copyTagged},
    {"TAG_NT", &MeshGenScript::clearTagsByTexture},
    {"POS", &MeshGenScript::setPosition},
    {"ROT", &MeshGenScript::setRotation},
    {"RESET", &MeshGenScript::clearTags},
    {"TEXTURE", &MeshGenScript::setTexture},
    {"TESSELATE_SELECTED", &MeshGenScript::tesselateTagged},
    {"NORMALIZE", &MeshGenScript::makeRound},
    {"RADIUS", &MeshGenScript::doNothing},
    {"DIFFUSE", &MeshGenScript::shade},
}};

} // namespace

Result<std::vector<std::string>> runMeshGenScript(VertexFacePool& pool, std::string_view script,
                                                  const std::array<const Object*, 4>& inputs) {
    MeshGenScript state(script, inputs);
    if (auto done = state.run(); !done) return done.refusal();
    if (std::optional<Object>& result = state.result()) {
        computeObjectWorldGeometry(*result);
        if (auto fits = appendObjectToPoolWorld(pool, *result); !fits) return fits.refusal();
    }
    return std::move(state.warnings);
}

} // namespace korvane
