#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "display/line.h"
#include "display/sprite.h"
#include "foundation/exception.h"
#include "foundation/file_path.h"
#include "foundation/geometry.h"
#include "foundation/record.h"
#include "foundation/rect.h"
#include "images/shader_params.h"

// The picture of an agent, a part of one, or a part of a creature's body: one image of a gallery at
// a place in the world, with all that scripts do to it. It keeps its sprite, which is what cameras
// draw, in step with itself. None of it needs a window.
//
// Images are counted in three ways. Scripts say POSE, counted from the base image; BASE, counted
// from the first image that this picture may use; and this class keeps places in the gallery.
// Two dialects tolerate places that lie outside, and show another image.
//
// A picture without a gallery is transparent and has no size.
class EntityImage : public PersistentObject {
public:
    class EntityImageException : public NumberedException {
    public:
        using NumberedException::NumberedException;
    };

    // Shows nothing until it is read from an archive or gets a gallery.
    EntityImage();
    // An imageCount of 0 means all images from the first on. Throws when the gallery can't be
    // loaded; an empty name is no gallery.
    EntityImage(const FilePath& gallery, std::uint32_t imageCount, std::int32_t plane,
                std::int32_t x, std::int32_t y, std::uint32_t firstImage,
                std::uint32_t extraImage = 0);
    ~EntityImage() override;

    // ---- Place: the top-left corner, in world pixels --------------------------------------------

    Point GetPosition() const { return position; }
    virtual void SetPosition(std::int32_t x, std::int32_t y);
    // For pictures that are placed anew afterwards: the sprite stays where it is.
    virtual void MoveBy(std::int32_t dx, std::int32_t dy);
    std::int32_t GetPlane() const { return plane; }
    virtual void SetPlane(std::int32_t newPlane);
    // Of the image shown now, before scaling.
    std::int32_t GetWidth() const { return width; }
    std::int32_t GetHeight() const { return height; }
    // Not how it is drawn, but on which layer.
    virtual void SetDrawKind(ScreenLayer kind);
    ScreenLayer GetDrawKind() const { return drawKind; }

    // ---- Being seen -----------------------------------------------------------------------------

    // Pictures with a private gallery are only shown by force.
    virtual void ShowInMainCamera(bool force);
    virtual void HideFromMainCamera();
    bool IsInMainCamera() const { return inMainCamera; }
    // Not seen by remote cameras.
    void SetCameraShy(bool shy);

    // ---- Gallery --------------------------------------------------------------------------------

    // Each answers whether the gallery could be loaded; if not, the old one stays. An imageCount of
    // 0 means all images, with reset, or else as many as before. Reset shows the first image.
    virtual bool ChangeGallery(const FilePath& path, std::uint32_t newFirstImage,
                               std::uint32_t newImageCount, bool reset);
    bool ChangeGalleryAndBase(const FilePath& path, std::uint32_t newFirstImage,
                              std::uint32_t newImageCount);
    Gallery* GetGallery() const { return sprite.gallery; }
    // The full path; empty without a gallery.
    std::string GetGalleryName() const;
    const FilePath& GetGalleryFile() const { return galleryFile; }
    // Whether the images are a copy that nobody else shows.
    bool HasOwnImages() const { return sprite.privateGallery; }
    std::uint32_t GetGalleryCount() const;
    // From now on the picture may use all images from its first one on.
    void UseWholeGallery();
    bool IsGallery32Bit() const;
    // The size of the frames that a gallery of one uncut picture is cut into.
    void SetDefaultSize(std::int32_t frameWidth, std::int32_t frameHeight);
    Point GetDefaultSize() const {
        return {static_cast<std::int32_t>(defaultWidth), static_cast<std::int32_t>(defaultHeight)};
    }
    // Tells that a gallery has other images now. True when it is this picture's.
    bool GalleryChanged(const Gallery* gallery);
    // Writes the gallery in its own format. False when that failed, or when there is none.
    bool SaveImagesToFile(const std::string& path);

    // ---- Pose -----------------------------------------------------------------------------------

    std::int32_t GetPose() const { return static_cast<std::int32_t>(currentImage - baseImage); }
    // The place in the gallery that poses count from.
    std::uint32_t GetBaseImage() const { return baseImage; }
    // Ends the animation. False when there is no such image.
    bool SetPose(std::int32_t pose);
    std::int32_t GetBase() const { return static_cast<std::int32_t>(baseImage - firstImage); }
    // Changes what later poses and frames count from, not what is shown. False when the base, or
    // the animation from there on, leaves the images that this picture may use.
    bool SetBase(std::uint32_t base);
    // The first image, as the file counts.
    virtual std::uint32_t GetAbsoluteBase() const { return firstImage; }
    // Of a copy of one image: the first one of the picture that it was made of, which comes back
    // with the others.
    virtual std::uint32_t GetOriginalBase() const { return firstImage; }
    // The image that is shown, as the file counts.
    std::uint32_t GetShownImage() const;
    std::uint32_t GetImageCount() const { return imageCount; }
    // Shows the current image again, after it or its gallery has changed.
    void UpdateSpriteImage();

    // ---- Animation ------------------------------------------------------------------------------

    // Poses, one for every few ticks. 255 goes to the frame behind it, or to the first one.

    // Whether all frames can be shown, and whether the first jump goes back.
    bool CheckAnimation(std::span<const std::uint8_t> frames) const;
    // No frames, more than 100, or a jump at the start: ends the animation.
    void SetAnimation(std::span<const std::uint8_t> frames);
    std::span<const std::uint8_t> GetAnimation() const;
    // Whether these run, or were the last ones and came to their end.
    bool IsLastAnimation(std::span<const std::uint8_t> frames) const;
    void SetFrameRate(std::uint8_t ticks);  // 0 changes nothing
    // Shows the same image of the same file, and the next one when the other would have.
    void ContinueAnimationOf(const EntityImage& other);
    // Once for every tick. True when another image is shown.
    bool StepAnimation();

    // ---- Overlays: images of further galleries, each known by an id, over the picture -----------

    void SetOverlayGallery(const FilePath& path, std::int32_t id);
    // Shows the image on layer 0 to 3; layer 0 replaces the picture and hides the others. NoImage
    // hides layers 1 to 3 and answers false, as does an image that can't be shown.
    bool SetOverlayImage(std::uint32_t image, std::int32_t layer, std::int32_t id);
    static constexpr std::uint32_t NoImage = 0xFFFFFFFF;

    // ---- Lines, which stay where they are when the picture moves --------------------------------

    void AddLine(std::int32_t x1, std::int32_t y1, std::int32_t x2, std::int32_t y2,
                 const LineStyle& style);
    void RemoveLines();

    // ---- Tint and shader ------------------------------------------------------------------------

    // ClearTint and every change of the gallery end it.
    void SetTint(const TintParams& tint);
    void ClearTint();
    bool IsTinted() const { return tinted; }
    const TintParams& GetTint() const { return sprite.tint; }
    virtual void ApplyTint();
    // An empty name is no shader.
    void SetShader(const std::string& name, const ShaderParams* params);
    const std::string& GetShaderName() const { return sprite.GetShader().name; }
    // How far the shader draws outside the image; -1 leaves it to the shader.
    void SetShaderExtent(const ShaderMargins& extent);
    const ShaderMargins& GetShaderExtent() const { return sprite.GetShader().requestedMargins; }
    void ApplyShader();

    // ---- Drawing effects ------------------------------------------------------------------------

    void SetScale(float scale, bool on);
    void SetShadow(std::int32_t transparency, std::int32_t dx, std::int32_t dy, bool on);
    // A size of 0 means the image's own.
    void SetStretch(std::int32_t newWidth, std::int32_t newHeight, bool on);
    void SetRotation(std::int32_t degrees);
    void SetPivot(float x, float y);
    void ClearPivot();
    void SetOutline(std::uint8_t red, std::uint8_t green, std::uint8_t blue, std::int32_t radius);
    void ClearOutline();
    void SetMirrored(bool on);
    void SetFlipped(bool on);
    void SetTransparency(std::int32_t value, bool on);  // 0 solid to 256 invisible
    // All of these, for a picture that lies over another one or takes its place.
    void TakeEffectsOf(const EntityImage& other);
    const Sprite& GetSprite() const { return sprite; }
    Sprite& GetSprite() { return sprite; }

    // ---- Clicking -------------------------------------------------------------------------------

    // Where it is hit when pixels don't count, edges included: the box that it would fill as it
    // is, or what effects have made of it.
    Box GetHitBox(const Box& plain) const;
    // True when the point of the world is transparent: a miss.
    bool HitTest(std::int32_t x, std::int32_t y) const;

    // ---- Saving ---------------------------------------------------------------------------------

    PERSISTENT_MEMBERS(EntityImage)
    // Old worlds can't hold a tint. A tinted picture goes there with tinted pixels of its own.
    std::unique_ptr<PersistentObject> GetSaveSubstitute(VivarionsArchive& archive) override;
    // Whether the format for old worlds loses something of it.
    bool UsesExtendedFeatures() const;

protected:
    // The rest of construction, when the gallery is there.
    void Place(std::int32_t newPlane, std::int32_t x, std::int32_t y, std::uint32_t newFirstImage,
               std::uint32_t newExtraImage, std::uint32_t newImageCount);
    // The gallery of a file, or null when it can't be loaded.
    static Gallery* LoadSharedGallery(const std::string& path);
    // Takes over the reference to a gallery and gives back the old one.
    void InstallGallery(Gallery* gallery);
    void AdoptFrameSize();
    void PlaceSprite();
    // Shows the image that was saved, if the gallery still has it.
    void ShowStoredImage();
    // A picture without a gallery is saved like any other, but only some may be read back.
    virtual bool MayLackGallery() const { return false; }
    // After reading: gets the gallery of the file that was saved.
    virtual void LoadStoredGallery();
    // Whether the place in the gallery is one that this picture may show.
    bool IsUsable(std::int64_t image) const;
    std::int64_t GetPlaceInFile(std::uint32_t image) const;
    bool IsAnimation(std::span<const std::uint8_t> frames) const;

    Sprite sprite;
    FilePath galleryFile;
    bool usesSharedGallery = true;  // false for kinds that have images of their own

    Point position;
    std::int32_t plane = 0;
    std::int32_t width = 0;
    std::int32_t height = 0;
    ScreenLayer drawKind = ScreenLayer::World;
    bool cameraShy = false;
    bool inMainCamera = true;

    // Places in the gallery
    std::uint32_t firstImage = 0;
    std::uint32_t baseImage = 0;
    std::uint32_t currentImage = 0;
    std::uint32_t initialImage = 0;  // only kept and saved
    std::uint32_t extraImage = 0;    // likewise; in a copy of one image, how many stood before it
    std::uint32_t imageCount = 0;

private:
    void RepairNumbers();
    template <class Record>
    void DescribeOverlays(Record& record);
    template <class Record>
    void DescribeTint(Record& record);
    template <class Record>
    void DescribeEffects(Record& record);
    template <class Record>
    void DescribeOldEffects(Record& record);
    template <class Record>
    void DescribeShader(Record& record);

    // The frame size that a picture is cut into; 0, 0: none was asked for.
    std::uint32_t defaultWidth = 0;
    std::uint32_t defaultHeight = 0;

    std::array<std::uint8_t, 100> animationFrames{};
    std::int32_t animationLength = 0;  // 0: not animated
    std::int32_t animationPosition = 0;
    std::int32_t frameRate = 1;
    std::int32_t frameCounter = 0;

    std::map<std::int32_t, FilePath> overlayGalleryFiles;
    std::int32_t overlayImage = -1;
    std::vector<std::unique_ptr<Line>> lines;

    bool scaleOn = false;  // also while the scale itself is no good
    bool tinted = false;   // also with a tint that changes nothing
};
