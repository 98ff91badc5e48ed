#pragma once

#include <climits>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <functional>
#include <iosfwd>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "foundation/archive_version.h"
#include "foundation/exception.h"
#include "foundation/float_targets.h"
#include "foundation/object_numbers.h"
#include "foundation/persistent_object.h"

class ArchiveContent;
struct inflate_state;

// The compressed stream in which the engine keeps worlds, exports and copies of agents: a fixed
// text header, then one zlib stream of untagged little-endian values. An archive either writes or
// reads. It owns neither its stream nor the objects that it reads.
//
// Objects refer to each other: each is stored once, in place of its first reference, and later
// references name its number. An exception leaves an archive unusable, but safe to destroy.
class VivarionsArchive {
public:
    class Exception : public BasicException {
    public:
        using BasicException::BasicException;
    };

    static constexpr int currentVersion = static_cast<int>(ArchiveVersion::end) - 1;
    static constexpr int compatibleVersion = 39;

    // What an archive does with the exportable objects (agents) that it meets after the first.
    enum class ExportMode {
        Off,        // a world: every agent is stored
        CutOut,     // an export: other agents become "no object"
        KeepOthers  // a copy inside this process: other agents are stored as their address
    };

    explicit VivarionsArchive(std::istream& input, bool readVersion59As60 = false);
    VivarionsArchive(std::ostream& output, int version);  // 0 stands for version 39
    // For one that is packed by somebody else, at the same time or later.
    VivarionsArchive(std::shared_ptr<ArchiveContent> content, int version);
    // Finishes what goes to a stream, and swallows what goes wrong: who must know calls Finish
    // himself. Without Finish, whoever packs the archive learns that it was broken off.
    ~VivarionsArchive();
    VivarionsArchive(const VivarionsArchive&) = delete;
    VivarionsArchive& operator=(const VivarionsArchive&) = delete;

    void Finish();
    ArchiveVersion GetVersion() const { return version; }
    bool IsReader() const { return input != nullptr; }

    // Settings, made before the first object.
    void SetExportMode(ExportMode mode) { exportMode = mode; }
    ExportMode GetExportMode() const { return exportMode; }
    void SetIntoRunningWorld(bool running) { intoRunningWorld = running; }
    bool IsIntoRunningWorld() const { return intoRunningWorld; }
    // For streams from strangers: they may be small and unpack to any size.
    void SetSizeLimit(std::uint64_t bytes) { sizeLimit = bytes; }
    // Hears how many more bytes of the file were read.
    void SetProgress(std::function<void(std::uint32_t bytes)> callback) {
        progress = std::move(callback);
    }
    // The zlib level of every later writer, 0 to 9. Up to 6, speed counts more than size.
    static void SetCompressionLevel(int level) { compressionLevel = level; }
    static std::shared_ptr<ArchiveContent> MakeContent();
    // Tells whether an address in a KeepOthers archive is that of a live agent.
    static void SetLiveObjectTest(bool (*test)(const PersistentObject*)) { isLiveObject = test; }

    // Plain values
    void WriteBytes(const void* data, std::size_t size) {
        if (size < bufferSize - plainSize) {
            std::memcpy(plain.get() + plainSize, data, size);
            plainSize += size;
        } else {
            WriteThrough(data, size);
        }
    }
    void ReadBytes(void* data, std::size_t size) {
        if (size <= plainSize - plainPosition) {
            std::memcpy(data, plain.get() + plainPosition, size);
            plainPosition += size;
        } else {
            ReadThrough(data, size);
        }
    }
    // Passes over so many zeros, when they are what comes next.
    bool SkipZeros(std::size_t size) {
        const unsigned char* next = plain.get() + plainPosition;
        if (size > plainSize - plainPosition || *next != 0 ||
            std::memcmp(next, next + 1, size - 1) != 0) {
            return false;
        }
        plainPosition += size;
        return true;
    }
    void WriteInt(std::int32_t value) { WriteBytes(&value, sizeof value); }
    std::int32_t ReadInt() {
        std::int32_t value = 0;
        ReadBytes(&value, sizeof value);
        return value;
    }
    void WriteFloat(float value) { WriteBytes(&value, sizeof value); }
    float ReadFloat() {
        float value = 0;
        ReadBytes(&value, sizeof value);
        return value;
    }
    void WriteString(std::string_view text);
    void ReadString(std::string& text);
    std::string ReadString();
    // A count of things to come. Refuses negative ones, and ones above the limit.
    std::int32_t ReadCount(std::int32_t limit = INT32_MAX);
    static void CheckRange(std::int64_t value, std::int64_t lowest, std::int64_t highest) {
        if (value < lowest || value > highest) throw Exception("CRA0010: range check failed");
    }

    // Objects
    void WriteObject(PersistentObject* object);
    // For an object that nothing else in the archive refers to. It need not outlast the call.
    void WriteLoneObject(PersistentObject& object);
    PersistentObject* ReadObject();
    // All objects read so far, also those of a read that failed: whoever owns objects of a kind
    // finds them here. Null stands for those that are gone already.
    const std::vector<PersistentObject*>& GetObjects() const { return objects; }
    // Refuses an object of another class, which only a damaged or forged stream holds.
    template <class T>
    T* ReadObject() {
        const std::size_t first = objects.size();
        PersistentObject* object = ReadObject();
        if (!object) return nullptr;
        if (T* typed = dynamic_cast<T*>(object)) return typed;
        if (objects.size() > first) AwaitOwner(object);
        ThrowWrongClass(*object);
    }
    // For an object that has an owner elsewhere, who may come later.
    template <class T>
    T* ReadOthersObject() {
        const std::size_t first = objects.size();
        T* object = ReadObject<T>();
        if (objects.size() > first) AwaitOwner(object);
        return object;
    }
    // For the owner. Refuses an object that has one already.
    template <class T>
    std::unique_ptr<T> ReadOwnObject() {
        T* object = ReadOthersObject<T>();
        if (object) TakeOwnership(*object);
        return std::unique_ptr<T>(object);
    }
    // After a failed read, for whoever clears up: objects whose owners never came, which are to be
    // deleted.
    std::unordered_set<PersistentObject*> TakeOwnerlessObjects() {
        return std::exchange(ownerless, {});
    }

    // Floats that another object points to. The target comes first in the stream.
    void WriteFloatRefTarget(const float& target);
    void ReadFloatRefTarget(float& target);
    // For many at once, whose values the caller writes or reads by himself.
    void AddFloatRefTargets(const FloatTargets::Table& table);
    void WriteFloatRef(const float* reference);
    float* ReadFloatRef();

    // Every object tells of its end, so that no reader hands it out again: a damaged stream may
    // refer to what its reader has replaced.
    static void ForgetObject(PersistentObject* object) {
        if (newestReader) newestReader->Forget(object);
    }

    [[noreturn]] static void ThrowWrongClass(const PersistentObject& object);
    // For whoever gives up an archive in the middle: adds to the reason what may be behind it.
    [[noreturn]] static void ThrowUnreadable(const std::exception& reason);

private:
    // Throws the catalogue's text for an error of the archive.
    [[noreturn]] static void ThrowLocalised(int index, const char* context);
    // What doesn't fit into the plain buffer, or isn't all there.
    void WriteThrough(const void* data, std::size_t size);
    void ReadThrough(void* data, std::size_t size);
    void Refill();
    void Forget(PersistentObject* object);
    bool WriteAsReference(PersistentObject* object);
    void AwaitOwner(PersistentObject* object);
    void TakeOwnership(PersistentObject& object);
    PersistentObject* ReadNewObject();

    static constexpr std::size_t bufferSize = 65536;  // as large as a part of the content
    static int compressionLevel;
    static bool (*isLiveObject)(const PersistentObject*);

    static inline thread_local VivarionsArchive* newestReader = nullptr;

    VivarionsArchive* olderReader = nullptr;
    std::shared_ptr<ArchiveContent> content;      // of a writer, but for the plain buffer
    std::unique_ptr<inflate_state> unpacker;      // of a reader
    std::unique_ptr<unsigned char[]> compressed;  // what the unpacker reads from
    std::unique_ptr<unsigned char[]> plain;
    std::size_t plainPosition = 0;
    std::size_t plainSize = 0;
    std::istream* input = nullptr;
    std::ostream* output = nullptr;
    ArchiveVersion version{};
    std::uint64_t unpackedSize = 0;
    std::uint64_t sizeLimit = UINT64_MAX;
    bool finished = false;
    std::function<void(std::uint32_t)> progress;

    std::vector<PersistentObject*> objects;
    std::unordered_set<const PersistentObject*> ownedObjects;
    std::unordered_set<PersistentObject*> ownerless;
    ObjectNumbers objectIds;
    std::int32_t writtenObjects = 0;
    std::vector<std::string> classNames;
    std::unordered_map<std::string_view, std::int32_t> classIndices;
    FloatTargets floatTargets;

    ExportMode exportMode = ExportMode::Off;
    int exportCount = 0;
    PersistentObject* exportRoot = nullptr;
    bool intoRunningWorld = false;
};
