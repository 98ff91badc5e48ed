#include <gtest/gtest.h>

#include "foundation/catalogue.h"
#include "foundation/crash_handler.h"
#include "support/places.h"

int main(int argc, char** argv) {
    // A test that crashes a copy of this program gets what the engine does after a crash.
    if (CrashHandler::ShowCrashDialog("Test program", argc, argv)) return 0;
    testing::InitGoogleTest(&argc, argv);
    // Every error text of the engine comes from here.
    Catalogue::Instance().Load({SourceFolder() + "/content/starter/Catalogue"}, "en");
    return RUN_ALL_TESTS();
}
