// Random scripts of the right form, run with checks on. A script is written by the dictionary, so
// that nearly all of them compile and reach the handlers with operands of every kind; then its
// machine is saved, damaged, read back and run again.
//
//     cmake -B build/fuzz -DVIVARIONS_FUZZ=ON -DCMAKE_CXX_COMPILER=clang++-14 -G Ninja
//     cmake --build build/fuzz --target script_fuzz && build/fuzz/script_fuzz -max_len=400

#include <fuzzer/FuzzedDataProvider.h>

#include <cstdlib>
#include <sstream>

#include "foundation/catalogue.h"
#include "script/description.h"
#include "script/orderiser.h"
#include "script/request.h"
#include "script/vexo_machine.h"

namespace {

class ScriptWriter {
public:
    explicit ScriptWriter(FuzzedDataProvider& source) : data(source) {}

    std::string Write() {
        while (data.remaining_bytes() > 20 && text.size() < 3000) {
            WriteStatement(0);
        }
        return text;
    }

private:
    // Words that reach nothing outside the script, and don't let it run for long in one go.
    static const std::vector<std::vector<const OpSpec*>>& GetWords() {
        static const auto words = [] {
            std::vector<std::vector<const OpSpec*>> result(FirstSubTable);
            for (std::size_t table = 0; table < result.size(); ++table) {
                for (const OpSpec& entry : VEXODescription::Get().GetTable(int(table))) {
                    const bool safe = entry.category == Category::Variables ||
                                      entry.category == Category::Flow ||
                                      entry.category == Category::Scripts;
                    const bool plain = entry.name != "INST" && entry.name != "VEXO" &&
                                       entry.name.size() == 4 && entry.flow == FlowKind::None;
                    const bool numbered = table == VariableTable && entry.id % 100 > 4;
                    if (safe && plain && !numbered) result[table].push_back(&entry);
                }
            }
            return result;
        }();
        return words;
    }

    const OpSpec& Pick(OpTable table) {
        const auto& words = GetWords()[table];
        return *words[data.ConsumeIntegralInRange<std::size_t>(0, words.size() - 1)];
    }

    void WriteWord(const OpSpec& entry, int depth) {
        text += entry.name + ' ';
        for (const char letter : entry.spec) {
            WriteOperand(letter, depth + 1);
        }
    }

    void WriteOperand(char letter, int depth) {
        const int choice = data.ConsumeIntegralInRange(0, depth > 6 ? 3 : 9);
        switch (letter) {
            case 'i':
            case 'f':
            case 'd':
                if (choice < 3) return WriteNumber();
                if (choice == 3) return WriteLocal();
                return WriteWord(Pick(choice < 6   ? IntegerTable
                                      : choice < 8 ? FloatTable
                                                   : VariableTable),
                                 depth);
            case 's':
                if (choice < 3) return WriteString();
                if (choice == 3) return WriteLocal();
                return WriteWord(Pick(choice < 8 ? StringTable : VariableTable), depth);
            case 'a':
                if (choice < 3) return void(text += choice ? "targ " : "ownr ");
                return WriteLocal();
            case 'v':
                if (choice < 7) return WriteLocal();
                return WriteWord(Pick(VariableTable), depth);
            case 'm':
                if (choice < 2 || depth > 6) return WriteNumber();
                if (choice > 6) {
                    text += "{";
                    for (int i = data.ConsumeIntegralInRange(0, 4); i > 0; --i) {
                        WriteOperand('m', depth + 1);
                    }
                    text += "} ";
                    return;
                }
                return WriteOperand("dsavv"[choice - 2], depth);
            case 'c':
                for (;;) {
                    const char side = "dsamv"[data.ConsumeIntegralInRange(0, 4)];
                    WriteOperand(side, depth);
                    static constexpr const char* comparisons[] = {"= ", "<> ", "gt ",
                                                                  "lt ", "ge ", "le "};
                    text += comparisons[data.ConsumeIntegralInRange(0, 5)];
                    WriteOperand(side == 'v' ? 'm' : side, depth);
                    if (choice < 7 || data.remaining_bytes() < 20) return;
                    text += data.ConsumeBool() ? "and " : "or ";
                }
            case 'b':
                text += "[1 2 3] ";
                return;
            case '#':
                text += "lab" + std::to_string(data.ConsumeIntegralInRange(0, 2)) + ' ';
                return;
            default:
                return;
        }
    }

    void WriteNumber() {
        static constexpr std::int32_t edges[] = {0,  1,    2,          -1,         3,
                                                 99, 1000, 2147483647, -2147483647, 256};
        const int choice = data.ConsumeIntegralInRange(0, 15);
        if (choice < 10) {
            text += std::to_string(edges[choice]) + ' ';
        } else {
            text += std::to_string(data.ConsumeIntegral<std::int8_t>()) + ".5 ";
        }
    }
    void WriteLocal() { text += "va0" + std::to_string(data.ConsumeIntegralInRange(0, 4)) + ' '; }
    void WriteString() {
        static constexpr const char* texts[] = {"\"\" ", "\"a\" ", "\"vexo\" ", "\"{1 {2}}\" ",
                                                "\"12.5x\" "};
        text += texts[data.ConsumeIntegralInRange(0, 4)];
    }

    void WriteBody(int depth) {
        for (int i = data.ConsumeIntegralInRange(0, 3); i > 0; --i) {
            WriteStatement(depth + 1);
        }
    }

    void WriteStatement(int depth) {
        switch (data.ConsumeIntegralInRange(0, depth > 4 ? 5 : 15)) {
            case 6:
                text += "doif ";
                WriteOperand('c', 0);
                WriteBody(depth);
                if (data.ConsumeBool()) text += "else ";
                WriteBody(depth);
                text += "endi ";
                break;
            case 7:
                text += "reps ";
                WriteOperand('i', 0);
                WriteBody(depth);
                text += "repe ";
                break;
            case 8:
                text += "loop ";
                WriteBody(depth);
                text += "untl ";
                WriteOperand('c', 0);
                break;
            case 9:
            case 10:
                text += "elst ";
                WriteOperand('v', 0);
                WriteOperand('v', 0);
                WriteOperand('v', 0);
                WriteBody(depth);
                text += "next ";
                break;
            case 11:
                if (labels < 3) text += "subr lab" + std::to_string(labels++) + ' ';
                break;
            default:
                WriteWord(Pick(CommandTable), 0);
                break;
        }
    }

    FuzzedDataProvider& data;
    std::string text;
    int labels = 0;
};

std::size_t Weigh(const VEXOVar& value) {
    if (value.GetKind() == VEXOVar::Kind::String) return value.GetString().size();
    if (value.GetKind() != VEXOVar::Kind::List) return 1;
    std::size_t weight = 1;
    for (const VEXOVar& element : value.GetList()) {
        weight += Weigh(element);
    }
    return weight;
}

// A few instructions at a time, so that no script makes itself too large: values can double with
// each.
void Run(VEXOMachine& machine) {
    for (int tick = 0; tick < 60 && machine.IsRunning(); ++tick) {
        try {
            machine.UpdateVM(5);
        } catch (const VEXOMachineRunError&) {
        }
        std::size_t weight = 0;
        for (int i = 0; i < 5; ++i) {
            weight += Weigh(machine.GetLocal(i));
        }
        if (weight > 20000) return;
    }
}

}  // namespace

extern "C" int LLVMFuzzerInitialize(int*, char***) {
    setenv("K7Q_DIALOGS", "0", 1);
    Catalogue::Instance().Load({SOURCE_DIR "/content/starter/Catalogue"}, "en");
    VivarionsArchive::SetCompressionLevel(0);
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size) {
    Orderiser compiler;
    // Every input is also tried as it stands, which is mostly no script at all.
    compiler.OrderFromVXS(std::string_view(reinterpret_cast<const char*>(bytes), size));

    FuzzedDataProvider data(bytes, size);
    const auto damages = data.ConsumeIntegralInRange(0, 3);
    const std::string source = ScriptWriter(data).Write();
    const ScriptHandle script = compiler.OrderFromVXS(source);
    if (std::getenv("SHOW_SCRIPTS")) {
        std::fprintf(stderr, "%s\n%s\n", source.c_str(), script ? "" : compiler.GetErrorText().c_str());
    }
    if (!script) return 0;
    std::ostringstream output;
    VEXOMachine machine;
    machine.SetOutput(&output);
    machine.StartScriptExecuting(script, nullptr, VEXOVar(AgentHandle()), VEXOVar(3),
                                 VEXOVar("text"));
    try {
        machine.UpdateVM(7);
    } catch (const VEXOMachineRunError&) {
    }

    std::stringstream stream;
    VivarionsArchive writer(stream, 66);
    writer.WriteObject(&machine);
    writer.Finish();
    std::string saved = stream.str();
    for (int i = 0; i < damages; ++i) {
        const auto place = data.ConsumeIntegralInRange<std::size_t>(90, saved.size() - 1);
        saved[place] = data.ConsumeIntegral<char>();
    }
    Run(machine);
    try {
        std::istringstream input(saved);
        VivarionsArchive reader(input);
        const std::unique_ptr<PersistentObject> copy(reader.ReadObject());
        if (auto* resumed = dynamic_cast<VEXOMachine*>(copy.get())) Run(*resumed);
    } catch (const BasicException&) {
    }
    return 0;
}
