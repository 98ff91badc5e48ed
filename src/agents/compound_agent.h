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
    void MoveTo(Vector2 corner) override;

    // ---- Parts ----------------------------------------------------------------------------------

    // Null when there is none of that number.
    CompoundPart* GetPart(std::int32_t number) const;
    // False when the number is out of range or taken.
    bool AddPart(std::int32_t number, std::unique_ptr<CompoundPart> part);
    void RemovePart(std::int32_t number);  // nothing for part 0
    static constexpr std::int32_t highestPart = 10000;
    std::int32_t CountPartNumbers() const { return static_cast<std::int32_t>(parts.size()); }
    // The number behind this one that has a part, or -1.
    std::int32_t FindNextPart(std::int32_t number) const;
    // The highest number whose box holds the point, or -1. Pixels don't count.
    std::int32_t FindPartAt(Vector2 point) const;
    std::int32_t GetPartNumber(const CompoundPart& part) const;

    // ---- Messages -------------------------------------------------------------------------------

    // Buttons and texts deal with clicks themselves: on those it is -1.
    std::int32_t NextClickAction(Vector2 point) override;
    void HandleOtherMessage(const WorldMessage& message) override;

    // ---- Picture --------------------------------------------------------------------------------

    EntityImage* GetMainImage() const override { return GetPartImage(0); }
    EntityImage* GetPoseImage() const override { return GetPartImage(0); }
    EntityImage* GetPartImage(std::int32_t part) const override;
    void ChangeImages(std::int32_t part, const ImageChange& change) override;
    bool IsValidPart(std::int32_t part) const override { return GetPartImage(part) != nullptr; }
    float GetPhysicalWidth(std::int32_t part) const override;
    float GetPhysicalHeight(std::int32_t part) const override;
    bool SetAnimation(const std::vector<std::uint8_t>& frames, std::int32_t part) override;
    void ChangeGallery(const FilePath& file, std::int32_t firstImage, std::int32_t part) override;
    void UncloneImage(std::int32_t part) override;
    // Only until the next update: scripts that move a line draw it anew at every tick.
    void DrawLine(Vector2 from, Vector2 to, const LineStyle& style) override;
    bool IsOnScreen() const override;
    bool HitTest(Vector2 point, bool forcePixels) const override;
    bool SetTransparencyAware(bool on, std::int32_t part) override;

    // ---- Effects --------------------------------------------------------------------------------

    void ApplyTint(const TintManager* tint, std::int32_t part, bool onlyCurrentFrame) override;
    void GetShader(std::string& name, ShaderParams* params, std::int32_t part) const override;
    std::int32_t GetShaderBleed(std::int32_t part) const override;
    bool HasShader() const override;
    // Each part is turned by its own flag as well.
    void SetMirrored(bool on) override;
    void SetFlipped(bool on) override;

    // ---- Planes ---------------------------------------------------------------------------------

    std::int32_t GetPlane(std::int32_t part) const override;
    void SetPlane(std::int32_t plane, std::int32_t part) override;
    std::int32_t GetStoredPlane() const override { return ownPlane; }
    void ApplyPlane(std::int32_t plane) override;
    void SetImageScreenLayer(ScreenLayer layer) override;

    PERSISTENT_MEMBERS(CompoundAgent)
    bool NeedsExtendedExport() const override;

protected:
    bool StepAnimation() override;
    // For kinds that have no part 0 yet, or none at all.
    CompoundAgent(const Classifier& type, std::uint32_t id);
    // The last steps of construction, when part 0 is there.
    void TakePrincipalPart(std::unique_ptr<CompoundPart> part, std::int32_t plane);

    std::vector<std::unique_ptr<CompoundPart>> parts;  // by number, with null for the missing
    std::int32_t ownPlane = 0;  // taken again when nobody carries the agent any more
};
