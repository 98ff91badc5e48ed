#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

#include "foundation/file.h"

// A whole file in memory, with a cursor for whoever reads or writes it piece by piece. An access
// that doesn't fit does nothing, but the cursor moves on all the same: none behind it fits either.
class MemoryMappedFile {
public:
    class MemoryMappedFileException : public NumberedException {
    public:
        using NumberedException::NumberedException;
    };

    MemoryMappedFile() = default;
    ~MemoryMappedFile() { Close(); }
    MemoryMappedFile(const MemoryMappedFile&) = delete;
    MemoryMappedFile& operator=(const MemoryMappedFile&) = delete;

    // Size 0 means the file's own size; a larger one makes the file grow.
    void Open(const std::string& name, std::uint32_t size = 0);
    // Makes the file larger, and shows all of it at another address. The name isn't looked at, so
    // that it may be another file's by now.
    void Grow(std::uint32_t newSize);
    // Shows memory that somebody else holds, and keeps.
    void OpenView(std::byte* data, std::uint32_t size);
    void Close();
    // Closes the file, which can't grow any more, but not the view of it.
    void KeepMemoryOnly() { file.Close(); }

    std::byte* GetData() const { return data; }
    std::uint32_t GetSize() const { return size; }

    // False when it doesn't fit.
    bool Write(const void* source, std::uint32_t count);
    // An offset beyond the end leaves the cursor where it is.
    void Seek(std::uint32_t offset);

private:
    void Map(std::uint32_t newSize);

    std::byte* data = nullptr;
    File file;
    std::uint32_t size = 0;
    std::uint32_t cursor = 0;
    bool externalView = false;
};
