#pragma once

#include <memory>
#include <string>
#include <vector>

#include "display/camera.h"

class MapImage;
class RemoteCamera;

// The camera of the window: the player scrolls, drags and zooms it, and it plays the transitions
// between metarooms. There is one, made by its first user; the application ends it at shutdown.
class MainCamera : public Camera {
public:
    static MainCamera& Instance();
    // The camera or null. For those that only take themselves away from it.
    static MainCamera* Current();
    static void Destroy();

    MainCamera();
    ~MainCamera() override;

    // --- Rendering ---

    // Once for each frame. False when nothing had changed. With update, the player's scrolling and
    // smooth pans go on.
    bool Render(float elapsedMs, bool update, bool force);
    // Whether the next frame would show something else than when this was last asked.
    bool HasNewLook();
    // Once for each tick of the world: follows the tracked agent.
    void Tick() override;
    // Goes to a metaroom by one of the transitions 1 to 6, or at once.
    void MoveToMetaRoomWithTransition(const std::string& background, const Rect& metaRoom, int x,
                                      int y, int transition, bool centre);
    // Plays it from the picture that the engine has captured to the view as it is now.
    void DoTransition(int transition);

    // --- From the window to the world ---

    // From view pixels to world pixels.
    Point ScreenToWorld(Point point) const;
    Vector2 ScreenToWorldX(Vector2 point) const;
    bool IsOnScreen(Point corner, Point size) const;
    // The view in pixels of the interface, as it is now.
    Point GetViewSize() const;
    // As it was last read: what scripts have laid out the interface for. 0, 0 before that.
    Point GetInterfaceViewSize() const { return interfaceViewSize; }
    // Reads it, and asks for the scripts to be told when it is another one.
    void UpdateInterfaceSize();

    // --- Zoom: the world point under the anchor stays there. -1 is the centre ---

    void ZoomTo(float zoom, int anchorX, int anchorY);
    void ZoomBy(float factor, int anchorX, int anchorY);

    const char* GetClassName() const override { return "MainCamera"; }
    bool Write(VivarionsArchive& archive) override;
    bool Read(VivarionsArchive& archive) override;

    // --- What the application sets ---

    // Neither renders nor zooms: before the window stands and from shutdown on.
    bool disabled = true;
    // A progress screen stands in front of the view.
    bool progressShown = false;
    // Edge or keyboard scrolling moved the view since the last tick.
    bool nudgedThisTick = false;
    // The lines of the map are drawn, and vehicles draw their cabins.
    bool showDebugMap = false;
    std::unique_ptr<MapImage> mapImage;
    // In the order in which they were made; their makers own them.
    std::vector<RemoteCamera*> remoteCameras;

private:
    void PrepareView(bool show) override;
    void Scroll(float elapsedMs);
    bool UpdateEdgeScroll(float elapsedMs);
    Point FindScrollDirection() const;

    Point interfaceViewSize;
    int lastResetCount = 0;
    std::uint64_t lastLook = 0;

    // Of scrolling by edges and keys: what the last frames left over.
    Vector2 nudgeFraction;
    float nudgeTime = 0;
};
