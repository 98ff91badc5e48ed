#include <gtest/gtest.h>

#include <cstdlib>
#include <utility>

#include "app/app.h"
#include "creature/body/body_part_files.h"
#include "display/input_event_queue.h"
#include "foundation/archive.h"
#include "foundation/catalogue.h"
#include "foundation/crash_handler.h"
#include "foundation/random.h"
#include "platform/dialogs.h"
#include "script/description.h"
#include "support/frozen_stamps.h"
#include "support/kept_state.h"
#include "support/places.h"
#include "world/world.h"

namespace {

// Tests run in any order: each finds what belongs to the whole program as a new one has it.
class FreshStart : public testing::EmptyTestEventListener {
    void OnTestStart(const testing::TestInfo&) override {
        shared.Restore();
        engineVariables.clear();
        inputEventQueue = {};
        SetDialogAnswers(nullptr);
        RandomGenerator::Seed(0);
        BodyPartFiles::ClearCaches();
        // The fast packer doesn't always make the same bytes of the same content, and many tests
        // compare what was saved. Worlds that are loaded still choose their own.
        VivarionsArchive::SetCompressionLevel(7);
    }

    const SharedState shared;
};

}  // namespace

int main(int argc, char** argv) {
    // As CTest runs them: without a screen, a loudspeaker or anybody to answer dialogs.
    for (const auto& [variable, value] : {std::pair("K7Q_DIALOGS", "0"),
                                          {"SDL_VIDEO_DRIVER", "dummy"},
                                          {"SDL_AUDIO_DRIVER", "dummy"}})
        setenv(variable, value, 0);
    if (std::getenv(FrozenStamps::variable)) return App::Run(argc, argv);
    // A test that crashes a copy of this program gets what the engine does after a crash.
    if (CrashHandler::ShowCrashDialog("Test program", argc, argv)) return 0;
    testing::InitGoogleTest(&argc, argv);
    // Every error text of the engine comes from here.
    Catalogue::Instance().Load({SourceFolder() + "/content/starter/Catalogue"}, "en");
    // It is built only once, and some tests play in another dialect.
    VEXODescription::Instance();
    testing::UnitTest::GetInstance()->listeners().Append(new FreshStart);
    return RUN_ALL_TESTS();
}
