#include "app/plugin_modules.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <utility>

#include "app/backup.h"
#include "app/editor_windows.h"
#include "app/main_window.h"
#include "core/object_kinds.h"
#include "core/object_stream.h"
#include "dialogs/modal_dialog.h"
#include "editing/edit_objects.h"
#include "editing/generated_objects.h"
#include "editing/picture_commands.h"
#include "editing/undo.h"
#include "editor/editor_state.h"
#include "editor/file_at_work.h"
#include "korvane_module.h"
#include "platform/files.h"
#include "platform/library.h"
#include "platform/program_end.h"

namespace korvane {
namespace {

constexpr size_t longestModuleName = 255;

std::vector<PluginModule> pluginModules;
PluginInterface* moduleAtWork = nullptr;

Result<void> withModule(const std::string& path,
                        const std::function<Result<void>(PluginInterface&)>& use) {
    const Result<Library> library = Library::open(path);
    if (!library) return library.refusal();
    const auto initDll = library->find<decltype(InitDLL)>("InitDLL");
    const auto freeDll = library->find<decltype(FreeDLL)>("FreeDLL");
    if (!initDll || !freeDll) return refused(path + ": InitDLL or FreeDLL is missing");

    PluginInterface* object = nullptr;
    initDll(&object);
    const PluginFunctions* f = object ? object->functions : nullptr;
    const bool whole = f && f->control && f->hasOutput && f->getName && f->run &&
                       f->getOutputKind && f->getInputKind && f->isListed;
    Result<void> done = whole ? use(*object) : refused(path + ": one of its functions is missing");
    freeDll();
    return done;
}

Result<void> registerPluginModule(const std::string& path) {
    if (const auto sound = checkEarlierStart(path); !sound)
        return refused(path + ": " + sound.reason());
    const FileAtWork note(path, FileWork::starts);
    return withModule(path, [&](PluginInterface& object) -> Result<void> {
        const char* name = object.functions->getName(&object);
        if (!name) return refused(path + ": it has no name");
        pluginModules.push_back({std::string(name).substr(0, longestModuleName), path,
                                 uint8_t(object.functions->isListed(&object)) != 0});
        return {};
    });
}

Bytes textureInputBlock(int slot) {
    const TextureSlot &texture = theScene.textureSlots[slot], &bump = theScene.bumpMapSlots[slot];
    const PluginPicture header{uint32_t(PLUGIN_TEXTURE | (bump.used ? PLUGIN_BUMP_MAP : 0)),
                               uint32_t(slot),
                               texture.width,
                               texture.height,
                               {}};
    Bytes block(sizeof header + size_t(texture.width) * texture.height * 5);
    std::memcpy(block.data(), &header, sizeof header);
    const auto heights = std::ranges::copy(texture.pixels, block.begin() + sizeof header).out;
    if (bump.width == texture.width && bump.height == texture.height)
        std::ranges::copy(bump.pixels, heights);
    return block;
}

struct PluginOutput {
    int32_t kind = 0;
    Bytes bytes{};
};

Result<void> runLoadedModule(PluginInterface& object, int textureSlot, PluginOutput& output) {
    const PluginFunctions& functions = *object.functions;
    functions.control(&object, PLUGIN_CONTROL_START);
    const bool wantsTexture = functions.getInputKind(&object) == PLUGIN_TEXTURE;
    if (wantsTexture && !isTextureUsed(textureSlot))
        return refused("it needs a texture. Click one in the strip that F1 shows.");
    const Bytes input = wantsTexture ? textureInputBlock(textureSlot) : Bytes();
    output.bytes.resize(PLUGIN_OUTPUT_SIZE);
    object.output = output.bytes.data();
    functions.run(&object, windows->mainWindow.nativeNumber(),
                  wantsTexture ? input.data() : nullptr);
    if (functions.hasOutput(&object) && object.output)
        output.kind = functions.getOutputKind(&object);
    return {};
}

Result<void> takeMesh(ByteView block) {
    BlockStreamReader reader{block};
    Result<Object> mesh = readPackedObject(reader);
    if (!mesh) return mesh.refusal();
    if (mesh->faces.empty()) return refused("its mesh has no faces");
    if (auto room = checkRoomForObject(theScene.worldObjects); !room) return room;
    const auto place = askGeneratedObjectPlacement();
    if (!place) return notDone();
    mesh->position = *place;
    mesh->rotation = {};
    mesh->attribute = kindInterior;
    return runUndoable("module", [&]() -> Result<void> {
        const auto appended = appendToScene(theScene.worldObjects, std::move(mesh));
        if (!appended) return appended.refusal();
        showNewObject(**appended);
        return {};
    });
}

Result<void> takePictureBlock(ByteView block, bool bumpMap) {
    PluginPicture header;
    std::memcpy(&header, block.data(), sizeof header);
    if (std::min(header.width, header.height) == 0 ||
        std::max(header.width, header.height) > PLUGIN_LONGEST_SIDE)
        return refused("its picture of " + std::to_string(header.width) + " x " +
                       std::to_string(header.height) + " has no size that a texture can have");
    PixelImage picture;
    picture.width = header.width;
    picture.height = header.height;
    picture.grey = bumpMap;
    picture.hasAlpha = !bumpMap;
    const ByteView texels = block.subspan(sizeof header, size_t(picture.width) * picture.height *
                                                             picture.bytesPerPixel());
    picture.pixels.assign(texels.begin(), texels.end());
    return takePicture(int(header.slot), std::move(picture));
}

Result<void> takePluginOutput(const PluginOutput& output) {
    switch (output.kind) {
    case PLUGIN_MESH: return takeMesh(output.bytes);
    case PLUGIN_TEXTURE: return takePictureBlock(output.bytes, false);
    case PLUGIN_BUMP_MAP: return takePictureBlock(output.bytes, true);
    default: return {};
    }
}

std::string messageAtWork(const PluginModule& module) {
    return "MODULE \"" + module.name +
           "\" IS AT WORK\nIf it never comes back, end the program: your work is kept.";
}

// The view has no other picture before the module comes back.
void showModuleAtWork(const PluginModule& module) {
    showViewMessage(messageAtWork(module));
    mainWindowProc({.id = WM_PAINT});
    updateWindows();
}

Result<void> runAlone(const PluginModule& module, int textureSlot, PluginOutput& output) {
    backUpNow();
    awaitBackup();
    const FileAtWork note(module.path, FileWork::runs);
    const EndSignalWatch watch;
    return withModule(module.path, [&](PluginInterface& object) {
        moduleAtWork = &object;
        Result<void> ran = runLoadedModule(object, textureSlot, output);
        moduleAtWork = nullptr;
        return ran;
    });
}

} // namespace

std::vector<std::string> scanPluginModules(const std::string& folder) {
    pluginModules.clear();
    std::vector<std::string> failures;
    for (const std::string& name : listFiles(folder, "*.so"))
        if (const auto done = registerPluginModule(absolutePath(folder + '/' + name)); !done)
            failures.push_back(done.reason());
    return failures;
}

const PluginModule* findModuleByName(const std::string& name) {
    const PluginModule* found = nullptr;
    for (const PluginModule& module : pluginModules)
        if (module.name == name) found = &module;
    return found;
}

void runPluginModule(const PluginModule& module, int textureSlot) {
    if (editor.animationPlayState) return showAnimationBusyMessage();
    releaseHeldInput();
    showModuleAtWork(module);
    PluginOutput output;
    editor.pluginRunning = true;
    Result<void> done = runAlone(module, textureSlot, output);
    editor.pluginRunning = false;
    if (editor.viewMessageText == messageAtWork(module)) showViewMessage("");
    if (done) done = takePluginOutput(output);
    editor.paintRequested = true;
    if (!done.reason().empty())
        showMessageDialog("Module \"" + module.name + "\": " + done.reason());
}

void endPluginModules() {
    if (PluginInterface* module = std::exchange(moduleAtWork, nullptr))
        module->functions->control(module, PLUGIN_CONTROL_END);
}

std::vector<std::string> listedModuleNames() {
    std::vector<std::string> names;
    for (const PluginModule& module : pluginModules)
        if (module.listed) names.push_back(module.name);
    return names;
}

void runListedModule(int entry) {
    for (const PluginModule& module : pluginModules)
        if (module.listed && entry-- == 0)
            return runPluginModule(module, editor.thumbnailTextureSlot);
}

} // namespace korvane
