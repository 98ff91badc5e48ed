// Agents that the engine makes by itself, and what happens to all of them when files change.

#include <algorithm>
#include <sstream>

#include "agents/agent_categories.h"
#include "agents/agent_manager.h"
#include "agents/compound_agent.h"
#include "agents/pointer_agent.h"
#include "agents/vehicle.h"
#include "display/main_camera.h"
#include "foundation/catalogue.h"
#include "foundation/error_message.h"
#include "foundation/file_path.h"
#include "foundation/numbers.h"
#include "foundation/random.h"
#include "images/picture_names.h"
#include "platform/paths.h"

namespace {

constexpr const char* pointerTag = "Pointer Information";

// The first numbers of a text of the catalogue; 0 for those that aren't there.
template <class... Numbers>
void ReadNumbers(int index, Numbers&... numbers) {
    std::istringstream text(Catalogue::Instance().Get(pointerTag, index));
    ((text >> numbers ? void() : void(numbers = 0)), ...);
}

}  // namespace

AgentHandle AgentManager::CreatePointer() {
    constexpr const char* context = "AgentManager::CreatePointer";
    try {
        Classifier type;
        ReadNumbers(0, type.family, type.genus, type.species);
        Vector2 hotspot;
        ReadNumbers(1, hotspot.x, hotspot.y);
        const FilePath gallery = MakeSpriteFilePath(Catalogue::Instance().Get(pointerTag, 2));
        std::int32_t imageCount = 0;
        std::int32_t firstImage = 0;
        std::int32_t blockWidth = 0;
        std::int32_t blockHeight = 0;
        if (Catalogue::Instance().GetCount(pointerTag) >= 5) {
            ReadNumbers(3, imageCount, firstImage);
            ReadNumbers(4, blockWidth, blockHeight);
        }
        auto* pointer = new PointerAgent(type, AllocateUniqueId(), gallery, imageCount, firstImage);
        const AgentHandle handle = pointer;
        if (blockWidth > 0 && blockHeight > 0) pointer->SetBlockSize(blockWidth, blockHeight, 0);
        if (!pointer->constructionError.empty()) {
            std::ostringstream report;
            report << "Pointer Agent:\nFamily: " << type.family << " Genus: " << type.genus
                   << " Species: " << type.species << "\nGallery: " << gallery.GetName() << '\n'
                   << pointer->constructionError;
            ErrorMessageHandler::NonLocalisable(report.str(), context);
            return handle;
        }
        pointer->hotspotOffset = hotspot;
        const AgentCategories& known = AgentCategories::Instance();
        if (const std::int32_t category = known.FindCategory(type); category >= 0) {
            pointer->handName = known.categories[static_cast<std::size_t>(category)].name;
        }
        Register(*pointer);
        MainCamera::Instance().pointerImage = pointer->GetMainImage();
        return handle;
    } catch (const BasicException& error) {
        ErrorMessageHandler::ShowException(error, context);
        return nullptr;
    }
}

template <class Kind>
AgentHandle AgentManager::Create(const char* kind, const char* context, const Classifier& type,
                                 const std::string& gallery, std::int32_t imageCount,
                                 std::int32_t firstImage, std::int32_t plane) {
    const FoldersAtRest rest;  // the picture is looked for in several steps
    const FilePath file = MakeSpriteFilePath(gallery);
    auto* agent = new Kind(type, AllocateUniqueId(), file, imageCount, firstImage, plane);
    AgentHandle handle = agent;
    if (agent->constructionError.empty()) {
        Register(*agent);
        return handle;
    }
    std::ostringstream report;
    report << context << "\n\n"
           << kind << ":\nFamily: " << type.family << " Genus: " << type.genus
           << " Species: " << type.species << "\nGallery: " << file.GetName()
           << " First Image: " << firstImage << " Image Count: " << imageCount
           << "\nCreated in plane: " << plane << '\n'
           << agent->constructionError;
    agent->Trash();
    throw BasicException(report.str());
}

AgentHandle AgentManager::CreateSimpleAgent(const Classifier& type, const std::string& gallery,
                                            std::int32_t imageCount, std::int32_t firstImage,
                                            std::int32_t plane) {
    return Create<SimpleAgent>("Simple Agent", "AgentManager::CreateSimpleAgent", type, gallery,
                               imageCount, firstImage, plane);
}

AgentHandle AgentManager::CreateVehicle(const Classifier& type, const std::string& gallery,
                                        std::int32_t imageCount, std::int32_t firstImage,
                                        std::int32_t plane) {
    return Create<Vehicle>("Vehicle", "AgentManager::CreateVehicle", type, gallery, imageCount,
                           firstImage, plane);
}

AgentHandle AgentManager::CreateCompoundAgent(const Classifier& type, const std::string& gallery,
                                              std::int32_t imageCount, std::int32_t firstImage,
                                              std::int32_t plane) {
    return Create<CompoundAgent>("Compound Agent", "AgentManager::CreateCompoundAgent", type,
                                 gallery, imageCount, firstImage, plane);
}

std::int32_t AgentManager::ChooseCreaturePlane(const AgentHandle& creature) const {
    constexpr std::int32_t lowest = 1000;
    constexpr std::int32_t highest = 3000;
    constexpr std::int32_t depth = 8;  // of a creature, whose parts need planes of their own
    std::vector<std::int32_t> taken;
    for (const AgentHandle& other : creatures) {
        if (other.IsLive() && !(other == creature)) {
            taken.push_back(other.GetAgentReference().GetPlane(0));
        }
    }
    for (int tries = 0; tries < 32; ++tries) {
        const std::int32_t plane = lowest + RandomGenerator::Below(highest - lowest + 1);
        const auto isNear = [plane](std::int64_t other) {
            return other >= plane && other <= plane + depth;
        };
        if (std::none_of(taken.begin(), taken.end(), isNear)) return plane;
    }
    std::sort(taken.begin(), taken.end());
    std::int64_t free = lowest;
    for (const std::int32_t other : taken) {
        if (other < free) continue;
        if (free + depth < other) break;
        free = std::int64_t{other} + 1;
    }
    return ToInt32(free);
}

void AgentManager::RebindGalleryOnAllAgents(const Gallery* gallery) {
    for (AgentWalk walk; Agent* agent = walk.Next();) {
        try {
            agent->RebindGallery(gallery);
        } catch (const std::exception&) {
            // The others are to be told all the same.
        }
    }
}

void AgentManager::GalleryReloaded(Gallery& gallery) {
    for (AgentWalk walk; Agent* agent = walk.Next();)
        agent->GalleryReloaded(gallery);
}
