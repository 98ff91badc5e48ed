#include <sstream>
#include <vector>

#include "script/handlers/handlers.h"
#include "script/operands.h"
#include "script/orderiser.h"
#include "script/scriptorium.h"

namespace {

// Scripts in one text are separated by "endm", outside of string constants. Only blanks behind it
// belong to it.
std::vector<std::string> Split(std::string_view text) {
    std::vector<std::string> pieces;
    while (!text.empty()) {
        bool quoted = false;
        bool escaped = false;
        std::size_t end = 0;
        for (; end < text.size(); ++end) {
            if (text[end] == '"' && !escaped) {
                quoted = !quoted;
            } else if (!quoted && text.substr(end, 4) == "endm") {
                break;
            }
            escaped = text[end] == '\\' && !escaped;
        }
        pieces.emplace_back(text.substr(0, end));
        text.remove_prefix(std::min(end + 4, text.size()));
        text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    }
    return pieces;
}

// What ends a call early.
struct Failure {
    const char* result;
    VEXOVar report;
};

class VEXOCall {
public:
    explicit VEXOCall(VEXOMachine& source)
        : caller(source),
          isInline(source.FetchInteger() != 0),
          sameOwner(source.FetchInteger() != 0),
          p1(FetchValue()),
          p2(FetchValue()),
          text(source.FetchString()),
          throws(source.FetchInteger() != 0),
          catches(source.FetchInteger() != 0),
          report(source) {}

    void Run(std::string& result) {
        try {
            for (const std::string& piece : Split(text)) {
                if (piece.compare(0, 4, "scrp") == 0) {
                    Install(piece);
                } else {
                    Execute(piece);
                }
            }
            result = output.str();
        } catch (const Failure& failure) {
            report.Get() = failure.report;
            result = failure.result;
        }
    }

private:
    VEXOVar FetchValue() {
        VEXOVar value;
        caller.FetchVariable(value);
        return value;
    }

    [[noreturn]] void Fail(RunError error) const {
        if (throws) VEXOMachine::ThrowRunError(error);
        throw Failure{"***", VEXOVar(static_cast<std::int32_t>(error))};
    }

    ScriptHandle Compile(std::string_view source) {
        ScriptHandle script;
        try {
            script = orderiser.OrderFromVXS(source);
        } catch (const std::exception&) {
            Fail(RunError::CantCompileScript);
        }
        if (!script) throw Failure{"###", VEXOVar(orderiser.GetErrorText())};
        return script;
    }

    // "scrp", four numbers, and the script.
    void Install(const std::string& piece) {
        std::istringstream stream(piece);
        std::string word;
        std::int32_t family = 0, genus = 0, species = 0, event = 0;
        if (!(stream >> word >> family >> genus >> species >> event) || stream.eof())
            Fail(RunError::NoClassifier);
        const ScriptHandle script = Compile(std::string_view(piece).substr(stream.tellg()));
        script->classifier = {static_cast<std::uint32_t>(family), static_cast<std::uint32_t>(genus),
                              static_cast<std::uint32_t>(species),
                              static_cast<std::uint32_t>(event)};
        if (!Scriptorium::Current()->InstallScript(script)) Fail(RunError::CantInstallScript);
    }

    void Execute(const std::string& piece) {
        const ScriptHandle script = Compile(piece);
        if (sameOwner) {
            machine.StartScriptExecuting(script, caller.GetOwner(), caller.GetFrom(), p1, p2);
        } else {
            machine.StartScriptExecuting(script, PointerAgentHandle, VEXOVar(PointerAgentHandle),
                                         p1, p2);
        }
        if (isInline) machine.BorrowView(caller);
        machine.SetOutput(&output);
        try {
            machine.UpdateVM(VEXOMachine::runToEnd);
        } catch (const std::exception& error) {
            if (!catches) throw;
            throw Failure{"###", VEXOVar(error.what())};
        }
    }

    VEXOMachine& caller;
    bool isInline;
    bool sameOwner;
    VEXOVar p1;
    VEXOVar p2;
    std::string text;
    bool throws;
    bool catches;
    HeldVariable report;

    VEXOMachine machine;
    Orderiser orderiser;
    std::ostringstream output;
};

}  // namespace

HELP(GeneralHandlers, StringRV_VEXO) =
    "Runs script text at once and to its end, and returns what it sent to the output stream.  The "
    "text may hold several scripts with \"endm\" between them; one that begins with \"scrp\" and "
    "the family, genus, species and event of a script is installed instead, so \"outv 7 endm scrp "
    "3 7 11 6 outv 3 endm outv 9\" returns \"79\" and installs one script.  @#WAIT@ and other "
    "commands that take time are errors there.<p>inline 1 lends the scripts @#TARG@, @#PART@ and "
    "the variables VA00 to VA99, and takes them back afterwards.  state_trans 1 gives them @#OWNR@ "
    "and @#FROM@ as well, which are the pointer otherwise.  p1 and p2 become @#_P1_@ and "
    "@#_P2_@.<p>A script that can't be compiled gives the result \"###\" and stores the error's "
    "text in report.  With catches 1 a run error in a script does the same; with 0 it is an error "
    "of this script too.  Other failures give \"***\" and store a number in report, or are errors "
    "of this script when throws is 1: 68 the text can't be split, 69 the compiler failed, 70 the "
    "numbers behind \"scrp\" are missing, 71 the script to be replaced is running.";
void GeneralHandlers::StringRV_VEXO(VEXOMachine& machine, std::string& result) {
    VEXOCall(machine).Run(result);
}
