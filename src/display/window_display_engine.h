#pragma once

#include <SDL3/SDL_video.h>

#include <functional>
#include <string>
#include <vector>

#include "display/display_engine.h"
#include "display/display_settings.h"
#include "display/frame_pacing.h"
#include "display/transition_step.h"

class Gallery;

// What all engines have in common: the window and its full-screen modes, the sizes and scales of
// the picture, the pace of the frames, the course of a frame, of transitions and of the progress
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

    std::uint64_t GetZoomSurfaceCap() const override { return zoomSurfaceCap; }

    SDL_Window* GetWindow() const override { return window; }
    bool IsFullscreen() const override { return fullScreen; }
    bool ToggleFullscreen() override;
    void NextFullscreenMode() override;
    void SuspendFullscreen() override;
    void ResumeFullscreen() override;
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
    // Clears what is bound.
    virtual void Clear() = 0;

    // The world is drawn into the snapshot when something is to be done with the whole picture, and
    // else straight into the window. Each of these binds what is drawn into from now on.
    virtual void BindWindow(float scale) = 0;
    // At the size of the view. False when there can be none.
    virtual bool BindSnapshot() = 0;
    // Until EndView, which goes back to what was bound before.
    virtual bool BindTarget(RenderTarget& target) = 0;
    virtual void DrawBackground(Background& background);
    // The view is complete. Nothing follows at once when it isn't to be finished.
    virtual void EndView(RenderTarget* target, bool doNotFinish) = 0;
    // Whether the window needs the snapshot, for the engine's own reasons too.
    virtual bool WantsSnapshot(bool doNotFinish) const;

    // Lays the snapshot over the window; or squeezes it into a circle, from 0, not at all, to 100.
    virtual void ShowSnapshot() = 0;
    virtual void ShowRoundWorld(int squeezed) = 0;
    // Back from the scales of the interface to that of the window.
    virtual void ResetRenderScale() = 0;
    // What lies over the whole window: the tube's mask, the tint, shaders.
    virtual void DrawEffects() = 0;
    // Also writes the picture to the file, if there is a path. Tells OnPresent how it went.
    virtual void Present(const std::string& snapshotFile) = 0;

    // Readies the pictures of a transition. Their size; 0, 0 when there is nothing to play.
    virtual Point OpenTransition() = 0;
    // Into the snapshot.
    virtual void DrawTransitionStep(const TransitionStep& step) = 0;
    // The left part of a bitmap, at its position.
    virtual void DrawColumns(Bitmap& bitmap, int columns) = 0;

    // What the engine counted over so many frames, on average. It then counts anew.
    virtual std::string TakeStatistics(double frames) = 0;

    // --- What it may use ---

    void Layout();
    void UpdateVSync();
    // Counts the frame, or notes the failure: when these go on, the device is taken for lost.
    void OnPresent(bool succeeded, const char* failure);
    // What a frame of the world may take when it is zoomed out, given the memory there is.
    void SetZoomSurfaceCap(std::uint64_t capacity, std::uint64_t budget, std::uint64_t usage);
    static void WriteSnapshot(const std::string& path, const std::vector<std::uint32_t>& picture,
                              int width, int height);

    DisplaySettings settings;
    SDL_Window* window = nullptr;
    bool started = false;
    Point logicalSize;
    Rect viewRect;
    Point worldViewSize;  // that of the window's view, whatever is being drawn
    bool snapshotInUse = false;
    Point worldSeen;              // by the window, in world pixels
    std::uint64_t frameTime = 0;  // when the frame began, in milliseconds
    bool presentingTransition = false;
    FramePacing pacing;
    int resetCount = 0;

private:
    bool OpenWindow(Point size, bool wantFullScreen);
    bool SwitchMode(Point size, bool wantFullScreen);
    bool EnterFullscreen(int mode);
    void RefreshFullscreenModes();
    Point ToLogical(int width, int height) const;
    float GetWindowScale() const;
    float ClampZoom(float wanted) const;
    void SetWorldViewSize();
    bool HasDisplay() const;
    void ClearWindow();
    void BeginFrame(const DrawableObjectHandler& view, bool doNotFinish);
    void AdvanceRoundWorld();
    void CountFrame();
    // Plays from 0 to 1, with a step for each frame and the last one at exactly 1.
    void PlayPhase(const std::function<TransitionStep(float part)>& makeStep);
    bool PlayCurtain(bool alongWidth);
    void PresentTransitionStep(const TransitionStep& step);
    // Shows the world as it was last drawn, what ShowBitmapNow added, and the bar.
    void PresentProgressScreen();
    // The part of the bar that is filled, in pixels of its image.
    int GetProgressColumns() const;

    float contentScale = 1;
    Point windowSize;  // in logical pixels
    Point lockedSize;
    bool fullScreen = false;
    bool fullScreenSuspended = false;
    std::vector<SDL_DisplayMode> modes;  // one for each size
    int selectedMode = -1;               // the desktop's
    bool rememberGeometry = true;
    float zoom = 1;
    float interfaceScale = 1;
    std::uint64_t zoomSurfaceCap = 256 << 20;

    const DrawableObjectHandler* currentView = nullptr;
    std::string snapshotPath;

    // The world squeezed into a circle: from 0, the whole window, to 100.
    struct {
        bool wanted = false;
        bool visible = false;
        double progress = 0;
        std::uint64_t lastFrame = 0;
    } roundWorld;

    // Sums over the frames since the last report.
    struct Statistics {
        int frames = 0;
        double frameMs = 0;
        double presentMs = 0;
        double tiles = 0;
        double visible = 0;
        double drawn = 0;
        double targetViews = 0;
    } statistics;
    std::uint64_t frameStart = 0;  // nanoseconds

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
    bool deviceLost = false;
    std::uint64_t firstPresentFailure = 0;  // milliseconds; 0: none
    std::uint64_t lastRecovery = 0;
    std::uint64_t settledAt = 0;

    std::string transitionSprite;
    Gallery* transitionGallery = nullptr;
};
