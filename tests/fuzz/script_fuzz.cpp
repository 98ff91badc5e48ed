#include <cstdint>
#include <sstream>
#include <string>

#include "foundation/catalogue.h"
#include "script/orderiser.h"
#include "script/vexo_machine.h"
#include "world/world.h"

// Compiles scripts and runs them for a while. The first byte chooses: the rest is a script's text,
// or it is choices from which a script is made that compiles. Some bytes also push numbers and jump
// between slices, as a damaged world could.

namespace {

class Choices {
public:
    Choices(const std::uint8_t* bytes, std::size_t count) : data(bytes), left(count) {}
    bool AtEnd() const { return left == 0; }
    int Next(int limit) {
        if (left == 0) return 0;
        --left;
        int value = *data++;
        if (limit > 256 && left > 0) {
            --left;
            value = value << 8 | *data++;
        }
        return value % limit;
    }

private:
    const std::uint8_t* data;
    std::size_t left;
};

// What reaches out of the process, ends it, or may take as long as it is told to.
bool IsHarmless(const OpSpec& entry) {
    constexpr std::string_view left[] = {"INST", "DOCA", "WEBB", "QUIT", "BANG", "SNAP", "SNAW",
                                         "SN32", "DELW", "FILE", "PRAY", "NET:", "DBG:", "LOAD",
                                         "SAVE", "WRLD", "BMPS", "PNGS", "PSWD"};
    for (std::string_view name : left) {
        if (entry.name == name || entry.nameSpace == name) return false;
    }
    return true;
}

class ScriptMaker {
public:
    explicit ScriptMaker(Choices& source) : choices(source) {}

    std::string Make() {
        while (!choices.AtEnd() && text.size() < 4000) {
            Statement();
            if (!ends.empty() && choices.Next(4) == 0) Close();
        }
        while (!ends.empty())
            Close();
        return text;
    }

private:
    void Close() {
        text += ends.back() + std::string("\n");
        ends.pop_back();
    }

    void Statement() {
        const auto& commands = words.GetTable(CommandTable);
        const OpSpec& command = commands[static_cast<std::size_t>(
            choices.Next(2) ? choices.Next(40) : choices.Next(static_cast<int>(commands.size())))];
        switch (command.flow) {
            case FlowKind::None:
                break;
            case FlowKind::Doif:
                ends.push_back("endi");
                break;
            case FlowKind::Reps:
                ends.push_back("repe");
                break;
            case FlowKind::Loop:
                ends.push_back(choices.Next(2) ? "ever" : "untl va00 > 3");
                break;
            case FlowKind::Enum:
            case FlowKind::Esee:
            case FlowKind::Etch:
            case FlowKind::Epas:
            case FlowKind::Econ:
            case FlowKind::Elst:
                ends.push_back("next");
                break;
            default:
                return;
        }
        Word(command);
        text += '\n';
    }

    void Word(const OpSpec& entry) {
        if (entry.name.size() != 4 || !IsHarmless(entry)) {
            text += "slow";
            return;
        }
        text += entry.name + ' ';
        for (char letter : entry.spec)
            Operand(letter, entry);
    }

    void Pick(OpTable table) {
        const auto& entries = words.GetTable(table);
        const OpSpec& entry =
            entries[static_cast<std::size_t>(choices.Next(static_cast<int>(entries.size())))];
        if (IsHarmless(entry) && depth < 8) {
            ++depth;
            Word(entry);
            --depth;
        } else {
            text += "va00 ";
        }
    }

    void Operand(char letter, const OpSpec& entry) {
        constexpr const char* numbers[] = {
            "0 ",          "1 ",           "-1 ",
            "2147483647 ", "-2147483648 ", "100 ",
            "0.5 ",        "-1.5 ",        "99999999999999999999999999999999999999999.0 "};
        constexpr const char* strings[] = {"\"\" ", "\"a b\" ", "\"{1 {2} \\\"x\\\"}\" ",
                                           "\"1.5\" "};
        constexpr const char* variables[] = {"va00 ", "va01 ", "va02 ", "va03 ", "_p1_ "};
        switch (letter) {
            case 'i':
            case 'f':
            case 'd':
                if (int choice = choices.Next(12); choice < 9) {
                    text += numbers[choice];
                } else {
                    Pick(choice == 9 ? IntegerTable : choice == 10 ? FloatTable : VariableTable);
                }
                break;
            case 's':
                if (int choice = choices.Next(6); choice < 4) {
                    text += strings[choice];
                } else {
                    Pick(choice == 4 ? StringTable : VariableTable);
                }
                break;
            case 'a':
                Pick(choices.Next(2) ? AgentTable : VariableTable);
                break;
            case 'v':
                if (int choice = choices.Next(6); choice < 5) {
                    text += variables[choice];
                } else {
                    Pick(VariableTable);
                }
                break;
            case 'm':
                switch (choices.Next(5)) {
                    case 0:
                        Operand('d', entry);
                        break;
                    case 1:
                        Operand('s', entry);
                        break;
                    case 2:
                        Operand('a', entry);
                        break;
                    default:
                        if (depth > 7) {
                            text += "{} ";
                            break;
                        }
                        ++depth;
                        text += "{";
                        for (int i = choices.Next(4); i > 0; --i)
                            Operand('m', entry);
                        text += "} ";
                        --depth;
                }
                break;
            case 'c':
                text += "va00 ";
                text += choices.Next(2) ? "= " : "< ";
                Operand('m', entry);
                if (choices.Next(4) == 3) {
                    text += "and ";
                    Operand('c', entry);
                }
                break;
            case 'b':
                text += "[1 2 255] ";
                break;
            case '*': {
                const auto& entries = words.GetTable(entry.subTable);
                Word(entries[static_cast<std::size_t>(
                    choices.Next(static_cast<int>(entries.size())))]);
                break;
            }
            default:
                break;
        }
    }

    const VEXODescription& words = VEXODescription::Instance();
    Choices& choices;
    std::string text;
    std::vector<const char*> ends;
    int depth = 0;
};

bool NamesHarm(const std::string& source) {
    Lexer lexer;
    lexer.Start(source.c_str());
    for (;;) {
        const TokenKind token = lexer.Next();
        if (token == TokenKind::End || token == TokenKind::Error) return false;
        if (token != TokenKind::Word) continue;
        for (std::int32_t table = 0; table < FirstSubTable; ++table) {
            const OpSpec* entry = VEXODescription::Instance().Find(table, lexer.GetText());
            if (entry && !IsHarmless(*entry)) return true;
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
    if (data[0] % 4 != 0) source = ScriptMaker(choices).Make();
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
