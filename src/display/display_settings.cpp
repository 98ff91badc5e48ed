/*
 * Turns the entries of the player's configuration into one DisplaySettings value. Small readers
 * bring numbers into the range that the engines expect, and Read calls them in a single pass,
 * converts units and reports a few choices to the console. The gain of the picture tube comes
 * last, since without an entry of its own it is computed from the scanlines and the mask.
 */
#include "display/display_settings.h"

#include <algorithm>
#include <limits>
#include <string>
#include <string_view>

#include "display/console.h"
#include "foundation/configurator.h"
#include "foundation/numbers.h"
#include "foundation/player_settings.h"
#include "foundation/strings.h"

namespace {

bool IsOn(std::string_view key) {
    return ReadIntegerSetting(key) != 0;
}

// A negative entry counts as 0. The casts to unsigned types in Read rely on it: -1 would become a
// huge number there.
int ReadAmount(std::string_view key) {
    return std::max(ReadIntegerSetting(key), 0);
}

float ReadShare(std::string_view key) {
    return std::clamp(ReadFloatSetting(key), 0.0f, 1.0f);
}

float ReadScale(std::string_view key) {
    return ReadFloatSetting(key, std::numeric_limits<float>::min());  // more than 0
}

// Both 0 and negative entries give the fallback: a minimum width of -5 becomes 800.
int ReadAmountOr(std::string_view key, int otherwise) {
    const int amount = ReadAmount(key);
    return amount > 0 ? amount : otherwise;
}

ScaleMethod ReadScaleMethod() {
    const std::string name = LowerCased(Configurator::User().GetString("ScaleMethod"));
    if (name.empty()) return ScaleMethod::PixelArt;
    ScaleMethod method = ScaleMethod::PixelArt;
    if (name == "nearest") {
        method = ScaleMethod::Nearest;
    } else if (name == "linear") {
        method = ScaleMethod::Linear;
    } else if (name != "pixelart") {
        PrintError("Unrecognised ScaleMethod \"", name,
                   "\" - expected nearest, linear or pixelart; using pixelart");
    }
    PrintInfo("World scale filter: ", name);
    return method;
}

// What brings the average brightness back.
float GainFor(float scanlines, float mask) {
    // Full scanlines take away half of the light, a full mask two thirds. Scanlines 0.4 and mask
    // 0.3 leave 0.8 * 0.8 = 0.64, so the gain is 1 / 0.64 - 1, about 0.56.
    const float left = (1 - 0.5f * scanlines) * (1 - 2 * mask / 3);
    return left > 0.01f ? 1 / left - 1 : 0;
}

}  // namespace

DisplaySettings DisplaySettings::Read() {
    DisplaySettings s{};
    const std::string resolution = Configurator::User().GetString("FullscreenResolution");
    // "1920x1080" gives 1920 and 1080. Without a lower-case x the size stays 0, 0.
    if (const std::size_t x = resolution.find('x'); x != std::string::npos) {
        const std::string_view text = resolution;
        s.fullscreenResolution = {ToInt32(text.substr(0, x)), ToInt32(text.substr(x + 1))};
    }
    s.displayScale = ReadScale("DisplayScale");
    s.scaleMethod = ReadScaleMethod();
    s.interfaceScale = ReadScale("InterfaceScale");
    s.interfaceMinimum = {ReadAmountOr("InterfaceMinimumWidth", 800),
                          ReadAmountOr("InterfaceMinimumHeight", 600)};
    s.lockResolution = IsOn("LockResolution");
    s.vsync = IsOn("VSync");
    s.hardware = IsOn("GPURendering");
    // Widened before the shift, because 2048 MiB in bytes no longer fits an int.
    s.zoomSurfaceCap = static_cast<std::uint64_t>(ReadAmount("MaxZoomSurfaceMiB")) << 20;
    s.evictionTimeout = static_cast<std::uint64_t>(ReadAmount("TextureEvictionTimeout")) * 1000;
    s.fullQualityZoom = IsOn("FullQualityZoom");
    if (!s.fullQualityZoom) PrintInfo("Full-quality zoom: off");
    // Limited while still signed, so that a negative entry ends at 1 page.
    s.mostAtlasPages =
        static_cast<std::size_t>(std::clamp(ReadIntegerSetting("AtlasMaxPages"), 1, 256));
    s.fullscreenShaders = IsOn("FullscreenShaders");
    s.mostFullscreenShaders = static_cast<std::size_t>(ReadAmount("FullscreenShaderLimit"));
    s.undither = !IsOn("Dithering");
    s.defringe = IsOn("Defringe");

    s.crt.on = ReadAmount("CRT") > 0;
    s.crt.scanlines = ReadShare("CRTScanlines");
    s.crt.mask = ReadShare("CRTMask");
    s.crt.vignette = ReadShare("CRTVignette");
    // An entry of 0 is respected and means no gain; a missing one is computed.
    s.crt.gain = Configurator::User().Contains("CRTGain")
                     ? ReadShare("CRTGain")
                     : std::clamp(GainFor(s.crt.scanlines, s.crt.mask), 0.0f, 1.0f);
    if (s.crt.on) {
        PrintInfo("CRT emulation enabled (scanlines ", s.crt.scanlines, ", mask ", s.crt.mask,
                  ", vignette ", s.crt.vignette, ", gain ", s.crt.gain, ")");
    }
    return s;
}
