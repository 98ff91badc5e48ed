#pragma once

#include <memory>

#include "display/entity_image.h"
#include "foundation/app_state.h"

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
    r.Since(32).Int(ownImages);
}

// Old worlds of one dialect hold a tint of their own, which nobody ever set.
template <class Record>
void SkipOldTint(Record& r) {
    if (appState.dialect != Dialect::DirectDisplay || r.Version() > 41) return;
    for (int i = 0; i < 6; ++i) {
        std::int32_t none = -1;
        r.Int(none);
    }
}
