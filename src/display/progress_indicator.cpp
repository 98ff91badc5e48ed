#include "display/progress_indicator.h"

#include <utility>

#include "display/display_engine.h"
#include "display/main_camera.h"
#include "foundation/catalogue.h"
#include "foundation/file_path.h"
#include "foundation/numbers.h"
#include "images/shared_gallery.h"
#include "map/map.h"

namespace {

constexpr const char* tag = "progress_indicators";

Gallery* pictures = nullptr;
// The loading background stands where a world will be seen again that was only written.
bool hidesWorld = false;
Point hiddenPosition;

std::int32_t Number(std::int32_t entry) {
    return ToInt32(Catalogue::Instance().Get(tag, entry));
}

// Gifts may bring another file of that name.
bool HasPictures(ProgressIndicator::Kind kind) {
    return pictures && std::cmp_less(Number(kind), pictures->GetCount()) && Number(kind) >= 0 &&
           std::cmp_less(Number(kind + 3), pictures->GetCount()) && Number(kind + 3) >= 0;
}

void ShowBackground(MainCamera& camera, ProgressIndicator::Kind kind) {
    const std::string& name = Catalogue::Instance().Get(tag, 0);
    if (name.empty()) {
        camera.needsRedraw = true;
    } else {
        hidesWorld = kind == ProgressIndicator::Writing;
        hiddenPosition = camera.GetPosition();
        camera.MoveToMetaRoom(name, {0, 0, 800, 600}, 0, 0, false);
    }
    camera.Render(0, false, true);
}

}  // namespace

void ProgressIndicator::Load() {
    if (pictures || !Catalogue::Instance().FindTag(tag)) return;
    const FilePath file(Catalogue::Instance().Get(tag, 1), DirectoryKind::Images);
    pictures = SharedGallery::GetGallery(file.GetLocation());
}

void ProgressIndicator::Unload() {
    SharedGallery::Release(pictures);
    pictures = nullptr;
}

void ProgressIndicator::Start(Kind kind, const std::string& worldName) {
    DisplayEngine& engine = DisplayEngine::Instance();
    if (!HasPictures(kind) || worldName == "Startup" || engine.IsProgressShown()) return;
    MainCamera& camera = MainCamera::Instance();
    camera.progressShown = true;
    ShowBackground(camera, kind);

    // The backdrop, in the middle where the catalogue says -1
    Bitmap& backdrop = *pictures->GetBitmap(Number(kind + 3));
    Point place = {Number(kind + 1), Number(kind + 2)};
    const Point view = camera.GetScreenSize();
    const auto middle = [&engine](int size, int otherwise, int picture) {
        const int pixels = int(float(size) * engine.GetZoom() + 0.5f);
        return ((pixels < 1 ? otherwise : pixels) - picture) / 2;
    };
    if (place.x == -1) place.x = middle(view.x, engine.GetLogicalWidth(), backdrop.width);
    if (place.y == -1) place.y = middle(view.y, engine.GetLogicalHeight(), backdrop.height);
    backdrop.position = place;
    engine.ShowBitmapNow(backdrop);

    Bitmap& bar = *pictures->GetBitmap(Number(kind));
    bar.position = {place.x + Number(kind + 4), place.y + Number(kind + 5)};
    engine.SetProgressImage(bar);
}

void ProgressIndicator::SetTotal(std::int32_t steps) {
    if (pictures && MainCamera::Instance().progressShown)
        DisplayEngine::Instance().BeginProgress(steps);
}

void ProgressIndicator::Advance(std::int32_t steps) {
    if (pictures && MainCamera::Instance().progressShown)
        DisplayEngine::Instance().AdvanceProgress(steps);
}

void ProgressIndicator::End() {
    MainCamera::Instance().progressShown = false;
    DisplayEngine::Instance().EndProgress();
    const Map* const map = Map::Current();
    const MetaRoom* const room = map ? map->GetMetaRoom(map->GetCurrentMetaRoom()) : nullptr;
    if (std::exchange(hidesWorld, false) && room) {
        MainCamera::Instance().MoveToMetaRoom(room->background, room->GetShownArea(),
                                              hiddenPosition.x, hiddenPosition.y, false);
    }
}
