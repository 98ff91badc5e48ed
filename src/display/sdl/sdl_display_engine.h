#pragma once

#include <SDL3/SDL_render.h>

#include <array>
#include <cstdint>
#include <unordered_set>
#include <vector>

#include "display/sdl/sdl_texture.h"
#include "display/texture_pixels.h"
#include "display/window_display_engine.h"

// Draws through SDL's 2D renderer: the engine for machines whose graphics card can do no more.
class SDLDisplayEngine : public WindowDisplayEngine {
public:
    ~SDLDisplayEngine() override;

    bool UsesGPU() const override { return false; }
    std::string GetRendererDescription() const override;
    // No graphics card is at work.
    bool IsSoftware() const;
    void WindowToRenderCoords(float x, float y, float& outX, float& outY) const override;
    void RenderToWindowCoords(float x, float y, float& outX, float& outY) const override;

    void DrawBitmap(Point position, Bitmap& bitmap) override;
    void DrawImageWithOptions(Point position, Bitmap& bitmap, const DrawOptions& options) override;
    void DrawLine(int x1, int y1, int x2, int y2, std::uint8_t red, std::uint8_t green,
                  std::uint8_t blue, std::uint8_t dashOn, std::uint8_t dashOff,
                  std::uint32_t phase) override;
    void UseTint(const TintParams& tint) override { currentTint = &tint; }
    void ClearTint() override { currentTint = nullptr; }
    void SetRenderScale(float scale, int width, int height) override;
    void SetAdditiveHighlight(float amount) override { highlight = amount; }

    RenderTarget* CreateRenderTarget(int width, int height) override;
    void DestroyRenderTarget(RenderTarget*& target) override;
    bool DrawRenderTarget(const Rect& destination, RenderTarget* target, const Rect& source,
                          TargetBlend blend) override;
    bool ReadRenderTarget32(RenderTarget* target, std::vector<std::uint32_t>& pixels, int& width,
                            int& height) override;

    void ReleaseTexture(BitmapTexture*& texture) override;
    void EvictIdleTextures() override;
    void OnRenderTargetsReset(bool deviceReset) override;
    bool RecoverFromDeviceLoss() override;

    void SetUserShader(const std::string& name, const ShaderParams* params,
                       const ShaderMargins& margins) override;
    bool BeginShaderCapture(Point position, int width, int height, const std::string& name,
                            const ShaderParams* params, const ShaderMargins& margins,
                            const DrawOptions* options) override;
    void SetCameraShader(const std::string& name, const ShaderParams& params) override;
    void SetFullscreenShaders(const std::vector<ShaderCall>& shaders) override;

private:
    struct Target;
    struct Texture;

    // --- Renderer ---
    bool OpenRenderer() override;
    void CreateRenderer();
    void CloseRenderer() override;
    bool HasRenderer() const override { return renderer != nullptr; }
    bool SwitchVSync(bool on) override;
    int GetMaxTextureSize() const override;
    void ApplyLayout(bool letterbox) override;
    void ClearWindow() override;
    Point GetOutputSize() const override;
    void ReportShader(const std::string& name);

    // --- Frames ---
    bool BindSnapshot() override;
    Point GetSnapshotSize() const override { return {snapshot.width, snapshot.height}; }
    void BindWindow(float scale) override;
    bool DrawInto(RenderTarget& target, const std::function<void()>& draw) override;
    void Clear() override;
    void FillBlack(const std::vector<FloatRect>& areas) override;
    void ShowSnapshot() override;
    void ShowRoundWorld(int squeezed) override;
    void Present(const std::string& pictureFile) override;

    // --- Drawing ---
    struct Placed;
    SDL_Texture* KeepStretched(SDL_Texture* texture, const SDL_FRect& area);
    void DrawPlaced(SDL_Texture* texture, const Placed& at, float shiftX = 0, float shiftY = 0);
    Vector2 GetTargetSize() const;
    void DrawVisiblePart(SDL_Texture* texture, const SDL_FRect& area, double degrees,
                         SDL_FlipMode flip);
    void DrawOutline(SDL_Texture* texture, const Bitmap& bitmap, Point position, const Placed& at,
                     const DrawOptions& options);
    bool DrawWideOutline(const Rect& area, const Placed& at, int radius,
                         const DrawOptions& options);
    void WidenOutline(int distance);
    bool MakeSilhouette(SDL_Texture* texture, const Bitmap& bitmap, const DrawOptions& options);

    // --- Textures ---
    // In the current tint. Null when the bitmap has no pixels.
    SDL_Texture* GetTexture(Bitmap& bitmap);
    bool Upload(Texture& to);
    SDLTexture CreateTexture(SDL_TextureAccess access, int width, int height);
    // Gives the canvas a size. What was drawn on it is lost when it had another one.
    bool Fit(SDLCanvas& canvas, int width, int height);
    bool ReadPixels(std::vector<std::uint32_t>& out, int& width, int& height);
    // Everything that the renderer holds. It comes back as it is needed.
    void DropTextures();
    void ForgetBitmaps();

    // --- Transitions and progress ---
    bool KeepSnapshot(TransitionStep::Piece::Picture as) override;
    void ForgetSnapshots(bool butTheSnapshot) override;
    void DrawTransitionStep(const TransitionStep& step) override;
    void DrawColumns(Bitmap& bitmap, int columns) override;

    // --- Effects over the whole picture ---
    // The size of the window in pixels, and whatever else the overlay depends on.
    using OverlayKey = std::array<float, 7>;
    struct Overlay {
        SDLTexture texture;
        OverlayKey madeFor{};
    };
    template <class Make>
    bool DrawOverlay(Overlay& overlay, const OverlayKey& key, SDL_BlendMode blend, Make make);
    void ApplyCRTGain();
    void ApplyCRTMask() override;
    void DrawScreenTint() override;

    SDL_Renderer* renderer = nullptr;

    SDLCanvas snapshot;
    SDLCanvas oldFrame;
    SDLCanvas newFrame;

    std::unordered_set<Texture*> textures;
    std::unordered_set<Target*> targets;
    TexturePixels pixels;
    const TintParams* currentTint = nullptr;
    float highlight = 0;
    std::uint64_t lastEviction = 0;

    SDLCanvas silhouette;
    SDLCanvas blur[2];
    SDLCanvas stretched;
    const SDL_Texture* stretchedFrom = nullptr;

    Overlay tubeMask;
    Overlay strands;
    bool strandsReported = false;
    bool shadersReported = false;
};
