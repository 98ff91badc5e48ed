#include "net/game/received_creatures.h"

#include "foundation/md5.h"
#include "platform/durable_file.h"
#include "platform/paths.h"

namespace {

// A creature's file begins with the lives of those who travel in it. No two journeys of a creature
// give the same file, since its life tells of each.
bool IsCreature(std::string_view content) {
    return content.starts_with("PRAYGLST");
}

std::string MakeLine(std::string_view content) {
    Md5 digest;
    digest.Add(content.data(), content.size());
    std::string line;
    for (const std::uint32_t word : digest.Finish())
        line += std::to_string(word) + " ";
    return line + "\n";
}

}  // namespace

bool ReceivedCreatures::Contains(std::string_view content) const {
    std::string known;
    return IsCreature(content) && ReadWholeFile(list, known) &&
           known.find(MakeLine(content)) != known.npos;
}

void ReceivedCreatures::Add(std::string_view content) const {
    if (IsCreature(content)) AppendToFile(list, MakeLine(content));
}
