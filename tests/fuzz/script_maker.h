#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "script/description.h"

// The bytes of a fuzzer as a row of choices. At the end of them it is always the first.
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
    template <class T>
    const T& Pick(const std::vector<T>& list) {
        return list[static_cast<std::size_t>(Next(static_cast<int>(list.size())))];
    }

private:
    const std::uint8_t* data;
    std::size_t left;
};

// What scripts are made of besides the words of the language.
struct ScriptMaterial {
    std::vector<std::string_view> forbidden;  // words, and the first words of families
    std::vector<std::string> numbers = {
        "0",          "1",           "-1",
        "2147483647", "-2147483648", "100",
        "0.5",        "-1.5",        "99999999999999999999999999999999999999999.0"};
    std::vector<std::string> strings = {"", "a b", "{1 {2} \\\"x\\\"}", "1.5"};
    std::vector<std::string> targets{};  // statements that choose an agent

    bool Allows(const OpSpec& entry) const {
        for (std::string_view name : forbidden) {
            if (entry.name == name || entry.nameSpace == name) return false;
        }
        return true;
    }
};

// Makes a script that compiles.
class ScriptMaker {
public:
    ScriptMaker(Choices& source, const ScriptMaterial& stuff) : choices(source), material(stuff) {}

    std::string Make() {
        while (!choices.AtEnd() && text.size() < 4000) {
            if (!material.targets.empty() && choices.Next(3) == 0)
                text += choices.Pick(material.targets) + '\n';
            Statement();
            if (!ends.empty() && choices.Next(4) == 0) Close();
        }
        while (!ends.empty())
            Close();
        // Where GOTO and GSUB go
        return text + "stop\nsubr part addv va00 1 retn\n";
    }

private:
    void Close() {
        text += ends.back() + std::string("\n");
        ends.pop_back();
    }

    void Statement() {
        const auto& commands = words.GetTable(CommandTable);
        constexpr int flowCommands = 40;  // and others that a script can't do without come first
        const OpSpec& command = commands[static_cast<std::size_t>(
            choices.Next(choices.Next(2) ? flowCommands : static_cast<int>(commands.size())))];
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
        if (entry.name.size() != 4 || !material.Allows(entry)) {
            text += "slow";
            return;
        }
        text += entry.name + ' ';
        for (char letter : entry.spec)
            Operand(letter, entry);
    }

    void PickWord(OpTable table) {
        const OpSpec& entry = choices.Pick(words.GetTable(table));
        if (material.Allows(entry) && depth < 8) {
            ++depth;
            Word(entry);
            --depth;
        } else {
            text += "va00 ";
        }
    }

    void Number() {
        const int choice = choices.Next(12);
        if (choice < 9) {
            text += choices.Pick(material.numbers) + ' ';
        } else {
            PickWord(choice == 9 ? IntegerTable : choice == 10 ? FloatTable : VariableTable);
        }
    }

    void String() {
        const int choice = choices.Next(6);
        if (choice < 4) {
            text += '"' + choices.Pick(material.strings) + "\" ";
        } else {
            PickWord(choice == 4 ? StringTable : VariableTable);
        }
    }

    void Variable() {
        constexpr const char* variables[] = {"va00 ", "va01 ", "va02 ", "va03 ", "_p1_ "};
        if (const int choice = choices.Next(6); choice < 5) {
            text += variables[choice];
        } else {
            PickWord(VariableTable);
        }
    }

    void AnyValue(const OpSpec& entry) {
        switch (choices.Next(5)) {
            case 0:
                return Operand('d', entry);
            case 1:
                return Operand('s', entry);
            case 2:
                return Operand('a', entry);
            default:
                break;
        }
        if (depth > 7) {
            text += "{} ";
            return;
        }
        ++depth;
        text += "{";
        for (int i = choices.Next(4); i > 0; --i)
            AnyValue(entry);
        text += "} ";
        --depth;
    }

    void Condition(const OpSpec& entry) {
        text += "va00 ";
        text += choices.Next(2) ? "= " : "< ";
        AnyValue(entry);
        if (choices.Next(4) != 3) return;
        text += "and ";
        Condition(entry);
    }

    void Operand(char letter, const OpSpec& entry) {
        switch (letter) {
            case 'i':
            case 'f':
            case 'd':
                return Number();
            case 's':
                return String();
            case 'a':
                return PickWord(choices.Next(2) ? AgentTable : VariableTable);
            case 'v':
                return Variable();
            case 'm':
                return AnyValue(entry);
            case 'c':
                return Condition(entry);
            case 'b':
                text += "[1 2 255] ";
                return;
            case '#':
                text += "part ";
                return;
            case '*':
                return Word(choices.Pick(words.GetTable(entry.subTable)));
            default:
                return;
        }
    }

    const VEXODescription& words = VEXODescription::Instance();
    Choices& choices;
    const ScriptMaterial& material;
    std::string text;
    std::vector<const char*> ends;
    int depth = 0;
};
