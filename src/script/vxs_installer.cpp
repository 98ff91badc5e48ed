#include "script/vxs_installer.h"

#include <algorithm>
#include <sstream>

#include "foundation/error_message.h"
#include "foundation/file_path.h"
#include "foundation/log.h"
#include "foundation/strings.h"
#include "platform/paths.h"
#include "platform/system_text.h"
#include "script/lexer.h"
#include "script/orderiser.h"
#include "script/request.h"
#include "script/scriptorium.h"
#include "script/vexo_machine.h"

namespace {

// The lines of a file that hold something, with their numbers.
struct LineReader {
    std::istream& source;
    std::string line{};
    std::int32_t number = 0;
    std::int32_t lineEnds = 0;

    bool Next() {
        do {
            lineEnds += ReadLine(source, line);
            number = lineEnds + (source ? 0 : 1);
        } while (line.empty() && source);
        return !line.empty();
    }
};

}  // namespace

// The lines of a section. They are joined by blanks, so that strings may span lines; hence a
// comment behind a line's code has to go.
class VxsInstaller::Section {
public:
    void Add(const LineReader& reader) {
        const std::string& line = reader.line;
        if (line[0] == '*') return;
        lines.emplace_back(text.size(), reader.number);
        // A string that goes on from the line before looks like one that begins here.
        const std::string code = (inString ? "\"" : "") + line;
        Lexer lexer;
        lexer.Start(code.c_str());
        std::size_t end = 0;
        while (lexer.Next() != TokenKind::End && lexer.GetKind() != TokenKind::Error) {
            end = static_cast<std::size_t>(lexer.GetEndOffset());
        }
        const bool comment =
            lexer.GetKind() == TokenKind::End && code.find('*', end) != std::string::npos;
        text.append(code, inString, (comment ? end : code.size()) - inString);
        text += ' ';
        inString = lexer.GetKind() == TokenKind::Error && code[lexer.GetOffset()] == '"' &&
                   static_cast<std::size_t>(lexer.GetEndOffset()) == code.size();
    }

    const std::string& GetText() const { return text; }

    // The line of the file where a place of the text stands; 0 for none.
    std::int32_t GetLine(std::int32_t position) const {
        std::int32_t found = 0;
        for (const auto& [start, number] : lines) {
            if (found == 0 || start <= static_cast<std::size_t>(position)) found = number;
        }
        return found;
    }

private:
    std::string text;
    std::vector<std::pair<std::size_t, std::int32_t>> lines;  // where each begins in the text
    bool inString = false;
};

struct VxsInstaller::EventSection {
    std::string header;  // "scrp 2 21 0 9"
    Section code;
    std::string openUntil{};  // where its "endm" is missing: the next header, or the file's end
};

struct VxsInstaller::Sections {
    std::vector<Section> installs;
    std::vector<EventSection> events;
    Section removal;
};

void VxsInstaller::InstallFolder(const std::string& folder, bool dropInstallSections,
                                 const std::function<void()>& onFile) {
    std::vector<std::string> names;
    FileList::Gather(folder, names, "*");
    std::sort(names.begin(), names.end());
    for (const std::string& name : names) {
        if (onFile) onFile();
        if (name.ends_with(".vxs")) {
            OpenFile(folder + name, {.dropInstallSections = dropInstallSections});
        }
    }
}

bool VxsInstaller::OpenFile(const std::string& path, const Options& options, std::ostream* errors) {
    fileName = path;
    bool done = false;
    std::string content;
    // No game has so long a script, but in a friend's world one may be so on paper.
    constexpr std::int64_t most = 16 << 20;
    if (GetFileStamp(ResolvePath(path)).size > most) {
        ShowError("It is longer than 16 MB. Divide it into several files.", errors);
    } else if (ReadWholeFile(path, content)) {
        done = ReadText(content, options, errors);
    } else {
        ShowError(LastSystemErrorText(), errors);
    }
    fileName.clear();
    return done;
}

bool VxsInstaller::ReadText(const std::string& text, const Options& options, std::ostream* errors) {
    std::istringstream source(DecodeText(text));
    const Sections sections = Split(source, options);
    if (!sections.removal.GetText().empty()) RunScript(sections.removal, errors);
    for (const EventSection& section : sections.events) {
        if (!InstallEvent(section, errors)) return false;
    }
    for (const Section& section : sections.installs) {
        if (!RunScript(section, errors)) return false;
    }
    return true;
}

VxsInstaller::Sections VxsInstaller::Split(std::istream& source, const Options& options) {
    Sections sections;
    LineReader reader{source};
    const std::string& line = reader.line;
    bool more = reader.Next();
    while (more) {
        Section code;
        if (line.starts_with("scrp")) {
            EventSection section{line, {}};
            while ((more = reader.Next()) && !line.starts_with("endm")) {
                const bool isHeader = line.starts_with("scrp") || line.starts_with("rscr");
                if (isHeader && section.openUntil.empty()) section.openUntil = line;
                section.code.Add(reader);
            }
            if (!more && section.openUntil.empty()) section.openUntil = "the end of the file";
            if (!options.dropEventSections) sections.events.push_back(std::move(section));
        } else if (line.starts_with("rscr")) {
            while (options.runRemovalSection && reader.Next() && !line.starts_with("endm"))
                code.Add(reader);
            sections.removal = std::move(code);
            break;  // Nothing behind it counts.
        } else if (!line.empty() && line[0] != '*' && !line.starts_with("iscr") &&
                   !line.starts_with("endm")) {
            do {
                code.Add(reader);
                more = reader.Next();
            } while (more && !line.starts_with("endm") && !line.starts_with("scrp") &&
                     !line.starts_with("rscr"));
            if (!options.dropInstallSections) sections.installs.push_back(std::move(code));
            if (!more || !line.starts_with("endm")) continue;  // That line opens the next section.
        }
        if (more) more = reader.Next();
    }
    return sections;
}

bool VxsInstaller::InstallEvent(const EventSection& section, std::ostream* errors) const {
    std::ostringstream message;
    std::istringstream header(section.header);
    std::string keyword;
    std::int32_t family, genus, species, event;
    if (!(header >> keyword >> family >> genus >> species >> event)) {
        ShowError(section.header + "\nfamily, genus, species and event must follow scrp.", errors);
        return false;
    }
    const Classifier classifier(family, genus, species, event);
    const std::string open =
        section.openUntil.empty()
            ? ""
            : "There is no endm between " + section.header + " and " + section.openUntil;

    Orderiser compiler;
    const ScriptHandle script = compiler.OrderFromVXS(section.code.GetText());
    if (!script) {
        classifier.WriteText(message, true);
        classifier.WriteHelpText(message);
        message << '\n' << compiler.GetErrorText() << '\n';
        VEXOMachine::ErrorExcerpt(message, compiler.GetErrorPosition(), section.code.GetText());
        if (!open.empty()) message << '\n' << open << '\n';
        ShowError(message.str(), errors, section.code.GetLine(compiler.GetErrorPosition()));
        return false;
    }
    script->classifier = classifier;
    if (!scriptorium.InstallScript(script)) {
        message << Catalogue::Instance().Get("script_error", 1);
        classifier.WriteText(message, true);
        classifier.WriteHelpText(message);
        message << Catalogue::Instance().Get("script_error", 2);
        ShowError(message.str(), errors);
        return false;
    }
    // That may be meant. Whoever has lost his install text by it finds out why.
    if (!open.empty())
        FlightRecorder::Log(FlightRecorder::Fatal, "%s\n%s", fileName.c_str(), open.c_str());
    return true;
}

// Runs a text to its end, as a script of the pointer's.
bool VxsInstaller::RunScript(const Section& section, std::ostream* errors) const {
    std::ostringstream message;
    Orderiser compiler;
    const ScriptHandle script = compiler.OrderFromVXS(section.GetText());
    if (!script) {
        message << compiler.GetErrorText() << '\n';
        VEXOMachine::ErrorExcerpt(message, compiler.GetErrorPosition(), section.GetText());
        ShowError(message.str(), errors, section.GetLine(compiler.GetErrorPosition()));
        return false;
    }
    VEXOMachine machine;
    machine.SetOutput(errors);
    machine.StartScriptExecuting(script, PointerAgentHandle, VEXOVar(PointerAgentHandle),
                                 VEXOVar::NoParameter, VEXOVar::NoParameter);
    try {
        machine.UpdateVM(VEXOMachine::runToEnd);
        return true;
    } catch (const std::exception& error) {
        message << error.what();
        script->debugInfo->WriteExcerpt(message, machine.GetInstructionStart());
        message << '\n';
    }
    const std::int32_t position =
        script->debugInfo->PositionOfAddress(machine.GetInstructionStart());
    machine.StopScriptExecuting();
    ShowError(message.str(), errors, section.GetLine(position));
    return false;
}

void VxsInstaller::ShowError(const std::string& message, std::ostream* errors,
                             std::int32_t line) const {
    std::string text = message;
    if (!fileName.empty()) {
        text = fileName + '\n' + message;
        if (line != 0) {
            if (!text.ends_with('\n')) text += '\n';
            text += "Line " + std::to_string(line) + '\n';
        }
    }
    if (errors) {
        *errors << text;
        MarkAsFailure(*errors);
    } else {
        ErrorMessageHandler::Show("script_error", 4, "VxsInstaller::ShowError", text);
    }
}
