#pragma once

#include <cmath>
#include <cstdint>
#include <memory>
#include <string>
#include <type_traits>
#include <vector>

#include "foundation/archive.h"
#include "foundation/geometry.h"
#include "foundation/persistent_object.h"
#include "foundation/this_game.h"

// A saved class names its members once, and the same list writes and reads them:
//
//     template <class Record>
//     void MetaRoom::Describe(Record& r) {
//         r.Int(id);
//         r.Float(left);
//         ...
//         r.Since(ArchiveVersion::Shaders).Text(shader);  // older worlds: as constructed
//     }
//     PERSISTENT_RECORD(MetaRoom)
//
// PERSISTENT_MEMBERS(MetaRoom) in the class declares all of it. Since and Before hold for the one
// call behind them. What can't be said so asks Reading() and Archive().
class SaveRecord {
public:
    explicit SaveRecord(VivarionsArchive& target) : archive(target) {}

    static constexpr bool Reading() { return false; }
    ArchiveVersion Version() const { return archive.GetVersion(); }
    VivarionsArchive& Archive() { return archive; }
    SaveRecord Since(ArchiveVersion first) {
        return SaveRecord(archive, active && Version() >= first);
    }
    SaveRecord Before(ArchiveVersion first) {
        return SaveRecord(archive, active && Version() < first);
    }

    // Any integer, enumeration or boolean; four bytes in the stream.
    template <class T>
    void Int(const T& value) {
        if (active) archive.WriteInt(static_cast<std::int32_t>(value));
    }
    template <class T>
    void Byte(const T& value) {
        const auto byte = static_cast<std::uint8_t>(value);
        if (active) archive.WriteBytes(&byte, 1);
    }
    // Two bytes in the stream
    template <class T>
    void Short(const T& value) {
        const auto stored = static_cast<std::int16_t>(value);
        if (active) archive.WriteBytes(&stored, sizeof stored);
    }
    void Float(const float& value) {
        if (active) archive.WriteFloat(value);
    }
    // The same for a number that would harm whoever computes with it when it is none: 0 is read
    // then.
    void FiniteFloat(const float& value) { Float(value); }
    // A finite float that other objects refer to, and such a reference, which may be null. The
    // target comes first.
    void Target(const float& value) {
        if (active) archive.WriteFloatRefTarget(value);
    }
    void Reference(const float* target) {
        if (active) archive.WriteFloatRef(target);
    }
    void Text(const std::string& value) {
        if (active) archive.WriteString(value);
    }
    // A pointer to a persistent object, which may be null.
    template <class T>
    void Object(T* const& object) {
        if (active) archive.WriteObject(object);
    }
    // The same for one that belongs to this class alone.
    template <class T>
    void Own(const std::unique_ptr<T>& object) {
        if (active) archive.WriteObject(object.get());
    }
    // The same for one that has an owner elsewhere, who may come later.
    template <class T>
    void Others(T* const& object) {
        if (active) archive.WriteObject(object);
    }
    // Numbers or characters as they stand in memory.
    template <class T>
    void Raw(const T& value) {
        static_assert(std::is_trivially_copyable_v<T>);
        if (active) archive.WriteBytes(&value, sizeof value);
    }
    // An object that holds a Describe, a Write or a Read of its own and stands in place.
    template <class T>
    void Value(T& value) {
        if (active) value.Write(archive);
    }
    // A count and then the elements, each described by the function. Longer lists than the limit
    // aren't read.
    template <class T, class Each>
    void List(std::vector<T>& list, Each each, std::int32_t /*limit*/ = INT32_MAX) {
        if (!active) return;
        archive.WriteInt(static_cast<std::int32_t>(list.size()));
        for (T& element : list)
            each(*this, element);
    }

private:
    SaveRecord(VivarionsArchive& target, bool on) : archive(target), active(on) {}
    VivarionsArchive& archive;
    bool active = true;
};

class LoadRecord {
public:
    explicit LoadRecord(VivarionsArchive& source) : archive(source) {}

    static constexpr bool Reading() { return true; }
    ArchiveVersion Version() const { return archive.GetVersion(); }
    VivarionsArchive& Archive() { return archive; }
    LoadRecord Since(ArchiveVersion first) {
        return LoadRecord(archive, active && Version() >= first);
    }
    LoadRecord Before(ArchiveVersion first) {
        return LoadRecord(archive, active && Version() < first);
    }

    template <class T>
    void Int(T& value) {
        if (!active) return;
        const std::int32_t stored = archive.ReadInt();
        if constexpr (std::is_same_v<T, bool>) {
            value = stored != 0;
        } else {
            value = static_cast<T>(stored);
        }
    }
    template <class T>
    void Byte(T& value) {
        if (!active) return;
        std::uint8_t byte = 0;
        archive.ReadBytes(&byte, 1);
        if constexpr (std::is_same_v<T, bool>) {
            value = byte != 0;
        } else {
            value = static_cast<T>(byte);
        }
    }
    template <class T>
    void Short(T& value) {
        if (!active) return;
        std::int16_t stored = 0;
        archive.ReadBytes(&stored, sizeof stored);
        value = static_cast<T>(stored);
    }
    void Float(float& value) {
        if (active) value = archive.ReadFloat();
    }
    void FiniteFloat(float& value) {
        Float(value);
        MakeFinite(value);
    }
    void Target(float& value) {
        if (active) archive.ReadFloatRefTarget(value);
        MakeFinite(value);
    }
    void Reference(float*& target) {
        if (active) target = archive.ReadFloatRef();
    }
    void Text(std::string& value) {
        if (active) archive.ReadString(value);
    }
    template <class T>
    void Object(T*& object) {
        if (active) object = archive.ReadObject<T>();
    }
    template <class T>
    void Own(std::unique_ptr<T>& object) {
        if (active) object = archive.ReadOwnObject<T>();
    }
    template <class T>
    void Others(T*& object) {
        if (active) object = archive.ReadOthersObject<T>();
    }
    template <class T>
    void Raw(T& value) {
        static_assert(std::is_trivially_copyable_v<T>);
        if (active) archive.ReadBytes(&value, sizeof value);
    }
    template <class T>
    void Value(T& value) {
        if (active) value.Read(archive);
    }
    // Grows while it reads, so that a damaged count fails at the end of the stream.
    template <class T, class Each>
    void List(std::vector<T>& list, Each each, std::int32_t limit = INT32_MAX) {
        if (!active) return;
        list.clear();
        for (std::int32_t left = archive.ReadCount(limit); left > 0; --left) {
            each(*this, list.emplace_back());
        }
    }

private:
    LoadRecord(VivarionsArchive& source, bool on) : archive(source), active(on) {}
    static void MakeFinite(float& value) {
        if (!std::isfinite(value)) value = 0;
    }
    VivarionsArchive& archive;
    bool active = true;
};

// Worlds of the villages had a layout of their own then.
inline bool HasVillageLayout(ArchiveVersion version) {
    return version < ArchiveVersion::CommonLayout && thisGame.dialect == Dialect::Village;
}

template <class Record>
void DescribePoint(Record& r, Vector2& point) {
    r.Float(point.x);
    r.Float(point.y);
}

// Inside the class, in its public part.
#define PERSISTENT_MEMBERS(Class)                   \
    const char* GetClassName() const override {     \
        return #Class;                              \
    }                                               \
    bool Write(VivarionsArchive& archive) override; \
    bool Read(VivarionsArchive& archive) override;  \
    template <class Record>                         \
    void Describe(Record& record);

// What a record begins with that doesn't build on another one.
struct NoBaseRecord {
    static bool Write(VivarionsArchive&) { return true; }
    // Worlds older than version 3 hold no such records.
    static bool Read(VivarionsArchive& archive) {
        return archive.GetVersion() >= ArchiveVersion::Oldest;
    }
};

// These stand below Describe, in the class's source file. The record of the base comes first, so
// Describe names only what the class adds to it.
#define PERSISTENT_BODIES(Class, Base)             \
    bool Class::Write(VivarionsArchive& archive) { \
        if (!Base::Write(archive)) return false;   \
        SaveRecord record(archive);                \
        Describe(record);                          \
        return true;                               \
    }                                              \
    bool Class::Read(VivarionsArchive& archive) {  \
        if (!Base::Read(archive)) return false;    \
        LoadRecord record(archive);                \
        Describe(record);                          \
        return true;                               \
    }

#define REGISTER_PERSISTENT_CLASS(Class)                                                    \
    [[maybe_unused]] static const bool registered##Class = PersistentObject::RegisterClass( \
        #Class, [] { return static_cast<PersistentObject*>(new Class); });

#define DERIVED_PERSISTENT_RECORD(Class, Base) \
    PERSISTENT_BODIES(Class, Base)             \
    REGISTER_PERSISTENT_CLASS(Class)

#define PERSISTENT_RECORD(Class) DERIVED_PERSISTENT_RECORD(Class, NoBaseRecord)
