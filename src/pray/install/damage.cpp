#include "pray/install/damage.h"

#include <sstream>

#include "display/shader_pack.h"
#include "foundation/directory_manager.h"
#include "foundation/strings.h"
#include "heredity/genome.h"
#include "images/bytes.h"
#include "sound/sound_files.h"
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

// Behind four free bytes stand the place and the length of the script.
bool HoldsMusic(const std::string& content) {
    if (content.size() < 12) return false;
    const std::uint64_t place = ReadNumber<std::uint32_t>(AsBytes(content), 4);
    const std::uint64_t length = ReadNumber<std::uint32_t>(AsBytes(content), 8);
    return length > 0 && place + length <= content.size();
}

}  // namespace

bool IsDamaged(const std::string& name, std::int32_t directoryKind, const std::string& content) {
    const std::string extension = LowerCased(GetFileExtension(name));
    if (directoryKind == DirectoryKind::Genetics && extension == "gen")
        return !HoldsCreature(content);
    if (directoryKind == DirectoryKind::BodyData && extension == "att")
        return !HoldsJoints(content);
    if (directoryKind == DirectoryKind::Shaders && extension == "qvshad")
        return !ShaderPack().Parse(content).empty();
    if (directoryKind != DirectoryKind::Sounds) return false;
    if (extension == SoundEnding::wave) return !LoadSound(AsBytes(content));
    if (extension == SoundEnding::midi) return !content.starts_with("MThd");
    return extension == SoundEnding::munge && !HoldsMusic(content);
}
