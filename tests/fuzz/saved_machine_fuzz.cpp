#include <cstdint>
#include <memory>
#include <sstream>

#include "foundation/catalogue.h"
#include "script/orderiser.h"
#include "script/vexo_machine.h"
#include "support/opened_archive.h"

// Saves a machine in the middle of a script, damages what was saved, reads it back and lets it go
// on. The first two bytes choose the script and where it is saved; each further three bytes are a
// place in the saved bytes and what is written there.

namespace {

constexpr const char* sources[] = {
    "reps 3 gsub x repe stop subr x wait 3 addv va00 1 outs _p2_ retn",
    "setm va00 {1 \"b\" {2 3}} elst va01 va02 va00 outm va01 addv va03 1 next outm va00",
    "loop doif va00 > 5 and va01 = 0 or va02 = 0 addv va01 1 else addv va00 1 endi untl va00 > 9",
    "sets va00 \"a\" loop adds va00 \"b\" enum 0 0 0 outv 1 next untl strl va00 > 9",
};

void Run(VEXOMachine& machine) {
    for (int tick = 0; tick < 50 && machine.IsRunning(); ++tick) {
        try {
            machine.UpdateVM(5);
        } catch (const VEXOMachineRunError&) {
        }
    }
}

}  // namespace

extern "C" int LLVMFuzzerInitialize(int*, char***) {
    Catalogue::Instance().Load({SOURCE_DIR "/content/starter/Catalogue"}, "en");
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    if (size < 2) return 0;
    VEXOMachine machine;
    machine.StartScriptExecuting(Orderiser().OrderFromVXS(sources[data[0] % std::size(sources)]),
                                 nullptr, VEXOVar::NoSender, VEXOVar(1.5f), VEXOVar("text"));
    machine.UpdateVM(data[1] % 30);

    std::stringstream stream;
    VivarionsArchive writer(stream, 66);
    writer.WriteObject(&machine);
    writer.Finish();
    OpenedArchive saved(stream.str());
    for (std::size_t i = 2; i + 2 < size; i += 3) {
        const std::size_t place = data[i] << 8 | data[i + 1];
        saved.Damage(place, static_cast<char>(data[i + 2]));
    }
    try {
        std::istringstream input(saved.Close());
        VivarionsArchive reader(input);
        std::unique_ptr<VEXOMachine> copy;
        try {
            copy = reader.ReadOwnObject<VEXOMachine>();
        } catch (const BasicException&) {
        }
        for (PersistentObject* object : reader.TakeOwnerlessObjects())
            delete object;
        if (copy) Run(*copy);
    } catch (const BasicException&) {
        // The damage is in the first bytes already.
    }
    return 0;
}
