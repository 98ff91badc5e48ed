#pragma once

#include <gtest/gtest.h>

#include <sstream>
#include <string>

#include "foundation/archive.h"
#include "foundation/catalogue.h"
#include "map/map.h"
#include "support/temporary_folder.h"

// A map with one metaroom of 1000 by 1000 pixels, in content in which properties 5 and 6 are
// navigable, and 7 through every door.
class MapTest : public ::testing::Test {
protected:
    MapTest() : catalogueBefore(Catalogue::Instance()) {
        TemporaryFolder folder;
        folder.Write("a.catalogue",
                     "TAG \"Navigable CA Indices\" \"5\" \"6\"\n"
                     "TAG \"Super-Navigable CA Indices\" \"7\"\n");
        Catalogue::Instance() = {};
        Catalogue::Instance().AddDir(folder.Path(), "en");
        map.SetSize(8000, 8000, 200);
        metaRoom = map.AddMetaRoom(0, 0, 1000, 1000, "park");
    }
    ~MapTest() override { Catalogue::Instance() = catalogueBefore; }

    int AddBox(int left, int top, int right, int bottom) {
        return map.AddRoom(metaRoom, left, right, top, top, bottom, bottom);
    }
    // Rooms of 100 by 100 pixels from x = 0, with a door between each and the next.
    void AddRow(int count, int top = 0) {
        for (int i = 0; i < count; ++i)
            AddBox(i * 100, top, i * 100 + 100, top + 100);
    }
    const Room& RoomOf(int id) { return *map.GetRoom(id); }

    static std::string Save(Map& map, int version = VivarionsArchive::currentVersion) {
        std::ostringstream stream;
        VivarionsArchive archive(stream, version);
        map.Write(archive);
        archive.Finish();
        return stream.str();
    }
    static bool Load(Map& map, const std::string& data) {
        std::istringstream stream(data);
        VivarionsArchive archive(stream);
        return map.Read(archive);
    }

    Map map;
    int metaRoom = -1;

private:
    Catalogue catalogueBefore;
};
