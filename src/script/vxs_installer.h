#pragma once

#include <cstdint>
#include <functional>
#include <iosfwd>
#include <string>

class Scriptorium;

// Reads script files: installs their event scripts and runs their install or removal scripts at
// once, each to its end. A file holds sections:
//
//     install text
//     scrp family genus species event
//         event script
//     endm
//     rscr
//         removal text, and the end of the file
class VxsInstaller {
public:
    explicit VxsInstaller(Scriptorium& target) : scriptorium(target) {}

    // What to do with a file's sections.
    struct Options {
        bool dropInstallSections = false;
        bool runRemovalSection = false;
        bool dropEventSections = false;
    };

    // Installs every ".vxs" file of a folder, in the order of their names. A failing file does not
    // stop the others. The function, if any, is called for every name, to show progress.
    void InstallFolder(const std::string& folder, bool dropInstallSections,
                       const std::function<void()>& onFile = {});
    // Both return whether all event scripts were installed and all install scripts ended well.
    // What went wrong is written to the stream, or else shown in a dialog.
    bool OpenFile(const std::string& path, const Options& options, std::ostream* errors = nullptr);
    bool ReadText(const std::string& text, const Options& options, std::ostream* errors = nullptr);

private:
    class Section;
    struct EventSection;
    struct Sections;

    static Sections Split(std::istream& source, const Options& options);
    bool InstallEvent(const EventSection& section, std::ostream* errors) const;
    bool RunScript(const Section& section, std::ostream* errors) const;
    void ShowError(const std::string& message, std::ostream* errors, std::int32_t line = 0) const;

    Scriptorium& scriptorium;
    std::string fileName;  // heads every error text; empty when the source is no file
};
