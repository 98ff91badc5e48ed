#pragma once

#include <cstdint>
#include <functional>
#include <memory>

#include "display/entity_image.h"
#include "foundation/geometry.h"
#include "foundation/persistent_object.h"
#include "foundation/record.h"

class CompoundAgent;
class FilePath;

// One of the images that make up a compound agent, at a place and on a plane that are relative to
// the agent's. Its agent owns it and alone moves and changes it. The kinds of parts that show more
// than one image keep the others in step with the first.
class CompoundPart : public PersistentObject {
public:
    CompoundPart() = default;
    // Throws when the gallery can't be loaded. An image count of 0 takes the rest of the gallery.
    CompoundPart(const FilePath& gallery, std::int32_t firstImage, Vector2 place,
                 std::int32_t planeOffset, std::int32_t imageCount);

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

    // The agent has moved, or the part within it.
    virtual void UpdatePosition(Vector2 agentPosition);
    virtual void SetPlane(std::int32_t principalPlane);
    virtual void SetScreenLayer(std::int32_t layer);
    // Changes the way in which the part is drawn.
    using ImageChange = std::function<void(EntityImage&)>;
    virtual void ChangeImages(const ImageChange& change);
    // One tick. False when the next ones have nothing to do either, until somebody sets an
    // animation.
    virtual bool Animate();

    PERSISTENT_MEMBERS(CompoundPart)

    CompoundAgent* owner = nullptr;
    Vector2 relativePosition;
    std::int32_t planeOffset = 0;
    bool pixelPerfect = true;  // hit tests look at pixels
    bool mirrored = false;     // turned against the agent, if that is mirrored itself
    bool flipped = false;

protected:
    std::unique_ptr<EntityImage> image;
    std::int32_t partFlags = plain;
    bool imageIsClone = false;
};
