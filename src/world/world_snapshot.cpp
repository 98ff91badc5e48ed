#include "world/world_snapshot.h"

#include <cerrno>
#include <fstream>

#include "foundation/archive_content.h"
#include "foundation/crash_handler.h"
#include "foundation/exception.h"
#include "platform/durable_file.h"
#include "platform/paths.h"
#include "platform/system_files.h"
#include "world/world.h"

void WorldSnapshot::Store() const {
    const std::string temporary = folder + archiveName + ".tmp";
    errno = 0;
    try {
        std::ofstream stream = OpenOutput(ResolvePath(temporary));
        if (!stream)
            throw BasicException(
                World::FormatFileError("Could not create temporary world archive", temporary));
        content->Pack(stream);
        // All of the world is here: what happens to the game now is no reason to lose it.
        const CrashHandler::Grace grace;
        stream.close();
        if (!stream || !FlushToDisk(temporary))
            throw BasicException(
                World::FormatFileError("Could not close temporary world archive", temporary));
        // The archive must not outlast them in a power cut.
        for (const std::string& file : createdFiles)
            FlushToDisk(file);
        InstallArchive(temporary);
    } catch (const std::exception& exception) {
        const std::string reason = errno != 0 ? "\n\n" + LastSystemErrorText() : "";
        std::string text = exception.what();
        text +=
            IsDiskFull(folder) ? "\n\nThe disk is full. Make room on it, then save again." : reason;
        DeleteOneFile(temporary);
        throw BasicException(text);
    }
}

// The complete new archive stands beside the live one. That gets a second name first, when it is to
// be kept; the live name is never without an archive.
void WorldSnapshot::InstallArchive(const std::string& temporary) const {
    const std::string live = folder + archiveName;
    const std::string older = folder + WorldFile::olderArchive;
    const auto fail = [](const char* message, const std::string& path) {
        throw BasicException(World::FormatFileError(message, path));
    };
    const std::string replaced = FileExists(live) ? live : older;
    const bool isKept = !keepReplacedAs.empty();
    // Somebody may have removed the archive meanwhile. That must not keep the world from the disk.
    if (isKept && FileExists(replaced) && !KeepUnderSecondName(replaced, keepReplacedAs))
        fail("Could not update world backup", keepReplacedAs);
    if (!RenameDurably(temporary, live)) fail("Could not install new world archive", live);
    if (isKept && replaced == older) DeleteOneFile(older);
}
