#include "editor/command_ids.h"

#include <iterator>

namespace korvane {
namespace {

using Id = CommandId;

constexpr Id numberedCommands[] = {
    Id::loadBank1,
    Id::loadBank2,
    Id::loadBank3,
    Id::loadBank4,
    Id::setTexture,
    Id::compileMetaballs,
    Id::pasteBoneKeys,
    Id::selectWorldByName,
    Id::exportBoneTree,
    Id::importBoneTree,
    Id::center,
    Id::bound,
    Id::duplicate,
    Id::detach,
    Id::invertNormals,
    Id::optimize,
    Id::apply,
    Id::booleanAdd,
    Id::booleanSub,
    Id::merge,
    Id::booleanSplit,
    Id::linear,
    Id::linearApprox,
    Id::linearMesh,
    Id::smoothNormals,
    Id::tesselate,
    Id::tesselateRound,
    Id::bevel,
    Id::reduce,
    Id::tutorials,
    Id::nothingToDo,
    Id::website,
    Id::extrudeFaces,
    Id::importAnimation,
    Id::exportAnimation,
    noCommand,
    Id::flatten,
    Id::help,
    Id::calculateScriptAnimation,
};

constexpr int64_t idCount = 65536;

} // namespace

CommandId commandOfNumber(int64_t number) {
    if (number >= firstCommandNumber) return Id((number - firstCommandNumber) % idCount);
    const bool listed = number >= 0 && number < std::ssize(numberedCommands);
    return listed ? numberedCommands[number] : noCommand;
}

} // namespace korvane
