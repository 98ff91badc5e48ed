#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "foundation/rect.h"
#include "images/bitmap.h"
#include "images/draw_options.h"
#include "images/pixel.h"
#include "images/shader_params.h"

class Background;
struct DrawableObjectHandler;
struct SDL_Window;

// An off-screen picture that a view can be rendered into. Made by CreateRenderTarget and ended by
// DestroyRenderTarget, never by delete.
class RenderTarget {
public:
    virtual ~RenderTarget() = default;

    int width = 0;
    int height = 0;
};

enum class TargetBlend { None = 0, Blend = 1, Add = 2, Modulate = 4 };

// The tint that scripts lay over the whole picture, with or without its pattern of strands.
struct ScreenTint {
    bool on = false;
    bool stripes = true;
    std::uint8_t red = 224;
    std::uint8_t green = 112;
    std::uint8_t blue = 250;
};

// The one interface through which everything draws, reads pictures back and manages the window.
//
// Coordinates are pixels of the current drawing area unless a remark says otherwise. No operation
// throws (but for SafeImageConvert, which passes on the errors of its caller's files); every one of
// them may be called before Start and after Shutdown, and then does nothing. Main thread only.
class DisplayEngine : public TextureOwner {
public:
    DisplayEngine();
    virtual ~DisplayEngine() = default;
    DisplayEngine(const DisplayEngine&) = delete;
    DisplayEngine& operator=(const DisplayEngine&) = delete;

    // --- The current engine ---

    // Makes an engine that is not started when there is none, so that everything also runs without
    // a window.
    static DisplayEngine& Instance();
    // The current engine or null. For those that only give something back to it.
    static DisplayEngine* Current();
    // Ends the current engine, then makes this one (or none) current.
    static void Replace(std::unique_ptr<DisplayEngine> engine);
    // Makes none current. The one that was has lost its screen, and can't even be ended.
    static void Abandon();

    // --- Life ---

    // False when the window or its renderer cannot be made; the caller then tries another engine.
    virtual bool Start(const std::string& transitionSprite, bool fullScreen) = 0;
    virtual void Shutdown() = 0;
    // Drawing does nothing while it is off. A successful Start turns it on.
    virtual void SetStarted(bool started) = 0;

    // --- What draws ---

    virtual bool UsesGPU() const = 0;
    const char* GetBackendName() const { return UsesGPU() ? "GPU" : "SDL_Render"; }
    // Empty without a renderer; ends in " [SOFTWARE]" when no graphics card is at work.
    virtual std::string GetRendererDescription() const = 0;
    // Bytes; 0 where the system doesn't tell.
    virtual std::uint64_t GetVideoMemoryCapacity() const = 0;
    virtual std::uint64_t GetVideoMemoryBudget() const = 0;
    virtual std::uint64_t GetVideoMemoryUsage() const = 0;
    virtual bool IsUnifiedMemory() const = 0;
    virtual bool IsAdapterMatchExact() const = 0;
    // The most memory that the picture of the world may take when zoomed out.
    virtual std::uint64_t GetZoomSurfaceCap() const = 0;
    // One line about all of this, ending in the remark.
    void LogRendererInfo(const std::string& remark = "") const;
    // Of 16-bit pixels.
    int GetPixelFormat() const { return displayPixelFormat; }

    // --- Window and full screen ---

    virtual SDL_Window* GetWindow() const = 0;
    virtual bool IsFullscreen() const = 0;  // or on the way there
    virtual bool ToggleFullscreen() = 0;    // false when the window stays as it is
    virtual void NextFullscreenMode() = 0;
    // Around a dialog of the system, which a full-screen window would hide.
    virtual void SuspendFullscreen() = 0;
    virtual void ResumeFullscreen() = 0;
    // After the window has reached full screen or left it.
    virtual void OnFullscreenReported() = 0;
    // Window pixels.
    virtual void OnWindowResized(int width, int height) = 0;
    virtual void PersistWindowGeometry() = 0;
    virtual void WindowToRenderCoords(float x, float y, float& outX, float& outY) const = 0;
    virtual void RenderToWindowCoords(float x, float y, float& outX, float& outY) const = 0;

    // --- Sizes and scales ---

    // The drawing area in world pixels: the window's, or the bound target's.
    virtual Rect GetViewRect() const = 0;
    int GetViewWidth() const { return GetViewRect().right; }
    int GetViewHeight() const { return GetViewRect().bottom; }
    // The output in logical pixels, before zoom.
    virtual int GetLogicalWidth() const = 0;
    virtual int GetLogicalHeight() const = 0;
    // The output in pixels of the user interface.
    virtual int GetInterfaceWidth() const = 0;
    virtual int GetInterfaceHeight() const = 0;
    virtual int GetInterfaceMinimumWidth() const = 0;
    virtual int GetInterfaceMinimumHeight() const = 0;
    // Larger magnifies the world. The setters answer the value in force.
    virtual float GetZoom() const = 0;
    virtual float SetZoom(float zoom) = 0;
    virtual float GetInterfaceScale() const = 0;
    virtual float SetInterfaceScale(float scale) = 0;
    float SaveInterfaceScale(float scale);

    // --- Frames ---

    // Draws a view: the background, the world in plane order, and black where the background ends.
    // Without a target it finishes and shows the frame, unless told not to.
    virtual void RenderView(Background& background, const DrawableObjectHandler& view,
                            bool doNotFinish, RenderTarget* target) = 0;
    // Lays the interface of the view (or none) over the world, applies the effects and presents.
    virtual void RenderFrame(const DrawableObjectHandler* view) = 0;
    // A window that is neither minimised nor hidden, on a display that has settled.
    virtual bool CanRender() const = 0;
    virtual bool NeedsRedrawEveryFrame() const { return false; }
    // The next frame is also written to this PNG file.
    virtual void SetWindowSnapshotPath(const std::string& path) = 0;
    // Squeezes the picture into a round world, or lets it go again.
    virtual void SetFading(bool fading) = 0;
    virtual bool IsFading() const = 0;
    // Scripts write it, the engine lays it over every frame.
    ScreenTint screenTint;

    // --- Pacing ---

    virtual float GetMeasuredFPS() const = 0;
    virtual bool IsVSyncOn() const = 0;
    // False once vsync was seen not to limit the frame rate: the main loop must pace then.
    virtual bool IsVSyncPacingTrusted() const = 0;
    virtual void CheckVSyncPacing(bool presented, std::uint64_t elapsedNs,
                                  std::uint64_t refreshNs) = 0;
    virtual std::uint64_t GetPresentedFrameCount() const = 0;
    virtual std::uint64_t GetRefreshIntervalNs() const = 0;

    // --- Drawing bitmaps, at the place of their top-left corner ---

    virtual void DrawBitmap(Point position, Bitmap& bitmap) = 0;
    virtual void DrawImageWithOptions(Point position, Bitmap& bitmap,
                                      const DrawOptions& options) = 0;

    // --- Drawing lines. Black means the default line colour ---

    // Solid when both dash lengths are 0, else pixels of the colour and black pixels in turn.
    virtual void DrawLine(int x1, int y1, int x2, int y2, std::uint8_t red, std::uint8_t green,
                          std::uint8_t blue, std::uint8_t dashOn, std::uint8_t dashOff,
                          std::uint32_t phase) = 0;

    // --- How the draws that follow look ---

    virtual void UseTint(const TintParams& tint) = 0;
    virtual void ClearTint() = 0;
    // Scales all drawing and clips it to the size, until RenderFrame ends.
    virtual void SetRenderScale(float scale, int width, int height) = 0;
    // Draws everything a second time, this bright, on top of itself. 0 is off.
    virtual void SetAdditiveHighlight(float amount) = 0;
    // On while an interface object is drawn that moves and scales with the world.
    virtual void SetDrawFlag(bool /*inView*/) {}
    virtual bool IsCRTEnabled() const = 0;
    virtual float GetCRTGain() const = 0;

    // --- Drawing into bitmaps ---

    // Copies nothing when the source doesn't fit. A colour other than 0 makes a silhouette. What is
    // transparent in the source becomes so, unless it keeps what is below.
    void BlitBitmap(Bitmap& destination, Point position, Bitmap& source,
                    std::uint16_t transparentColour, std::uint16_t opaqueColour,
                    bool keepsBelow = false);
    void DrawLineToBitmap(Bitmap& bitmap, int x1, int y1, int x2, int y2, std::uint8_t red,
                          std::uint8_t green, std::uint8_t blue);

    // --- Off-screen targets ---

    // Null for an empty size or when there is no renderer to make one.
    virtual RenderTarget* CreateRenderTarget(int width, int height) = 0;
    virtual void DestroyRenderTarget(RenderTarget*& target) = 0;
    virtual bool DrawRenderTarget(const Rect& destination, RenderTarget* target, const Rect& source,
                                  TargetBlend blend) = 0;
    // Rows packed. Nothing that is read back is transparent.
    virtual bool ReadRenderTarget16(RenderTarget* target, std::vector<std::uint16_t>& pixels,
                                    int& width, int& height) = 0;
    virtual bool ReadRenderTarget32(RenderTarget* target, std::vector<std::uint32_t>& pixels,
                                    int& width, int& height) = 0;

    // --- Transitions between metarooms ---

    // Keeps the picture on screen as the one that the next transition starts from.
    virtual void CaptureTransitionFrame() = 0;
    virtual void ReleaseTransitionFrame() = 0;
    // Each plays to its end. False: it was not played, and the caller draws the new view itself.
    virtual bool PlayCurtainTransitionH() = 0;
    virtual void PlayCurtainTransitionV() = 0;
    virtual bool PlayWipeTransition() = 0;
    virtual void PlayShrinkTransition(int x, int y) = 0;
    virtual bool PlayGalleryTransition() = 0;
    virtual void PlayDissolveTransition() = 0;

    // --- Progress screen: its bitmaps stand at their own positions ---

    virtual bool SetProgressImage(Bitmap& bitmap) = 0;
    virtual bool ShowBitmapNow(Bitmap& bitmap) = 0;
    virtual void BeginProgress(int totalSteps) = 0;
    virtual void AdvanceProgress(int steps) = 0;
    virtual void EndProgress() = 0;
    virtual bool IsProgressShown() const = 0;

    // --- Textures, lost devices, changed displays ---

    virtual void EvictIdleTextures() = 0;
    // The window system lost the targets' pictures or, with deviceReset, every texture.
    virtual void OnRenderTargetsReset(bool deviceReset) = 0;
    virtual void MarkDeviceLost() = 0;
    virtual bool RecoverFromDeviceLoss() = 0;
    // Once for every pass of the main loop.
    virtual void PollDeviceRecovery() = 0;
    // Grows with every reset and recovery: what was drawn before is gone.
    virtual int GetResetCount() const = 0;
    virtual void OnDisplayChanged() = 0;

    // --- Sprite files ---

    // Brings the file's pixels into the format, if they aren't. The temporary file is this call's.
    bool SafeImageConvert(const std::string& path, const std::string& temporaryPath,
                          int pixelFormat);

    // --- Shaders of game content. An engine without them draws unshaded ---

    virtual void SetUserShader(const std::string& name, const ShaderParams* params,
                               const ShaderMargins& margins) = 0;
    virtual void ClearUserShader() {}
    // Gathers all layers of one object, so that the shader sees the whole of it. False: draw the
    // layers one by one.
    virtual bool BeginShaderCapture(Point position, int width, int height, const std::string& name,
                                    const ShaderParams* params, const ShaderMargins& margins,
                                    const DrawOptions* options) = 0;
    virtual void EndShaderCapture() {}
    virtual void SetCameraShader(const std::string& name, const ShaderParams& params) = 0;
    virtual void SetFullscreenShaders(const std::vector<ShaderCall>& shaders) = 0;
    virtual bool SupportsFullscreenShaders() const { return false; }
    virtual void ReloadShaderPacks() {}
    virtual void PreloadShaderPack(const std::string& /*name*/) {}
    // False only when a pack of that name cannot be loaded.
    virtual bool LoadShaderPack(const std::string& /*name*/) { return true; }
    // Whether the pack's shader reads the scene behind its sprite.
    virtual bool GetShaderPackFlag(const std::string& /*name*/) { return false; }

    // --- Statistics, printed when K7Q_RENDER_STATS is set ---

    bool IsRenderStatsEnabled() const { return renderStats; }
    void CountBackgroundTile() { ++backgroundTiles; }
    void CountVisibleObject() { ++visibleObjects; }
    void CountDrawnObject() { ++drawnObjects; }

protected:
    std::uint32_t backgroundTiles = 0;
    std::uint32_t visibleObjects = 0;
    std::uint32_t drawnObjects = 0;

private:
    bool renderStats = false;
};
