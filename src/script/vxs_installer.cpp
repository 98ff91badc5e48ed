#include "script/vxs_installer.h"

#include <algorithm>
#include <sstream>

#include "foundation/error_message.h"
#include "foundation/file_path.h"
#include "foundation/strings.h"
#include "platform/paths.h"
#include "script/lexer.h"
#include "script/orderiser.h"
#include "script/scriptorium.h"
#include "script/vexo_machine.h"

namespace {

// Gathers the lines of a section. They are joined by blanks, so that strings may span lines; hence
// a comment behind a line's code has to go.
class SectionText {
public:
    void Add(const std::string& line) {
        if (line[0] == '*') return;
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
    std::string Take() { return std::move(text); }

private:
    std::string text;
    bool inString = false;
};

bool NextLine(std::istream& source, std::string& line) {
    do {
        ReadLine(source, line);
    } while (line.empty() && source);
    return !line.empty();
}

}  // namespace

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
    if (ReadWholeFile(path, content)) {
        std::istringstream source(std::move(content));
        done = ReadFile(source, options, errors);
    } else {
        ShowError(LastSystemErrorText(), errors);
    }
    fileName.clear();
    return done;
}

bool VxsInstaller::ReadFile(std::istream& source, const Options& options, std::ostream* errors) {
    const Sections sections = Split(source, options);
    if (!sections.removal.empty()) RunScript(sections.removal, errors);
    for (const EventSection& section : sections.events) {
        if (!InstallEvent(section, errors)) return false;
    }
    for (const std::string& text : sections.installs) {
        if (!RunScript(text, errors)) return false;
    }
    return true;
}

VxsInstaller::Sections VxsInstaller::Split(std::istream& source, const Options& options) {
    Sections sections;
    std::string line;
    bool more = NextLine(source, line);
    while (more) {
        SectionText text;
        if (line.starts_with("scrp")) {
            std::string header = line;
            while ((more = NextLine(source, line)) && !line.starts_with("endm"))
                text.Add(line);
            if (!options.dropEventSections) {
                sections.events.push_back({std::move(header), text.Take()});
            }
        } else if (line.starts_with("rscr")) {
            while (options.runRemovalSection && NextLine(source, line) &&
                   !line.starts_with("endm")) {
                text.Add(line);
            }
            sections.removal = text.Take();
            break;  // Nothing behind it counts.
        } else if (line[0] != '*' && !line.starts_with("iscr") && !line.starts_with("endm")) {
            do {
                text.Add(line);
                more = NextLine(source, line);
            } while (more && !line.starts_with("endm") && !line.starts_with("scrp") &&
                     !line.starts_with("rscr"));
            if (!options.dropInstallSections) sections.installs.push_back(text.Take());
            if (!more || !line.starts_with("endm")) continue;  // That line opens the next section.
        }
        if (more) more = NextLine(source, line);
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

    Orderiser compiler;
    const ScriptHandle script = compiler.OrderFromVXS(section.text);
    if (!script) {
        classifier.WriteText(message, true);
        classifier.WriteHelpText(message);
        message << '\n' << compiler.GetErrorText() << '\n';
        VEXOMachine::ErrorExcerpt(message, compiler.GetErrorPosition(), section.text);
        ShowError(message.str(), errors);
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
    return true;
}

// Runs a text to its end, as a script of the pointer's.
bool VxsInstaller::RunScript(const std::string& text, std::ostream* errors) const {
    std::ostringstream message;
    Orderiser compiler;
    const ScriptHandle script = compiler.OrderFromVXS(text);
    if (!script) {
        message << compiler.GetErrorText() << '\n';
        VEXOMachine::ErrorExcerpt(message, compiler.GetErrorPosition(), text);
        ShowError(message.str(), errors);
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
    machine.StopScriptExecuting();
    ShowError(message.str(), errors);
    return false;
}

void VxsInstaller::ShowError(const std::string& message, std::ostream* errors) const {
    const std::string text = fileName.empty() ? message : fileName + "\n" + message;
    if (errors) {
        *errors << text;
    } else {
        ErrorMessageHandler::Show("script_error", 4, "VxsInstaller::ShowError", text);
    }
}
