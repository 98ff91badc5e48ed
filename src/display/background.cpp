#include "display/background.h"

#include <algorithm>
#include <set>
#include <utility>

#include "display/display_engine.h"
#include "foundation/error_message.h"
#include "foundation/exception.h"
#include "foundation/this_game.h"
#include "images/gallery.h"
#include "images/shared_gallery.h"

namespace {

int FloorDivide(int a, int b) {
    return a / b - (a % b < 0 ? 1 : 0);
}

}  // namespace

Background::~Background() {
    ReleaseGallery();
}

bool Background::SetGallery(const std::string& path) {
    if (path.empty()) return false;
    if (gallery && gallery->name == path) return true;
    Gallery* wanted = nullptr;
    try {
        wanted = SharedGallery::GetGallery(path, true);
    } catch (const BasicException& error) {
        // A metaroom whose picture is gone is still a place to be. Once is enough to tell.
        static std::set<std::string> told;
        if (told.insert(path).second) {
            ErrorMessageHandler::ShowException(error, "Background::SetGallery");
        }
    }
    if (!wanted) return false;
    SharedGallery::Release(std::exchange(gallery, wanted));
    return true;
}

void Background::ReleaseGallery() {
    SharedGallery::Release(std::exchange(gallery, nullptr));
}

bool Background::HasImages() const {
    return gallery && gallery->HasImages();
}

void Background::UpdateSize() {
    if (!HasImages()) return;
    tileColumns = static_cast<int>(gallery->widthInTiles);
    tileRows = static_cast<int>(gallery->heightInTiles);
    const Bitmap* first = gallery->GetCount() > 0 ? gallery->GetBitmap(0) : nullptr;
    const int fullWidth = first ? tileColumns * first->width : 0;
    const int fullHeight = first ? tileRows * first->height : 0;
    if (sizeFromGallery) {
        width = fullWidth;
        height = fullHeight;
        return;
    }
    width = requestedWidth;
    height = requestedHeight;
    if (limitToGallery && thisGame.dialect != Dialect::DirectDisplay) {
        width = std::min(width, fullWidth);
        height = std::min(height, fullHeight);
    }
}

Point Background::GetViewSize() const {
    const DisplayEngine& engine = DisplayEngine::Instance();
    return LimitView({engine.GetViewWidth(), engine.GetViewHeight()});
}

Point Background::LimitView(Point size) const {
    if (width != 0 && !wrap) size.x = std::min(size.x, width);
    if (height != 0) size.y = std::min(size.y, height);
    return size;
}

void Background::Render() {
    if (!HasImages() || tileColumns == 0) return;
    DisplayEngine& engine = DisplayEngine::Instance();
    const Point limit = GetViewSize();
    const int repeat = period > 0 ? period : width;
    const int tilesInPeriod = wrap && repeat > 0 ? (repeat + TileSize - 1) / TileSize : 0;
    const int firstColumn = FloorDivide(viewPosition.x, TileSize);
    const int firstRow = FloorDivide(viewPosition.y, TileSize);

    int row = firstRow;
    for (int y = firstRow * TileSize - viewPosition.y; y < limit.y; y += TileSize, ++row) {
        if (row < 0 || row >= tileRows) continue;
        int column = firstColumn;
        int tileWidth = TileSize;
        for (int x = firstColumn * TileSize - viewPosition.x; x < limit.x;
             x += tileWidth, ++column) {
            int tile = column;
            if (tilesInPeriod > 0) {
                tile = column - FloorDivide(column, tilesInPeriod) * tilesInPeriod;
                tileWidth = std::min(TileSize, repeat - TileSize * tile);
            }
            if (tile < 0 || tile >= tileColumns) continue;
            const auto index = static_cast<std::uint32_t>(tile * tileRows + row);
            if (index >= gallery->GetCount()) continue;
            engine.CountBackgroundTile();
            engine.DrawBitmap({x, y}, *gallery->GetBitmap(index));
        }
    }
}
