#include "images/photograph.h"

FilePath FindPhotograph(const std::string& name) {
    const FilePath wide(name + ".s32", DirectoryKind::Images);
    return wide.Exists() ? wide : FilePath(name + ".s16", DirectoryKind::Images);
}
