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
    static void Destroy();

    MainCamera();
    ~MainCamera() override;

    // --- Rendering ---

    // Once for each frame. False when nothing had changed.
    bool Render(float elapsedMs, bool update, bool force);
    void Tick() override;
    // Plays one of the transitions 1 to 6 on the way.
    void MoveToMetaRoomWithTransition(const std::string& background, const Rect& metaRoom, int x,
                                      int y, int transition, bool centre);

    // --- From the window to the world ---

    // From view pixels to world pixels.
    Point ScreenToWorld(Point point) const;
    Vector2 ScreenToWorldX(Vector2 point) const;
    bool IsOnScreen(Point position, Point size) const;
    // The view in pixels of the interface.
    Point GetViewSize() const;
    // The same as of the last change: what the interface is laid out for.
    Point GetInterfaceViewSize() const { return interfaceViewSize; }

    // --- Zoom: the world point under the anchor stays there. -1 is the centre ---

    void ZoomTo(float zoom, int anchorX, int anchorY);
    void ZoomBy(float factor, int anchorX, int anchorY);

    // --- Agents that move with the view ---

    void AddFloatingAgent(const AgentHandle& agent);
    void RemoveFloatingAgent(const AgentHandle& agent);

    const char* GetClassName() const override { return "MainCamera"; }
    bool Write(VivarionsArchive& archive) override;
    bool Read(VivarionsArchive& archive) override;

    // --- What the application sets ---

    // Neither renders nor zooms: before the window stands and from shutdown on.
    bool disabled = true;
    bool fullScreen = false;
    // The middle button drags the view; the anchor is where the mouse was, in view pixels.
    bool dragging = false;
    Point dragAnchor;
    // Edge or keyboard scrolling moved the view since the last tick.
    bool nudgedThisTick = false;
    // Vehicles draw their cabins.
    bool showDebugMap = false;
    std::unique_ptr<MapImage> mapImage;
    // The pointer agent's picture. Its owner clears it.
    EntityImage* pointerImage = nullptr;
    // In the order in which they were made; their makers own them.
    std::vector<RemoteCamera*> remoteCameras;
};
