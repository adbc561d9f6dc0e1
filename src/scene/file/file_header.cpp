#include "scene/file/file_header.h"

namespace korvane {
namespace {

using Header = SceneFileHeader;

constexpr std::string_view magic = "HOV";
constexpr size_t magicSize = 4, textSize = 256;
constexpr uint32_t anyValue = 0;

struct Field {
    uint32_t Header::*member = nullptr; // null for a reserved one
    uint32_t newest = anyValue;

    bool SceneSettings::*setting = nullptr; // in place of a member
    bool anyIsOn = false; // else only 1: older programs left anything in the bytes that were free
};

// clang-format off
constexpr Field words[16] = {
    {&Header::worldObjectsVersion, 2},
    {&Header::addedObjectsVersion, 1},
    {&Header::lightsVersion, 1},
    {&Header::reservedVersion},
    {&Header::texturesVersion, 2},
    {&Header::endBlockVersion},
    {&Header::solidsVersion, 1},
    {&Header::bumpMapsVersion, 1},
    {&Header::editorStateVersion, 1},
    {&Header::skeletonsVersion, 3},
    {&Header::worldPartsVersion, 3},
    {&Header::lightmapEncoding, rawRgbLightmaps},
    {&Header::boneNodesVersion},
    {&Header::skinVersion},
    {&Header::surfacesVersion, 1},
    {&Header::packMode, packedByTexels},
};
// clang-format on

constexpr Field bytes[24] = {
    {&Header::texturesAsJpeg2000},
    {&Header::lightmapsAsJpeg2000},
    {.setting = &SceneSettings::displacementMapping, .anyIsOn = true},
    {&Header::addedObjectTexts},
    {&Header::addedObjectsFormat, 2},
    {&Header::vegetalsVersion, 3},
    {&Header::coloursVersion, 1},
    {&Header::openingsVersion, 1},
    {&Header::geometryPacking, packedIndex32},
    {.setting = &SceneSettings::shadowsInLightmap},
    {.setting = &SceneSettings::treeShadows, .anyIsOn = true},
    {.setting = &SceneSettings::highPrecision, .anyIsOn = true},
    {&Header::sceneTextPresent},
    {&Header::animationVersion, 3},
    {&Header::bigTextVersion, 3},
    {&Header::userBlobPresent},
    {&Header::savedWhilePlaying},
    {&Header::addedObjectsOption},
    {&Header::lightSlotsVersion},
    {&Header::lightmapSize},
    {&Header::worldMorphFramesPresent},
};

constexpr Field lastWords[3] = {{&Header::joinsVersion, 1}, {&Header::restEntriesVersion, 1}};

uint32_t valueOf(const Header& header, Field field) {
    if (field.setting) return header.settings.*field.setting;
    return field.member ? header.*field.member : 0;
}

} // namespace

SceneFileHeader newestSceneHeader() {
    Header header;
    const auto set = [&](Field field) {
        if (field.member) header.*field.member = field.newest;
    };
    for (const Field field : words) set(field);
    for (const Field field : bytes) set(field);
    for (const Field field : lastWords) set(field);
    return header;
}

void takeSwitches(SceneSettings& settings, const SceneSettings& stored) {
    for (const Field field : bytes)
        if (field.setting) settings.*field.setting = stored.*field.setting;
}

void writeSceneHeader(BlockStream& out, const SceneFileHeader& header) {
    writeBlockStreamField(out, magic, magicSize);
    writeBlockStreamField(out, header.headerText, textSize);
    for (const Field field : words) writeBlockStreamU32(out, valueOf(header, field));
    for (const Field field : bytes)
        writeBlockStreamU8(out, static_cast<uint8_t>(valueOf(header, field)));
    for (const Field field : lastWords) writeBlockStreamU32(out, valueOf(header, field));
}

Result<SceneFileHeader> readSceneHeader(BlockStreamReader& in) {
    if (readBlockStreamField(in, magicSize) != magic) return refused("this is no scene file.");
    Header header;
    header.headerText = readBlockStreamField(in, textSize);
    bool known = true;
    const auto take = [&](Field field, uint32_t value) {
        if (field.member) header.*field.member = value;
        if (field.setting) header.settings.*field.setting = field.anyIsOn ? value != 0 : value == 1;
        if (field.newest != anyValue && value > field.newest) known = false;
    };
    for (const Field field : words) take(field, readBlockStreamU32(in));
    for (const Field field : bytes) take(field, readBlockStreamU8(in));
    for (const Field field : lastWords) take(field, readBlockStreamU32(in));
    if (in.failed) return refused("the file ends in its header.");
    if (!known) return refused("the header names a version that this program does not know.");
    return header;
}

} // namespace korvane
