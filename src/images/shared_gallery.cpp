#include "images/shared_gallery.h"

#include <algorithm>
#include <unordered_map>

#include "foundation/error_message.h"
#include "foundation/file.h"
#include "foundation/picture_formats.h"
#include "foundation/strings.h"
#include "images/creature_gallery.h"
#include "images/font_cache.h"
#include "images/image_conversion.h"
#include "images/pixel.h"
#include "images/sprite_formats.h"
#include "platform/durable_file.h"
#include "platform/paths.h"

namespace {

struct Registry {
    std::map<std::string, std::unique_ptr<Gallery>> shared;
    // Found by address alone: a gallery that is given back may belong to others, and be gone.
    std::unordered_map<const Gallery*, std::string> sharedKeys;
    std::unordered_map<const Gallery*, std::unique_ptr<Gallery>> privates;
    std::map<std::string, Gallery*> creatures;  // by path; their CreatureGallery owns them

    // What names were found to stand for, and when. Agents ask for the same ones all the time.
    struct Found {
        std::string path;
        std::string folder;
        std::uint64_t stamp = 0;
    };
    std::unordered_map<std::string, Found> found;
};

constexpr std::size_t MostFound = 10000;

Registry& GetRegistry() {
    // Never destroyed: the last sprites may give their galleries back after everything else.
    static Registry& registry = *new Registry;
    return registry;
}

// The file that a name stands for.
std::string ResolveGalleryFile(std::string name) {
    constexpr const char* context = "SharedGallery::DoCreateGallery";
    if (name.empty()) ErrorMessageHandler::Throw("display_engine", 7, context);
    const std::size_t dot = name.find_last_of('.');
    if (dot == std::string::npos) ErrorMessageHandler::Throw("display_engine", 2, context, name);
    const std::string base = name.substr(0, dot);
    const PictureFormat* const asked = FindPictureFormat(name);
    if (asked && asked->use == PictureFormat::Sprites) {
        for (const PictureFormat* better = pictureFormats; better != asked; ++better) {
            if (!better->HoldsPackedSprites()) continue;
            if (std::string path = base + "." + better->ending; PathExists(path)) return path;
        }
    }
    if (!PathExists(name)) {
        std::string other = MakeSpriteFileName(base, PictureCodec::BMP);
        if (PathExists(other)) return other;
    }
    return name;
}

// The same without looking at the disk again, as long as the folder is as it was.
const std::string& FindGalleryFile(const std::string& name) {
    auto& all = GetRegistry().found;
    if (const auto known = all.find(name); known != all.end()) {
        const Registry::Found& found = known->second;
        if (found.stamp != 0 && GetFolderStamp(found.folder) == found.stamp) return found.path;
    }
    if (all.size() >= MostFound) all.clear();
    // The stamp is taken first: a file that comes now is then missed at most this once.
    const std::string file = ResolvePath(name);
    Registry::Found found;
    found.folder = file.substr(0, file.find_last_of('/') + 1);
    found.stamp = GetFolderStamp(found.folder);
    found.path = ResolveGalleryFile(name);
    return (all[name] = std::move(found)).path;
}

std::unique_ptr<Gallery> DoCreateGallery(const std::string& name, std::uint32_t firstImage,
                                         std::uint32_t imageCount, bool wholeFile,
                                         bool asBackground) {
    const std::string path = ResolveGalleryFile(name);
    if (!PathExists(path)) {
        ErrorMessageHandler::Throw("display_engine", 2, "SharedGallery::DoCreateGallery", path);
    }
    try {
        ConvertImageFile(path, path + ".tmp." + GetFileExtension(path), displayPixelFormat);
    } catch (const BasicException&) {
        // It is shown as it is, or tells by its own name that it is damaged.
    }
    auto gallery = std::make_unique<Gallery>(path, firstImage, imageCount, wholeFile, asBackground);
    return gallery->HasImages() ? std::move(gallery) : nullptr;
}

}  // namespace

std::string SharedGallery::creatureGalleryDirectory;

Gallery* SharedGallery::GetGallery(const std::string& name, bool asBackground) {
    Registry& registry = GetRegistry();
    const std::string& path = FindGalleryFile(name);
    const std::string backgroundKey = asBackground ? RegistryKey(path, true) : std::string();
    const std::string& key = asBackground ? backgroundKey : path;
    Gallery* loaded = nullptr;
    if (const auto shared = registry.shared.find(key); shared != registry.shared.end()) {
        loaded = shared->second.get();
    } else if (const auto made = registry.creatures.find(path); made != registry.creatures.end()) {
        loaded = made->second;
    }
    if (loaded) {
        ++loaded->refCount;
        return loaded;
    }
    auto gallery = DoCreateGallery(path, 0, 0, false, asBackground);
    if (!gallery) return nullptr;
    registry.sharedKeys[gallery.get()] = key;
    return (registry.shared[key] = std::move(gallery)).get();
}

Gallery* SharedGallery::CreatePrivateGallery(const std::string& name, std::uint32_t firstImage,
                                             std::uint32_t imageCount) {
    auto gallery = DoCreateGallery(name, firstImage, imageCount, true, false);
    if (!gallery) return nullptr;
    RegisterAnonymous(gallery.get());
    return gallery.release();
}

bool SharedGallery::RegisterAnonymous(Gallery* gallery) {
    auto& owner = GetRegistry().privates[gallery];
    if (owner) return false;
    owner.reset(gallery);
    return true;
}

void SharedGallery::Release(Gallery* gallery) {
    Registry& registry = GetRegistry();
    if (registry.privates.erase(gallery) != 0) return;
    const auto key = registry.sharedKeys.find(gallery);
    if (key == registry.sharedKeys.end() || --gallery->refCount > 0) return;
    registry.shared.erase(key->second);
    registry.sharedKeys.erase(key);
}

void SharedGallery::DestroyAll() {
    FontCache::Clear();
    GetRegistry() = {};
}

bool SharedGallery::CreateGallery(CreatureGallery& builder, const std::string& name,
                                  std::int32_t key, bool synchronous) {
    Gallery* made = nullptr;
    do {
        made = builder.AddCompressedCreature(name, key);
    } while (synchronous && !made && !builder.IsDone() && !builder.HasFailed());
    if (!made) return false;
    if (!made->HasImages()) {
        ErrorMessageHandler::Throw("display_engine", 10, "SharedGallery::CreateGallery",
                                   "A creature gallery");
    }
    made->builderValue = key;
    made->refCount = 0;
    GetRegistry().creatures[name] = made;
    return true;
}

void SharedGallery::ForgetCreatureGallery(const Gallery* gallery) {
    auto& made = GetRegistry().creatures;
    const auto found = made.find(gallery->name);
    if (found != made.end() && found->second == gallery) made.erase(found);
}

const std::map<std::string, std::unique_ptr<Gallery>>& SharedGallery::GetSharedGalleries() {
    return GetRegistry().shared;
}

const Gallery* SharedGallery::FindLoaded(const std::string& path) {
    const auto& shared = GetRegistry().shared;
    const auto found = shared.find(path);
    return found == shared.end() ? nullptr : found->second.get();
}

bool SharedGallery::IsGalleryLoaded(const std::string& name) {
    const std::string base = StripExtension(name);
    return std::ranges::any_of(pictureFormats, [&](const PictureFormat& format) {
        const std::string path = base + "." + format.ending;
        return format.use != PictureFormat::Backgrounds &&
               (FindLoaded(path) || FindLoaded(RegistryKey(path, true)));
    });
}

bool SharedGallery::IsFileInUse(const std::string& path) {
    const bool keepFolders = path.find_first_of("/\\") != std::string::npos;
    const auto form = [&](const std::string& file) {
        return StripExtension(KeyFromPath(file, keepFolders));
    };
    const std::string target = form(path);
    return std::any_of(GetRegistry().shared.begin(), GetRegistry().shared.end(),
                       [&](const auto& entry) { return form(entry.second->name) == target; });
}

void SharedGallery::ConvertGallery(const std::string& path, std::int32_t pixelFormat) {
    constexpr const char* context = "SharedGallery::ConvertGallery";
    if (path.find('.') == std::string::npos) {
        ErrorMessageHandler::Throw("display_engine", 11, context, path);
    }
    bool isBackground = false;
    {
        // Only a file that can be read is converted.
        const Gallery gallery(path, 0, 0, false, false);
        const bool known = pixelFormat == RGB555 || pixelFormat == RGB565;
        if (gallery.isBMP || !known) return;
        isBackground = gallery.kind == Gallery::Background;
    }
    std::string content;
    if (ReadWholeFile(path, content)) {
        const std::int32_t current = content[0] & PixelsAre565 ? RGB565 : RGB555;
        if (current == pixelFormat) return;
        ConvertSpriteFile({reinterpret_cast<std::uint8_t*>(content.data()), content.size()},
                          isBackground);
        if (ReplaceFile(path, content)) return;
    }
    throw File::FileException(
        ErrorMessageHandler::Format("file_error", 4, context, path, LastSystemErrorText()),
        __LINE__);
}

std::string SharedGallery::KeyFromPath(const std::string& path, bool keepFolders) {
    std::string key = LowerCased(path);
    std::replace(key.begin(), key.end(), '\\', '/');
    return keepFolders ? key : key.substr(key.find_last_of('/') + 1);
}

std::string SharedGallery::StripExtension(const std::string& path) {
    const std::size_t dot = path.find_last_of('.'), slash = path.find_last_of('/');
    const bool inName = dot != std::string::npos && (slash == std::string::npos || dot > slash);
    return inName ? path.substr(0, dot) : path;
}

std::string SharedGallery::RegistryKey(const std::string& path, bool asBackground) {
    const PictureFormat* const format = asBackground ? FindPictureFormat(path) : nullptr;
    return format && format->use == PictureFormat::Both ? path + "\1bg" : path;
}

std::string NormaliseAssetPath(const std::string& path) {
    const std::string name = SharedGallery::KeyFromPath(path, false);
    return name.substr(0, name.find_last_of('.'));
}
