#include "foundation/mapped_file.h"

#include <algorithm>
#include <cstring>

#include "foundation/error_message.h"
#include "platform/paths.h"
#include "platform/raw_file.h"

void MemoryMappedFile::Open(const std::string& name, File::Access access, std::uint32_t newSize) {
    Close();
    const std::uint32_t fileSize = file.Create(name, access);
    const std::uint32_t wanted = newSize != 0 ? newSize : fileSize;
    const bool writable = access != File::Access::Read;
    if (wanted == 0 || (wanted > fileSize && (!writable || !GrowFile(file.stream, wanted)))) {
        file.Close();
        throw MemoryMappedFileException(
            ErrorMessageHandler::Format("file_error", 0, "MemoryMappedFile::Open", name), __LINE__);
    }
    Map(wanted, writable);
}

void MemoryMappedFile::Map(std::uint32_t newSize, bool writable) {
    data = MapFile(file.stream, newSize, writable);
    if (!data) {
        const std::string reason = LastSystemErrorText();
        file.Close();
        throw MemoryMappedFileException(
            ErrorMessageHandler::Format("file_error", 5, "MemoryMappedFile::Open", reason),
            __LINE__);
    }
    externalView = false;
    size = newSize;
}

void MemoryMappedFile::Grow(std::uint32_t newSize) {
    if (externalView || !data || newSize <= size) return;
    if (!GrowFile(file.stream, newSize)) {
        throw MemoryMappedFileException(
            ErrorMessageHandler::Format("file_error", 5, "MemoryMappedFile::Grow",
                                        LastSystemErrorText()),
            __LINE__);
    }
    UnmapFile(data, size);
    Map(newSize, true);
}

void MemoryMappedFile::OpenView(std::byte* view, std::uint32_t viewSize) {
    Close();
    data = view;
    size = viewSize;
    externalView = true;
}

void MemoryMappedFile::Close() {
    if (data && !externalView) UnmapFile(data, size);
    data = nullptr;
    size = 0;
    cursor = 0;
    file.Close();
}

// The place of the next bytes, or none when they don't all lie inside.
std::byte* MemoryMappedFile::Advance(std::uint32_t count) {
    std::byte* const place = cursor <= size && size - cursor >= count ? data + cursor : nullptr;
    cursor = count > UINT32_MAX - cursor ? UINT32_MAX : cursor + count;
    return place;
}

bool MemoryMappedFile::Read(void* destination, std::uint32_t count) {
    const std::byte* const place = Advance(count);
    if (place) std::memcpy(destination, place, count);
    return place != nullptr;
}

bool MemoryMappedFile::Write(const void* source, std::uint32_t count) {
    std::byte* const place = Advance(count);
    if (place) std::memcpy(place, source, count);
    return place != nullptr;
}

void MemoryMappedFile::Seek(std::uint32_t offset) {
    if (offset <= size) cursor = offset;
}
