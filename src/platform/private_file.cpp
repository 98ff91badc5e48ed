#include "platform/private_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/paths.h"
#include "platform/system_files.h"

bool MakePrivateFile(std::string_view name, std::string_view content) {
    const std::string path = ResolvePath(name);
    const int descriptor = OpenToWrite(path, O_WRONLY | O_EXCL, 0600);
    if (descriptor < 0) return false;
    const bool written =
        write(descriptor, content.data(), content.size()) == ssize_t(content.size()) &&
        fsync(descriptor) == 0;
    if (close(descriptor) == 0 && written) return true;
    Unlink(path);
    return false;
}

void MakePrivate(std::string_view name) {
    chmod(ResolvePath(name).c_str(), 0600);
}
