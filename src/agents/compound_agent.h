#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "agents/agent.h"
#include "agents/compound_part.h"

// An agent made of numbered parts, each an image at a place of its own. Part 0 is there from the
// beginning to the end: the agent has its size and its plane, and it stands for the agent wherever
// one image does.
//
// Operations with a part number do nothing for a part that isn't there. For -1, those that change
// how parts are drawn act on all of them, and those that ask, on part 0.
class CompoundAgent : public Agent {
public:
    CompoundAgent();  // for the archive
    // Doesn't throw: what goes wrong stands in constructionError. An image count of 0 takes the
    // rest of the gallery.
    CompoundAgent(const Classifier& type, std::uint32_t id, const FilePath& gallery,
                  std::int32_t imageCount, std::int32_t firstImage, std::int32_t plane);

    void Trash() override;
    void Update() override;
    void MoveTo(Vector2 corner) override;

    // ---- Parts ----------------------------------------------------------------------------------

    // Null when there is none of that number.
    CompoundPart* GetPart(std::int32_t number) const;
    // False when the number is out of range or taken.
    bool AddPart(std::int32_t number, std::unique_ptr<CompoundPart> part);
    static constexpr std::int32_t highestPart = 10000;

    // ---- Picture --------------------------------------------------------------------------------

    EntityImage* GetMainImage() const override { return GetPartImage(0); }
    EntityImage* GetPoseImage() const override { return GetPartImage(0); }
    EntityImage* GetPartImage(std::int32_t part) const override;
    void ChangeImages(std::int32_t part, const ImageChange& change) override;
    bool IsValidPart(std::int32_t part) const override { return GetPartImage(part) != nullptr; }

    std::int32_t GetPlane(std::int32_t part) const override;
    void SetPlane(std::int32_t plane, std::int32_t part) override;
    std::int32_t GetStoredPlane() const override { return ownPlane; }
    void ApplyPlane(std::int32_t plane) override;
    void SetImageScreenLayer(std::int32_t layer) override;

    PERSISTENT_MEMBERS(CompoundAgent)

protected:
    // For kinds that have no part 0 yet, or none at all.
    CompoundAgent(const Classifier& type, std::uint32_t id);
    // The last steps of construction, when part 0 is there.
    void TakePrincipalPart(std::unique_ptr<CompoundPart> part, std::int32_t plane);

    std::vector<std::unique_ptr<CompoundPart>> parts;  // by number, with null for the missing
    std::int32_t ownPlane = 0;  // taken again when nobody carries the agent any more
};
