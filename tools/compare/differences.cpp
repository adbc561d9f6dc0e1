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

class Report {
public:
    explicit Report(std::string folder) : folder_(std::move(folder)) {}

    void compare(const std::string& part, const std::vector<Piece>& before,
                 const std::vector<Piece>& now) {
        part_ = part;
        for (const auto& [old, current] : pairUp(before, now, &Piece::name)) {
            if (!old || !current)
                notes_.insert((old ? "only the old code has: " : "only the new code has: ") +
                              groupOf((old ? old : current)->name));
            else
                comparePiece(*old, *current);
        }
    }

    // Of many alike only some are shown; the file has all.
    size_t print() const {
        constexpr size_t shownOfGroup = 4;
        const std::string path = folder_ + "/differences.txt";
        std::ofstream all(path);
        size_t count = 0;
        for (const std::string& note : notes_) std::cout << note << '\n';
        for (const std::string& name : order_) {
            const Group& group = groups_.at(name);
            for (const std::string& line : group.lines) all << line << '\n';
            for (const std::string& line : group.rounding) all << line << '\n';
            const size_t shown = std::min(shownOfGroup, group.lines.size());
            for (size_t i = 0; i < shown; ++i) std::cout << group.lines[i] << '\n';
            if (group.lines.size() > shown)
                std::cout << "    and " << group.lines.size() - shown << " more of " << name
                          << '\n';
            if (!group.rounding.empty())
                std::cout << name << ": " << group.rounding.size() << " by rounding alone\n";
            count += group.lines.size() + group.rounding.size();
        }
        if (count) std::cout << "all of them: " << path << '\n';
        std::cout << count << (count == 1 ? " difference\n" : " differences\n");
        return count;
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
            } else if (!old || !current) {
                add(finding.where, {(old ? "only before: " : "only now: ") + tellFinding(finding)});
            } else if (old->kind != current->kind || old->value != current->value) {
                const std::string picture = folder_ + "/" + std::to_string(++pictures_) + ".png";
                add(finding.where, tellDifference(*old, *current, picture));
            }
        }
    }

    void add(const std::string& where, const Difference& difference) {
        const std::string name = groupOf(where);
        const auto [group, isNew] = groups_.try_emplace(name);
        if (isNew) order_.push_back(name);
        std::vector<std::string>& lines =
            difference.isRounding ? group->second.rounding : group->second.lines;
        lines.push_back(where + ": " + difference.text);
    }

    // "Flatten" of "Flatten, turned grids 12: mesh of world 3"
    std::string groupOf(const std::string& where) const {
        const std::string name = where.substr(0, where.find(": "));
        return part_ + ": " + name.substr(0, name.rfind(", "));
    }

    struct Group {
        std::vector<std::string> lines, rounding;
    };

    std::string folder_, part_;
    std::set<std::string> notes_;
    std::map<std::string, Group> groups_;
    std::vector<std::string> order_;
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
