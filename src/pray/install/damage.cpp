#include "pray/install/damage.h"

#include <sstream>

#include "foundation/directory_manager.h"
#include "foundation/strings.h"
#include "heredity/genome.h"
#include "images/bytes.h"
#include "sound/sound_wave.h"

namespace {

bool HoldsCreature(const std::string& content) {
    try {
        Genome genome = Genome::FromContent(content, {});
        const auto has = [&genome](GeneKind kind) {
            genome.Rewind();
            return genome.SeekGene(kind, true);
        };
        return has(Genes::genus) && has(Genes::lobe);
    } catch (const BasicException&) {
        return false;
    }
}

// Two joints for each of the sixteen pictures of a limb; other parts have more.
bool HoldsJoints(const std::string& content) {
    std::istringstream stream(content);
    int count = 0;
    for (int number = 0; stream >> number;)
        ++count;
    return count >= 64;
}

}  // namespace

bool IsDamaged(const std::string& name, std::int32_t directoryKind, const std::string& content) {
    const std::string extension = LowerCased(GetFileExtension(name));
    if (directoryKind == DirectoryKind::Genetics && extension == "gen") return !HoldsCreature(content);
    if (directoryKind == DirectoryKind::BodyData && extension == "att")
        return !HoldsJoints(content);
    if (directoryKind != DirectoryKind::Sounds) return false;
    if (extension == "wav") return !LoadSound(AsBytes(content));
    if (extension == "mid") return !content.starts_with("MThd");
    // An index stands before the music.
    return extension == "mng" && content.size() < 12;
}
