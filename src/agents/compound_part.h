#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "display/entity_image.h"
#include "foundation/file_path.h"
#include "foundation/geometry.h"
#include "foundation/persistent_object.h"
#include "foundation/record.h"

class CompoundAgent;
class TintManager;
struct WorldMessage;

// What a new part shows first, and where it stands in its agent.
struct PartPicture {
    FilePath gallery;
    std::int32_t firstImage = 0;
    Vector2 place;
    std::int32_t planeOffset = 0;
};

// One of the images that make up a compound agent, at a place and on a plane that are relative to
// the agent's. Its agent owns it and alone moves and changes it.
//
// Some kinds of parts show a second picture over the first: a text, a graph. What a camera sees
// lies under it. Whatever happens to the first happens to that one too.
class CompoundPart : public PersistentObject {
public:
    CompoundPart() = default;
    // Throws when the gallery can't be loaded. An image count of 0 takes the rest of the gallery.
    explicit CompoundPart(const PartPicture& picture, std::int32_t imageCount = 0);

    // What the part is and does; bits of the flags.
    enum Flags : std::int32_t {
        plain = 1,
        takesMessages = 2,
        text = 4,
        editableText = 8,  // handles clicks itself, as buttons do
        graph = 16,
        camera = 32,
        button = 64,
        generative = 128
    };
    bool Is(std::int32_t flag) const { return (partFlags & flag) != 0; }

    EntityImage* GetImage() const { return image.get(); }
    // Where the part is hit when its pixels don't count, edges included.
    Box GetBox() const;
    bool IsHit(Vector2 point, bool byPixel) const;

    // The agent has moved, or the part within it.
    virtual void UpdatePosition(Vector2 agentPosition);
    virtual void SetPlane(std::int32_t principalPlane);
    // Changes how the part is drawn: all of its pictures, from the back to the front.
    using ImageChange = std::function<void(EntityImage&)>;
    virtual void ChangeImages(const ImageChange& change);
    virtual void ApplyTint(const TintManager* tint, bool onlyCurrentFrame);
    void UncloneImage();
    // Each flag turns the part unless its own does, too.
    void TurnWithAgent(bool agentMirrored, bool agentFlipped);
    // After one of the pictures was shown anew, which puts it in front.
    void RestoreOrder();

    // False when the animation can't be shown; the old one goes on then.
    virtual bool SetAnimation(const std::vector<std::uint8_t>& frames);
    // One tick. False when the next ones have nothing to do, until somebody starts it again.
    virtual bool Animate();
    void StartAnimating();
    // For parts that take messages. It runs no scripts.
    virtual void HandleMessage(const WorldMessage& /*message*/) {}

    PERSISTENT_MEMBERS(CompoundPart)

    CompoundAgent* owner = nullptr;
    Vector2 relativePosition;
    std::int32_t planeOffset = 0;
    bool pixelPerfect = true;  // hit tests look at pixels
    bool mirrored = false;     // turned against the agent, if that is mirrored itself
    bool flipped = false;

protected:
    // From the back to the front; either may be null.
    std::array<EntityImage*, 2> GetImages() const;

    std::unique_ptr<EntityImage> image;
    std::unique_ptr<EntityImage> secondImage;  // null for most kinds
    std::int32_t partFlags = plain;
};

// What a camera in the world sees, behind an image such as a frame.
class CameraPart : public CompoundPart {
public:
    CameraPart() { partFlags = plain | camera; }
    CameraPart(const PartPicture& overlay, Point viewSize, Point cameraSize);

    // Null when it was read from an archive that held none.
    class RemoteCamera* GetCamera() const;
    void UpdatePosition(Vector2 agentPosition) override;

    PERSISTENT_MEMBERS(CameraPart)
};
