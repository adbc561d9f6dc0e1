// How the built-in sources are put together. Only their own files include this.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "effects/builtin_scripts.h"

namespace korvane {

struct ScriptPiece {
    std::string_view name, text;
};
using ScriptPieces = std::vector<ScriptPiece>;

// Each line "@name" becomes the text of that piece, in which others may stand: of the first in
// `pieces`, or else of the shared one.
std::string expandScript(std::string_view text, const ScriptPieces& pieces = {});
ScriptPieces operator+(ScriptPieces pieces, const ScriptPieces& more);

// Sources of which there are variants, with some pieces of their own.
std::string bumpScript(const ScriptPieces& variant = {});
std::string bumpedLightScript(const ScriptPieces& variant = {});
const ScriptPieces& lightPieces();

std::string particleScript(const ScriptPieces& variant = {});

// Fills the places of the sources that only programs on the engine draw with.
void addScriptsForPrograms(BuiltinEffectScripts& scripts);

} // namespace korvane
