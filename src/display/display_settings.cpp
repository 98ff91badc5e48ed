#include "display/display_settings.h"

#include <algorithm>
#include <string>
#include <string_view>

#include "display/console.h"
#include "foundation/configurator.h"
#include "foundation/numbers.h"
#include "foundation/strings.h"

namespace {

int ReadInteger(std::string_view key, std::int32_t value) {
    Configurator::User().GetInteger(key, value);
    return value;
}

float ReadFloat(std::string_view key, float value) {
    Configurator::User().GetFloat(key, value);
    return value;
}

float ReadShare(std::string_view key, float value) {
    return std::clamp(ReadFloat(key, value), 0.0f, 1.0f);
}

void TakePositive(float wanted, float& value) {
    if (wanted > 0) value = wanted;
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
    const float left = (1 - 0.5f * scanlines) * (1 - 2 * mask / 3);
    return left > 0.01f ? 1 / left - 1 : 0;
}

}  // namespace

DisplaySettings DisplaySettings::Read() {
    DisplaySettings s;
    const std::string resolution = Configurator::User().GetString("FullscreenResolution");
    if (const std::size_t x = resolution.find('x'); x != std::string::npos) {
        const std::string_view text = resolution;
        s.fullscreenResolution = {ToInt32(text.substr(0, x)), ToInt32(text.substr(x + 1))};
    }
    TakePositive(ReadFloat("DisplayScale", 1), s.displayScale);
    s.scaleMethod = ReadScaleMethod();
    TakePositive(ReadFloat("InterfaceScale", 1), s.interfaceScale);
    if (const int width = ReadInteger("InterfaceMinimumWidth", 0); width > 0) {
        s.interfaceMinimum.x = width;
    }
    if (const int height = ReadInteger("InterfaceMinimumHeight", 0); height > 0) {
        s.interfaceMinimum.y = height;
    }
    s.lockResolution = ReadInteger("LockResolution", 0) != 0;
    s.vsync = ReadInteger("VSync", 1) != 0;
    s.hardware = ReadInteger("GPURendering", 1) != 0;
    s.zoomSurfaceCap = static_cast<std::uint64_t>(std::max(ReadInteger("MaxZoomSurfaceMiB", 0), 0))
                       << 20;
    s.evictionTimeout =
        static_cast<std::uint64_t>(std::max(ReadInteger("TextureEvictionTimeout", 120), 0)) * 1000;
    s.fullQualityZoom = ReadInteger("FullQualityZoom", 1) != 0;
    if (!s.fullQualityZoom) PrintInfo("Full-quality zoom: off");
    s.mostAtlasPages =
        static_cast<std::size_t>(std::clamp(ReadInteger("AtlasMaxPages", 16), 1, 256));
    s.fullscreenShaders = ReadInteger("FullscreenShaders", 1) != 0;
    s.mostFullscreenShaders =
        static_cast<std::size_t>(std::max(ReadInteger("FullscreenShaderLimit", 10), 0));
    s.undither = ReadInteger("Dithering", 1) == 0;
    s.defringe = ReadInteger("Defringe", 0) != 0;

    s.crt.on = ReadInteger("CRT", 0) > 0;
    s.crt.scanlines = ReadShare("CRTScanlines", s.crt.scanlines);
    s.crt.mask = ReadShare("CRTMask", s.crt.mask);
    s.crt.vignette = ReadShare("CRTVignette", s.crt.vignette);
    s.crt.gain = ReadShare("CRTGain", GainFor(s.crt.scanlines, s.crt.mask));
    if (s.crt.on) {
        PrintInfo("CRT emulation enabled (scanlines ", s.crt.scanlines, ", mask ", s.crt.mask,
                  ", vignette ", s.crt.vignette, ", gain ", s.crt.gain, ")");
    }
    return s;
}
