#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// The parts of a creature's body, in the order that files, genes and scripts count them by.
namespace BodyPartNumber {
enum : std::int32_t {
    head,
    body,
    leftThigh,
    leftShin,
    leftFoot,
    rightThigh,
    rightShin,
    rightFoot,
    leftHumerus,
    leftRadius,
    rightHumerus,
    rightRadius,
    tailRoot,
    tailTip,
    leftEar,
    rightEar,
    hair,
    count
};
}

// Whose looks a body part has. Numbers beyond what file names can say wrap round.
struct PartLook {
    std::int32_t part = 0;
    std::int32_t genus = 0;
    std::int32_t gender = 1;  // 1 male, 2 female
    std::int32_t age = 0;     // the stage of life
    std::int32_t variant = 0;
};

// A file that is there, as its name tells: "a04b" is the head of a male of genus 0 at age 4, of
// variant 1. False when there is none.
struct BodyPartFileKey {
    char part = 0;  // 'a' is part 0
    char genusAndGender = 0;
    char age = 0;
    std::uint8_t variant = 0;

    explicit operator bool() const { return part != 0; }
    auto operator<=>(const BodyPartFileKey&) const = default;
};

// Finds the pictures, joints and clothes of body parts. Rarely is there a file for every age, sex
// and variant of a breed, so whoever asks for one gets the nearest: the genus counts most, then the
// variant, the gender and the age, and what is lower is nearer than what is higher.
//
// What was found is remembered until files are installed. Main thread only.
class BodyPartFiles {
public:
    static BodyPartFileKey FindBestMatch(const PartLook& look, std::string_view extension,
                                         std::int32_t directoryKind);
    // Among the pictures of all formats, the best of those that are as near. The extension becomes
    // that of the file. Clothes have a file for each of their galleries, counted from 0.
    static BodyPartFileKey FindBestMatchAmong(const PartLook& look, std::int32_t directoryKind,
                                              std::string& extension,
                                              std::optional<std::int32_t> overlayGallery = {});
    static void ClearCaches();
};

// The name without an extension, as scripts see it.
std::string MakeBodyPartStem(BodyPartFileKey key);
std::string MakeBodyPartFileName(BodyPartFileKey key, std::string_view extension,
                                 std::optional<std::int32_t> overlayGallery = {});
// The same with the folder where the file is; the main one when it is nowhere.
std::string FindBodyPartFile(BodyPartFileKey key, std::string_view extension,
                             std::int32_t directoryKind);
