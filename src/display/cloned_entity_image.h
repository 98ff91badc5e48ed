#pragma once

#include "display/entity_image.h"

// A picture with images of its own, which may be tinted or drawn into without touching others that
// show the same file. They are saved with it. Its owner shows it by force.
class ClonedEntityImage : public EntityImage {
public:
    ClonedEntityImage();
    // Its images are those of the file from firstImage on; it counts them from 0. An imageCount of
    // 0 means all. Throws when the file can't be loaded.
    ClonedEntityImage(const FilePath& gallery, std::int32_t plane, std::int32_t x, std::int32_t y,
                      std::uint32_t firstImage, std::uint32_t imageCount);

    // Loads the images anew, reset or not.
    bool ChangeGallery(const FilePath& path, std::uint32_t newFirstImage,
                       std::uint32_t newImageCount, bool reset) override;
    std::uint32_t GetAbsoluteBase() const override;
    std::uint32_t GetOriginalBase() const override;
    void SetOriginalBase(std::uint32_t base);
    // Worlds of the direct display first held no images, only their file: what was drawn into them
    // has to be drawn again.
    static bool HoldsImages(const VivarionsArchive& archive);
    // The images themselves are tinted, not the way they are drawn.
    void ApplyTint() override {}

    const char* GetClassName() const override { return "ClonedEntityImage"; }
    bool Write(VivarionsArchive& archive) override;
    bool Read(VivarionsArchive& archive) override;

private:
    void WriteImages(VivarionsArchive& archive) const;
    void ReadImages(VivarionsArchive& archive);
    void ReadOldGallery(VivarionsArchive& archive);
};
