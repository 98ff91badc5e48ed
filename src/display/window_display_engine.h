#pragma once

#include <SDL3/SDL_video.h>

#include <functional>
#include <string>
#include <vector>

#include "display/display_engine.h"
#include "display/display_settings.h"
#include "display/frame_pacing.h"
#include "display/render_stats.h"
#include "display/transition_step.h"
#include "foundation/geometry.h"
#include "platform/video_memory.h"

class Gallery;

// What all engines have in common: the window and its full-screen modes, the sizes and scales of
// the picture, the course of a frame and the pace of frames, of transitions and of the progress
// bar. An engine adds a renderer and the drawing.
//
// Sizes: the window has its own units. Divided by the player's scale and the display's they are
// logical pixels, in which the renderer works; zoom makes world pixels of them, and the interface
// scale those of the interface.
class WindowDisplayEngine : public DisplayEngine {
public:
    WindowDisplayEngine();
    // An engine shuts down in its own destructor, while its renderer can still be closed.
    ~WindowDisplayEngine() override;

    bool Start(const std::string& transitionSprite, bool fullScreen) override;
    void Shutdown() override;
    void SetStarted(bool isStarted) override { started = isStarted; }

    std::uint64_t GetVideoMemoryCapacity() const override { return memory.capacity; }
    std::uint64_t GetVideoMemoryBudget() const override { return memory.budget; }
    std::uint64_t GetVideoMemoryUsage() const override { return memory.usage; }
    bool IsUnifiedMemory() const override { return memory.unified; }
    bool IsAdapterMatchExact() const override { return memory.exact; }
    std::uint64_t GetZoomSurfaceCap() const override { return zoomSurfaceCap; }

    SDL_Window* GetWindow() const override { return window; }
    bool IsFullscreen() const override { return fullScreen; }
    bool ToggleFullscreen() override;
    void NextFullscreenMode() override;
    void SuspendFullscreen() override;
    void ResumeFullscreen() override;
    void OnFullscreenReported() override;
    void OnWindowResized(int width, int height) override;
    void PersistWindowGeometry() override;

    Rect GetViewRect() const override { return viewRect; }
    int GetLogicalWidth() const override { return logicalSize.x; }
    int GetLogicalHeight() const override { return logicalSize.y; }
    int GetInterfaceWidth() const override;
    int GetInterfaceHeight() const override;
    int GetInterfaceMinimumWidth() const override { return settings.interfaceMinimum.x; }
    int GetInterfaceMinimumHeight() const override { return settings.interfaceMinimum.y; }
    float GetZoom() const override { return zoom; }
    float SetZoom(float wanted) override;
    float GetInterfaceScale() const override { return interfaceScale; }
    float SetInterfaceScale(float wanted) override;

    bool IsCRTEnabled() const override { return settings.crt.on; }
    float GetCRTGain() const override { return settings.crt.gain; }
    bool CanRender() const override;
    void SetWindowSnapshotPath(const std::string& path) override { snapshotPath = path; }

    void RenderView(Background& background, const DrawableObjectHandler& view, bool doNotFinish,
                    RenderTarget* target) override;
    void RenderFrame(const DrawableObjectHandler* view) override;
    void SetFading(bool fading) override { roundWorld.wanted = fading; }
    bool IsFading() const override { return roundWorld.wanted || roundWorld.visible; }

    float GetMeasuredFPS() const override;
    bool IsVSyncOn() const override { return pacing.IsVSyncOn(); }
    bool IsVSyncPacingTrusted() const override { return pacing.IsVSyncTrusted(); }
    void CheckVSyncPacing(bool presented, std::uint64_t elapsedNs,
                          std::uint64_t refreshNs) override;
    std::uint64_t GetPresentedFrameCount() const override { return pacing.GetPresentedCount(); }
    std::uint64_t GetRefreshIntervalNs() const override;

    bool ReadRenderTarget16(RenderTarget* target, std::vector<std::uint16_t>& pixels, int& width,
                            int& height) override;

    void CaptureTransitionFrame() override;
    void ReleaseTransitionFrame() override;
    bool PlayCurtainTransitionH() override;
    void PlayCurtainTransitionV() override;
    bool PlayWipeTransition() override;
    void PlayShrinkTransition(int x, int y) override;
    bool PlayGalleryTransition() override;
    void PlayDissolveTransition() override;

    bool SetProgressImage(Bitmap& bitmap) override;
    bool ShowBitmapNow(Bitmap& bitmap) override;
    void BeginProgress(int totalSteps) override;
    void AdvanceProgress(int steps) override;
    void EndProgress() override;
    bool IsProgressShown() const override { return progress.shown; }

    void MarkDeviceLost() override { deviceLost = true; }
    void PollDeviceRecovery() override;
    int GetResetCount() const override { return resetCount; }
    void OnDisplayChanged() override;

protected:
    // --- What an engine provides ---

    // For the window that was just made. False, with a word why, when there can be none.
    virtual bool OpenRenderer() = 0;
    // Ends the renderer and everything that was made with it. Harmless without one.
    virtual void CloseRenderer() = 0;
    virtual bool HasRenderer() const = 0;
    // Whether it is on afterwards.
    virtual bool SwitchVSync(bool on) = 0;
    // 0: unknown.
    virtual int GetMaxTextureSize() const = 0;
    // After logicalSize has changed. Kept in shape, or stretched over the window.
    virtual void ApplyLayout(bool letterbox) = 0;
    virtual void ClearWindow() {}
    // Before anything is drawn into the window: it may have another size by now, and the event that
    // tells of it still waits.
    virtual void MeasureWindow() {}
    // The window in pixels.
    virtual Point GetOutputSize() const = 0;

    // The world is drawn into the snapshot when something is to be done with the whole picture, and
    // else straight into the window. False when there can be none.
    virtual bool BindSnapshot() = 0;
    virtual Point GetSnapshotSize() const = 0;
    // What is drawn from now on goes into the window: logical pixels, magnified so.
    virtual void BindWindow(float scale) = 0;
    // Draws into the target, then goes on where it was. False when nothing can be drawn into it.
    virtual bool DrawInto(RenderTarget& target, const std::function<void()>& draw) = 0;
    virtual void Clear() = 0;
    virtual void FillBlack(const std::vector<FloatRect>& areas) = 0;
    virtual void DrawWorld(Background& background, const DrawableObjectHandler& view);
    virtual void DrawBackground(Background& background);
    void FillOutsideRect(int width, int height);
    virtual void ShowSnapshot() = 0;
    // Squeezes every row of the snapshot between the edges of the window (0) and a circle (100).
    virtual void ShowRoundWorld(int squeezed) = 0;
    virtual void ApplyCRTMask() = 0;
    virtual void DrawScreenTint() = 0;
    // Shows what was drawn and, with a path, writes it there too.
    virtual void Present(const std::string& pictureFile) = 0;

    // Keeps the snapshot as the picture that a transition leaves, or reaches.
    virtual bool KeepSnapshot(TransitionStep::Piece::Picture as) = 0;
    // Those that were kept, and the snapshot itself unless it is still needed.
    virtual void ForgetSnapshots(bool butTheSnapshot) = 0;
    // Into the snapshot.
    virtual void DrawTransitionStep(const TransitionStep& step) = 0;
    // The left part of a bitmap, at its own place.
    virtual void DrawColumns(Bitmap& bitmap, int columns) = 0;

    // --- What it may use ---

    void Layout();
    void UpdateVSync();
    // Counts the frame, or notes the failure: when these go on, the device is taken for lost.
    void OnPresent(bool succeeded, const char* failure);
    // Readies the pictures of a transition. Their size; 0, 0 when there is nothing to play.
    Point OpenTransition();
    void PresentTransitionStep(const TransitionStep& step);
    // What there is for pictures. A frame of the world may take a part of it when it is zoomed out.
    void SetVideoMemory(const VideoMemory& found);
    void WritePicture(const std::string& path, const std::vector<std::uint32_t>& pixels,
                      Point size);
    // How much of the picture the world fills, given its size on the screen.
    Vector2 GetWorldPart(Vector2 picture) const;

    DisplaySettings settings{};
    SDL_Window* window = nullptr;
    bool started = false;
    Point logicalSize;
    Rect viewRect;
    Point worldViewSize;  // that of the window's view, whatever is being drawn
    bool snapshotInUse = false;
    std::uint64_t frameTime = 0;  // milliseconds
    FramePacing pacing;
    RenderStats stats;
    bool deviceLost = false;
    int resetCount = 0;

private:
    void BeginFrame(const DrawableObjectHandler& view);
    bool WantsSnapshot(bool doNotFinish) const;
    void AdvanceRoundWorld();
    void CountFrame();
    // Shows the world as it was last drawn, what ShowBitmapNow added, and the bar.
    void PresentProgressScreen();
    // The part of the bar that is filled, in pixels of its image.
    int GetProgressColumns() const;
    bool OpenWindow(Vector2 logical, bool wantFullScreen);
    bool SwitchMode(bool wantFullScreen);
    void PutWindowBack();
    void ExpectFullscreen(bool wanted);
    bool EnterFullscreen(int mode);
    void RefreshFullscreenModes();
    Point ToWindow(Vector2 logical) const;
    Vector2 ToLogical(int width, int height) const;
    float GetWindowScale() const;
    float ClampZoom(float wanted) const;
    void SetWorldViewSize();
    bool HasDisplay() const;
    // Plays from 0 to 1, with a step for each frame and the last one at exactly 1.
    void PlayPhase(const std::function<TransitionStep(float part)>& makeStep);
    bool PlayCurtain(bool alongWidth);

    float contentScale = 1;
    // In logical pixels, and fractions of them: after full screen it is to be exactly as before.
    Vector2 windowSize;
    Point lockedSize;
    // As it was asked for. The window manager may take its time, or not know how; until it reports
    // back, the sizes that the window has on the way aren't the player's.
    bool fullScreen = false;
    bool isSwitching = false;
    bool fullScreenSuspended = false;
    std::vector<SDL_DisplayMode> modes;  // one for each size
    int selectedMode = -1;               // the desktop's
    bool rememberGeometry = true;
    float zoom = 1;
    float interfaceScale = 1;
    VideoMemory memory;
    std::uint64_t zoomSurfaceCap = 256 << 20;
    std::string snapshotPath;

    const DrawableObjectHandler* currentView = nullptr;
    std::uint64_t frameStart = 0;  // nanoseconds
    Point worldSeen;               // by the window, in world pixels
    // The world squeezed into a circle: from 0, the whole window, to 100.
    struct {
        bool wanted = false;
        bool visible = false;
        double progress = 0;
        std::uint64_t lastFrame = 0;
    } roundWorld;

    // Copies: their makers needn't keep the originals.
    std::unique_ptr<Bitmap> progressImage;
    std::vector<std::unique_ptr<Bitmap>> shownBitmaps;

    struct {
        bool shown = false;
        int total = 0;
        int current = 0;
        int drawnColumns = -1;
        std::uint64_t lastDraw = 0;  // this and the next in nanoseconds
        std::uint64_t averageCost = 0;
    } progress;

    bool vsyncPaused = false;
    std::uint64_t firstPresentFailure = 0;  // milliseconds; 0: none
    std::uint64_t nextRecovery = 0;
    std::uint64_t settledAt = 0;

    Point transitionSize;  // of the captured picture
    bool presentingTransition = false;
    std::string transitionSprite;
    Gallery* transitionGallery = nullptr;
};
