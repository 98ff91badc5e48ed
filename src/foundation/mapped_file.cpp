#include "foundation/mapped_file.h"

#include <algorithm>
#include <cstring>

#include "foundation/error_message.h"
#include "platform/paths.h"
#include "platform/raw_file.h"

void MemoryMappedFile::Open(const std::string& name, std::uint32_t newSize) {
    Close();
    const std::uint32_t fileSize = file.Create(name);
    const std::uint32_t wanted = newSize != 0 ? newSize : fileSize;
    if (wanted == 0 || (wanted > fileSize && !GrowFile(file.stream, wanted))) {
        file.Close();
        throw MemoryMappedFileException(
            ErrorMessageHandler::Format("file_error", 0, "MemoryMappedFile::Open", name), __LINE__);
    }
    Map(wanted);
}

void MemoryMappedFile::Map(std::uint32_t newSize) {
    data = MapFile(file.stream, newSize);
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
    Map(newSize);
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

bool MemoryMappedFile::Write(const void* source, std::uint32_t count) {
    const bool fits = cursor <= size && size - cursor >= count;
    if (fits) std::memcpy(data + cursor, source, count);
    cursor = count > UINT32_MAX - cursor ? UINT32_MAX : cursor + count;
    return fits;
}

void MemoryMappedFile::Seek(std::uint32_t offset) {
    if (offset <= size) cursor = offset;
}
