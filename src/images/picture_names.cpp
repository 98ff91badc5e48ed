#include "images/picture_names.h"

#include "foundation/picture_formats.h"

FilePath MakeSpriteFilePath(const std::string& name) {
    return FilePath(MakeSpriteFileName(name, PictureCodec::Pixels), DirectoryKind::Images);
}

bool IsPictureThere(const std::string& name) {
    return MakeSpriteFilePath(name).Exists() ||
           FilePath(MakeSpriteFileName(name, PictureCodec::BMP), DirectoryKind::Images).Exists();
}

FilePath FindPhotograph(const std::string& name) {
    const FilePath wide(MakeSpriteFileName(name, PictureCodec::PNGs), DirectoryKind::Images);
    return wide.Exists() ? wide : MakeSpriteFilePath(name);
}
