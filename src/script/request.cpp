#include "script/request.h"

#include <sstream>
#include <vector>

#include "foundation/catalogue.h"
#include "foundation/error_message.h"
#include "foundation/numbers.h"
#include "platform/paths.h"
#include "script/orderiser.h"
#include "script/scriptorium.h"
#include "script/vexo_machine.h"

namespace {

// Takes what fits and notices the rest, without an error for the script that writes.
class AnswerBuffer : public std::streambuf {
public:
    bool HasOverflowed() const { return overflowed; }
    std::size_t GetRoom() const { return RequestAnswer::capacity - text.size(); }
    std::string& GetText() { return text; }

    bool tellsOfFailure = false;

protected:
    int_type overflow(int_type character) override {
        if (character == traits_type::eof()) return 0;
        const char byte = traits_type::to_char_type(character);
        xsputn(&byte, 1);
        return character;
    }
    std::streamsize xsputn(const char* bytes, std::streamsize count) override {
        const std::size_t room = GetRoom();
        overflowed = overflowed || static_cast<std::size_t>(count) > room;
        text.append(bytes, std::min(static_cast<std::size_t>(count), room));
        return count;
    }

private:
    std::string text;
    bool overflowed = false;
};

RequestAnswer Overflow() {
    return {1, "Error: response exceeded the " + std::to_string(RequestAnswer::capacity) +
                   " byte interface buffer"};
}

RequestAnswer CompileError(const Orderiser& compiler, const std::string& source) {
    std::ostringstream text;
    text << compiler.GetErrorText() << '\n';
    VEXOMachine::ErrorExcerpt(text, compiler.GetErrorPosition(), source);
    return {1, text.str()};
}

RequestAnswer Execute(const std::string& source) {
    Orderiser compiler;
    const ScriptHandle script = compiler.OrderFromVXS(source);
    if (!script) return CompileError(compiler, source);

    AnswerBuffer buffer;
    std::ostream output(&buffer);
    VEXOMachine machine;
    machine.SetOutput(&output);
    try {
        machine.StartScriptExecuting(script, nullptr, VEXOVar(AgentHandle()), VEXOVar::NoParameter,
                                     VEXOVar::NoParameter);
        machine.UpdateVM(VEXOMachine::runToEnd);
    } catch (const VEXOMachineRunError& error) {
        std::ostringstream text;
        text << error.what();
        script->debugInfo->WriteExcerpt(text, machine.GetInstructionStart());
        return {1, text.str()};
    }
    if (buffer.HasOverflowed()) return Overflow();
    return {buffer.tellsOfFailure ? 1 : 0, std::move(buffer.GetText())};
}

RequestAnswer Install(const std::vector<std::string>& words, const std::string& source) {
    const Catalogue& catalogue = Catalogue::Instance();
    if (words.size() < 5) return {1, catalogue.Get("script_error", 5)};
    Orderiser compiler;
    const ScriptHandle script = compiler.OrderFromVXS(source);
    if (!script) return CompileError(compiler, source);

    const auto number = [&words](std::size_t word) {
        return static_cast<std::uint32_t>(ToInt32(words[word]));
    };
    script->classifier = {number(1), number(2), number(3), number(4)};
    if (Scriptorium::Current()->InstallScript(script)) {
        return {0, catalogue.Get("script_error", 0)};
    }
    std::ostringstream text;
    text << catalogue.Get("script_error", 1);
    script->classifier.WriteText(text, true);
    text << catalogue.Get("script_error", 2);
    return {1, text.str()};
}

// A blank at the front makes an empty first word.
std::vector<std::string> SplitWords(std::string_view line) {
    std::vector<std::string> words;
    while (!line.empty()) {
        const std::size_t end = std::min(line.find_first_of(" \t"), line.size());
        words.emplace_back(line.substr(0, end));
        line.remove_prefix(std::min(line.find_first_not_of(" \t", end), line.size()));
    }
    return words;
}

RequestAnswer CarryOut(std::string_view text) {
    text = text.substr(0, text.find('\0'));
    const std::size_t lineEnd = std::min(text.find_first_of("\r\n"), text.size());
    const std::vector<std::string> words = SplitWords(text.substr(0, lineEnd));
    text.remove_prefix(lineEnd);
    text.remove_prefix(text.substr(0, 2) == "\r\n" ? 2 : text.empty() ? 0 : 1);
    if (words.empty()) return {};
    if (words[0] == "execute" || words[0] == "iscr") return Execute(std::string(text));
    if (words[0] == "scrp") return Install(words, std::string(text));
    return {};
}

AnswerBuffer* FindAnswer(const std::ostream& output) {
    return dynamic_cast<AnswerBuffer*>(output.rdbuf());
}

}  // namespace

RequestAnswer RunRequest(std::string_view text) {
    const GatheredErrors errors;
    const FoldersAtRest rest;
    RequestAnswer answer;
    try {
        answer = CarryOut(text);
    } catch (const std::exception& exception) {
        answer = {1, exception.what()};
    } catch (...) {
        answer = {1, "NLE0005: Unknown exception caught in request manager"};
    }
    if (errors.text.empty()) return answer;
    answer.code = 1;
    if (!answer.text.empty() && answer.text.back() != '\n') answer.text += '\n';
    answer.text += errors.text;
    return answer.text.size() <= RequestAnswer::capacity ? answer : Overflow();
}

void MarkAsFailure(std::ostream& output) {
    if (AnswerBuffer* const answer = FindAnswer(output)) answer->tellsOfFailure = true;
}

std::size_t GetRoomInAnswer(const std::ostream& output) {
    const AnswerBuffer* const answer = FindAnswer(output);
    return answer ? answer->GetRoom() : SIZE_MAX;
}
