// Tells where the findings of two runs differ: OLD_FOLDER NEW_FOLDER REPORT_FOLDER. Both have a
// file of the same name for each slice of each part. The last line is the number of differences.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <map>
#include <set>
#include <sstream>
#include <string>
#include <string_view>
#include <vector>

#include "core/vector.h"
#include "formats/images/png.h"

namespace korvane {
namespace {

// --- What Findings has written -------------------------------------------------------------------

struct Finding {
    char kind;
    std::string where, value;
};

// A piece of work, with what was found in it.
struct Piece {
    std::string name, end; // how the program ended in it, if it did
    std::vector<Finding> findings;
};

std::vector<Piece> readFindings(const std::filesystem::path& path) {
    std::ifstream in(path, std::ios::binary);
    std::vector<Piece> pieces(1);
    char kind = 0;
    uint32_t sizes[2];
    while (in.get(kind) && in.read(reinterpret_cast<char*>(sizes), sizeof sizes)) {
        std::string where(sizes[0], 0), value(sizes[1], 0);
        in.read(where.data(), sizes[0]).read(value.data(), sizes[1]);
        if (kind == 'b')
            pieces.push_back({std::move(where), {}, {}});
        else if (kind == 'x')
            pieces.back().end = std::move(where);
        else
            pieces.back().findings.push_back({kind, std::move(where), std::move(value)});
    }
    return pieces;
}

template <class T>
std::vector<T> numbersIn(std::string_view value) {
    std::vector<T> numbers(value.size() / sizeof(T));
    std::memcpy(numbers.data(), value.data(), numbers.size() * sizeof(T));
    return numbers;
}

template <class Value>
std::string told(const Value& value) {
    std::ostringstream out;
    out << value;
    return out.str();
}

// Whether two numbers may be the same one, computed in another order.
bool isNearly(double a, double b) { return std::abs(a - b) <= 1e-4 * std::max(1.0, std::abs(a)); }

struct Difference {
    std::string text;
    bool isRounding = false; // nobody would see it
};

// --- Each kind of finding ------------------------------------------------------------------------

bool isNearly(const std::string& before, const std::string& now) {
    std::istringstream oldWords(before), newWords(now);
    std::string oldWord, newWord;
    while (oldWords >> oldWord && newWords >> newWord) {
        if (oldWord == newWord) continue;
        char *oldEnd, *newEnd;
        const double numbers[] = {std::strtod(oldWord.c_str(), &oldEnd),
                                  std::strtod(newWord.c_str(), &newEnd)};
        if (oldEnd == oldWord.c_str() || std::strcmp(oldEnd, newEnd) != 0) return false;
        if (!isNearly(numbers[0], numbers[1])) return false;
    }
    return !oldWords && !(newWords >> newWord);
}

// By the first line that differs.
Difference tellTexts(const std::string& before, const std::string& now) {
    std::istringstream oldLines(before), newLines(now);
    std::string oldLine, newLine;
    while (true) {
        const bool oldGoesOn = bool(std::getline(oldLines, oldLine));
        const bool newGoesOn = bool(std::getline(newLines, newLine));
        if (!oldGoesOn && !newGoesOn) return {"rounded in another way", true};
        if (!oldGoesOn) oldLine = "nothing";
        if (!newGoesOn) newLine = "nothing";
        if (!isNearly(oldLine, newLine))
            return {newLine.substr(0, 160) + "; before: " + oldLine.substr(0, 160)};
    }
}

Difference tellNumbers(const std::vector<double>& before, const std::vector<double>& now) {
    if (before.size() != now.size())
        return {told(now.size()) + " numbers, before " + told(before.size())};
    size_t count = 0, farthest = 0;
    for (size_t i = 0; i < now.size(); ++i) {
        count += now[i] != before[i];
        if (std::abs(now[i] - before[i]) > std::abs(now[farthest] - before[farthest])) farthest = i;
    }
    const std::string both = told(now[farthest]) + ", before " + told(before[farthest]);
    return {now.size() == 1 ? both
                            : told(count) + " of " + told(now.size()) +
                                  " numbers, most of all number " + told(farthest) + ": " + both,
            isNearly(now[farthest], before[farthest])};
}

struct Mesh {
    struct Corner {
        Vec3 position, normal;
    };
    struct Face {
        uint32_t corners[3];
        int32_t texture;
        Vec2 uvs[3];
    };
    std::vector<Corner> corners;
    std::vector<Face> faces;

    explicit Mesh(std::string_view packed) {
        uint32_t counts[2];
        std::memcpy(counts, packed.data(), sizeof counts);
        packed.remove_prefix(sizeof counts);
        corners = numbersIn<Corner>(packed.substr(0, counts[0] * sizeof(Corner)));
        faces = numbersIn<Face>(packed.substr(counts[0] * sizeof(Corner)));
    }

    double area() const {
        double sum = 0;
        for (const Face& face : faces) {
            const Vec3 a = corners[face.corners[0]].position;
            sum += lengthVec3(crossVec3(corners[face.corners[1]].position - a,
                                        corners[face.corners[2]].position - a)) /
                   2;
        }
        return sum;
    }
};

// Corners of `mesh` that lie nowhere in `other`, and how far away from it.
struct Moved {
    size_t count = 0;
    float farthest = 0;
};
Moved movedCorners(const Mesh& mesh, const Mesh& other) {
    Moved moved;
    for (const Mesh::Corner& corner : mesh.corners) {
        float nearest = INFINITY;
        for (const Mesh::Corner& candidate : other.corners)
            nearest = std::min(nearest, lengthVec3(corner.position - candidate.position));
        moved.count += nearest > 0;
        moved.farthest = std::max(moved.farthest, nearest);
    }
    return moved;
}

Difference tellMeshes(const Mesh& before, const Mesh& now) {
    constexpr float samePlace = 1e-3f; // as the mesh functions have it
    std::string text;
    const auto add = [&](const std::string& part) { text += (text.empty() ? "" : ", ") + part; };
    if (now.faces.size() != before.faces.size())
        add(told(now.faces.size()) + " faces, before " + told(before.faces.size()));
    const Moved moved = std::max(movedCorners(now, before), movedCorners(before, now),
                                 [](Moved a, Moved b) { return a.farthest < b.farthest; });
    const bool isRounding = text.empty() && moved.farthest < samePlace;
    if (moved.count)
        add(told(moved.count) + (moved.count == 1 ? " corner, " : " corners, up to ") +
            told(moved.farthest) + " apart");
    if (!isNearly(now.area(), before.area()))
        add("area " + told(now.area()) + ", before " + told(before.area()));
    if (!isRounding) return {text};

    size_t normals = 0, textures = 0, places = 0;
    for (size_t i = 0; i < std::min(now.corners.size(), before.corners.size()); ++i)
        normals += lengthVec3(now.corners[i].normal - before.corners[i].normal) > samePlace;
    for (size_t i = 0; i < now.faces.size(); ++i) {
        textures += now.faces[i].texture != before.faces[i].texture;
        places += !std::ranges::equal(now.faces[i].uvs, before.faces[i].uvs,
                                      [](Vec2 a, Vec2 b) { return lengthVec2(a - b) < samePlace; });
    }
    if (!normals && !textures && !places)
        return {text.empty() ? "rounded, or in another order" : text, true};
    if (normals) add("other normals at " + told(normals) + " corners");
    if (textures) add("other textures on " + told(textures) + " faces");
    if (places) add("textures lie elsewhere on " + told(places) + " faces");
    return {text};
}

Difference tellFiles(const std::string& before, const std::string& now) {
    const auto first = std::ranges::mismatch(before, now).in1 - before.begin();
    return {told(now.size()) + " bytes, before " + told(before.size()) + "; others from byte " +
            told(first) + " on"};
}

struct Picture {
    int width = 0, height = 0;
    const uint8_t* pixels = nullptr;

    explicit Picture(const std::string& packed) {
        std::memcpy(&width, packed.data(), sizeof width);
        std::memcpy(&height, packed.data() + sizeof width, sizeof height);
        pixels = reinterpret_cast<const uint8_t*>(packed.data()) + sizeof width + sizeof height;
    }
    int sum(size_t pixel) const {
        return pixels[4 * pixel] + pixels[4 * pixel + 1] + pixels[4 * pixel + 2];
    }
};

// The old one left, the new one right, and below them where they differ.
void writeSideBySide(const Picture& before, const Picture& now, const std::string& path) {
    constexpr uint32_t gap = 4;
    const auto widest = uint32_t(std::max(before.width, now.width));
    const auto highest = uint32_t(std::max(before.height, now.height));
    PixelImage both;
    both.width = 2 * widest + gap;
    both.height = highest;
    both.pixels.assign(size_t(both.width) * both.height * 4, 255);
    const auto put = [&](const Picture& picture, uint32_t left) {
        for (int y = 0; y < picture.height; ++y)
            std::memcpy(&both.pixels[(size_t(y) * both.width + left) * 4],
                        picture.pixels + size_t(y) * size_t(picture.width) * 4,
                        size_t(picture.width) * 4);
    };
    put(before, 0);
    put(now, widest + gap);
    if (const auto done = writePngFileFast(PngFilter::up, both, path); !done)
        std::cerr << done.reason() << '\n';
}

Difference tellPictures(const Picture& before, const Picture& now) {
    if (before.width != now.width || before.height != now.height)
        return {told(now.width) + " x " + told(now.height) + " pixels, before " +
                told(before.width) + " x " + told(before.height)};
    constexpr int hardlySeen = 2;
    size_t darker = 0, lighter = 0, coloured = 0;
    int most = 0;
    for (size_t i = 0; i < size_t(now.width) * size_t(now.height); ++i) {
        if (std::memcmp(now.pixels + 4 * i, before.pixels + 4 * i, 4) == 0) continue;
        const int change = now.sum(i) - before.sum(i);
        ++(change < 0 ? darker : change > 0 ? lighter : coloured);
        for (size_t k = 4 * i; k < 4 * i + 4; ++k)
            most = std::max(most, std::abs(now.pixels[k] - before.pixels[k]));
    }
    std::string text;
    for (const auto& [count, what] :
         {std::pair{darker, "darker"}, {lighter, "lighter"}, {coloured, "of another colour"}})
        if (count) text += (text.empty() ? "" : ", ") + told(count) + " pixels " + what;
    return {text + ", by up to " + told(most) + " of 255", most <= hardlySeen};
}

// --- Two runs beside each other ------------------------------------------------------------------

std::string tellFinding(const Finding& finding) {
    switch (finding.kind) {
    case 't': return finding.value.substr(0, std::min<size_t>(finding.value.find('\n'), 160));
    case 'm': return told(Mesh(finding.value).faces.size()) + " faces";
    default: return told(finding.value.size()) + " bytes";
    }
}

Difference tellDifference(const Finding& before, const Finding& now, const std::string& picture) {
    if (before.kind != now.kind) return {tellFinding(now) + "; before: " + tellFinding(before)};
    switch (now.kind) {
    case 't': return tellTexts(before.value, now.value);
    case 'n': return tellNumbers(numbersIn<double>(before.value), numbersIn<double>(now.value));
    case 'm': return tellMeshes(Mesh(before.value), Mesh(now.value));
    case 'p': {
        const Picture pictures[] = {Picture(before.value), Picture(now.value)};
        Difference difference = tellPictures(pictures[0], pictures[1]);
        if (difference.isRounding) return difference;
        writeSideBySide(pictures[0], pictures[1], picture);
        difference.text += ": " + picture;
        return difference;
    }
    default: return tellFiles(before.value, now.value);
    }
}

// By name, in the order of the new ones, with null for what one side lacks. The same name again is
// another one.
template <class T>
std::vector<std::pair<const T*, const T*>> pairUp(const std::vector<T>& before,
                                                  const std::vector<T>& now, std::string T::*name) {
    std::multimap<std::string_view, const T*> left;
    for (const T& item : before) left.emplace(item.*name, &item);
    std::vector<std::pair<const T*, const T*>> pairs;
    for (const T& item : now) {
        const auto found = left.lower_bound(item.*name);
        const bool isThere = found != left.end() && found->first == item.*name;
        pairs.emplace_back(isThere ? found->second : nullptr, &item);
        if (isThere) left.erase(found);
    }
    for (const auto& [unused, item] : left) pairs.emplace_back(item, nullptr);
    return pairs;
}

// The shortest of all turns, in seconds of the processor.
struct Times {
    double before = INFINITY, now = INFINITY;

    void take(std::string_view old, std::string_view current) {
        before = std::min(before, numbersIn<double>(old)[0]);
        now = std::min(now, numbersIn<double>(current)[0]);
    }
    bool isSlower() const {
        constexpr double clearly = 1.3, noticed = 0.004;
        return now > clearly * before && now > before + noticed;
    }
    std::string tell() const {
        std::ostringstream out;
        out.precision(2);
        out << "takes " << now / before << " times as long: " << now << " s, before " << before;
        return out.str();
    }
};

// Without numbers, and without what stands in parentheses.
std::string wordsOf(std::string_view text) {
    std::string words;
    int depth = 0;
    for (const char letter : text) {
        depth += letter == '(';
        if (depth == 0 && !std::isdigit(uint8_t(letter)) && letter != '.' && letter != '-')
            words += letter;
        depth -= letter == ')';
    }
    return words;
}

// "Flatten, turned grids 12: mesh of world 3" is of "Flatten", and of the kind "mesh of world".
struct Place {
    std::string name, kind;

    explicit Place(std::string where) {
        const std::string undo = "Undo of ";
        if (where.starts_with(undo)) kind = undo, where.erase(0, undo.size());
        name = where.substr(0, std::min(where.find(", "), where.find(": ")));
        const std::string words = wordsOf(where);
        const size_t end = words.find(": "), first = words.find(", "),
                     last = words.rfind(", ", end);
        if (first < last && last < end) kind += words.substr(first, last - first);
        if (end != words.npos) kind += words.substr(end);
    }
};

// "kind" of "kind 3; before: kind 0", "faces" of "12 faces, before 16"
std::string kindOfText(const std::string& text) {
    const size_t begin = text.find_first_not_of("0123456789.- ");
    if (begin == text.npos) return "";
    return text.substr(begin, text.find_first_of("0123456789.,;:", begin) - begin);
}

class Report {
public:
    explicit Report(std::string folder) : folder_(std::move(folder)) {}

    void compare(const std::string& part, const std::vector<Piece>& before,
                 const std::vector<Piece>& now) {
        part_ = part;
        for (const auto& [old, current] : pairUp(before, now, &Piece::name)) {
            if (!old || !current)
                notes_.insert((old ? "only the old code has: " : "only the new code has: ") +
                              part_ + ", " + Place((old ? old : current)->name).name);
            else
                comparePiece(*old, *current);
        }
        for (const auto& [where, times] : times_)
            if (times.isSlower()) add(where, {times.tell()});
        times_.clear();
    }

    // One line for each cause; the file has all places.
    size_t print() const {
        const std::string path = folder_ + "/differences.txt";
        std::ofstream all(path);
        size_t places = 0;
        for (const std::string& note : notes_) std::cout << note << '\n';
        for (const Cause* cause : causes_) {
            std::cout << cause->places[0];
            if (cause->places.size() > 1) std::cout << cause->tellOthers();
            std::cout << '\n';
            for (const std::string& place : cause->places) all << place << '\n';
            all << '\n';
            places += cause->places.size();
        }
        for (const auto& [part, count] : roundings_)
            std::cout << part << ": " << count << " by rounding alone\n";
        if (places) std::cout << "all " << places << " places: " << path << '\n';
        std::cout << causes_.size() << (causes_.size() == 1 ? " difference\n" : " differences\n");
        return causes_.size();
    }

private:
    void comparePiece(const Piece& before, const Piece& now) {
        if (before.end != now.end) {
            add(now.name, {now.end.empty() ? "no longer " + before.end : now.end});
            return; // what one side did not come to is no difference
        }
        for (const auto& [old, current] : pairUp(before.findings, now.findings, &Finding::where)) {
            const Finding& finding = current ? *current : *old;
            if (finding.kind == '-') {
                if (!old || !current)
                    notes_.insert((old ? "the old code lacks: " : "the new code lacks: ") +
                                  finding.where);
            } else if (finding.kind == 's') {
                if (old && current) times_[finding.where].take(old->value, current->value);
            } else if (!old || !current) {
                add(finding.where, {(old ? "only before: " : "only now: ") + tellFinding(finding)});
            } else if (old->kind != current->kind || old->value != current->value) {
                const std::string picture = folder_ + "/" + std::to_string(++pictures_) + ".png";
                add(finding.where, tellDifference(*old, *current, picture));
            }
        }
    }

    void add(const std::string& where, const Difference& difference) {
        if (difference.isRounding) return void(++roundings_[part_]);
        const Place place(where);
        Cause& cause = byKind_[part_ + ": " + place.kind + ": " + kindOfText(difference.text)];
        if (cause.places.empty()) causes_.push_back(&cause);
        cause.places.push_back(part_ + ": " + where + ": " + difference.text);
        if (std::ranges::find(cause.names, place.name) == cause.names.end())
            cause.names.push_back(place.name);
    }

    // What is found in the same way at many places has one cause.
    struct Cause {
        std::vector<std::string> places, names;

        std::string tellOthers() const {
            constexpr size_t mostNames = 8;
            std::string text = "\n    and " + std::to_string(places.size() - 1) + " more of ";
            for (size_t i = 0; i < std::min(names.size(), mostNames); ++i)
                text += (i ? "; " : "") + names[i];
            if (names.size() > mostNames)
                text += " and " + std::to_string(names.size() - mostNames) + " others";
            return text;
        }
    };

    std::string folder_, part_;
    std::set<std::string> notes_;
    std::map<std::string, Cause> byKind_;
    std::vector<const Cause*> causes_;        // as they were found
    std::map<std::string, size_t> roundings_; // of each part
    std::map<std::string, Times> times_;      // of this slice
    int pictures_ = 0;
};

} // namespace
} // namespace korvane

int main(int count, char** arguments) {
    using namespace korvane;
    if (count != 4) return std::cerr << "differences OLD_FOLDER NEW_FOLDER REPORT_FOLDER\n", 2;
    const std::filesystem::path before = arguments[1], now = arguments[2];
    std::set<std::string> names; // "part.slice"
    for (const auto& entry : std::filesystem::directory_iterator(now))
        names.insert(entry.path().filename());
    Report report(arguments[3]);
    for (const std::string& name : names)
        report.compare(name.substr(0, name.rfind('.')), readFindings(before / name),
                       readFindings(now / name));
    return report.print() == 0 ? 0 : 1;
}
