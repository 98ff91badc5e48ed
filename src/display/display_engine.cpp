#include "display/display_engine.h"

namespace {

// Never deleted at the end of the process: bitmaps may still give their textures back.
DisplayEngine* current = nullptr;

}  // namespace

DisplayEngine* DisplayEngine::Existing() {
    return current;
}

void DisplayEngine::Replace(std::unique_ptr<DisplayEngine> engine) {
    delete current;
    current = engine.release();
}
