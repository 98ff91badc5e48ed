#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "display/entity_image.h"
#include "foundation/this_game.h"

class TintManager;

// Most agents share the images of a file, and a tint changes only how theirs are drawn. An agent,
// or one part of it, can have images for itself instead, which change without others noticing.

void TintAsDrawn(EntityImage& image, const TintManager* tint);
void TintOwnImages(EntityImage& image, const TintManager& tint);

// Each makes what is to take the place of a picture: it goes on as that one did, with the same
// effects. The first has a copy of the current image alone, or of all.
std::unique_ptr<EntityImage> MakeOwnImages(const EntityImage& old, bool onlyCurrentFrame);
std::unique_ptr<EntityImage> MakeSharedImages(const EntityImage& old);

// Worlds also tell who owns the images, but the picture itself knows better: old ones hold a tinted
// picture as one with images of its own.
template <class Record>
void DescribeImageOwner(Record& r, const EntityImage* image) {
    bool ownImages = image && image->HasOwnImages();
    r.Since(ArchiveVersion::OwnImages).Int(ownImages);
}

// Old worlds of one dialect keep the tint of a picture beside it: the number of one of the world's
// tints, or -1 and five values.
using OldTint = std::array<std::int32_t, 6>;
void ApplyOldTint(EntityImage& image, const OldTint& tint);

template <class Record>
void DescribeOldTint(Record& r, EntityImage* image) {
    if (thisGame.dialect != Dialect::DirectDisplay || r.Version() >= ArchiveVersion::Effects)
        return;
    OldTint tint{-1, -1, -1, -1, -1, -1};
    for (std::int32_t& value : tint)
        r.Int(value);
    if (Record::Reading() && image) ApplyOldTint(*image, tint);
}
