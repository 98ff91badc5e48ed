#include "images/image_conversion.h"

#include <cerrno>
#include <chrono>
#include <iostream>
#include <thread>

#include "foundation/app_requests.h"
#include "foundation/file.h"
#include "foundation/log.h"
#include "foundation/picture_formats.h"
#include "images/pixel.h"
#include "images/shared_gallery.h"
#include "images/sprite_formats.h"
#include "platform/durable_file.h"
#include "platform/paths.h"

namespace {

bool Report(const std::string& what) {
    const std::string message =
        what + "  System error (" + std::to_string(errno) + "): " + LastSystemErrorText();
    std::cerr << message << std::endl;
    FlightRecorder::Log(FlightRecorder::Fatal, "%s", message.c_str());
    appRequests.imageConversionFailures.push_back(message);
    return false;
}

// Removes the file whatever happens.
struct ScratchFile {
    const std::string& name;
    ~ScratchFile() { DeleteOneFile(name); }
};

}  // namespace

bool ConvertImageFile(const std::string& path, const std::string& temporaryPath,
                      std::int32_t pixelFormat, const char* engine) {
    if (!FindPictureFormat(path) || HasPictureCodec(path, PictureCodec::BMP)) return true;
    std::uint8_t flags = 0;
    try {
        File file(path);
        file.Read(&flags, 1);
    } catch (const File::FileException&) {
        std::cerr << engine << "::SafeImageConvert FileException " << path << std::endl;
        return false;
    }
    const std::int32_t current = flags & PixelsAre565 ? RGB565 : RGB555;
    if (flags & ImagesArePNG || current == pixelFormat) return true;

    std::string content;
    const ScratchFile scratch{temporaryPath};
    if (!ReadWholeFile(path, content) || !ReplaceFile(temporaryPath, content)) {
        // Not for players to write: whoever shows the picture converts it in memory.
        if (errno == EACCES || errno == EROFS) return false;
        return Report("Failed to copy '" + path + "' to temp '" + temporaryPath + "':\n");
    }
    SharedGallery::ConvertGallery(temporaryPath, pixelFormat);
    constexpr int attempts = 3;
    for (int attempt = 1; attempt <= attempts; ++attempt) {
        if (ReadWholeFile(temporaryPath, content) && ReplaceFile(path, content)) {
            if (attempt > 1) {
                FlightRecorder::Log(FlightRecorder::Fatal,
                                    "SafeImageConvert: copy-back of '%s' succeeded on attempt %d",
                                    path.c_str(), attempt);
            }
            return true;
        }
        if (attempt == attempts) break;
        FlightRecorder::Log(FlightRecorder::Fatal,
                            "SafeImageConvert: copy-back of '%s' failed (attempt %d), retrying...",
                            path.c_str(), attempt);
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
    return Report("Failed to copy converted '" + temporaryPath + "' back to '" + path +
                  "' (after 3 attempts):\n");
}
