#include <gtest/gtest.h>

#include "foundation/crash_handler.h"

int main(int argc, char** argv) {
    // A test that crashes a copy of this program gets what the engine does after a crash.
    if (CrashHandler::ShowCrashDialog("Test program", argc, argv)) return 0;
    testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}
