#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "script/description.h"
#include "script/lexer.h"
#include "script/macro_script.h"

// Compiles script source. There is no tree: code is written while tokens are read, and jumps are
// filled in when their targets are known. One compiler may compile several texts in turn.
class Orderiser {
public:
    explicit Orderiser(const VEXODescription& dictionary = VEXODescription::Instance());

    // The compiled script, or none when the source holds an error: then text and position of the
    // first one can be asked for.
    ScriptHandle OrderFromVXS(std::string_view source);
    const std::string& GetErrorText() const { return errorText; }
    std::int32_t GetErrorPosition() const { return errorPosition; }

private:
    enum class BlockKind { Doif, Agents, Reps, Loop, List };
    struct Block {
        BlockKind kind;
        std::int32_t position;  // of the opcode whose jump slot is still open
        std::string label;      // of a DOIF: the place behind its ENDI
    };
    struct Fixup {
        std::string label;
        std::int32_t slot;
        std::int32_t sourceOffset;
    };
    class Failure;
    // The values are places of the texts in the catalogue, under "orderiser".
    enum class Error {
        NotUnderstood,
        ExpectedCommand,
        BlockStaysOpen,
        ExpectedString,
        ExpectedSecondWord,
        ExpectedVariable,
        ExpectedNumber,
        ExpectedAgent,
        ExpectedComparison,
        ExpectedLabel,
        AtWord,  // joins another error with the word that it is about
        NoSuchLabel,
        NoOpenBlock,
        OtherBlockIsOpen,
        NextWithoutEnum,
        UntlWithoutLoop,
        RepeWithoutReps,
        LabelExists,
        ExpectedBytes,
        NotByte,
        ExpectedValue,
        ExpectedListElement,
    };

    void CompileSource();
    void FillJumps();

    // Words
    void CompileStatement(const OpSpec& entry);
    void BeforeOpcode(const OpSpec& entry);
    void AfterOperands(const OpSpec& entry);
    void OpenBlock(BlockKind kind);
    void RequireBlock(BlockKind kind, Error error);
    void DefineLabel(std::string_view name);

    // Operands
    enum class OperandType { Number, String, Agent, Any };
    void CompileOperand(char letter, const OpSpec& entry);
    void CompileNumber();
    void CompileString();
    void CompileAgent();
    void CompileAny(TokenKind token);
    OperandType CompileComparand();
    void CompileComparison();
    void CompileCondition();
    void CompileByteString();
    void CompileListLiteral();
    void CompileLabel();
    bool CompileLiteral(TokenKind token);
    template <std::size_t count>
    bool CompileWord(const OperandTag (&tags)[count], OperandTag* found = nullptr);
    std::string_view NextWord(Error error);

    // Code
    std::int32_t GetPosition() const { return static_cast<std::int32_t>(code.size()); }
    void Emit16(std::int32_t value);
    void Emit32(std::int32_t value);
    void Write32(std::int32_t position, std::int32_t value);

    [[noreturn]] void ReportError(Error error, std::int32_t sourceOffset = -1,
                                  std::string_view argument = {});

    const VEXODescription& dictionary;
    Lexer lexer;
    std::vector<std::uint8_t> code;
    DebugInfo* debugInfo = nullptr;  // of the script that is being compiled
    std::vector<std::pair<std::int32_t, std::int32_t>> shortCircuits;
    std::vector<Block> blocks;
    std::int32_t doifCount = 0;
    std::unordered_map<std::string, std::int32_t> labels;
    std::vector<Fixup> fixups;
    int depth = 0;  // of operands in operands
    std::string errorText;
    std::int32_t errorPosition = -1;
};
