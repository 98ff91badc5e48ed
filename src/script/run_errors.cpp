#include <algorithm>
#include <array>
#include <ostream>

#include "foundation/catalogue.h"
#include "script/vexo_machine.h"

namespace {

constexpr std::array<const char*, 21> builtInTexts = {
    "Value is not a list",
    "Index number outside list",
    "List is empty",
    "ELST loop variable cannot be the list being iterated",
    "Cannot send a list or blob over the network with NET: WRIT",
    "Cannot store a popped value inside the list it came from",
    "List has too many elements",
    "List is nested too deeply",
    "The list element or named variable being accessed was freed by VEXO run while evaluating "
    "another operand",
    "Animation range pose %d is out of range - poses must be between 0 and 254",
    "Animation range has too many frames - the maximum is %d",
    "List length cannot change during ELST iteration. Add or remove items by building a new list",
    "Shader '%s' not found in the Shaders directory",
    "Shader parameter list has too many elements. Maximum 64",
    "Shader '%s' failed to load. The pack is corrupt, incompatible, or unusable by this renderer",
    "Shader '%s' reads the scene (QVSHAD_SCENE). Fullscreen shaders already have the entire scene "
    "by default",
    "Value is not a blob",
    "Cannot store a creature in a blob",
    "Blob data is corrupt, empty, or from an incompatible engine version",
    "Malformed list text at character %d - %s",
    "List text cannot hold %s"};

}  // namespace

std::string VEXOMachine::RunErrorText(RunError error) {
    const int place = static_cast<int>(error);
    constexpr int firstBuiltIn = static_cast<int>(RunError::NotList);
    if (place < firstBuiltIn) return Catalogue::Instance().Get("vexo", place);
    return builtInTexts[static_cast<std::size_t>(place - firstBuiltIn)];
}

std::string VEXOMachine::NetErrorText(NetRunError error) {
    return Catalogue::Instance().Get("net_parlix", static_cast<int>(error));
}

void VEXOMachine::ErrorExcerpt(std::ostream& stream, std::int32_t position,
                               const std::string& source) {
    constexpr std::size_t before = 20;
    constexpr std::size_t length = 50;
    const auto mark = static_cast<std::size_t>(std::max(position, 0));
    const std::size_t start = mark < before ? 0 : mark - before;
    const bool whole = source.size() < start + length;
    const std::size_t end = whole ? source.size() : start + length;
    const std::string after = source.substr(mark, end - mark);  // throws when it lies outside
    stream << (mark < before ? " [" : " ... ") << source.substr(start, mark - start) << "{@}"
           << after << (whole ? "]" : " ... ");
}
