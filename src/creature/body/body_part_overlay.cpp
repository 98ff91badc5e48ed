#include "creature/body/body_part_overlay.h"

#include <algorithm>

#include "creature/body/body_part.h"
#include "images/shared_gallery.h"

// The file of clothes that fits the wearer best; empty when there is none.
std::string BodyPartOverlay::FindFile(std::int32_t gallery) const {
    std::string extension;
    const BodyPartFileKey key = BodyPartFiles::FindBestMatchAmong(
        owner->look, DirectoryKind::OverlayData, extension, gallery);
    return key ? MakeBodyPartFileName(key, extension, gallery) : std::string();
}

void BodyPartOverlay::LoadLayerGallery(std::int32_t gallery) {
    const std::string file = FindFile(gallery);
    if (file.empty()) return;
    owner->SetOverlayGallery(FilePath(file, DirectoryKind::OverlayData), gallery);
}

bool BodyPartOverlay::SetLayer(std::int32_t set, std::int32_t layer, std::int32_t gallery) {
    if (layer < all || layer >= layerCount) return false;
    const std::int32_t first = std::max(layer, 0);
    const std::int32_t last = layer == all ? layerCount - 1 : layer;
    bool dressed = false;
    for (std::int32_t i = first; i <= last; ++i) {
        const auto k = static_cast<std::size_t>(i);
        if (set == none) {
            worn.set[k] = none;
            worn.gallery[k] = 0;
        } else if (owner->ShowOverlay(set, i, gallery)) {
            worn.set[k] = set;
            worn.gallery[k] = gallery;
            dressed = true;
        }
    }
    // What was hidden under it shows again.
    if (set == none) {
        owner->SetOverlayImage(EntityImage::NoImage, 0, 0);
        owner->UpdateSpriteImage();
        ApplyToImage();
    }
    return dressed;
}

void BodyPartOverlay::ApplyToImage() {
    for (std::int32_t i = 0; i < layerCount; ++i) {
        const auto k = static_cast<std::size_t>(i);
        if (worn.set[k] != none) owner->ShowOverlay(worn.set[k], i, worn.gallery[k]);
    }
}

bool BodyPartOverlay::IsAnythingWorn() const {
    return std::any_of(worn.set.begin(), worn.set.end(), [](auto set) { return set != none; });
}

std::int32_t BodyPartOverlay::GetSet(std::int32_t layer) const {
    if (layer == all) {
        const auto outermost =
            std::find_if(worn.set.rbegin(), worn.set.rend(), [](auto set) { return set != none; });
        return outermost == worn.set.rend() ? none : *outermost;
    }
    return layer >= 0 && layer < layerCount ? worn.set[static_cast<std::size_t>(layer)] : none;
}

std::set<std::int32_t> BodyPartOverlay::GetGalleries() const {
    std::set<std::int32_t> galleries{0};
    galleries.insert(worn.gallery.begin(), worn.gallery.end());
    galleries.insert(saved.gallery.begin(), saved.gallery.end());
    return galleries;
}

bool BodyPartOverlay::UsesFile(const std::string& name) const {
    const std::set<std::int32_t> galleries = GetGalleries();
    return std::any_of(galleries.begin(), galleries.end(), [&](std::int32_t gallery) {
        return NormaliseAssetPath(FindFile(gallery)) == name && !name.empty();
    });
}

template <class Record>
void BodyPartOverlay::Describe(Record& r) {
    const ArchiveVersion version = r.Version();
    PersistentObject* wearer = owner;
    r.Others(wearer);  // whoever reads it is its owner
    r.Text(overlayName);
    const bool oldVillage = HasVillageLayout(version);
    for (std::size_t k = 0; k < layerCount; ++k) {
        r.Int(worn.set[k]);
        if (oldVillage) r.Int(worn.gallery[k]);
        if (version >= ArchiveVersion::SavedClothes || oldVillage) r.Int(saved.set[k]);
        if (version >= ArchiveVersion::OverlayGalleries) r.Int(worn.gallery[k]);
        if (version >= ArchiveVersion::OverlayGalleries || oldVillage) r.Int(saved.gallery[k]);
    }
}
PERSISTENT_RECORD(BodyPartOverlay)
