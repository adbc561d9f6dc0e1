// X files as text: nested objects of the form  Kind [name] { values and objects }.  Meshes and the
// frames around them are read, all others passed over.
#include <algorithm>
#include <charconv>
#include <map>
#include <utility>

#include "formats/compression/packed_buffer.h"
#include "formats/models/model_formats.h"
#include "formats/models/records.h"
#include "formats/models/x_axes.h"

namespace korvane {
namespace {

constexpr std::string_view magic = "xof";
constexpr size_t headerSize = 16; // "xof 0303txt 0032"
constexpr int deepestFrame = 256;

// After the first fault the text counts as ended, and numbers read as 0.
class XScanner {
public:
    XScanner(std::string_view text, size_t start)
        : text_(text), at_(text.data() + start), end_(text.data() + text.size()) {}

    const std::string& fault() const { return fault_; }

    void fail(const std::string& what) {
        if (fault_.empty())
            fault_ = what + " in line " + std::to_string(1 + std::count(text_.data(), at_, '\n'));
        at_ = end_;
    }

    // A brace, a quoted text or a word. Empty at the end.
    std::string_view token() {
        skipBlanks();
        const char* start = at_;
        if (at_ == end_) return {};
        const char first = *at_++;
        if (first == '"')
            skipPast('"');
        else if (!isBrace(first))
            while (at_ != end_ && !isBlank(*at_) && !isBrace(*at_) && *at_ != '"') ++at_;
        return {start, at_};
    }

    template <class Number>
    Number number() {
        skipBlanks();
        if (at_ != end_ && *at_ == '+') ++at_;
        // As a double, since a float refuses what is too small for it.
        std::conditional_t<std::is_integral_v<Number>, Number, double> value = 0;
        const auto [behind, error] = std::from_chars(at_, end_, value);
        if (error == std::errc())
            at_ = behind;
        else
            fail("a number is missing");
        return Number(value);
    }

    // Of items that follow, each of at least so many numbers.
    uint32_t count(size_t numbers) {
        const uint32_t items = number<uint32_t>();
        if (items * numbers * 2 <= size_t(end_ - at_)) return items;
        fail("a list is longer than the file");
        return 0;
    }

    // To behind the brace that closes the object in which the scanner stands.
    void leaveObject() {
        for (size_t depth = 1; depth > 0;) {
            if (at_ == end_) return fail("a closing brace is missing");
            if (atComment()) {
                skipPast('\n');
                continue;
            }
            const char letter = *at_++;
            if (letter == '"') skipPast('"');
            if (letter == '{') ++depth;
            if (letter == '}') --depth;
        }
    }

private:
    // Programs disagree on the separators, so these mean nothing.
    static bool isBlank(char c) { return uint8_t(c) <= ' ' || c == ',' || c == ';'; }
    static bool isBrace(char c) { return c == '{' || c == '}'; }

    bool atComment() const {
        return *at_ == '#' || (*at_ == '/' && end_ - at_ > 1 && at_[1] == '/');
    }

    void skipPast(char letter) {
        at_ = std::find(at_, end_, letter);
        if (at_ != end_) ++at_;
    }

    void skipBlanks() {
        while (at_ != end_) {
            if (isBlank(*at_))
                ++at_;
            else if (atComment())
                skipPast('\n');
            else
                return;
        }
    }

    std::string_view text_;
    const char *at_, *end_;
    std::string fault_;
};

struct ObjectHead {
    std::string kind; // in upper case; none for a reference, { name }
    std::string_view name;
};

// Enters the next object inside the present one. Nothing when that has ended.
std::optional<ObjectHead> enterNextObject(XScanner& in, bool isOutermost = false) {
    std::vector<std::string_view> words;
    for (std::string_view token = in.token(); token != "{"; token = in.token()) {
        if (token.empty() && !isOutermost) in.fail("a closing brace is missing");
        if (token.empty() || (token == "}" && !isOutermost)) return {};
        if (token != "}" && words.size() < 2) words.push_back(token);
    }
    words.resize(2);
    ObjectHead head{std::string(words[0]), words[1]};
    for (char& letter : head.kind) letter = upperCase(letter);
    return head;
}

// What a frame that serves as a bone moves of a mesh.
struct BonePull {
    std::string_view frame;
    std::vector<uint32_t> vertices;
    std::vector<float> weights;
    Matrix4 offset; // from the mesh to the frame
};

struct Frame {
    std::string_view name;
    Matrix4 place; // until the file is read, within the frames that have ended
};

struct ModelText {
    LoadedModel model; // until the file is read, `displayMatrix` is a place as that of a frame
    std::vector<std::vector<BonePull>> skins{}; // of each group
    std::vector<Frame> frames{};
};

Matrix4 readMatrix(XScanner& in) {
    Matrix4 matrix;
    for (float& element : matrix.m) element = in.number<float>();
    return matrix;
}

BonePull readSkinWeights(XScanner& in) {
    BonePull pull;
    pull.frame = in.token();
    if (pull.frame.starts_with('"')) pull.frame = pull.frame.substr(1, pull.frame.size() - 2);
    pull.vertices.resize(in.count(2));
    pull.weights.resize(pull.vertices.size());
    for (uint32_t& vertex : pull.vertices) vertex = in.number<uint32_t>();
    for (float& weight : pull.weights) weight = in.number<float>();
    pull.offset = readMatrix(in);
    return pull;
}

void readMesh(XScanner& in, ModelMesh& mesh, std::vector<BonePull>& skin) {
    mesh.positions.resize(in.count(3));
    for (Vec3& p : mesh.positions) p = {in.number<float>(), in.number<float>(), in.number<float>()};

    const uint32_t polygons = in.count(1);
    mesh.faces.reserve(polygons);
    for (uint32_t i = 0; i < polygons; ++i) {
        uint32_t first = 0, previous = 0;
        for (uint32_t k = 0, corners = in.count(1); k < corners; ++k) {
            const auto corner = in.number<uint32_t>();
            if (k == 0) first = corner;
            if (k >= 2) mesh.faces.push_back({{first, previous, corner}});
            previous = corner;
        }
    }

    while (const auto head = enterNextObject(in)) {
        if (head->kind == "MESHTEXTURECOORDS" && mesh.uvs.empty()) {
            mesh.uvs.resize(in.count(2));
            for (Vec2& uv : mesh.uvs) uv = {in.number<float>(), in.number<float>()};
        }
        if (head->kind == "SKINWEIGHTS") skin.push_back(readSkinWeights(in));
        in.leaveObject();
    }
}

void addMeshGroup(XScanner& in, std::string_view name, ModelText& text) {
    ModelGroup& group = text.model.groups.emplace_back();
    group.id = int32_t(text.model.groups.size() - 1);
    group.name = std::string(name.size() > 2 ? name : "OBJECT") + '_' + std::to_string(group.id);
    readMesh(in, group.mesh, text.skins.emplace_back());
}

void readFrame(XScanner& in, int depth, std::string_view name, ModelText& text) {
    if (depth > deepestFrame) return in.fail("frames are nested too deeply");
    const size_t firstGroup = text.model.groups.size(), firstFrame = text.frames.size();
    text.frames.push_back({name, {}});
    Matrix4 matrix;
    while (const auto head = enterNextObject(in, depth == 0)) {
        if (head->kind == "FRAME") {
            readFrame(in, depth + 1, head->name, text);
        } else if (head->kind == "MESH") {
            addMeshGroup(in, head->name, text);
        } else {
            if (head->kind == "FRAMETRANSFORMMATRIX") matrix = readMatrix(in);
            in.leaveObject();
        }
    }
    for (ModelGroup& group : std::span(text.model.groups).subspan(firstGroup))
        group.displayMatrix = group.displayMatrix * matrix;
    for (Frame& frame : std::span(text.frames).subspan(firstFrame))
        frame.place = frame.place * matrix;
}

bool mirrors(const Matrix4& m) {
    const auto axis = [&](int row) { return Vec3{m(row, 0), m(row, 1), m(row, 2)}; };
    return dotVec3(crossVec3(axis(0), axis(1)), axis(2)) < 0;
}

// A skinned mesh hangs on its bones, and what no bone holds on the frames around it.
void placeMesh(ModelGroup& group, const std::vector<BonePull>& skin,
               const std::map<std::string_view, Matrix4>& frames) {
    std::vector<Vec3>& positions = group.mesh.positions;
    std::vector<Vec3> pulled(skin.empty() ? 0 : positions.size());
    std::vector<float> weights(pulled.size());
    bool isMirrored = mirrors(group.displayMatrix);
    for (const BonePull& pull : skin) {
        const auto frame = frames.find(pull.frame);
        if (frame == frames.end()) continue;
        const Matrix4 way = pull.offset * frame->second;
        isMirrored = mirrors(way);
        for (size_t i = 0; i < pull.vertices.size(); ++i) {
            const uint32_t vertex = pull.vertices[i];
            if (vertex >= positions.size()) continue;
            pulled[vertex] += transformPointMatrix4(positions[vertex], way) * pull.weights[i];
            weights[vertex] += pull.weights[i];
        }
    }
    for (size_t i = 0; i < positions.size(); ++i) {
        const bool hangsOnBones = !skin.empty() && weights[i] > 0;
        positions[i] = swapModelAndXAxes(
            hangsOnBones ? pulled[i] / weights[i]
                         : transformPointMatrix4(positions[i], group.displayMatrix));
    }
    if (isMirrored)
        for (ModelFace& face : group.mesh.faces) std::swap(face.indices[1], face.indices[2]);
}

Result<LoadedModel> readText(std::string_view text) {
    if (!text.starts_with(magic) || text.size() < headerSize) return refused("this is no X file");
    if (text.substr(0, headerSize).find("txt") == text.npos)
        return refused("this X file is binary or compressed; only X files saved as text are read");
    XScanner in(text, headerSize);
    ModelText read;
    readFrame(in, 0, {}, read);
    if (!in.fault().empty()) return refused(in.fault());
    std::map<std::string_view, Matrix4> frames;
    for (const Frame& frame : read.frames) frames.try_emplace(frame.name, frame.place);
    for (size_t i = 0; i < read.skins.size(); ++i)
        placeMesh(read.model.groups[i], read.skins[i], frames);
    return finishModel(std::move(read.model));
}

} // namespace

Result<LoadedModel> readXTextFile(ByteView file) {
    if (textOfBytes(file).starts_with(magic)) return readText(textOfBytes(file));
    const auto unpacked = unpackTextFile({file.begin(), file.end()});
    if (!unpacked) return unpacked.refusal();
    return readText(textOfBytes(*unpacked));
}

} // namespace korvane
