/*
 * Saves and loads a meta room through one description that serves both directions, and works out
 * in whole pixels the area that cameras show.
 */
#include "map/meta_room.h"

#include "foundation/numbers.h"
#include "foundation/record.h"

template <class Record>
void MetaRoom::Describe(Record& r) {
    r.Int(id);
    r.Float(left);
    r.Float(top);
    r.Float(rightEdge);
    r.Float(bottomEdge);
    r.Float(width);
    r.Float(height);
    r.List(rooms, [](auto& each, int& room) { each.Int(room); });
    // The elements of a set can't be changed in place, so reading fills a vector and the set is
    // rebuilt from it below.
    std::vector<std::string> names(backgrounds.begin(), backgrounds.end());
    r.List(names, [](auto& each, std::string& name) { each.Text(name); });
    r.Text(background);
    r.Text(music);
    r.Since(ArchiveVersion::Shaders).Text(shader);
    for (int i = 0; i < 64; ++i)
        r.Since(i < 8    ? ArchiveVersion::Shaders
                : i < 16 ? ArchiveVersion::MoreShaderParameters
                         : ArchiveVersion::AllShaderParameters)
            .Float(shaderParameters[i]);
    r.Since(ArchiveVersion::Seams).Int(wraps);
    if (r.Reading()) {
        backgrounds = {names.begin(), names.end()};
        cameraPosition = {left, top};
    }
}
PERSISTENT_RECORD(MetaRoom)

Rect MetaRoom::GetShownArea() const {
    const auto whole = [](float value) { return KeepInWorld(RoundToInt32(value)); };
    // A left of 100 and a width of 800 give a right edge of 899.
    const int x = whole(left), y = whole(top);
    return {x, y, x + whole(width) - 1, y + whole(height) - 1};
}
