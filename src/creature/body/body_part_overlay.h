#pragma once

#include <array>
#include <cstdint>
#include <set>
#include <string>

#include "foundation/record.h"

class BodyPart;

// What a body part wears: on each of four layers a set of sixteen pictures, one for every pose,
// from one of the galleries of clothes that there are for the part. Layer 0 replaces the part's own
// picture, the others are drawn over it.
class BodyPartOverlay : public PersistentObject {
public:
    static constexpr std::int32_t layerCount = 4;
    static constexpr std::int32_t all = -1;   // layers
    static constexpr std::int32_t none = -1;  // set

    struct Layers {
        std::array<std::int32_t, layerCount> set{none, none, none, none};
        std::array<std::int32_t, layerCount> gallery{};
    };

    BodyPartOverlay() = default;  // for the archive
    explicit BodyPartOverlay(BodyPart& wearer) : owner(&wearer) {}

    // Finds the clothes that fit the part's look. Nothing changes when there are none.
    void LoadLayerGallery(std::int32_t gallery);
    // Puts a set on a layer, or on all; none takes it off. True when something was put on.
    bool SetLayer(std::int32_t set, std::int32_t layer, std::int32_t gallery);
    // Shows what is worn in the part's pose.
    void ApplyToImage();
    bool IsWorn(std::int32_t layer) const { return worn.set.at(layer) != none; }
    bool IsAnythingWorn() const;
    // The set on a layer; for all layers, that of the outermost one.
    std::int32_t GetSet(std::int32_t layer) const;
    // The galleries of all that is worn or saved, and the first one.
    std::set<std::int32_t> GetGalleries() const;
    bool UsesExtraGalleries() const { return GetGalleries().size() > 1; }
    // Whether something is worn from that file, which is named as NormaliseAssetPath does.
    bool UsesFile(const std::string& name) const;

    PERSISTENT_MEMBERS(BodyPartOverlay)

    Layers worn;
    Layers saved;
    BodyPart* owner = nullptr;

private:
    std::string FindFile(std::int32_t gallery) const;

    std::string overlayName;  // means nothing here, but stays in saved worlds
};
