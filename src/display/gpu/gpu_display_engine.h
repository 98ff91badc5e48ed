#pragma once

#include <array>
#include <string>
#include <unordered_set>
#include <vector>

#include "display/gpu/gpu_batcher.h"
#include "display/gpu/gpu_device.h"
#include "display/gpu/gpu_pipelines.h"
#include "display/gpu/texture_cache.h"
#include "display/window_display_engine.h"

struct SpritePlacement;

// Draws through the graphics card: tints, effects and the shaders of game content are all its work.
// Everything is recorded while a frame is drawn, and goes to the card when it is presented.
class GPUDisplayEngine : public WindowDisplayEngine {
public:
    ~GPUDisplayEngine() override;

    bool UsesGPU() const override { return true; }
    std::string GetRendererDescription() const override { return device.Describe(); }
    // Where the processor would play the graphics card, no window is shown, and it is false.
    bool StartWithCard(const std::string& transitionSprite, bool fullScreen);
    // The processor plays the graphics card, or would.
    bool IsSoftware() const { return device.IsSoftware(); }
    // Tells the player, unless he doesn't want to know.
    void WarnIfSoftware() const;
    void WindowToRenderCoords(float x, float y, float& outX, float& outY) const override;
    void RenderToWindowCoords(float x, float y, float& outX, float& outY) const override;

    void RenderView(Background& background, const DrawableObjectHandler& view, bool doNotFinish,
                    RenderTarget* target) override;
    bool CanRender() const override { return !deviceLost && WindowDisplayEngine::CanRender(); }

    void DrawBitmap(Point position, Bitmap& bitmap) override;
    void DrawImageWithOptions(Point position, Bitmap& bitmap, const DrawOptions& options) override;
    void DrawLine(int x1, int y1, int x2, int y2, std::uint8_t red, std::uint8_t green,
                  std::uint8_t blue, std::uint8_t dashOn, std::uint8_t dashOff,
                  std::uint32_t phase) override;
    void UseTint(const TintParams& tint) override { batcher.SetTint(&tint); }
    void ClearTint() override { batcher.SetTint(nullptr); }
    void SetRenderScale(float scale, int width, int height) override;
    void SetAdditiveHighlight(float amount) override { highlight = amount; }
    void SetDrawFlag(bool inView) override { isInView = inView; }

    RenderTarget* CreateRenderTarget(int width, int height) override;
    void DestroyRenderTarget(RenderTarget*& target) override;
    bool DrawRenderTarget(const Rect& destination, RenderTarget* target, const Rect& source,
                          TargetBlend blend) override;
    bool ReadRenderTarget32(RenderTarget* target, std::vector<std::uint32_t>& pixels, int& width,
                            int& height) override;

    void ReleaseTexture(BitmapTexture*& texture) override { textures.Release(texture); }
    void EvictIdleTextures() override { textures.EvictIdle(settings.evictionTimeout); }
    void OnRenderTargetsReset(bool) override {}
    bool RecoverFromDeviceLoss() override;

    void SetUserShader(const std::string& name, const ShaderParams* params,
                       const ShaderMargins& margins) override;
    void ClearUserShader() override { spriteShader.pack = 0; }
    bool BeginShaderCapture(Point position, int width, int height, const std::string& name,
                            const ShaderParams* params, const ShaderMargins& margins,
                            const DrawOptions* options) override;
    void EndShaderCapture() override;
    void SetCameraShader(const std::string& name, const ShaderParams& params) override;
    void SetFullscreenShaders(const std::vector<ShaderCall>& shaders) override;
    bool SupportsFullscreenShaders() const override { return settings.fullscreenShaders; }
    void ReloadShaderPacks() override;
    void PreloadShaderPack(const std::string& name) override;
    bool LoadShaderPack(const std::string& name) override;
    bool GetShaderPackFlag(const std::string& name) override;

private:
    struct Target;
    // How things are drawn now. Whoever draws elsewhere in between keeps a copy and puts it back.
    struct DrawState {
        DrawPlace place;
        ScaleMethod filter = ScaleMethod::Nearest;  // of pictures at their own size
        bool shrinksSmoothly = false;
        float highlight = 0;
    };

    // --- Device ---
    bool OpenRenderer() override;
    void CloseRenderer() override;
    bool HasRenderer() const override { return static_cast<bool>(device); }
    bool SwitchVSync(bool on) override { return device.SetPresentMode(on); }
    int GetMaxTextureSize() const override { return device.GetMaxTextureSize(); }
    void ApplyLayout(bool letterbox) override;
    void MeasureWindow() override { ApplyLayout(keepsShape); }
    Point GetOutputSize() const override { return outputSize; }
    // Sends off what is recorded. What was meant for the window is lost.
    bool Flush();
    void EndSubmission();

    // --- Frames ---
    bool BindSnapshot() override;
    Point GetSnapshotSize() const override { return snapshot.size; }
    void BindWindow(float scale) override;
    void BindPicture(const RenderTexture& picture, Vector2 offset = {});
    bool DrawInto(RenderTarget& target, const std::function<void()>& draw) override;
    DrawState GetState() const;
    void SetState(const DrawState& state);
    void Clear() override { batcher.Clear(255); }
    void DrawWorld(Background& background, const DrawableObjectHandler& view) override;
    void DrawBackground(Background& background) override;
    void ShowSnapshot() override;
    void ShowRoundWorld(int squeezed) override;
    void ApplyCRTMask() override;
    void DrawScreenTint() override;
    void Present(const std::string& pictureFile) override;
    bool SubmitFrame(SDL_GPUCommandBuffer* commands, const GPUBatcher::Window& screen,
                     bool keepPicture);
    std::vector<GPUBatcher::UserShader> GetFullscreenPasses();
    // The picture of the world in the window's pixels.
    FloatRect GetPictureArea() const;
    FloatRect GetOutputArea() const;

    // --- Transitions and progress ---
    bool KeepSnapshot(TransitionStep::Piece::Picture as) override;
    void ForgetSnapshots(bool butTheSnapshot) override;
    void DrawTransitionStep(const TransitionStep& step) override;
    void DrawColumns(Bitmap& bitmap, int columns) override;

    // --- Drawing ---
    void DrawRegion(const TextureRegion& region, Point size, Point position,
                    const DrawOptions& options);
    void DrawOutline(const Quad& sprite, const SpritePlacement& placement, Point position,
                     const DrawOptions& options);
    bool DrawWideOutline(const Quad& silhouette, const Rect& area, int radius);
    Rect GetTargetArea() const;
    void Fill(const FloatRect& area, std::uint32_t colour, BlendMode blend = BlendMode::Opaque);
    void FillBlack(const std::vector<FloatRect>& areas) override;
    void ForgetTargets();
    // One of a few pictures to draw in for the moment. It is at least this large. Null when that
    // would be much larger than the window.
    RenderTexture* GetScratch(std::size_t number, Point size);
    GPUBatcher::UserShader MakeUserShader(const std::string& name, const ShaderParams* params);

    // Whatever is made with the device stands below it, and so goes before it does.
    GPUDevice device;
    bool needsCard = false;  // while it starts
    GPUPipelines pipelines;
    GPUTextureCache textures{stats};
    GPUBatcher batcher{pipelines, textures, stats};

    Point outputSize;
    Vector2 outputScale{1, 1};  // from logical pixels to the window's
    Vector2 outputOffset;
    bool keepsShape = false;

    RenderTexture snapshot;
    RenderTexture scene;  // the finished frame, when something is to be done with it
    RenderTexture otherScene;
    RenderTexture oldFrame;
    RenderTexture newFrame;
    // The first two are for outlines.
    static constexpr std::size_t capturePicture = 2, straightPicture = 3;
    std::array<RenderTexture, 4> scratch;
    std::unordered_set<Target*> targets;

    ScaleMethod filter = ScaleMethod::Nearest;
    float highlight = 0;
    Vector2 viewPosition;  // in the world
    bool isInView = false;

    GPUBatcher::UserShader spriteShader;
    ShaderMargins spriteMargins;
    ShaderCall cameraShader;
    std::vector<ShaderCall> fullscreenShaders;
    bool shaderLimitReported = false;

    // An object of several layers that a shader is to see as one picture
    struct {
        bool on = false;
        DrawState previous;
        Point position;
        Point size;
        GPUBatcher::UserShader shader;
        ShaderMargins margins;
        DrawOptions options;
    } capture;
};
