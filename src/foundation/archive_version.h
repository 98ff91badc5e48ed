#pragma once

#include <cstdint>

// What each version of the archive brought. Older worlds and creatures are still read, and those
// that are saved for older games lack what came later.
//
// Whoever saves another member adds a name for it before `end`, and describes the member by
// r.Since(ArchiveVersion::ThatName). The new version is the current one by that alone, but
// creatures travel with the member only if NeedsExtendedExport asks for it. A test keeps a world of
// each version, and tells who has changed one that players have.
enum class ArchiveVersion : std::int32_t {
    Oldest = 3,
    GalleryFiles = 13,       // a picture names its file, and no longer holds its gallery
    SkeletalCreatures = 14,  // creatures without a skeleton are another class
    MachineStacks = 15,      // an agent may have several scripts at once
    OnlineUsers = 16,        // who was online, in the events of a life
    Modules = 17,
    AnySender = 18,  // messages may come from other values than agents
    CategoryAlgorithms = 20,
    NamedVariables = 21,
    Motion = 22,
    DefaultSizes = 22,
    OldEffects = 22,  // of the direct display, until Effects
    HistoryUploads = 23,
    CommonLayout = 24,  // the dialect of the villages had one of its own before
    Transparency = 25,
    SpareNumber = 25,  // of agents
    SavedClothes = 25,
    Flipping = 26,
    CategoryOverrides = 27,
    UploadReferences = 28,
    UserNames = 29,
    NoTimeStamps = 30,
    ShortCameras = 31,  // without a number that nobody needs
    OwnImages = 32,
    UserIds = 32,
    Carets = 33,
    Markup = 34,
    TrueTransparency = 34,  // before it, the numbers that are there mean nothing
    PendingCommands = 35,
    Cores = 36,
    BrainSwitch = 36,
    ShownCores = 37,
    MotorSwitch = 37,
    MachineTexts = 38,
    FacultySwitches = 39,
    NewestFirst = 39,  // agents of the villages, too; until OldestFirst
    MoreCAs = 40,
    MoreRoomTypes = 41,
    RoomEmissions = 41,  // one for each property
    Effects = 42,
    WideImages = 42,  // images of 32 bits
    TextStyles = 42,
    CreatureLooks = 43,
    CameraScrolling = 44,
    OverlayGalleries = 45,
    OverlayTints = 46,
    WorldScale = 47,
    GlowRadius = 48,
    Tints = 49,
    Lists = 50,
    Shaders = 51,               // with 8 parameters
    MoreShaderParameters = 52,  // 16
    ShaderMargins = 53,
    Blobs = 54,
    AllShaderParameters = 55,
    PickedOnScreen = 56,
    Pivots = 57,
    FullscreenShaders = 58,
    Seams = 59,
    CameraSizes = 60,
    OldestFirst = 61,
    Movement = 62,
    SoundNames = 63,
    Volumes = 63,
    PartMirroring = 64,
    Threats = 65,
    SoundRanges = 66,
    end
};
