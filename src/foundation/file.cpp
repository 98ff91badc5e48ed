#include "foundation/file.h"

#include "foundation/error_message.h"
#include "platform/paths.h"
#include "platform/raw_file.h"

// Built when Open throws, so that the destructor closes what it opened.
File::File(const std::string& fileName) : File() {
    Open(fileName);
    name = fileName;
}

std::uint32_t File::Open(const std::string& fileName) {
    Close();
    if (!OpenStream(fileName, false)) {
        throw FileException(ErrorMessageHandler::Format("file_error", 2, "File::Open", fileName,
                                                        LastSystemErrorText()),
                            __LINE__);
    }
    if (size == 0) {
        throw FileException(ErrorMessageHandler::Format("file_error", 3, "File::Open", fileName),
                            __LINE__);
    }
    return size;
}

std::uint32_t File::Create(const std::string& fileName) {
    Close();
    if (!OpenStream(fileName, true)) {
        throw FileException(ErrorMessageHandler::Format("file_error", 4, "File::Create", fileName,
                                                        LastSystemErrorText()),
                            __LINE__);
    }
    return size;
}

bool File::OpenStream(const std::string& fileName, bool toWrite) {
    std::uint64_t found = 0;
    stream = OpenInPlace(fileName, toWrite, found);
    size = static_cast<std::uint32_t>(found);
    return stream != nullptr;
}

void File::Close() {
    if (stream) {
        std::fclose(stream);
        name.clear();
    }
    stream = nullptr;
    size = 0;
}

std::size_t File::Read(void* destination, std::size_t count) {
    return stream ? std::fread(destination, 1, count, stream) : 0;
}

std::vector<std::uint8_t> File::ReadAll() {
    std::vector<std::uint8_t> bytes(size);
    bytes.resize(Read(bytes.data(), bytes.size()));
    return bytes;
}

bool File::Seek(std::uint32_t offset) {
    return stream && std::fseek(stream, static_cast<long>(offset), SEEK_SET) == 0;
}
