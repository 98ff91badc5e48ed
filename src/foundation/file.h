#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <string>
#include <vector>

#include "foundation/exception.h"

// One open file of at most 256 MiB. Failures to open it throw the catalogue's text; reading answers
// with the number of bytes that it managed.
class File {
public:
    class FileException : public NumberedException {
    public:
        using NumberedException::NumberedException;
    };

    File() = default;
    explicit File(const std::string& name);
    ~File() { Close(); }
    File(const File&) = delete;
    File& operator=(const File&) = delete;

    // Both close what was open and return the size.
    std::uint32_t Open(const std::string& name);    // to read; not an empty one
    std::uint32_t Create(const std::string& name);  // or opens, to write
    void Close();

    bool IsOpen() const { return stream != nullptr; }
    const std::string& GetName() const { return name; }
    std::uint32_t GetSize() const { return size; }  // when it was opened

    std::size_t Read(void* destination, std::size_t count);
    std::vector<std::uint8_t> ReadAll();  // of a file that was just opened
    bool Seek(std::uint32_t offset);

private:
    friend class MemoryMappedFile;
    bool OpenStream(const std::string& name, bool toWrite);

    std::string name;  // as given to the constructor
    std::uint32_t size = 0;
    std::FILE* stream = nullptr;
};
