#include "formats/images/texture_script.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cmath>
#include <cstdlib>

#include "formats/images/png.h"
#include "platform/files.h"
#include "platform/plain_text.h"
#include "platform/random.h"

namespace korvane {
namespace {

constexpr int maxSide = 4096;
constexpr int maxDrops = 1'000'000;

using Words = std::vector<std::string>;

// Blanks inside parentheses belong to the word. Two blanks in a row enclose an empty one.
Words splitLineWords(std::string_view line) {
    Words words(1);
    int depth = 0;
    for (const char c : line) {
        depth += (c == '(') - (c == ')');
        if (c == ' ' && depth <= 0)
            words.emplace_back();
        else
            words.back() += c;
    }
    words.resize(std::max<size_t>(words.size(), 10));
    return words;
}

int toInt(long value) { return int(std::clamp<long>(value, INT_MIN, INT_MAX)); }

int numberIn(const std::string& word) { return toInt(std::strtol(word.c_str(), nullptr, 10)); }

// (1,2,3); what is missing is 0.
template <size_t N>
std::array<int, N> numbersInParentheses(const std::string& word) {
    std::array<int, N> numbers{};
    const char* place = word.c_str() + std::min(word.find('('), word.size());
    for (int& number : numbers) {
        if (*place == '\0') break;
        char* end = nullptr;
        number = toInt(std::strtol(place + 1, &end, 10));
        place = end;
        if (*place != ',') break;
    }
    return numbers;
}

class TextureGenScript {
public:
    using FirstPictures = std::array<const PixelImage*, 4>; // of the layers; any may be null

    explicit TextureGenScript(const FirstPictures& pictures) : pictures_(pictures) {}

    Result<void> run(const Words& words) {
        struct Command {
            const char* name;
            Result<void> (TextureGenScript::*run)(const Words&);
            const char* example;
        };
        static constexpr std::array<Command, 5> commands{
            {{"FORMAT", &TextureGenScript::setFormat, "FORMAT (256,256)"},
             {"MASK", &TextureGenScript::setMask, "MASK of 1"},
             {"IMAGE", &TextureGenScript::changeLayer, "IMAGE 1 RANDOM 256"},
             {"GRADIANT", &TextureGenScript::changeGradient,
              "GRADIANT 1 DEGRADE (0,0,0) (255,255,255)"},
             {"RESULT", &TextureGenScript::paint, "RESULT mask 0 image 1 gradiant 1"}}};
        for (const Command& command : commands) {
            if (words[0] != command.name) continue;
            example_ = command.example;
            return (this->*command.run)(words);
        }
        passOver(words[0]);
        return {};
    }

    // The smallest picture, on which the rest of a refused script can still be checked.
    void goOnWithoutFormat() {
        if (image.pixels.empty()) setSize(1, 1);
    }

    PixelImage image;
    std::vector<std::string> warnings; // of the last command

private:
    using Channel = Bytes;
    using Colour = std::array<float, 3>; // 0 to 255
    using Gradient = std::array<Colour, 256>;
    static constexpr const char* effects[]{"BEVEL", "BEVEL2", "SHADOW", "SHADOW2"};

    std::string missingWord() const { return std::string("a word is missing, as in ") + example_; }

    void passOver(const std::string& word) {
        warnings.push_back(word.empty() ? missingWord() : "unknown command \"" + word + "\"");
    }

    int checkedNumber(const std::string& word) {
        if (word.empty())
            warnings.push_back(missingWord());
        else if (word.find_first_of("0123456789") == word.npos)
            warnings.push_back("\"" + word + "\" is no number");
        return numberIn(word);
    }

    void checkByte(const char* what, int value) {
        if (value < 0 || value > 255)
            warnings.push_back(std::string(what) + " has 0 to 255, not " + std::to_string(value));
    }

    // Counts from 1 in scripts.
    Result<int> numbered(const char* what, const std::string& word, int count) const {
        const int number = numberIn(word);
        if (number >= 1 && number <= count) return number - 1;
        if (word.empty()) return refused(missingWord());
        return refused(std::string(what) + " 1 to " + std::to_string(count) + " exist, not \"" +
                       word + "\"");
    }

    Result<int> layerNumber(const std::string& word) const {
        if (image.pixels.empty()) return refused("FORMAT must come first");
        return numbered("layers", word, int(layers_.size()));
    }

    size_t at(uint32_t x, uint32_t y) const { return size_t(y) * image.width + x; }

    // Column by column, which is the order of the random numbers.
    template <class ValueAt>
    void fill(Channel& layer, ValueAt valueAt) {
        for (uint32_t x = 0; x < image.width; ++x)
            for (uint32_t y = 0; y < image.height; ++y) layer[at(x, y)] = uint8_t(valueAt(x, y));
    }

    int randomBelow(int limit) {
        const int number = random_.next();
        return limit == 0 ? 0 : number % limit;
    }

    Result<void> setFormat(const Words& words) {
        if (words[1].find('(') == std::string::npos)
            return refused("the size stands in parentheses: FORMAT (256,256)");
        const auto [width, height] = numbersInParentheses<2>(words[1]);
        if (std::min(width, height) < 1 || std::max(width, height) > maxSide)
            return refused("a texture has 1 to " + std::to_string(maxSide) + " pixels a side");
        setSize(uint32_t(width), uint32_t(height));
        return {};
    }

    void setSize(uint32_t width, uint32_t height) {
        image.width = width;
        image.height = height;
        const size_t size = size_t(width) * height;
        image.pixels.assign(4 * size, 0);
        for (size_t i = 0; i < layers_.size(); ++i) {
            layers_[i].assign(size, 0);
            if (pictures_[i] && pictures_[i]->hasPixels())
                fillWithPicture(layers_[i], *pictures_[i]);
        }
    }

    void fillWithPicture(Channel& layer, const PixelImage& picture) {
        fill(layer, [&](uint32_t x, uint32_t y) {
            const size_t column = uint64_t(x) * picture.width / image.width;
            const size_t row = uint64_t(y) * picture.height / image.height;
            const uint8_t* pixel =
                &picture.pixels[(row * picture.width + column) * picture.bytesPerPixel()];
            return picture.grey ? pixel[0] : (pixel[0] + pixel[1] + pixel[2]) / 3;
        });
    }

    Result<void> setMask(const Words& words) {
        const auto layer = layerNumber(words[2]);
        if (!layer) return layer.refusal();
        mask_ = *layer;
        return {};
    }

    Result<void> changeLayer(const Words& words) {
        const auto number = layerNumber(words[1]);
        if (!number) return number.refusal();
        Channel& layer = layers_[*number];
        const std::string& change = words[2];
        if (change == "BOIS") {
            fillWithWood(layer);
        } else if (change == "SMOOTH") {
            for (int i = 0; i < 2; ++i) smoothChannelWrapped(layer, image.width, image.height);
        } else if (change == "IMAGE") {
            const auto other = layerNumber(words[3]);
            if (!other) return other.refusal();
            combine(layer, layers_[*other], words[4]);
        } else if (change == "RANDOM") {
            const int limit = checkedNumber(words[3]);
            fill(layer, [&](uint32_t, uint32_t) { return randomBelow(limit); });
        } else if (change == "RAIN" || change == "RAINX") {
            const int brightness = checkedNumber(words[3]), count = checkedNumber(words[4]);
            if (count > maxDrops) return refused("too many drops");
            rain(layer, brightness, count, change == "RAINX");
        } else {
            passOver(change);
        }
        return {};
    }

    void fillWithWood(Channel& layer) {
        constexpr double turn = 6.283185307179586;
        fill(layer, [&](uint32_t x, uint32_t y) {
            const double u = double(x) / image.width, v = double(y) / image.height;
            return std::abs(std::sin(turn * (u + v)) * std::sin(turn * v) *
                            std::sin(4 * turn * u)) *
                   255;
        });
    }

    void combine(Channel& layer, const Channel& other, const std::string& how) {
        if (how != "MUL" && how != "ADD") return passOver(how);
        for (size_t i = 0; i < layer.size(); ++i)
            layer[i] = uint8_t(how == "MUL" ? layer[i] * other[i] / 255
                                            : std::min(layer[i] + other[i], 255));
    }

    void rain(Channel& layer, int brightness, int count, bool isLevel) {
        std::fill(layer.begin(), layer.end(), uint8_t(0));
        for (int drop = 0; drop < count; ++drop) {
            const uint32_t x = uint32_t(randomBelow(int(image.width)));
            const uint32_t y = uint32_t(randomBelow(int(image.height)));
            const uint8_t value = uint8_t(randomBelow(brightness));
            for (uint32_t j = 0; j < 40; ++j)
                layer[isLevel ? at((x + j) % image.width, y) : at(x, (y + j) % image.height)] =
                    value;
        }
    }

    Result<void> changeGradient(const Words& words) {
        const auto number = numbered("gradients", words[1], int(gradients_.size()));
        if (!number) return number.refusal();
        Gradient& gradient = gradients_[*number];
        if (words[2] == "DEGRADE") {
            if (words[3].find('(') == std::string::npos || words[4].find('(') == std::string::npos)
                warnings.push_back(
                    "the colours stand in parentheses: DEGRADE (0,0,0) (255,255,255)");
            const auto from = numbersInParentheses<3>(words[3]);
            const auto to = numbersInParentheses<3>(words[4]);
            for (const auto& colour : {from, to})
                for (const int value : colour) checkByte("a colour", value);
            for (int k = 0; k < 256; ++k) {
                const float t = float(k) / 256;
                for (int i = 0; i < 3; ++i)
                    gradient[k][i] =
                        std::clamp(float(from[i]) * (1 - t) + float(to[i]) * t, 0.0f, 255.0f);
            }
        } else if (words[2] == "RANDOMIZE") {
            for (Colour& a : gradient)
                for (Colour& b : gradient)
                    if (randomBelow(100) > 50) std::swap(a, b);
        } else {
            passOver(words[2]);
        }
        return {};
    }

    // Paints where the mask has the given value.
    Result<void> paint(const Words& words) {
        const auto layer = layerNumber(words[4]);
        if (!layer) return layer.refusal();
        const auto gradient = numbered("gradients", words[6], int(gradients_.size()));
        if (!gradient) return gradient.refusal();
        const int selected = checkedNumber(words[2]);
        checkByte("a mask", selected);
        for (size_t i = 7; i < words.size(); ++i)
            if (!words[i].empty() && std::ranges::find(effects, words[i]) == std::end(effects))
                warnings.push_back("unknown effect \"" + words[i] + "\"");
        const Channel& mask = layers_[mask_];
        const auto hasEffect = [&](const char* name) {
            return words[7] == name || words[8] == name || words[9] == name;
        };

        Channel shadow(mask.size(), 255);
        for (const auto& [name, distance] : {std::pair("SHADOW", 10u), std::pair("SHADOW2", 5u)}) {
            if (!hasEffect(name)) continue;
            for (uint32_t y = 0; y < image.height; ++y)
                for (uint32_t x = 0; x < image.width; ++x)
                    if (mask[at(x, y)] == selected)
                        shadow[at(x, (y + distance) % image.height)] = 128;
            smoothChannelWrapped(shadow, image.width, image.height);
        }
        Channel selection(mask.size());
        for (size_t i = 0; i < mask.size(); ++i) selection[i] = mask[i] == selected ? 255 : 0;
        for (int i = 2 * hasEffect("BEVEL") + 4 * hasEffect("BEVEL2"); i > 0; --i)
            smoothChannelWrapped(selection, image.width, image.height);

        for (size_t i = 0; i < mask.size(); ++i) {
            const float share = float(selection[i]) / 255, light = float(shadow[i]) / 255;
            const Colour& colour = gradients_[*gradient][layers_[*layer][i]];
            uint8_t* pixel = &image.pixels[4 * i];
            for (int k = 0; k < 3; ++k) {
                const float under = std::trunc(float(pixel[k]) * light);
                const float over = std::trunc(colour[k]);
                pixel[k] = uint8_t(under * (1 - share) + over * share);
            }
            pixel[3] = 255;
        }
        return {};
    }

    const FirstPictures pictures_;
    std::array<Channel, 4> layers_;
    std::array<Gradient, 8> gradients_{};
    int mask_ = 0;
    RandomNumbers random_;
    const char* example_ = ""; // of the last command
};

std::string withoutBlanks(std::string line) {
    std::erase_if(line, isWhitespace);
    return line;
}

// Up to the end of the line or of the text; moves behind it.
std::string takeLine(std::string_view& text) {
    const size_t end = std::min(text.find('\n'), text.size());
    std::string line(text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));
    std::erase_if(line, [](char c) { return c == '\t' || c == '\r'; });
    return line;
}

std::string takeWord(std::string_view& text) {
    text.remove_prefix(std::find_if_not(text.begin(), text.end(), isWhitespace) - text.begin());
    const auto end = std::find_if(text.begin(), text.end(), isWhitespace);
    const std::string word(text.begin(), end);
    text.remove_prefix(word.size());
    return word;
}

} // namespace

void smoothChannelWrapped(Bytes& channel, uint32_t width, uint32_t height) {
    const Bytes before = channel;
    for (uint32_t y = 0; y < height; ++y) {
        const uint8_t* rows[3]{&before[size_t((y + height - 1) % height) * width],
                               &before[size_t(y) * width],
                               &before[size_t((y + 1) % height) * width]};
        for (uint32_t x = 0; x < width; ++x) {
            const uint32_t left = x == 0 ? width - 1 : x - 1, right = x + 1 == width ? 0 : x + 1;
            const int sum = rows[0][left] + 2 * rows[0][x] + rows[0][right] + 2 * rows[1][left] +
                            3 * rows[1][x] + 2 * rows[1][right] + rows[2][left] + 2 * rows[2][x] +
                            rows[2][right];
            channel[size_t(y) * width + x] = uint8_t(sum / 15);
        }
    }
}

Result<TextureGenResult> runTextureGenScript(std::string_view script, const PixelImage& base) {
    return runTextureGenScript(script, &base, nullptr, nullptr, nullptr);
}

Result<TextureGenResult> runTextureGenScript(std::string_view script, const PixelImage* layer1,
                                             const PixelImage* layer2, const PixelImage* layer3,
                                             const PixelImage* layer4) {
    TextureGenResult result;
    result.script = script;
    TextureGenScript state({layer1, layer2, layer3, layer4});
    bool isRefused = false;
    for (int number = 1; !script.empty(); ++number) {
        const std::string line = takeLine(script), word = withoutBlanks(line);
        if (word == "END") break;
        if (word.empty()) continue;
        state.warnings.clear();
        if (const auto done = state.run(splitLineWords(line)); !done) {
            isRefused = true;
            state.warnings.push_back(done.reason());
            state.goOnWithoutFormat();
        }
        for (const std::string& warning : state.warnings)
            result.warnings.push_back("line " + std::to_string(number) + ": " + warning);
    }
    if (state.image.pixels.empty()) {
        isRefused = true;
        result.warnings.push_back("the script has no FORMAT");
    }
    if (isRefused) return refused(joinTexts(result.warnings));
    result.image = std::move(state.image);
    return result;
}

Result<TextureGenResult> loadTextureGenScript(const std::string& path) {
    const auto file = readFile(path);
    if (!file) return file.refusal();
    std::string_view text = textOfBytes(*file);
    const std::string first = takeWord(text), baseName = takeWord(text);
    // The command lines keep their numbers, wherever the two words stand.
    std::string script(std::ranges::count(file->begin(), file->end() - text.size(), '\n'), '\n');
    bool isEnded = first == "END";
    while (!isEnded && !text.empty()) {
        const std::string line = takeLine(text);
        script += line + "\n";
        isEnded = withoutBlanks(line) == "END";
    }
    std::vector<std::string> faults; // of the file
    if (!isEnded) faults.push_back("the last line, END, is missing");
    // Without a picture the author writes any word there.
    const bool namesPicture = baseName.find('.') != std::string::npos;
    const std::string folder = path.substr(0, path.find_last_of("/\\") + 1);
    const auto base = readPngFile(folder + baseName);
    if (!base && namesPicture) faults.push_back(base.reason());

    auto result = runTextureGenScript(script, base ? *base : PixelImage());
    if (result) {
        faults.insert(faults.begin(), result->warnings.begin(), result->warnings.end());
        result->warnings = std::move(faults);
        return result;
    }
    faults.insert(faults.begin(), result.reason());
    return refused(path + (faults.size() == 1 ? ": " : ":\n") + joinTexts(faults));
}

} // namespace korvane
