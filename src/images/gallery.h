#pragma once

#include <atomic>
#include <cstdint>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <thread>
#include <vector>

#include "foundation/exception.h"
#include "foundation/persistent_object.h"
#include "images/bitmap.h"

// Worlds of two of the three dialects name images that aren't there, and are shown others instead.
bool ToleratesMissingImages();

// Tells the user of a file for creatures that was made for an engine long gone. Answers false.
bool RefuseOldFormat(const std::string& path);

// What is packed or enlarged may fill any memory, however small the file is. No game shows pictures
// of this size in all.
class PixelRoom {
public:
    bool Take(std::int32_t width, std::int32_t height) {
        left -= std::int64_t{width} * height;
        return left >= 0;
    }
    bool Take(const Bitmap& image) { return Take(image.width, image.height); }

private:
    std::int64_t left = 1 << 27;
};

// Whoever fills in the images of a gallery when somebody asks for them.
class PictureFiller {
public:
    virtual void Fill(std::uint32_t index) = 0;

protected:
    ~PictureFiller() = default;
};

// The images of one sprite or background file, in order. Users get galleries from SharedGallery
// and give them back there; the registry counts them.
//
// Images point into the file's bytes and are never changed. A gallery whose images will be changed
// reads them as a "whole file" instead, and owns its pixels. Nothing depends on the file
// afterwards: its author may save over it while the game runs.
class Gallery : public PersistentObject {
public:
    class GalleryException : public NumberedException {
    public:
        using NumberedException::NumberedException;
    };

    enum Kind : std::int32_t { Sprites = 0, CompressedSprites = 1, Background = 2 };

    Gallery();
    // With wholeFile only imageCount images from firstImage on are read; 0 means all that follow.
    // Throws when there is no such file, or nothing in it that this reads.
    Gallery(const std::string& path, std::uint32_t firstImage, std::uint32_t imageCount,
            bool wholeFile, bool asBackground);
    // A sprite file that lies in somebody else's memory, which must outlive the gallery.
    Gallery(const std::string& name, std::span<const std::uint8_t> file);
    ~Gallery() override;

    // Images
    std::uint32_t GetCount() const { return count; }
    bool HasImages() const { return images || compressedImages; }
    bool IsCompressed() const { return compressedImages != nullptr; }
    // Past the end: throws, or answers the first image in the lenient dialects. Null when the
    // gallery has no images.
    Bitmap* GetBitmap(std::uint32_t index) const;
    bool Contains(const Bitmap* bitmap) const;
    void ApplyTint(const TintManager& tint);
    // Replaces the images by frames of a picture, numbered row by row. Frames that reach past the
    // picture are transparent there.
    void CutSheet(const std::uint16_t* pixels, std::int32_t sheetWidth, std::int32_t sheetHeight,
                  std::int32_t newFrameWidth, std::int32_t newFrameHeight, std::uint32_t firstFrame,
                  std::uint32_t frameCount);
    // Cuts a gallery that is one uncut picture into as many frames of that size as it holds. False
    // when it is none, or smaller than a frame.
    bool CutSinglePicture(std::int32_t newFrameWidth, std::int32_t newFrameHeight);
    bool CanBeCut(std::int32_t newFrameWidth, std::int32_t newFrameHeight) const;
    // Starts anew with that many empty images, for whoever fills them in.
    void MakeImages(std::uint32_t newCount);

    // Reads images of the gallery with that id again and tints them.
    static bool DecodeById(const std::map<int, Gallery*>& layers, int id, std::uint32_t first,
                           std::uint32_t last, const TintManager& tint);

    // Around the replacement of its file by an install. Nothing may be drawn in between.
    void Close();
    bool Reopen();

    // Only old worlds hold galleries.
    bool Read(VivarionsArchive& archive) override;

    // What it was read from
    std::string name;  // the full path
    Kind kind = Sprites;
    std::uint32_t flags = 0;  // bit 0 tells of the pixels as they are now
    std::uint32_t firstImage = 0;
    bool wholeFile = false;
    bool isBMP = false;
    bool singlePicture = false;   // a BMP that was not cut into frames
    std::int32_t frameWidth = 0;  // of a BMP that was; 0: none
    std::int32_t frameHeight = 0;
    std::uint32_t widthInTiles = 0;  // of a background
    std::uint32_t heightInTiles = 0;

    // Of its owners
    std::int32_t refCount = 1;
    std::int32_t builderValue = 0;    // the id of the creature that a composed gallery belongs to
    PictureFiller* filler = nullptr;  // of a composed gallery

private:
    // These answer whether there was something to load; damaged C16 files throw.
    bool Load();
    bool AttachImages();
    bool LoadWholeFile();
    bool LoadBMP();
    bool AttachPixels(std::size_t headers, std::uint32_t imageCount);
    void AttachC16Images();
    bool AttachTiles();
    bool AttachPNGs();
    void CutTiles(const std::uint16_t* picture, std::int32_t width, std::int32_t height);

    std::uint32_t ReadCount() const;
    // How many images whole-file reading takes of a file with so many.
    std::uint32_t ChooseCount(std::uint32_t available) const;
    void SetPixelFlag(std::int32_t format);
    void LoadRuns(CompressedBitmap& image);

    void StartDecoding();
    void StopDecoding();

    std::vector<std::uint8_t> file;
    std::span<const std::uint8_t> data;  // the same, or somebody else's
    std::uint32_t count = 0;
    // At most one of the two is set.
    std::unique_ptr<Bitmap[]> images;
    std::unique_ptr<CompressedBitmap[]> compressedImages;

    // Decodes tiles ahead of need. It sees the images, so it ends before they change.
    std::thread decoder;
    std::atomic<bool> stopDecoding = false;
};

// The private gallery of a cloned entity image, as old worlds hold it.
class ClonedGallery : public Gallery {
public:
    const char* GetClassName() const override { return "ClonedGallery"; }
    bool Read(VivarionsArchive& archive) override;
};
