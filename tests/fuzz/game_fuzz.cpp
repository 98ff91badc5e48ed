#include <iostream>

#include "display/main_camera.h"
#include "fuzz/script_maker.h"
#include "fuzz/started_game.h"
#include "script/orderiser.h"
#include "script/vexo_machine.h"

// Runs any commands at all in the whole starter game, which goes on meanwhile: among its creatures,
// its basket, its boards and its sounds. Whatever they have made of the world, it opens again.

namespace {

const StartedGame* game = nullptr;
std::string archive;

// Without what reaches out of the game, ends it, or may take as long as it is told to.
ScriptMaterial material{
    .forbidden = {"INST", "DOCA", "WEBB", "QUIT", "LOAD", "WRLD", "NET:", "PSWD", "STOP", "GOTO",
                  "RETN"},
    .strings = {"", "a b", "ball", "mirl violet", "b00a", "vale", "bell", "Toy", "x", "1.5",
                "outv 1 kill targ"},
    .targets = {"targ pntr", "targ ownr", "targ va00", "rtar 0 0 0", "rtar 4 0 0", "rtar 4 0 0",
                "rtar 2 2 1", "rtar 3 1 1", "rtar 2 60 1", "rtar 2 61 1", "rtar 2 40 1",
                "rtar 3 3 0", "rtar 2 1 12"}};

void RunAnything(Choices& choices) {
    const ScriptHandle script = Orderiser().OrderFromVXS(ScriptMaker(choices, material).Make());
    if (!script) return;
    std::ostringstream output;
    VEXOMachine machine;
    machine.SetOutput(&output);
    machine.StartScriptExecuting(script, nullptr, VEXOVar::NoSender, VEXOVar::NoParameter,
                                 VEXOVar::NoParameter);
    for (int tick = 0; tick < 20 && machine.IsRunning(); ++tick) {
        // After an error it goes on with the next command.
        for (int part = 0; part < 10 && machine.IsRunning(); ++part) {
            try {
                machine.UpdateVM(10);
            } catch (const VEXOMachineRunError&) {
            }
        }
        game->Tick();
    }
    MainCamera::Instance().Render(0.05f, true, true);
}

}  // namespace

extern "C" int LLVMFuzzerInitialize(int*, char***) {
    static const StartedGame started;
    game = &started;
    archive = started.saved->Close();
    material.numbers.insert(material.numbers.end(),
                            {"2", "3", "4", "7", "10", "255", "1000.0", "1600.0"});
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    Choices choices(data, size);
    std::ostringstream saved;
    {
        World world;
        if (!game->Restore(world, archive)) std::abort();
        RunAnything(choices);
        VivarionsArchive writer(saved, VivarionsArchive::currentVersion);
        if (!world.Write(writer)) std::abort();
        writer.Finish();
    }
    World world;
    if (!game->Restore(world, saved.str())) {
        std::cerr << game->problem << std::endl;
        std::abort();
    }
    return 0;
}
