/*
 * Keeps the list of all drawables, finds those near a view and draws them by plane and, within a
 * plane, in the order they were added. Add and Changed merely note a drawable; Refresh files the
 * noted ones in cells before a search. RenderPass draws the world, with copies where a metaroom
 * wraps, and RenderSprites lays the interface over it through ScreenPass. Everything works on one
 * shared Tables, while each drawable's listing remembers where it stands in them, so the two must
 * change together.
 */
#include "display/draw_list.h"

#include <algorithm>
#include <cstdlib>
#include <tuple>
#include <unordered_map>
#include <vector>

#include "display/background.h"
#include "display/display_engine.h"
#include "display/wrap_copies.h"
#include "foundation/numbers.h"
#include "map/map.h"

// Drawables are filed in square cells of the world, so that a view looks only at what is near it. A
// drawable that moves is filed again only when it reaches other cells.
namespace {

// A shift instead of a size: cells are 1 << 8 = 256 pixels wide and high.
constexpr int cellShift = 8;
// Larger drawables are filed in no cell: every view looks at them.
constexpr std::int64_t mostCells = 64;

// The column goes into the upper half, the row into the lower. Without the inner casts to 32 bits
// a negative row would spill ones into the column's half. GetLook packs pairs of coordinates the
// same way.
std::uint64_t CellKey(int x, int y) {
    return static_cast<std::uint64_t>(static_cast<std::uint32_t>(x)) << 32 |
           static_cast<std::uint32_t>(y);
}

// Both edges inclusive.
Rect CellsOf(const Rect& box) {
    // The shift rounds down on both sides of 0: 300 falls in cell 1 and -1 in cell -1, so cell 0
    // isn't twice as wide as the others.
    return {std::min(box.left, box.right) >> cellShift, std::min(box.top, box.bottom) >> cellShift,
            std::max(box.left, box.right) >> cellShift, std::max(box.top, box.bottom) >> cellShift};
}

template <class Visit>
void ForEachCell(const Rect& range, Visit visit) {
    for (int y = range.top; y <= range.bottom; ++y) {
        for (int x = range.left; x <= range.right; ++x) {
            visit(CellKey(x, y));
        }
    }
}

// The drawable must be in the list, as the result of the search isn't checked. The last entry
// fills the gap, which loses the order; Sorted restores it for drawing.
void Erase(std::vector<DrawableObject*>& from, const DrawableObject* drawable) {
    const auto found = std::find(from.begin(), from.end(), drawable);
    *found = from.back();
    from.pop_back();
}

// Edges that merely touch count as meeting.
bool Meets(const Rect& box, const Rect& view) {
    return box.left <= view.right && box.top <= view.bottom && view.left <= box.right &&
           view.top <= box.bottom;
}

// Objects below all others stay in the world although they belong to the interface.
bool IsDrawnInWorld(const DrawableObject& drawable) {
    return drawable.GetScreenLayer() == ScreenLayer::World ||
           (drawable.GetScreenLayer() == ScreenLayer::Screen && drawable.plane < 0 &&
            !drawable.isCameraSprite);
}

// The shift moves the drawable to one of its copies in a wrapping world. With the view's left edge
// at 1000, a left bound of 20 and a shift of 1024, it is drawn at x = 44. A copy counts as visible
// before the test and as drawn after it.
void DrawAtOffset(const DrawableObjectHandler& view, DrawableObject& drawable, const Rect& box,
                  int shift) {
    DisplayEngine& engine = DisplayEngine::Instance();
    engine.CountVisibleObject();
    if (!Meets({box.left + shift, box.top, box.right + shift, box.bottom}, view.viewRect)) return;
    engine.CountDrawnObject();
    const Rect& bounds = drawable.Bounds();
    drawable.SetScreenPosition(
        {bounds.left + shift - view.viewRect.left, bounds.top - view.viewRect.top});
    drawable.Draw();
}

// None when they can't be told.
WrapCopies FindCopies(const DrawableObjectHandler& view, int left, int right) {
    return WrapCopies::Find(static_cast<float>(left), static_cast<float>(right),
                            static_cast<float>(view.viewRect.left),
                            static_cast<float>(view.viewRect.right),
                            static_cast<float>(view.wrapWidth))
        .value_or(WrapCopies{});
}

bool IsInAnyMetaRoom(const Rect& box) {
    // Converted before the addition, since the sum of two large coordinates could overflow an int.
    const Vector2 centre = {(static_cast<float>(box.left) + static_cast<float>(box.right)) / 2,
                            (static_cast<float>(box.top) + static_cast<float>(box.bottom)) / 2};
    return Map::Current() && Map::Current()->GetMetaRoomIDForPoint(centre) >= 0;
}

// A camera's picture is left out of its own view, which would otherwise contain itself, and out of
// remote views altogether. Remote views skip the test of the layer, so objects of the interface
// show up there unless their flags forbid it.
bool IsShownBy(const DrawableObjectHandler& view, const DrawableObject& drawable) {
    if (drawable.isCameraSprite && (view.remote || &drawable == &view.picture)) return false;
    if (view.remote) return !drawable.hiddenFromRemoteViews && !drawable.cameraShy;
    return IsDrawnInWorld(drawable);
}

// Drawables lie scattered in memory, and drawing the last frame has driven them out of the caches.
void PrefetchSprite(const DrawableObject* drawable) {
    // Six cache lines of 64 bytes. A prefetch is a mere hint and doesn't fault, even if it reaches
    // past the end of the object.
    const char* address = reinterpret_cast<const char*>(drawable);
    for (std::size_t line = 0; line < 384; line += 64) {
        __builtin_prefetch(address + line);
    }
}

// The interface over the world: each object at the scale of its layer.
class ScreenPass {
public:
    explicit ScreenPass(const DrawableObjectHandler& view) : view(view) {
        if (engine.IsCRTEnabled()) highlight = std::max(engine.GetCRTGain(), 0.0f);
        SetScale(interfaceScale);
        if (zoom != interfaceScale && view.pointer) pointerOffset = FindPointerOffset();
    }

    void Draw(DrawableObject& drawable) {
        const Rect& seen = view.viewRect;
        const Rect& bounds = drawable.Bounds();
        // The middle of the object picks a single copy, so an interface object at the seam is
        // drawn once, unlike the world's objects in RenderPass.
        const int shift = ShiftIntoView(bounds.left + (bounds.right - bounds.left) * 0.5);
        Point offset = {shift - seen.left, -seen.top};
        const bool scalesWithWorld = ScalesWithWorld(drawable.GetScreenLayer());
        if (drawable.GetScreenLayer() == ScreenLayer::Pointer) {
            offset.x += pointerOffset.x;
            offset.y += pointerOffset.y;
        }
        // It may be so far away that its own place can't be moved.
        const Point size = scalesWithWorld
                               ? Point{engine.GetViewWidth(), engine.GetViewHeight()}
                               : Point{engine.GetInterfaceWidth(), engine.GetInterfaceHeight()};
        // The screen's rectangle carried back into the world: an offset of -1000 and a width of
        // 800 give 1000 to 1800.
        const Rect screen{-offset.x, -offset.y, size.x - offset.x, size.y - offset.y};
        if (!Meets(drawable.GetBounds(), screen)) return;

        SetScale(scalesWithWorld ? zoom : interfaceScale);
        drawable.SetScreenPosition({bounds.left + offset.x, bounds.top + offset.y});
        // The flag and the highlight stay in force in the engine, so both are taken back after the
        // draw, before the next object comes.
        engine.SetDrawFlag(scalesWithWorld);
        // As bright as the world below, which the screen effect has lifted.
        const bool brighten = scalesWithWorld && highlight > 0;
        if (brighten) engine.SetAdditiveHighlight(highlight);
        drawable.Draw();
        if (brighten) engine.SetAdditiveHighlight(0);
        engine.SetDrawFlag(false);
    }

private:
    void SetScale(float wanted) {
        if (wanted == scale) return;
        scale = wanted;
        // When zoom equals the interface scale, the early return above keeps the interface's clip
        // for all layers, and the background isn't consulted.
        const Point clip =
            scale == interfaceScale ? view.interfaceSize : view.background->GetViewSize();
        engine.SetRenderScale(scale, clip.x, clip.y);
    }

    // To the copy nearest to the middle of the view, in a metaroom that wraps.
    int ShiftIntoView(double x) const {
        if (!view.wraps || view.wrapWidth < 1) return 0;
        const double centre = (static_cast<double>(view.viewRect.left) + view.viewRect.right) * 0.5;
        // With a width of 1000 and the view's middle at 2200, an object at 100 is nearest as its
        // copy at 2100, a shift of 2000.
        return RoundToInt32(ShiftToNearestCopy(x, centre, view.wrapWidth));
    }

    // The pointer is placed in world pixels, but drawn in those of the interface.
    Point FindPointerOffset() const {
        const float x = view.pointer->x + static_cast<float>(ShiftIntoView(view.pointer->x)) -
                        static_cast<float>(view.viewRect.left);
        const float y = view.pointer->y - static_cast<float>(view.viewRect.top);
        // A pointer 100 pixels into the view, at zoom 2 and interface scale 1, gets an offset of
        // 100. Drawn at 200, it covers the same spot as the world below it.
        const float ratio = zoom / interfaceScale;
        const auto limit = [](float distance) {
            // Half the range of an int, which leaves Draw room to add its own offset.
            constexpr float farAway = 1 << 30;
            return RoundToInt32(std::clamp(distance, -farAway, farAway));
        };
        return {limit(x * ratio - x), limit(y * ratio - y)};
    }

    const DrawableObjectHandler& view;
    // Must stay above the two scales, whose initialisers use it.
    DisplayEngine& engine = DisplayEngine::Instance();
    const float zoom = engine.GetZoom();
    const float interfaceScale = engine.GetInterfaceScale();
    // Differs from any real scale, so that the first SetScale reaches the engine.
    float scale = 0;
    float highlight = 0;
    Point pointerOffset;
};

}  // namespace

struct DrawList::Tables {
    // Where each object stands in the first two lists is in its listing.
    Drawables all;
    // Waiting for Refresh; the flag in the listing keeps a drawable from standing here twice.
    Drawables changed;
    // Holds no empty cells: Unfile erases a cell along with its last drawable.
    std::unordered_map<std::uint64_t, Drawables> cells;
    Drawables large;
    // Everything outside the world layer, in addition to its place in the cells or among the
    // large.
    Drawables onScreen;
    std::uint64_t nextSerial = 1;
    // The number of the latest search, stamped on what it has found.
    std::uint32_t query = 0;
    // Looked up once, when the tables are made. A value that begins with 0 makes every search go
    // through the whole list.
    const bool indexed = [] {
        const char* setting = std::getenv("K7Q_DRAW_INDEX");
        return !setting || *setting != '0';
    }();
};

DrawList::Tables& DrawList::Get() {
    // Never destroyed: drawables may go after it would.
    static Tables& tables = *new Tables;
    return tables;
}

void DrawList::Add(DrawableObject& drawable) {
    DrawableObject::Listing& listing = drawable.listing;
    if (listing.listed) return;
    Tables& tables = Get();
    listing.listed = true;
    // Sorted goes by this copy, so a new plane in the drawable alone doesn't move it in the order.
    listing.plane = drawable.plane;
    listing.serial = tables.nextSerial++;
    listing.index = static_cast<std::uint32_t>(tables.all.size());
    tables.all.push_back(&drawable);
    // Works only after listed is set, as Changed ignores drawables that aren't listed. The cells
    // follow at the next Refresh.
    Changed(drawable);
}

bool DrawList::Remove(DrawableObject& drawable) {
    DrawableObject::Listing& listing = drawable.listing;
    if (!listing.listed) return false;
    Tables& tables = Get();
    if (listing.changed) {
        // Taken off this list too, or Refresh would file a drawable that is gone. The last entry
        // moves into the gap and must learn its new index; if the drawable is itself the last, it
        // is just overwritten with itself.
        DrawableObject* last = tables.changed.back();
        tables.changed[listing.changedIndex] = last;
        last->listing.changedIndex = listing.changedIndex;
        tables.changed.pop_back();
    }
    Unfile(tables, drawable);
    DrawableObject* last = tables.all.back();
    tables.all[listing.index] = last;
    last->listing.index = listing.index;
    tables.all.pop_back();
    // Comes last, because the steps above need the old indexes and cells. If added again, the
    // drawable gets a new serial and goes behind the others of its plane.
    listing = {};
    return true;
}

// However often a drawable moves between two searches, it is filed once.
void DrawList::Changed(DrawableObject& drawable) {
    DrawableObject::Listing& listing = drawable.listing;
    if (!listing.listed || listing.changed) return;
    Drawables& changed = Get().changed;
    listing.changed = true;
    listing.changedIndex = static_cast<std::uint32_t>(changed.size());
    changed.push_back(&drawable);
}

void DrawList::Unfile(Tables& tables, DrawableObject& drawable) {
    DrawableObject::Listing& listing = drawable.listing;
    if (listing.filed == DrawableObject::Listing::Filed::InCells) {
        // Goes by the cells noted at filing, not by the present bounds, which may have moved on.
        ForEachCell(listing.cells, [&](std::uint64_t key) {
            const auto cell = tables.cells.find(key);
            Erase(cell->second, &drawable);
            if (cell->second.empty()) tables.cells.erase(cell);
        });
    } else if (listing.filed == DrawableObject::Listing::Filed::Large) {
        Erase(tables.large, &drawable);
    }
    if (listing.onScreen) Erase(tables.onScreen, &drawable);
    listing.filed = DrawableObject::Listing::Filed::Nowhere;
    listing.onScreen = false;
}

void DrawList::File(Tables& tables, DrawableObject& drawable) {
    using Filed = DrawableObject::Listing::Filed;
    DrawableObject::Listing& listing = drawable.listing;
    // Updated even when the cells stay the same, since RenderPass tests and repeats this box.
    listing.box = drawable.GetBounds();
    const Rect cells = CellsOf(listing.box);
    // A box from 0, 0 to 2047, 2047 covers 8 * 8 = 64 cells and is still filed in them; one pixel
    // wider makes 9 * 8 = 72, and it is large. Computed in 64 bits, because the product can exceed
    // an int.
    const std::int64_t count = (static_cast<std::int64_t>(cells.right) - cells.left + 1) *
                               (static_cast<std::int64_t>(cells.bottom) - cells.top + 1);
    const Filed filed = count > mostCells ? Filed::Large : Filed::InCells;
    const bool onScreen = drawable.GetScreenLayer() != ScreenLayer::World;
    if (filed == listing.filed && onScreen == listing.onScreen &&
        (filed == Filed::Large || cells == listing.cells)) {
        return;
    }
    // Must run before the listing is overwritten, as it reads the old cells to find the entries.
    Unfile(tables, drawable);
    listing.filed = filed;
    listing.cells = cells;
    if (filed == Filed::Large) {
        tables.large.push_back(&drawable);
    } else {
        ForEachCell(cells, [&](std::uint64_t key) { tables.cells[key].push_back(&drawable); });
    }
    listing.onScreen = onScreen;
    if (onScreen) tables.onScreen.push_back(&drawable);
}

void DrawList::Refresh(Tables& tables) {
    for (DrawableObject* drawable : tables.changed) {
        // Cleared so that the next change is noted again. Nothing that File calls may report a
        // change, for that would lengthen the list under this loop.
        drawable->listing.changed = false;
        File(tables, *drawable);
    }
    tables.changed.clear();
}

// The keys are copied side by side first, so that comparing doesn't jump between scattered
// drawables. Serials are unique, which makes the order the same every time: plane 5, serial 9
// comes before plane 6, serial 2.
DrawList::Drawables DrawList::Sorted(const Drawables& drawables) {
    struct Place {
        int plane;
        std::uint64_t serial;
        DrawableObject* drawable;
    };
    std::vector<Place> places;
    places.reserve(drawables.size());
    for (DrawableObject* drawable : drawables) {
        places.push_back({drawable->listing.plane, drawable->listing.serial, drawable});
    }
    std::sort(places.begin(), places.end(), [](const Place& a, const Place& b) {
        return std::tie(a.plane, a.serial) < std::tie(b.plane, b.serial);
    });
    Drawables sorted(places.size());
    std::transform(places.begin(), places.end(), sorted.begin(),
                   [](const Place& place) { return place.drawable; });
    return sorted;
}

// Gives candidates by whole cells, so some may lie just outside the view; DrawAtOffset makes the
// exact test.
DrawList::Drawables DrawList::FindInView(const DrawableObjectHandler& view) {
    Tables& tables = Get();
    Refresh(tables);
    Drawables found;
    if (tables.indexed) {
        const std::uint32_t query = ++tables.query;
        const auto collect = [&](const Drawables& from) {
            for (DrawableObject* drawable : from) {
                // A drawable stands in several cells and may be met again through a shifted copy,
                // but belongs in the result once.
                if (drawable->listing.lastQuery == query) continue;
                drawable->listing.lastQuery = query;
                found.push_back(drawable);
            }
        };
        const auto collectShifted = [&](std::int64_t shift) {
            Rect seen = view.viewRect;
            // Moves the view back instead of the drawables forward: with a width of 1000, a view
            // from 950 to 1250 finds the first copy to the right by looking at -50 to 250.
            seen.left = ToInt32(seen.left - shift);
            seen.right = ToInt32(seen.right - shift);
            ForEachCell(CellsOf(seen), [&](std::uint64_t key) {
                const auto cell = tables.cells.find(key);
                if (cell != tables.cells.end()) collect(cell->second);
            });
        };
        collect(tables.large);
        collectShifted(0);
        if (view.wraps && view.wrapWidth > 0) {
            // One more copy on either side, for what sticks out over the seam.
            const auto copies = FindCopies(view, view.wrapLeft, view.wrapLeft + view.wrapWidth);
            for (std::int64_t k = copies.first - 1; k <= copies.last + 1; ++k) {
                if (k != 0) collectShifted(k * view.wrapWidth);
            }
        }
    } else {
        found = tables.all;
    }
    return Sorted(found);
}

void DrawList::RenderPass(const DrawableObjectHandler& view) {
    const bool wraps = view.wraps && view.wrapWidth > 0;
    // Drawing the picture of another camera renders its view in between: this list is our own.
    const Drawables found = FindInView(view);
    for (std::size_t i = 0; i < found.size(); ++i) {
        // Fetches eight places ahead, to have the sprite at hand when its turn comes; near the end
        // it stays at the last one.
        PrefetchSprite(found[std::min(i + 8, found.size() - 1)]);
        DrawableObject* drawable = found[i];
        if (!IsShownBy(view, *drawable)) continue;
        const Rect& box = drawable->listing.box;
        // What touches the wrapping stretch is drawn once for each copy that the view may show.
        if (wraps && box.right >= view.wrapLeft && box.left <= view.wrapLeft + view.wrapWidth) {
            const WrapCopies copies = FindCopies(view, box.left, box.right);
            for (std::int64_t k = copies.first; k <= copies.last; ++k) {
                DrawAtOffset(view, *drawable, box, ToInt32(k * view.wrapWidth));
            }
        } else if (!wraps || !IsInAnyMetaRoom(box)) {
            // Without wrapping, everything is drawn at its own place. With it, an object beyond
            // the stretch is drawn unless its middle lies in a metaroom, so neighbouring rooms
            // don't show through.
            DrawAtOffset(view, *drawable, box, 0);
        }
    }
}

std::uint64_t DrawList::GetLook(const DrawableObjectHandler& view) {
    Drawables seen = FindInView(view);
    // Relies on the Refresh inside FindInView for an up-to-date list. Interface objects near the
    // view may enter the number twice.
    const Drawables onScreen = Sorted(Get().onScreen);
    seen.insert(seen.end(), onScreen.begin(), onScreen.end());
    std::uint64_t look = 0;
    for (const DrawableObject* drawable : seen) {
        const Rect& place = drawable->Bounds();
        // Identity, place and look go in, but not the position of the view: a view that moves and
        // finds the same drawables yields the same number.
        look = MixIn(look, drawable->listing.serial);
        look = MixIn(look, CellKey(place.left, place.top));
        look = MixIn(look, CellKey(place.right, place.bottom));
        look = MixIn(look, drawable->GetLook());
    }
    return look;
}

void DrawList::RenderSprites(const DrawableObjectHandler& view) {
    Tables& tables = Get();
    Refresh(tables);
    ScreenPass pass(view);
    for (DrawableObject* drawable : Sorted(tables.onScreen)) {
        // RenderPass has already drawn the others in the world; here they would appear a second
        // time.
        if (!IsDrawnInWorld(*drawable)) pass.Draw(*drawable);
    }
}
