#include "pray/install/replace_asset.h"

#include <algorithm>
#include <iostream>
#include <memory>

#include "agents/agent_manager.h"
#include "creature/body/body_part_files.h"
#include "display/display_engine.h"
#include "display/main_camera.h"
#include "display/remote_camera.h"
#include "foundation/catalogue.h"
#include "foundation/directory_manager.h"
#include "foundation/log.h"
#include "foundation/picture_formats.h"
#include "foundation/strings.h"
#include "images/gallery.h"
#include "images/picture_names.h"
#include "images/shared_gallery.h"
#include "images/sprite_formats.h"
#include "platform/durable_file.h"
#include "platform/paths.h"
#include "platform/system_files.h"
#include "pray/install/damage.h"
#include "pray/install/new_texts.h"
#include "pray/install/newer_versions.h"
#include "pray/install/pending_updates.h"
#include "pray/pray_manager.h"

namespace {

void Report(const std::string& message) {
    std::cerr << message << std::endl;
    FlightRecorder::Log(FlightRecorder::Network, "%s", message.c_str());
}

// What installs have put off.
struct Batch {
    int depth = 0;
    std::string agent;
    bool bodyPartsChanged = false;
    bool shadersChanged = false;
    bool textsChanged = false;

    void Finish() {
        if (depth > 0) return;
        NewerVersions::Save();
        agent.clear();
        if (std::exchange(bodyPartsChanged, false)) BodyPartFiles::ClearCaches();
        try {
            if (std::exchange(textsChanged, false)) Catalogue::readAgain();
            if (std::exchange(shadersChanged, false)) DisplayEngine::Instance().ReloadShaderPacks();
        } catch (const std::exception& error) {
            Report(error.what());
        }
    }
};
Batch batch;

// ---- What comes ---------------------------------------------------------------------------------

bool HoldsPictures(std::int32_t kind) {
    return kind == DirectoryKind::Images || kind == DirectoryKind::OverlayData ||
           kind == DirectoryKind::Backgrounds;
}

bool IsPicture(const AssetFile& asset) {
    return HoldsPictures(asset.kind) && FindPictureFormat(asset.target);
}

// A file that is only looked at, and needn't wait for the disk. What a crash leaves of it is gone
// after the next start.
struct Scratch {
    explicit Scratch(const std::string& target)
        : path(PendingAssetUpdates::MakeScratchPath(target, "." + GetFileExtension(target))) {}
    // Built when this throws, so that the destructor deletes what the disk had room for.
    Scratch(const std::string& target, const std::string& content) : Scratch(target) {
        if (!(OpenOutput(ResolvePath(path)) << content << std::flush))
            throw BasicException(LastSystemErrorText());
    }
    ~Scratch() { DeleteOneFile(path); }
    Scratch(const Scratch&) = delete;
    Scratch& operator=(const Scratch&) = delete;

    const std::string path;
};

// Throws when the picture is damaged.
std::unique_ptr<Gallery> OpenPicture(const AssetFile& asset, const std::string& content) {
    const Scratch scratch(asset.target, content);
    std::unique_ptr<Gallery> picture;
    try {
        picture = std::make_unique<Gallery>(scratch.path, 0, 0, false,
                                            asset.kind == DirectoryKind::Backgrounds);
    } catch (const BasicException&) {
        // This would name a file that nobody knows.
    }
    if (!picture || !picture->HasImages() || picture->GetCount() == 0)
        throw BasicException("It is damaged, or no picture");
    return picture;
}

// Under a name that is free, or that has the same already.
void KeepBeside(const std::string& file) {
    if (!FileExists(file)) return;
    std::string second = file + "~";
    while (PathExists(second) && !HaveSameContent(file, second))
        second += "~";
    if (!KeepUnderSecondName(file, second)) throw BasicException(LastSystemErrorText());
    Report(file + " makes room for a gift: the old one is kept as " + second);
}

// ---- Who shows the old file ---------------------------------------------------------------------

Gallery* FindLiveGallery(const AssetFile& asset) {
    const bool isBackground = asset.kind == DirectoryKind::Backgrounds;
    const std::string key = SharedGallery::KeyFromPath(ResolvePath(asset.target), true);
    for (const auto& [name, gallery] : SharedGallery::GetSharedGalleries()) {
        if (SharedGallery::KeyFromPath(ResolvePath(gallery->name), true) != key) continue;
        // A BMP may be a background and the picture of an agent.
        if (!gallery->isBMP || (gallery->kind == Gallery::Background) == isBackground)
            return gallery.get();
    }
    return nullptr;
}

std::int64_t CountPixels(const Gallery& picture) {
    std::int64_t pixels = 0;
    for (std::uint32_t i = 0; i < picture.GetCount(); ++i)
        pixels += std::int64_t{picture.GetBitmap(i)->width} * picture.GetBitmap(i)->height;
    return pixels;
}

// Whoever shows the old picture will show this one, in each world and from its start on. Throws
// when it holds what can't be shown or, unless a gift grows, is larger than a finer version would
// be.
void RequireFairSuccessor(const Gallery& old, const Gallery& picture, bool mayGrow) {
    constexpr std::int64_t finer = 4 * 4, small = 1 << 18;
    if (!mayGrow && CountPixels(picture) > finer * std::max(CountPixels(old), small / finer))
        throw BasicException("It is much larger than the old one");
    for (std::uint32_t i = 0; i < picture.GetCount(); ++i)
        if (Bitmap& image = *picture.GetBitmap(i); image.Is32Bit() && !image.GetDecodedPixels())
            throw BasicException("It holds what is no picture");
}

// Whether those who show the old pictures can go on with the new ones.
bool IsCompatible(const Gallery& live, const Gallery& fresh, std::int32_t kind) {
    return fresh.kind == live.kind &&
           (kind != DirectoryKind::Backgrounds || fresh.kind == Gallery::Background ||
            fresh.GetCount() == live.GetCount());
}

bool Reopen(Gallery& gallery, std::int32_t kind) {
    const bool isBackground = kind == DirectoryKind::Backgrounds;
    if (!isBackground) AgentManager::Instance().RebindGalleryOnAllAgents(&gallery);
    const bool done = gallery.Reopen();
    if (isBackground) {
        MainCamera& camera = MainCamera::Instance();
        camera.BackgroundChanged(gallery);
        for (RemoteCamera* other : camera.remoteCameras)
            other->BackgroundChanged(gallery);
    } else if (done) {
        AgentManager::Instance().GalleryReloaded(gallery);
    }
    return done;
}

// ---- One install --------------------------------------------------------------------------------

class Replacement {
public:
    explicit Replacement(const AssetFile& itsAsset)
        : asset(itsAsset), content(GetNewContent(asset)) {
        FindHeader();
    }

    bool Run() {
        // A stranger has made it: it may be damaged, or not fit in here.
        std::unique_ptr<const Gallery> picture;
        try {
            if (IsPicture(asset)) picture = OpenPicture(asset, *content);
            if (asset.kind == DirectoryKind::Catalogue)
                RequireReadableTexts(asset.target, *content);
            if (IsUpdate()) RequireNoLoss();
            if (TakesAway(picture.get())) {
                Report("Didn't install " + asset.target + ": the old one has more in it");
                return true;
            }
            // What no gift has brought may be the player's own work.
            if (IsUpdate() && !HidesOld() && origin == NewerVersions::Origin::unknown) {
                KeepBeside(asset.present);
                if (header) KeepBeside(GetHeaderName(asset.present));
            }
        } catch (const BasicException& error) {
            Report("Could not install " + asset.target + ": " + error.what());
            return false;
        }
        if (const std::string hidden = GetHidden(); hidden != asset.target) {
            NewerVersions::Remember(hidden, asset.target);
            if (header) NewerVersions::Remember(hidden, GetHeaderName(asset.target));
        }
        NewerVersions::RememberGift(asset.target, oldMarks,
                                    NewerVersions::MakeMarks(*content, batch.agent), canBeMissed);
        if (MustWait(picture.get())) return Defer();
        if (PutInPlace()) {
            TellEverybody();
            return true;
        }
        // The next start may succeed. But an agent can't come before its files.
        if (!IsUpdate()) PendingAssetUpdates::Drop(asset.target);
        return PendingAssetUpdates::deferredTargets.contains(asset.target);
    }

private:
    bool IsUpdate() const { return !asset.present.empty(); }
    // The game's own version stays where it is, and is hidden by the new one.
    bool HidesOld() const { return IsUpdate() && asset.present != asset.target; }
    // That version, or where an upgrade of the game would bring one.
    std::string GetHidden() const {
        if (IsUpdate()) return asset.present;
        return DirectoryManager::GetDirectory(asset.kind, 0, false) +
               asset.target.substr(asset.target.find_last_of('/') + 1);
    }

    // A new picture leaves a header alone that somebody has put there before.
    void FindHeader() {
        if (!HasHeader(asset.name, asset.kind)) return;
        const std::string target = GetHeaderName(asset.target);
        const std::string chunk = GetHeaderName(LowerCased(asset.name));
        PrayManager& files = PrayManager::Instance();
        if (!IsUpdate() && FileExists(target)) return;
        if (files.CheckChunk(chunk) != PrayManager::absent) {
            header = files.GetChunk(chunk, asset.preferredPray);
        } else if (std::string old;
                   HidesOld() && ReadWholeFile(GetHeaderName(asset.present), old)) {
            header = std::make_shared<std::string>(old);
        }
    }

    // A damaged file never takes the place of a good one.
    void RequireNoLoss() const {
        std::string old;
        if (IsDamaged(asset.target, asset.kind, *content) && ReadWholeFile(asset.present, old) &&
            !IsDamaged(asset.present, asset.kind, old)) {
            throw BasicException("It is damaged, and the old one isn't");
        }
    }

    // Agents of any world may show each of the old pictures, or say each text, and fail without it.
    // So only who has brought a gift may bring less of it, and here it shows whether this is one.
    bool TakesAway(const Gallery* picture) {
        std::string there = asset.present;
        std::unique_ptr<const Gallery> old;
        bool hasLess = false;
        if (picture) {
            old = OpenOldPicture();
            there = old ? old->name : "";
            // The header of a BMP tells how many it has.
            hasLess = old && !picture->isBMP && old->GetCount() > picture->GetCount();
        } else if (asset.kind == DirectoryKind::Catalogue && HidesOld()) {
            there.clear();  // the game's own texts stay, and say what these lack
        } else if (asset.kind == DirectoryKind::Catalogue && IsUpdate()) {
            hasLess = HasFewerTexts(*content, there);
        }
        std::string oldContent;
        ReadWholeFile(there, oldContent);
        oldMarks = NewerVersions::MakeMarks(oldContent, batch.agent);
        origin = NewerVersions::FindOrigin(there, oldMarks);
        if (!picture && asset.kind != DirectoryKind::Catalogue) return false;  // it has no parts
        canBeMissed = there.empty() || origin == NewerVersions::Origin::sameAgent;
        if (old) RequireFairSuccessor(*old, *picture, canBeMissed);
        return hasLess && !canBeMissed;
    }

    // It may be there in another format, which the new file would hide.
    std::unique_ptr<const Gallery> OpenOldPicture() const {
        std::string old = asset.present;
        if (!IsUpdate() && asset.kind == DirectoryKind::Images) {
            const std::string name = asset.name.substr(0, asset.name.find_last_of('.'));
            old = MakeSpriteFilePath(name).GetLocation();
        }
        try {
            if (FileExists(old)) return std::make_unique<Gallery>(old, 0, 0, false, false);
        } catch (const BasicException&) {
            // Nobody shows it.
        }
        return nullptr;
    }

    // Whether those who show the old picture can't be given this one before the next start, as when
    // it comes into another folder.
    bool MustWait(const Gallery* picture) {
        if (!HoldsPictures(asset.kind) || !IsUpdate()) return false;
        if (!HidesOld()) live = FindLiveGallery(asset);
        return live ? !picture || !IsCompatible(*live, *picture, asset.kind)
                    : SharedGallery::IsFileInUse(asset.present);
    }

    bool Defer() const {
        std::vector<PendingAssetUpdates::NewFile> files{{asset.target, *content}};
        if (header) files.push_back({GetHeaderName(asset.target), *header});
        const bool waits = PendingAssetUpdates::Defer(files);
        if (!waits)
            Report((header ? "Failed to write header for " : "Could not write ") + asset.target);
        return waits;
    }

    bool PutInPlace() const {
        if (!live && !header) {
            // One file that nobody shows changes at a stroke.
            PendingAssetUpdates::Drop(asset.target);
            if (ReplaceFile(asset.target, *content)) return true;
        }
        if (!Defer()) return false;
        bool isShown = true;
        const auto show = [&] { return isShown = !live || Reopen(*live, asset.kind); };
        if (PendingAssetUpdates::Apply(asset.target, show)) return true;
        if (isShown) {
            Report((header ? "Failed to commit header for " : "Could not write ") + asset.target);
        } else {
            Report("Live gallery reload failed for " + asset.target +
                   (show() ? " - rolled back, deferring to next startup" : " - rollback failed"));
        }
        return false;
    }

    void TellEverybody() const {
        batch.bodyPartsChanged = true;
        if (asset.kind == DirectoryKind::Shaders) batch.shadersChanged = true;
        if (asset.kind == DirectoryKind::Catalogue) batch.textsChanged = true;
        TellCreatures();
        if (asset.kind == DirectoryKind::Images)
            SharedGallery::RefreshTintedGalleries(asset.target);
    }

    void TellCreatures() const {
        if (!IsUpdate()) return;
        if (HidesOld()) BodyPartFiles::ClearCaches();  // they know where the old one is
        AgentManager& agents = AgentManager::Instance();
        if (asset.kind == DirectoryKind::Images || asset.kind == DirectoryKind::BodyData)
            agents.ReloadBodyPartFileForCreatureAgents(asset.target, asset.kind);
        if (asset.kind == DirectoryKind::OverlayData)
            agents.ReloadOverlayFileForCreatureAgents(asset.target);
    }

    const AssetFile& asset;
    const PrayChunkData content;
    PrayChunkData header;  // the sizes of the picture's frames
    Gallery* live = nullptr;
    NewerVersions::Marks oldMarks;
    NewerVersions::Origin origin = NewerVersions::Origin::unknown;  // of the old file
    bool canBeMissed = false;
};

}  // namespace

PrayChunkData GetNewContent(const AssetFile& asset) {
    const PrayChunkData chunk = PrayManager::Instance().GetChunk(asset.name, asset.preferredPray);
    if (!IsPicture(asset) || HasPictureCodec(asset.target, PictureCodec::BMP) || chunk->empty() ||
        (*chunk)[0] & (PixelsAre565 | ImagesArePNG)) {
        return chunk;
    }
    std::string converted;
    try {
        const Scratch file(asset.target, *chunk);
        const std::string temporary = file.path + ".tmp." + GetFileExtension(file.path);
        DisplayEngine& engine = DisplayEngine::Instance();
        if (engine.SafeImageConvert(file.path, temporary, engine.GetPixelFormat()) &&
            ReadWholeFile(file.path, converted)) {
            return std::make_shared<std::string>(std::move(converted));
        }
    } catch (const BasicException&) {
        // It is damaged, as whoever opens it will find.
    }
    return chunk;
}

bool ReplaceAsset(const AssetFile& asset) {
    const InstallBatch orPartOfOne(batch.agent);
    return Replacement(asset).Run();
}

InstallBatch::InstallBatch(const std::string& agent) {
    ++batch.depth;
    batch.agent = agent;
}

InstallBatch::~InstallBatch() {
    --batch.depth;
    batch.Finish();
}

std::string GetHeaderName(const std::string& picture) {
    return picture.substr(0, picture.find_last_of('.')) + ".hed";
}

bool HasHeader(const std::string& name, std::int32_t kind) {
    return kind == DirectoryKind::Images && HasPictureCodec(name, PictureCodec::BMP);
}
