/*
 * Looks up the table of picture formats, by a file's ending or by the codec that is wanted.
 */
#include "foundation/picture_formats.h"

#include <algorithm>

#include "foundation/strings.h"

const PictureFormat* FindPictureFormat(std::string_view fileName) {
    const std::string ending = GetFileExtension(fileName);
    // The ending must match as a whole, in either letter case: "S16" finds s16.
    const auto* const format = std::ranges::find_if(
        pictureFormats, [&](const auto& each) { return EqualsIgnoringCase(each.ending, ending); });
    return format == std::end(pictureFormats) ? nullptr : format;
}

bool HasPictureCodec(std::string_view fileName, PictureCodec codec) {
    const PictureFormat* const format = FindPictureFormat(fileName);
    return format && format->codec == codec;
}

const char* GetSpriteEnding(PictureCodec codec) {
    const auto isWanted = [&](const PictureFormat& each) {
        return each.codec == codec && each.use != PictureFormat::Backgrounds;
    };
    // Skipping backgrounds makes Pixels give "s16" and never "blk". The result is used unchecked,
    // so each codec needs a row that isn't for backgrounds alone.
    return std::ranges::find_if(pictureFormats, isWanted)->ending;
}

std::string MakeSpriteFileName(const std::string& name, PictureCodec codec) {
    return name + "." + GetSpriteEnding(codec);
}
