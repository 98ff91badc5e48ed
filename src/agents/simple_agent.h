#pragma once

#include "agents/agent.h"

// An agent that shows one image: a range of a gallery, in poses that can be animated.
class SimpleAgent : public Agent {
public:
    SimpleAgent();  // for the archive
    // Doesn't throw: what goes wrong stands in constructionError. An image count of 0 takes the
    // rest of the gallery. With a clone, the agent has the images for itself.
    SimpleAgent(const Classifier& type, std::uint32_t id, const FilePath& gallery,
                std::int32_t imageCount, std::int32_t firstImage, std::int32_t plane,
                bool clone = false);

    void MoveTo(Vector2 corner) override;

    // Picture
    bool CloneImage(bool onlyCurrentFrame) override;
    void UncloneImage(std::int32_t part) override;
    std::int32_t GetPlane(std::int32_t part) const override;
    void SetPlane(std::int32_t plane, std::int32_t part) override;
    std::int32_t GetStoredPlane() const override { return ownPlane; }
    void ApplyPlane(std::int32_t plane) override;

    // Effects
    void ApplyTint(const TintManager* tint, std::int32_t part, bool onlyCurrentFrame) override;
    void SetScaleFactor(std::int32_t pose, float factor, std::int32_t part) override;

    PERSISTENT_MEMBERS(SimpleAgent)

private:
    void ReplaceImage(std::unique_ptr<EntityImage> replacement);
    bool StepAnimation() override;

protected:
    std::int32_t ownPlane = 0;  // taken again when nobody carries the agent any more
};
