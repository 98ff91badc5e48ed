#pragma once

#include <string>

#include "foundation/catalogue.h"
#include "support/temporary_folder.h"

// While it lives, the text of the run error 7 is "error 7", and so on.
class PlainCatalogue {
public:
    // Further entries may follow.
    explicit PlainCatalogue(const std::string& more = "") : before(Catalogue::Instance()) {
        TemporaryFolder folder;
        std::string errors = "TAG \"vexo\"\n";
        for (int i = 0; i < 120; ++i)
            errors += "\"error " + std::to_string(i) + "\"\n";
        folder.Write("a.catalogue", errors + more);
        Catalogue::Instance() = {};
        Catalogue::Instance().AddDir(folder.Path(), "en");
    }
    ~PlainCatalogue() { Catalogue::Instance() = before; }
    PlainCatalogue(const PlainCatalogue&) = delete;
    PlainCatalogue& operator=(const PlainCatalogue&) = delete;

private:
    Catalogue before;
};
