#pragma once

#include <memory>
#include <string>
#include <vector>

#include "agents/agent_handle.h"
#include "display/rect.h"
#include "foundation/archive.h"
#include "foundation/exception.h"
#include "foundation/file_path.h"
#include "foundation/geometry.h"

class CameraSprite;
class DrawableObject;
class EntityImage;
class MapImage;

// A view onto the world: a rectangle inside one metaroom, with the metaroom's background behind it.
// It scrolls, follows an agent, stays inside its metaroom or runs round one that wraps, and renders
// itself through the display engine. All positions are world pixels.
class Camera : public PersistentObject {
public:
    enum class PanMode { Jump = 0, Smooth = 1, SmoothIfVisible = 2 };
    // What happens when the tracked agent leaves the tracking rectangle: tracking ends; the view
    // stays where the player put it; the view is pulled along.
    enum class TrackStyle { Brittle = 0, Flexible = 1, Hard = 2 };

    class CameraException : public BasicException {
    public:
        CameraException(std::string message, int number)
            : BasicException(std::move(message)), number(number) {}
        int number;
    };

    Camera();
    ~Camera() override;

    // -1, -1: as large as the drawing area and the background allow.
    void Create(int width, int height, const std::string& background);

    // --- The view ---

    Point GetPosition() const { return position; }
    // Right and bottom are left + width and top + height.
    const Rect& GetViewRect() const { return viewRect; }
    Point GetScreenSize() const { return {viewRect.Width(), viewRect.Height()}; }
    virtual int GetMetaRoomID() const;
    virtual bool IsRemote() const { return false; }
    // Rectangles that only touch the view count as visible.
    bool IsRectVisible(const Rect& rect) const;
    // The copy of a point that lies nearest to the view's centre, in a metaroom that wraps.
    float WrapX(float x, float y) const;
    // Reads the drawing area and the background again.
    void UpdateViewRect();

    // --- Moving ---

    void MoveBy(int dx, int dy);
    void CentreOn(int x, int y, PanMode mode);
    void PanTo(int x, int y);
    // Goes on with a smooth pan. False when there is none.
    bool UpdatePan(float elapsedMs);
    // The rectangle is the metaroom's. 0, 0 is its top-left corner.
    void MoveToMetaRoom(const std::string& background, const Rect& metaRoom, int x, int y,
                        bool centre);
    // Grows the view by so many pixels, about its centre when x and y are -1.
    virtual void ZoomView(int /*pixels*/, int /*x*/, int /*y*/) {}

    // --- Following an agent ---

    virtual void TrackAgent(const AgentHandle& agent, int xPercent, int yPercent, TrackStyle style,
                            int transition);
    void StopTracking();
    // Null also when the agent has died.
    const AgentHandle& GetTrackedAgent();
    // Once for every tick: keeps the agent in the tracking rectangle.
    void FollowTrackedAgent();
    // Catches up with an agent that has left the view, also into another metaroom.
    virtual bool FollowAgentToMetaRoom();

    // --- What it shows ---

    void AddDrawable(DrawableObject* drawable);
    bool RemoveDrawable(DrawableObject* drawable);
    void AddEntityImage(EntityImage* image);
    // With stopTracking, an agent whose picture is taken away is no longer followed.
    bool RemoveEntityImage(EntityImage* image, bool stopTracking);
    // After its plane has changed.
    void ReinsertEntityImage(EntityImage* image);
    CameraSprite& GetSprite() const { return *sprite; }

    // --- Rendering ---

    virtual void Tick() {}
    // Brings the view up to date after a script moved it.
    virtual void Refresh();
    // With doNotFinish the frame is drawn, but not shown.
    bool UpdateView(bool doNotFinish);
    void ApplyCameraShader();

    // --- Saving ---

    const char* GetClassName() const override { return "Camera"; }
    bool Write(VivarionsArchive& archive) override;
    bool Read(VivarionsArchive& archive) override;

    // --- Switches of the application and of scripts ---

    // While set, UpdateView does nothing.
    bool suspended = true;
    // From the change of the metaroom to the end of its transition: the old picture stays.
    bool metaRoomChangePending = false;
    bool needsRedraw = true;
    // Off: neither the player nor a tracked agent scrolls the view.
    bool scrollingEnabled = true;
    // A progress screen stands in front of the view.
    bool progressShown = false;

protected:
    // Where the view would be: inside the background, or round a metaroom that wraps.
    Point ClampToMetaRoom(Point wanted) const;
    void MoveTo(Point wanted);
    // False when the background cannot be loaded: the old one stays.
    bool ChangeMetaRoom(const std::string& background, const Rect& metaRoom, int x, int y,
                        bool centre);
    // Also tells how far the agent is outside: moving the view by that much less catches up.
    bool IsTrackedAgentInside(int& dx, int& dy);
    void SetTrackedMetaRoom();
    Point GetVisibleSize();

    std::unique_ptr<CameraSprite> sprite;
    // The largest view, or -1, -1.
    Point maximumSize{-1, -1};
    Point visibleSize{-1, -1};

    AgentHandle trackedAgent;
    TrackStyle trackStyle = TrackStyle::Brittle;
    int trackedMetaRoom = -1;
    int trackTransition = 0;
    // At the last check: the agent was in the tracking rectangle, the camera was here.
    bool trackInside = false;
    Point trackCheckPosition;

private:
    friend class CameraArchive;

    static FilePath FindBackgroundFile(const std::string& name);
    static FilePath ResolveStoredBackground(const FilePath& stored);
    void ApplyWrapState();

    Point position;
    int trackXPercent = 75;
    int trackYPercent = 75;
    FilePath backgroundFile;
    FilePath previousBackgroundFile;

    // --- The smooth pan: one step for each tick, shared out among the frames ---

    Point panSpeed;
    Point panRemaining;
    Point panTravelled;
    float panStepTime = 0;
    Vector2 panFraction;
};
