#include <gtest/gtest.h>

#include "foundation/catalogue.h"

int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    // Every error text of the engine comes from here.
    Catalogue::Instance().Load({SOURCE_DIR "/content/starter/Catalogue"}, "en");
    return RUN_ALL_TESTS();
}
