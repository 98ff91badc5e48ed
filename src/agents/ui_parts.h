#pragma once

#include <cstdint>
#include <vector>

#include "agents/compound_part.h"
#include "foundation/agent_handle.h"

struct WorldMessage;

// Parts that players use: they react to the hand, or show what scripts tell them.

// Animates while the hand is over it, and sends its agent a message when it is clicked.
class UIButton : public CompoundPart {
public:
    UIButton() { partFlags = plain | takesMessages | button; }
    UIButton(const PartPicture& picture, std::int32_t imageCount);

    bool SetAnimation(const std::vector<std::uint8_t>& frames) override;
    bool Animate() override;
    void HandleMessage(const WorldMessage& message) override;

    PERSISTENT_MEMBERS(UIButton)

    std::int32_t messageId = 0;
    bool hitOnOpaquePixels = false;
    std::vector<std::uint8_t> hoverAnimation;  // empty: it doesn't mind the hand

private:
    bool IsUnderPointer() const;

    std::vector<std::uint8_t> normalAnimation;  // taken up again when the hand has gone
    bool isHovering = false;
};

// A part with a picture of its own over the image, which it draws into.
class UIPartWithClonedImage : public CompoundPart {
public:
    UIPartWithClonedImage() = default;
    explicit UIPartWithClonedImage(const PartPicture& picture);

    void ApplyTint(const TintManager* tint, bool onlyCurrentFrame) override;

    PERSISTENT_MEMBERS(UIPartWithClonedImage)

protected:
    // Null when there is nothing to draw into.
    Bitmap* GetCanvas() const;
};

// Lines of values that move to the left as new ones come.
class UIGraph : public UIPartWithClonedImage {
public:
    UIGraph() { partFlags = plain | takesMessages | graph; }
    // Each line keeps that many values.
    UIGraph(const PartPicture& picture, std::int32_t sampleCount);

    // The minimum is drawn at the bottom, the maximum at the top.
    void AddLine(std::uint8_t red, std::uint8_t green, std::uint8_t blue, float minimum,
                 float maximum);
    // The value for the last line shows those of all. Nothing for a line that isn't there.
    void AddValue(std::int32_t line, float value);

    PERSISTENT_MEMBERS(UIGraph)

private:
    struct GraphLine {
        std::uint8_t red = 0;
        std::uint8_t green = 0;
        std::uint8_t blue = 0;
        float minimum = 0;
        float maximum = 0;
        std::vector<float> values;  // a ring of as many as there are samples
        std::int32_t writePosition = 0;
        bool isFull = false;
    };
    void Draw();
    void DrawGraphLine(const GraphLine& line, Bitmap& canvas) const;

    std::vector<GraphLine> lines;
    std::int32_t sampleCount = 0;
    static constexpr std::int32_t mostSamples = 1 << 20;  // far more than there are pixels
};

// Only worlds of old hold such a part. It shows its two images and does nothing.
class UIGenerative : public UIPartWithClonedImage {
public:
    UIGenerative() { partFlags = plain | generative; }
    const char* GetClassName() const override { return "UIGenerative"; }
};

// Where an agent points at the part: the hotspot of a hand, the place of any other agent.
Vector2 GetPointOn(const CompoundPart& part, const AgentHandle& agent);
// The sender of a left click on the agent of a part; null when the message is none.
AgentHandle GetClicker(const WorldMessage& message);
