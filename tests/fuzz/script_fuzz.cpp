#include <cstdint>
#include <sstream>
#include <string>

#include "foundation/catalogue.h"
#include "fuzz/script_maker.h"
#include "script/orderiser.h"
#include "script/vexo_machine.h"
#include "world/world.h"

// Compiles scripts and runs them for a while. The first byte chooses: the rest is a script's text,
// or it is choices from which a script is made that compiles. Some bytes also push numbers and jump
// between slices, as a damaged world could.

namespace {

// Without what reaches out of the process, ends it, or may take as long as it is told to.
const ScriptMaterial material{.forbidden = {"INST", "DOCA", "WEBB", "QUIT", "BANG", "SNAP", "SNAW",
                                            "SN32", "DELW", "FILE", "PRAY", "NET:", "DBG:", "LOAD",
                                            "SAVE", "WRLD", "BMPS", "PNGS", "PSWD"}};

bool NamesHarm(const std::string& source) {
    Lexer lexer;
    lexer.Start(source.c_str());
    for (;;) {
        const TokenKind token = lexer.Next();
        if (token == TokenKind::End || token == TokenKind::Error) return false;
        if (token != TokenKind::Word) continue;
        for (std::int32_t table = 0; table < FirstSubTable; ++table) {
            const OpSpec* entry = VEXODescription::Instance().Find(table, lexer.GetText());
            if (entry && !material.Allows(*entry)) return true;
        }
    }
}

}  // namespace

extern "C" int LLVMFuzzerInitialize(int*, char***) {
    Catalogue::Instance().Load({SOURCE_DIR "/content/starter/Catalogue"}, "en");
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    if (size == 0) return 0;
    std::string source(reinterpret_cast<const char*>(data) + 1, size - 1);
    Choices choices(data + 1, size - 1);
    if (data[0] % 4 != 0) source = ScriptMaker(choices, material).Make();
    if (NamesHarm(source)) return 0;

    World world;
    Orderiser compiler;
    const ScriptHandle script = compiler.OrderFromVXS(source);
    if (!script) return 0;

    std::ostringstream output;
    VEXOMachine machine;
    machine.SetOutput(&output);
    machine.StartScriptExecuting(script, nullptr, VEXOVar::NoSender, VEXOVar::NoParameter,
                                 VEXOVar::NoParameter);
    for (int slice = 0; slice < 20 && machine.IsRunning(); ++slice) {
        try {
            if (data[0] & 128) {
                machine.PushInteger(data[size / 2] * 2);
                if (slice % 4 == 3) machine.JumpTo(data[size - 1] * 2);
            }
            machine.UpdateVM(100);
        } catch (const std::exception&) {
        }
    }
    return 0;
}
