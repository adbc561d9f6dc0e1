// The two readers behind `readMusicModule`.
#pragma once

#include "sound/music_module.h"

namespace korvane {

bool isXmModuleFile(ByteView file);
Result<MusicModule> readXmModule(ByteView file);
Result<MusicModule> readModModule(ByteView file);

} // namespace korvane
