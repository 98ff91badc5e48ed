#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "creature/creature.h"

struct BestNeighbour;

// A creature whose body is that of any compound agent: what it looks like and how it gets about is
// up to its scripts.
class CreatureAgent : public Creature {
public:
    CreatureAgent() = default;  // for the archive
    // Still without a genome. Doesn't throw: what goes wrong stands in constructionError.
    CreatureAgent(std::uint32_t id, const FilePath& gallery, std::int32_t imageCount,
                  std::int32_t firstImage, std::int32_t plane)
        : Creature(id, gallery, imageCount, firstImage, plane) {}

    bool CanSee(const AgentHandle& other) override;
    float DistanceToAgent(const AgentHandle& other) override;
    bool ApproachIt(bool towards) override;

    // Scripts of creatures ask for poses that this body may not have. They are passed over.
    bool SetPose(std::int32_t pose, std::int32_t part) override;
    bool SetAnimation(const std::vector<std::uint8_t>& frames, std::int32_t part) override;
    std::string GetPartGalleryName(std::int32_t part) const override;

    const char* GetClassName() const override { return "CreatureAgent"; }
    bool Write(VivarionsArchive& archive) override;
    bool Read(VivarionsArchive& archive) override;

private:
    BestNeighbour FollowSmell(std::int32_t room, bool towards);
};
