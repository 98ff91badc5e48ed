#include "agents/simple_agent.h"

#include <algorithm>

#include "agents/image_copies.h"
#include "display/cloned_entity_image.h"
#include "foundation/numbers.h"
#include "images/gallery.h"
#include "images/tint_manager.h"

namespace {

Point Rounded(Vector2 point) {
    return {ToInt32(RoundEven(point.x)), ToInt32(RoundEven(point.y))};
}

// Drops or repeats whole rows and columns, so that pictures of few pixels keep their look.
template <class Pixel>
std::unique_ptr<Pixel[]> Resample(const Pixel* pixels, Point oldSize, Point newSize) {
    const auto from = [](int place, int oldLength, int newLength) {
        return newLength < oldLength ? place * (oldLength / newLength)
                                     : place / (newLength / oldLength);
    };
    auto result = std::make_unique<Pixel[]>(static_cast<std::size_t>(newSize.x) *
                                            static_cast<std::size_t>(newSize.y));
    Pixel* next = result.get();
    for (int y = 0; y < newSize.y; ++y) {
        const Pixel* row = pixels + std::ptrdiff_t{from(y, oldSize.y, newSize.y)} * oldSize.x;
        for (int x = 0; x < newSize.x; ++x)
            *next++ = row[from(x, oldSize.x, newSize.x)];
    }
    return result;
}

void ScaleBitmap(Bitmap& bitmap, float factor) {
    const Point oldSize{bitmap.width, bitmap.height};
    constexpr int largest = 65535;
    const auto scale = [factor](int length) {
        const int scaled = TruncToInt32(static_cast<float>(length) * factor);
        return factor < 1 || length <= 0 ? scaled : scaled / length * length;
    };
    const Point newSize{scale(oldSize.x), scale(oldSize.y)};
    if (newSize.x <= 0 || newSize.y <= 0 || newSize.x > largest || newSize.y > largest) return;
    if (bitmap.Is32Bit()) {
        const std::uint32_t* pixels = bitmap.GetDecodedPixels();
        if (!pixels) return;
        auto scaled = Resample(pixels, oldSize, newSize);
        bitmap.width = newSize.x;
        bitmap.height = newSize.y;
        bitmap.SetDecodedPixels(std::move(scaled));
    } else if (const std::uint16_t* pixels = bitmap.GetPixels()) {
        auto scaled = Resample(pixels, oldSize, newSize);
        bitmap.width = newSize.x;
        bitmap.height = newSize.y;
        bitmap.SetPixels(std::move(scaled));
    }
    bitmap.Changed();
}

bool HasRoom(const Gallery& gallery, float factor) {
    PixelRoom room;
    for (std::uint32_t i = 0; i < gallery.GetCount(); ++i) {
        const Bitmap& image = *gallery.GetBitmap(i);
        if (!room.Take(TruncToInt32(static_cast<float>(image.width) * factor),
                       TruncToInt32(static_cast<float>(image.height) * factor)))
            return false;
    }
    return true;
}

}  // namespace

SimpleAgent::SimpleAgent() {
    typeBits = agentBit | simpleAgentBit;
}

SimpleAgent::SimpleAgent(const Classifier& type, std::uint32_t id, const FilePath& gallery,
                         std::int32_t imageCount, std::int32_t firstImage, std::int32_t plane,
                         bool clone)
    : SimpleAgent() {
    classifier = type;
    uniqueId = static_cast<std::int32_t>(id);
    ownPlane = plane;
    try {
        const Point place = Rounded(position);
        const auto first = static_cast<std::uint32_t>(firstImage);
        const auto count = static_cast<std::uint32_t>(imageCount);
        if (clone) {
            image =
                std::make_unique<ClonedEntityImage>(gallery, plane, place.x, place.y, first, count);
            image->ShowInMainCamera(true);
        } else {
            image = std::make_unique<EntityImage>(gallery, count, plane, place.x, place.y, first);
        }
        ResizeImageTables();
        TakeImageSize();
    } catch (const BasicException& error) {
        constructionError = error.what();
    } catch (...) {
        constructionError = "NLE0008: Unknown exception caught in simple agent constructor";
    }
}

bool SimpleAgent::StepAnimation() {
    image->StepAnimation();
    return !image->GetAnimation().empty();
}

void SimpleAgent::MoveTo(Vector2 corner) {
    Agent::MoveTo(corner);
    if (!image) return;
    const Point place = Rounded(corner);
    if (!(place == image->GetPosition())) image->SetPosition(place.x, place.y);
}

// ---- Picture ------------------------------------------------------------------------------------

std::int32_t SimpleAgent::GetPlane(std::int32_t) const {
    return image ? image->GetPlane() : 0;
}

void SimpleAgent::SetPlane(std::int32_t plane, std::int32_t) {
    ownPlane = plane;
    ApplyPlane(plane);
}

void SimpleAgent::ApplyPlane(std::int32_t plane) {
    if (image) image->SetPlane(plane);
    Agent::ApplyPlane(plane);
}

// ---- Images of its own --------------------------------------------------------------------------

void SimpleAgent::ReplaceImage(std::unique_ptr<EntityImage> replacement) {
    image = std::move(replacement);
    SetCameraShy(TestAttributes(Attribute::cameraShy) != 0);
}

bool SimpleAgent::CloneImage(bool onlyCurrentFrame) {
    if (!image) return false;
    ReplaceImage(MakeOwnImages(*image, onlyCurrentFrame));
    return true;
}

void SimpleAgent::UncloneImage(std::int32_t) {
    if (!image || !image->HasOwnImages()) return;
    ReplaceImage(MakeSharedImages(*image));
    TakeImageSize();
}

// ---- Effects ------------------------------------------------------------------------------------

void SimpleAgent::ApplyTint(const TintManager* tint, std::int32_t, bool onlyCurrentFrame) {
    if (!image) return;
    if (!onlyCurrentFrame && !image->HasOwnImages()) {
        TintAsDrawn(*image, tint);
        return;
    }
    // The images themselves change: new ones, since tints don't add up.
    image->ClearTint();
    if (!CloneImage(onlyCurrentFrame)) return;
    TakeImageSize();
    if (tint) TintOwnImages(*image, *tint);
}

// All poses at once: for good, on images of the agent's own.
void SimpleAgent::SetScaleFactor(std::int32_t pose, float factor, std::int32_t part) {
    if (pose != -1) {
        Agent::SetScaleFactor(pose, factor, part);
        return;
    }
    if (!image) return;
    const std::int32_t shownPose = image->GetPose();
    if (!CloneImage(false)) return;
    if (Gallery* gallery = image->GetGallery(); gallery && HasRoom(*gallery, factor)) {
        for (std::uint32_t i = 0; i < gallery->GetCount(); ++i)
            ScaleBitmap(*gallery->GetBitmap(i), factor);
    }
    image->SetPose(shownPose);
    TakeImageSize();
}

// ---- Saving -------------------------------------------------------------------------------------

template <class Record>
void SimpleAgent::Describe(Record& r) {
    r.Int(ownPlane);
    DescribeOldTint(r, image.get());
    DescribeImageOwner(r, image.get());
    if (r.Reading()) animated = image && !image->GetAnimation().empty();
}
DERIVED_PERSISTENT_RECORD(SimpleAgent, Agent)
