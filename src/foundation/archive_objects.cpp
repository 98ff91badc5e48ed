// The half of the archive that knows objects: numbers, class names, exports, float references.

#include <cstring>

#include "foundation/archive.h"
#include "foundation/error_message.h"

namespace {

enum : std::int32_t { noObject = -2, objectElsewhere = -3, exportRootItself = -4 };

constexpr std::string_view startMarker = "OBST";
constexpr std::string_view endMarker = "OBEN";

// A lone agent has few parts that have parts in turn. Those of a stranger may go on until the stack
// ends.
class NestedRead {
public:
    explicit NestedRead(bool isLoneAgent) : step(isLoneAgent) {
        constexpr int deepest = 100;
        if (depth + step > deepest)
            throw VivarionsArchive::Exception("CRA0017: objects nest too deep");
        depth += step;
    }
    ~NestedRead() { depth -= step; }
    NestedRead(const NestedRead&) = delete;
    NestedRead& operator=(const NestedRead&) = delete;

private:
    static inline thread_local int depth = 0;
    const int step;
};

}  // namespace

bool (*VivarionsArchive::isLiveObject)(const PersistentObject*) = nullptr;

void VivarionsArchive::ThrowLocalised(int index, const char* context) {
    throw Exception(ErrorMessageHandler::Format("archive_error", index, context));
}

void VivarionsArchive::ThrowWrongClass(const PersistentObject& object) {
    throw Exception(std::string("Unexpected object of class '") + object.GetClassName() +
                    "' in the archive");
}

// True when an export cuts the object off and only a mark for it was written.
bool VivarionsArchive::WriteAsReference(PersistentObject* object) {
    if (exportMode == ExportMode::Off || !object->IsExportable()) return false;
    if (++exportCount == 1) {
        exportRoot = object;
        return false;
    }
    if (object == exportRoot) {
        WriteInt(exportRootItself);
    } else if (exportMode == ExportMode::KeepOthers) {
        WriteInt(objectElsewhere);
        WriteBytes(&object, sizeof object);
    } else {
        WriteInt(noObject);
    }
    return true;
}

void VivarionsArchive::WriteObject(PersistentObject* object) {
    if (!object) {
        WriteInt(noObject);
        return;
    }
    if (WriteAsReference(object)) return;
    const auto [number, isNew] = objectIds.Add(object, writtenObjects);
    if (isNew) {
        WriteLoneObject(*object);
    } else {
        WriteInt(number);
    }
}

void VivarionsArchive::WriteLoneObject(PersistentObject& object) {
    WriteInt(writtenObjects++);
    const std::unique_ptr<PersistentObject> substitute = object.GetSaveSubstitute(*this);
    PersistentObject& body = substitute ? *substitute : object;
    const auto [index, isNewClass] = classIndices.try_emplace(
        body.GetClassName(), static_cast<std::int32_t>(classIndices.size()));
    WriteInt(index->second);
    if (isNewClass) WriteString(body.GetClassName());
    WriteString(startMarker);
    body.Write(*this);
    WriteString(endMarker);
}

// The owner may have come while the object was read.
void VivarionsArchive::AwaitOwner(PersistentObject* object) {
    if (object && !ownedObjects.contains(object)) ownerless.insert(object);
}

void VivarionsArchive::TakeOwnership(PersistentObject& object) {
    ownerless.erase(&object);
    if (ownedObjects.insert(&object).second) return;
    throw Exception(std::string("An object of class '") + object.GetClassName() +
                    "' has two owners in the archive");
}

PersistentObject* VivarionsArchive::ReadObject() {
    const std::int32_t id = ReadInt();
    switch (id) {
        case noObject:
            return nullptr;
        case exportRootItself:
            return exportRoot;
        case objectElsewhere: {
            PersistentObject* object = nullptr;
            if (exportMode != ExportMode::KeepOthers) {
                throw Exception("Reference to an object of another process in the archive");
            }
            ReadBytes(&object, sizeof object);
            if (!isLiveObject || !isLiveObject(object)) return nullptr;
            return object;
        }
        default:
            break;
    }
    if (id >= 0 && static_cast<std::size_t>(id) < objects.size()) {
        if (!objects[id]) throw Exception("Reference to a replaced object in the archive");
        return objects[id];
    }
    return ReadNewObject();
}

PersistentObject* VivarionsArchive::ReadNewObject() {
    const NestedRead nested(exportMode != ExportMode::Off);
    const auto classIndex = static_cast<std::uint32_t>(ReadInt());
    if (classIndex >= classNames.size()) classNames.push_back(ReadString());
    std::string className =
        classIndex < classNames.size() ? classNames[classIndex] : classNames.back();
    if (version < ArchiveVersion::SkeletalCreatures && className == "Creature")
        className = "SkeletalCreature";

    const PersistentObject::Factory factory = PersistentObject::FindFactory(className);
    PersistentObject* object = factory ? factory() : nullptr;
    // Without its class, nobody can tell where the object's data ends.
    if (!object) throw Exception("Unknown class '" + className + "' in the archive");
    if (exportMode != ExportMode::Off && object->IsExportable() && ++exportCount == 1) {
        exportRoot = object;
    }
    const std::size_t id = objects.size();
    objectIds.Add(object, static_cast<std::int32_t>(id));
    objects.push_back(object);
    try {
        if (ReadString() != startMarker) throw Exception("CRA0007: object start marker mismatch");
        object->Read(*this);
        const std::string marker = ReadString();
        if (marker != endMarker) {
            throw Exception("CRA0008: object end marker mismatch (class '" + className +
                            "', got '" + marker + "')");
        }
    } catch (...) {
        AwaitOwner(objects[id]);  // null when it is gone already
        throw;
    }
    return object;
}

void VivarionsArchive::Forget(PersistentObject* object) {
    if (olderReader) olderReader->Forget(object);
    const std::int32_t number = objectIds.Remove(object);
    if (number < 0) return;
    objects[static_cast<std::size_t>(number)] = nullptr;
    ownedObjects.erase(object);
    ownerless.erase(object);
    if (exportRoot == object) exportRoot = nullptr;
}

void VivarionsArchive::AddFloatRefTargets(const FloatTargets::Table& table) {
    if (IsReader()) {
        floatTargets.Add(table);
    } else if (!floatTargets.AddNew(table)) {
        ThrowLocalised(0, "VivarionsArchive::WriteFloatRef");
    }
}

void VivarionsArchive::WriteFloatRefTarget(const float& target) {
    WriteFloat(target);
    AddFloatRefTargets({const_cast<float*>(&target)});
}

void VivarionsArchive::ReadFloatRefTarget(float& target) {
    target = ReadFloat();
    AddFloatRefTargets({&target});
}

void VivarionsArchive::WriteFloatRef(const float* reference) {
    const std::int32_t number = reference ? floatTargets.FindNumber(reference) : -1;
    if (reference && number < 0) ThrowLocalised(5, "VivarionsArchive::WriteFloatRef");
    WriteInt(number);
}

float* VivarionsArchive::ReadFloatRef() {
    const std::int32_t number = ReadInt();
    if (number == -1) return nullptr;
    float* const target = floatTargets.Get(number);
    if (!target) ThrowLocalised(1, "VivarionsArchive::ReadFloatRef");
    return target;
}
