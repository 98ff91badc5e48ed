#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>

#include "images/gallery.h"

class CreatureGallery;

// The registry through which everyone gets galleries. It reads a file once and shares the gallery
// among all that ask for it; whoever got one gives it back with Release. Private galleries belong
// to one user, who may change their images. The composed galleries of creatures belong to their
// CreatureGallery, and are only found here.
//
// Which file a name stands for: the best of the sprite files of that name, as far as the one asked
// for isn't better itself, and a BMP when there is none.
class SharedGallery {
public:
    // Throws when there is no such file or it can't be read. Null when it holds no images.
    static Gallery* GetGallery(const std::string& name, bool asBackground = false);
    // Reads the whole file anew, or imageCount images from firstImage on. Throws and answers alike.
    static Gallery* CreatePrivateGallery(const std::string& name, std::uint32_t firstImage,
                                         std::uint32_t imageCount);
    // Takes over a gallery that somebody filled in himself, as a private one. False when it has
    // done so before.
    static bool RegisterAnonymous(Gallery* gallery);
    // Ignores null, and galleries that belong to others.
    static void Release(Gallery* gallery);
    // At shutdown, when nothing draws any more.
    static void DestroyAll();

    // Advances the composition of a creature's gallery by one step or, synchronously, to its end.
    // True when that made the gallery ready; it is then found under the name.
    static bool CreateGallery(CreatureGallery& builder, const std::string& name, std::int32_t key,
                              bool synchronous);
    static void ForgetCreatureGallery(const Gallery* gallery);

    // What is loaded: by registry key, in the order in which installs look through it
    static const std::map<std::string, std::unique_ptr<Gallery>>& GetSharedGalleries();
    static const Gallery* FindLoaded(const std::string& path);
    // Whatever the extension.
    static bool IsGalleryLoaded(const std::string& name);
    // A bare name matches files of any folder.
    static bool IsFileInUse(const std::string& path);

    // After an install replaced a font: colours the copies of it anew.
    static void RefreshTintedGalleries(const std::string& path);

    // Brings a 16-bit file to a pixel format. The file is replaced in one piece or not at all.
    static void ConvertGallery(const std::string& path, std::int32_t pixelFormat);

    // Names
    static std::string KeyFromPath(const std::string& path, bool keepFolders);
    static std::string StripExtension(const std::string& path);
    static std::string RegistryKey(const std::string& path, bool asBackground);

    // Where the composed galleries of creatures are kept while the program runs.
    static std::string creatureGalleryDirectory;
};

// The name by which an installed file and a gallery are matched: in lower case, without folders and
// extension.
std::string NormaliseAssetPath(const std::string& path);
