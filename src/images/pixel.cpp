#include "images/pixel.h"

#include "display/display_engine.h"

int32_t GetDisplayPixelFormat() {
    const DisplayEngine* engine = DisplayEngine::Existing();
    return engine ? engine->GetPixelFormat() : RGB565;
}
