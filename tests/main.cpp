#include <gtest/gtest.h>

#include "foundation/archive.h"
#include "foundation/catalogue.h"
#include "foundation/crash_handler.h"
#include "support/places.h"

namespace {

// The fast packer doesn't always make the same bytes of the same content, and many tests compare
// what was saved. Worlds that are loaded still choose their own.
class SteadyPacking : public testing::EmptyTestEventListener {
    void OnTestStart(const testing::TestInfo&) override {
        VivarionsArchive::SetCompressionLevel(7);
    }
};

}  // namespace

int main(int argc, char** argv) {
    // A test that crashes a copy of this program gets what the engine does after a crash.
    if (CrashHandler::ShowCrashDialog("Test program", argc, argv)) return 0;
    testing::InitGoogleTest(&argc, argv);
    // Every error text of the engine comes from here.
    Catalogue::Instance().Load({SourceFolder() + "/content/starter/Catalogue"}, "en");
    testing::UnitTest::GetInstance()->listeners().Append(new SteadyPacking);
    return RUN_ALL_TESTS();
}
