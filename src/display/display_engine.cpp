#include "display/display_engine.h"

#include <cstdlib>
#include <sstream>

#include "display/console.h"
#include "display/line_pixels.h"
#include "display/sdl/sdl_display_engine.h"
#include "foundation/app_requests.h"
#include "foundation/configurator.h"
#include "images/bitmap.h"
#include "images/image_conversion.h"
#include "images/pixel.h"

namespace {

// Never deleted at the end of the process: bitmaps may still give their textures back.
DisplayEngine* current = nullptr;

std::uint32_t Expand(std::uint16_t pixel) {
    return pixel == 0 ? 0 : PackRGBA(Unpack565(pixel));
}

// The pixels of a bitmap, whichever kind they are.
struct Canvas {
    explicit Canvas(Bitmap& bitmap)
        : wide(bitmap.Is32Bit() ? bitmap.GetDecodedPixels() : nullptr),
          narrow(bitmap.Is32Bit() ? nullptr : bitmap.GetOwnPixels()) {}

    explicit operator bool() const { return wide || narrow; }
    void Set(std::size_t place, std::uint32_t widePixel, std::uint16_t narrowPixel) const {
        if (wide) {
            wide[place] = widePixel;
        } else {
            narrow[place] = narrowPixel;
        }
    }

    std::uint32_t* wide;
    std::uint16_t* narrow;
};

void MarkAsDrawn(Bitmap& bitmap) {
    bitmap.noFilter = true;
    bitmap.Changed();
}

}  // namespace

DisplayEngine::DisplayEngine() {
    const char* stats = std::getenv("K7Q_RENDER_STATS");
    renderStats = stats && *stats && *stats != '0';
}

DisplayEngine& DisplayEngine::Instance() {
    if (!current) Replace(std::make_unique<SDLDisplayEngine>());
    return *current;
}

DisplayEngine* DisplayEngine::Current() {
    return current;
}

void DisplayEngine::Replace(std::unique_ptr<DisplayEngine> engine) {
    delete current;
    TextureOwner::instance = current = engine.release();
}

void DisplayEngine::Abandon() {
    TextureOwner::instance = current = nullptr;
}

void DisplayEngine::LogRendererInfo(const std::string& remark) const {
    const auto inMiB = [](std::uint64_t bytes) { return std::to_string(bytes >> 20) + " MiB"; };
    const std::uint64_t capacity = GetVideoMemoryCapacity(), budget = GetVideoMemoryBudget();
    std::string line = std::string("Renderer backend: ") + GetBackendName();
    const std::string description = GetRendererDescription();
    if (!description.empty()) line += " [" + description + "]";
    if (capacity > 0 && !(budget > 0 && IsUnifiedMemory())) {
        line += IsUnifiedMemory() ? ", GPU-addressable capacity " : ", VRAM capacity ";
        line += inMiB(capacity);
    }
    if (budget > 0) {
        line += ", GPU memory budget " + inMiB(budget);
        if (GetVideoMemoryUsage() > 0) line += " (usage " + inMiB(GetVideoMemoryUsage()) + ")";
    }
    if (capacity == 0 && budget == 0) {
        line += ", VRAM unknown";
    } else if (!IsAdapterMatchExact()) {
        line += ", adapter match estimated";
    }
    if (IsUnifiedMemory()) line += ", unified memory";
    if (GetZoomSurfaceCap() > 0) line += ", zoom surface cap " + inMiB(GetZoomSurfaceCap());
    PrintInfo(line, remark);
}

float DisplayEngine::SaveInterfaceScale(float wanted) {
    const float scale = SetInterfaceScale(wanted);
    std::ostringstream text;
    text << scale;
    Configurator::User().Set("InterfaceScale", text.str());
    appRequests.refreshView = true;
    return scale;
}

bool DisplayEngine::SafeImageConvert(const std::string& path, const std::string& temporaryPath,
                                     int pixelFormat) {
    return ConvertImageFile(path, temporaryPath, pixelFormat,
                            UsesGPU() ? "DisplayEngine" : "SDLDisplayEngine");
}

void DisplayEngine::BlitBitmap(Bitmap& destination, Point position, Bitmap& source,
                               std::uint16_t transparentColour, std::uint16_t opaqueColour,
                               bool keepsBelow) {
    if (position.x < 0 || position.y < 0 || source.width > destination.width ||
        source.height > destination.height || position.x > destination.width - source.width ||
        position.y > destination.height - source.height) {
        return;
    }
    const Canvas target(destination);
    const std::uint32_t* wide = source.Is32Bit() ? source.GetDecodedPixels() : nullptr;
    const std::uint16_t* narrow = source.Is32Bit() ? nullptr : source.GetPixels();
    if (!target || (!wide && !narrow)) return;

    const bool silhouette = transparentColour != 0 || opaqueColour != 0;
    std::size_t from = 0;
    for (int y = 0; y < source.height; ++y) {
        std::size_t to =
            static_cast<std::size_t>(position.y + y) * static_cast<std::size_t>(destination.width) +
            static_cast<std::size_t>(position.x);
        for (int x = 0; x < source.width; ++x, ++from, ++to) {
            std::uint16_t pixel = wide ? RGBATo565(wide[from]) : narrow[from];
            if (keepsBelow && pixel == 0) continue;
            if (silhouette) pixel = pixel == 0 ? transparentColour : opaqueColour;
            target.Set(to, wide && !silhouette ? wide[from] : Expand(pixel), pixel);
        }
    }
    MarkAsDrawn(destination);
}

void DisplayEngine::DrawLineToBitmap(Bitmap& bitmap, int x1, int y1, int x2, int y2,
                                     std::uint8_t red, std::uint8_t green, std::uint8_t blue) {
    Point from = {x1, y1}, to = {x2, y2};
    if (!Rect{0, 0, bitmap.width, bitmap.height}.ClipLine(from, to)) return;
    const Canvas canvas(bitmap);
    if (!canvas) return;
    const Colour colour = LineColour(red, green, blue);
    ForEachLinePixel(from, to, [&](Point p) {
        canvas.Set(static_cast<std::size_t>(p.y) * static_cast<std::size_t>(bitmap.width) +
                       static_cast<std::size_t>(p.x),
                   PackRGBA(colour), PackRGB565(colour.red, colour.green, colour.blue));
    });
    MarkAsDrawn(bitmap);
}
