#include "script/orderiser.h"

#include <bit>
#include <cstring>

#include "foundation/catalogue.h"

namespace {

// Deep enough for every script, and shallow enough for the stack.
constexpr int maxDepth = 1000;
// A character of source makes up to six bytes of code, and positions are 32-bit numbers.
constexpr std::size_t maxSourceSize = 300'000'000;

constexpr OpTable TableOf(OperandTag tag) {
    switch (tag) {
        case OperandTag::IntegerFunction:
            return IntegerTable;
        case OperandTag::FloatFunction:
            return FloatTable;
        case OperandTag::StringFunction:
            return StringTable;
        case OperandTag::AgentFunction:
            return AgentTable;
        default:
            return VariableTable;
    }
}

}  // namespace

class Orderiser::Failure {};

Orderiser::Orderiser(const VEXODescription& description) : dictionary(description) {}

ScriptHandle Orderiser::OrderFromVXS(std::string_view source) {
    code.clear();
    shortCircuits.clear();
    blocks.clear();
    doifCount = 0;
    labels.clear();
    fixups.clear();
    depth = 0;

    ScriptHandle script(new MacroScript);
    script->debugInfo = std::make_unique<DebugInfo>();
    debugInfo = script->debugInfo.get();
    debugInfo->source = source.substr(0, source.find('\0'));
    lexer.Start(debugInfo->source.c_str());
    try {
        if (debugInfo->source.size() > maxSourceSize) ReportError(Error::NotUnderstood);
        CompileSource();
        FillJumps();
    } catch (const Failure&) {
        return {};
    }
    script->code = code;
    script->shortCircuits = shortCircuits;
    return script;
}

void Orderiser::CompileSource() {
    for (;;) {
        const TokenKind token = lexer.Next();
        if (token == TokenKind::End) break;
        if (token == TokenKind::Error) ReportError(Error::NotUnderstood);
        const OpSpec* command = dictionary.Find(CommandTable, lexer.GetText());
        if (!command) ReportError(Error::ExpectedCommand);
        debugInfo->addresses.emplace_hint(debugInfo->addresses.end(), GetPosition(),
                                          lexer.GetOffset());
        CompileStatement(*command);
    }
    Emit16(dictionary.stopId);
    if (!blocks.empty()) ReportError(Error::BlockStaysOpen);
}

void Orderiser::FillJumps() {
    for (const Fixup& fixup : fixups) {
        auto label = labels.find(fixup.label);
        if (label == labels.end()) ReportError(Error::NoSuchLabel, fixup.sourceOffset, fixup.label);
        Write32(fixup.slot, label->second);
    }
}

// ---- Statements and blocks

// Also compiles functions, variables and second words, which stand as operands.
void Orderiser::CompileStatement(const OpSpec& entry) {
    if (++depth > maxDepth) ReportError(Error::ExpectedValue);
    if (entry.flow != FlowKind::None) BeforeOpcode(entry);
    Emit16(entry.id);
    for (char letter : entry.spec)
        CompileOperand(letter, entry);
    if (entry.flow != FlowKind::None) AfterOperands(entry);
    --depth;
}

void Orderiser::BeforeOpcode(const OpSpec& entry) {
    switch (entry.flow) {
        case FlowKind::Doif:
            OpenBlock(BlockKind::Doif);
            break;
        case FlowKind::Elif:
        case FlowKind::Else: {
            // The part before ends with a jump behind the ENDI. Inside a foreign block that label
            // is empty, and never found.
            if (blocks.empty()) ReportError(Error::NoOpenBlock);
            Block& block = blocks.back();
            Emit16(dictionary.gotoId);
            fixups.push_back({block.label, GetPosition(), lexer.GetOffset()});
            Emit32(0);
            if (block.kind == BlockKind::Doif) Write32(block.position + 2, GetPosition());
            block.position = GetPosition();
            break;
        }
        case FlowKind::Endi:
            RequireBlock(BlockKind::Doif, Error::OtherBlockIsOpen);
            Write32(blocks.back().position + 2, GetPosition());
            break;
        case FlowKind::Enum:
        case FlowKind::Esee:
        case FlowKind::Etch:
        case FlowKind::Epas:
        case FlowKind::Econ:
            OpenBlock(BlockKind::Agents);
            break;
        case FlowKind::Reps:
            OpenBlock(BlockKind::Reps);
            break;
        case FlowKind::Loop:
            OpenBlock(BlockKind::Loop);
            break;
        case FlowKind::Elst:
            OpenBlock(BlockKind::List);
            break;
        case FlowKind::Next:
            if (blocks.empty()) ReportError(Error::NoOpenBlock);
            if (blocks.back().kind != BlockKind::List)
                RequireBlock(BlockKind::Agents, Error::NextWithoutEnum);
            break;
        case FlowKind::Repe:
            RequireBlock(BlockKind::Reps, Error::RepeWithoutReps);
            break;
        case FlowKind::Untl:
        case FlowKind::Ever:
            RequireBlock(BlockKind::Loop, Error::UntlWithoutLoop);
            break;
        case FlowKind::Subr:
        case FlowKind::None:
            break;
    }
}

void Orderiser::AfterOperands(const OpSpec& entry) {
    switch (entry.flow) {
        case FlowKind::Endi:
            DefineLabel(blocks.back().label);
            blocks.pop_back();
            break;
        case FlowKind::Next: {
            const Block& block = blocks.back();
            if (block.kind == BlockKind::List) {
                // The loop over a list has a command of its own behind the same word.
                code.resize(code.size() - 2);
                Emit16(dictionary.elstNextId);
                Write32(block.position + 2, GetPosition());
            } else {
                Write32(block.position + 2, GetPosition() - 2);
            }
            blocks.pop_back();
            break;
        }
        case FlowKind::Repe:
        case FlowKind::Untl:
        case FlowKind::Ever:
            blocks.pop_back();
            break;
        case FlowKind::Subr:
            DefineLabel(NextWord(Error::ExpectedLabel));
            break;
        default:
            break;
    }
}

void Orderiser::OpenBlock(BlockKind kind) {
    blocks.push_back({kind, GetPosition(), {}});
    if (kind == BlockKind::Doif) blocks.back().label = "_block_" + std::to_string(doifCount++);
}

void Orderiser::RequireBlock(BlockKind kind, Error error) {
    if (blocks.empty()) ReportError(Error::NoOpenBlock);
    if (blocks.back().kind != kind) ReportError(error);
}

void Orderiser::DefineLabel(std::string_view name) {
    if (!labels.emplace(name, GetPosition()).second) ReportError(Error::LabelExists);
}

// ---- Operands

void Orderiser::CompileOperand(char letter, const OpSpec& entry) {
    switch (letter) {
        case 'i':
        case 'f':
        case 'd':
            CompileNumber();
            break;
        case 's':
            CompileString();
            break;
        case 'a':
            CompileAgent();
            break;
        case 'm':
            CompileAny(lexer.Next());
            break;
        case 'c':
            CompileCondition();
            break;
        case 'b':
            CompileByteString();
            break;
        case '#':
            CompileLabel();
            break;
        case '-':
            Emit32(0);
            break;
        case 'v':
        case '*': {
            const Error error = letter == 'v' ? Error::ExpectedVariable : Error::ExpectedSecondWord;
            const OpSpec* word =
                dictionary.Find(letter == 'v' ? VariableTable : entry.subTable, NextWord(error));
            if (!word) ReportError(error);
            CompileStatement(*word);
            break;
        }
        default:
            break;
    }
}

std::string_view Orderiser::NextWord(Error error) {
    if (lexer.Next() != TokenKind::Word) ReportError(error);
    return lexer.GetText();
}

void Orderiser::CompileLabel() {
    const std::string_view label = NextWord(Error::ExpectedLabel);
    fixups.push_back({std::string(label), GetPosition(), lexer.GetOffset()});
    Emit32(0);
}

void Orderiser::CompileByteString() {
    if (lexer.Next() != TokenKind::OpenBracket) ReportError(Error::ExpectedBytes);
    const std::int32_t slot = GetPosition();
    Emit32(0);
    std::int32_t count = 0;
    for (; lexer.Next() != TokenKind::CloseBracket; ++count) {
        if (lexer.GetKind() != TokenKind::Integer) ReportError(Error::ExpectedListElement);
        if (lexer.GetInteger() < 0 || lexer.GetInteger() > 255) ReportError(Error::NotByte);
        code.push_back(static_cast<std::uint8_t>(lexer.GetInteger()));
    }
    if (count % 2 != 0) code.push_back(0);
    Write32(slot, count);
}

// The word as an entry of the first table that holds it, behind the tag that names the table.
template <std::size_t count>
bool Orderiser::CompileWord(const OperandTag (&tags)[count], OperandTag* found) {
    const VEXODescription::Word& word = dictionary.FindWord(lexer.GetText());
    for (OperandTag tag : tags) {
        const std::int32_t table = TableOf(tag);
        if (word.ids[table] < 0) continue;
        if (found) *found = tag;
        Emit16(static_cast<std::int32_t>(tag));
        CompileStatement(dictionary.GetTable(table)[word.ids[table]]);
        return true;
    }
    return false;
}

// A number or string that stands for itself.
bool Orderiser::CompileLiteral(TokenKind token) {
    switch (token) {
        case TokenKind::Integer:
            Emit16(static_cast<std::int32_t>(OperandTag::Integer));
            Emit32(lexer.GetInteger());
            return true;
        case TokenKind::Float:
            Emit16(static_cast<std::int32_t>(OperandTag::Float));
            Emit32(std::bit_cast<std::int32_t>(lexer.GetFloat()));
            return true;
        case TokenKind::String: {
            const std::string_view text = lexer.GetText();
            Emit16(static_cast<std::int32_t>(OperandTag::String));
            const std::size_t start = code.size();
            code.resize(start + text.size() / 2 * 2 + 2);
            std::memcpy(code.data() + start, text.data(), text.size());
            return true;
        }
        default:
            return false;
    }
}

void Orderiser::CompileNumber() {
    const TokenKind token = lexer.Next();
    if (token == TokenKind::Integer || token == TokenKind::Float) {
        CompileLiteral(token);
        return;
    }
    constexpr OperandTag tags[] = {OperandTag::FloatFunction, OperandTag::IntegerFunction,
                                   OperandTag::Variable};
    if (token != TokenKind::Word || !CompileWord(tags)) ReportError(Error::ExpectedNumber);
}

void Orderiser::CompileString() {
    const TokenKind token = lexer.Next();
    if (token == TokenKind::Error) ReportError(Error::NotUnderstood);
    if (token == TokenKind::String) {
        CompileLiteral(token);
        return;
    }
    constexpr OperandTag tags[] = {OperandTag::StringFunction, OperandTag::Variable};
    if (token != TokenKind::Word || !CompileWord(tags)) ReportError(Error::ExpectedString);
}

void Orderiser::CompileAgent() {
    const TokenKind token = lexer.Next();
    if (token == TokenKind::Error) ReportError(Error::NotUnderstood);
    constexpr OperandTag tags[] = {OperandTag::AgentFunction, OperandTag::Variable};
    if (token != TokenKind::Word || !CompileWord(tags)) ReportError(Error::ExpectedAgent);
}

void Orderiser::CompileAny(TokenKind token) {
    if (CompileLiteral(token)) return;
    if (token == TokenKind::OpenBrace) {
        CompileListLiteral();
        return;
    }
    constexpr OperandTag tags[] = {OperandTag::FloatFunction, OperandTag::IntegerFunction,
                                   OperandTag::StringFunction, OperandTag::AgentFunction,
                                   OperandTag::Variable};
    if (token != TokenKind::Word || !CompileWord(tags)) ReportError(Error::ExpectedValue);
}

// The cursor stands behind the "{".
void Orderiser::CompileListLiteral() {
    if (++depth > maxDepth) ReportError(Error::ExpectedValue);
    Emit16(static_cast<std::int32_t>(OperandTag::List));
    const std::int32_t slot = GetPosition();
    Emit32(0);
    std::int32_t count = 0;
    for (TokenKind token; (token = lexer.Next()) != TokenKind::CloseBrace; ++count) {
        CompileAny(token);
    }
    Write32(slot, count);
    --depth;
}

// The left side of a comparison. It tells what the right side has to be.
Orderiser::OperandType Orderiser::CompileComparand() {
    const TokenKind token = lexer.Next();
    if (token == TokenKind::Error) ReportError(Error::NotUnderstood);
    if (CompileLiteral(token)) {
        return token == TokenKind::String ? OperandType::String : OperandType::Number;
    }
    if (token == TokenKind::OpenBrace) {
        CompileListLiteral();
        return OperandType::Any;
    }
    // Here alone an integer function goes before a float function of the same name.
    constexpr OperandTag tags[] = {OperandTag::IntegerFunction, OperandTag::FloatFunction,
                                   OperandTag::StringFunction, OperandTag::AgentFunction,
                                   OperandTag::Variable};
    OperandTag found = OperandTag::Variable;
    if (token != TokenKind::Word || !CompileWord(tags, &found)) ReportError(Error::ExpectedValue);
    switch (found) {
        case OperandTag::StringFunction:
            return OperandType::String;
        case OperandTag::AgentFunction:
            return OperandType::Agent;
        case OperandTag::Variable:
            return OperandType::Any;
        default:
            return OperandType::Number;
    }
}

void Orderiser::CompileComparison() {
    const OperandType type = CompileComparand();
    if (lexer.Next() != TokenKind::Comparison) ReportError(Error::ExpectedComparison);
    Emit16(lexer.GetInteger());
    switch (type) {
        case OperandType::Number:
            CompileNumber();
            break;
        case OperandType::String:
            CompileString();
            break;
        case OperandType::Agent:
            CompileAgent();
            break;
        case OperandType::Any:
            CompileAny(lexer.Next());
            break;
    }
}

void Orderiser::CompileCondition() {
    CompileComparison();
    while (lexer.Next() == TokenKind::Logic) {
        Emit16(lexer.GetInteger());
        const std::int32_t start = GetPosition();
        CompileComparison();
        shortCircuits.emplace_back(start, GetPosition());
    }
    lexer.Return();
    Emit16(0);
}

// ---- Code

void Orderiser::Emit16(std::int32_t value) {
    const std::uint8_t bytes[] = {static_cast<std::uint8_t>(value),
                                  static_cast<std::uint8_t>(value >> 8)};
    code.insert(code.end(), std::begin(bytes), std::end(bytes));
}

void Orderiser::Emit32(std::int32_t value) {
    code.resize(code.size() + 4);
    Write32(GetPosition() - 4, value);
}

void Orderiser::Write32(std::int32_t position, std::int32_t value) {
    for (int i = 0; i < 4; ++i) {
        code[position + i] = static_cast<std::uint8_t>(static_cast<std::uint32_t>(value) >> 8 * i);
    }
}

// ---- Errors

void Orderiser::ReportError(Error error, std::int32_t sourceOffset, std::string_view argument) {
    errorPosition = sourceOffset < 0 ? lexer.GetOffset() : sourceOffset;
    const auto getText = [](Error place) {
        return Catalogue::Instance().Get("orderiser", static_cast<int>(place));
    };
    // What can't be understood is no word: the beginning tells most.
    const std::string_view word =
        error == Error::NotUnderstood ? lexer.GetRest().substr(0, 20) : lexer.GetText();
    try {
        errorText = FormatText(getText(Error::AtWord), FormatText(getText(error), argument), word);
    } catch (const Catalogue::Err& missing) {
        errorText = missing.what();
    }
    throw Failure();
}
