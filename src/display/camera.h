#pragma once

#include <memory>
#include <string>

#include "foundation/agent_handle.h"
#include "foundation/archive.h"
#include "foundation/exception.h"
#include "foundation/file_path.h"
#include "foundation/geometry.h"
#include "foundation/rect.h"

class Background;
class CameraSprite;
class DrawableObject;
class EntityImage;
class Gallery;
class MetaRoom;

// A view onto the world: a rectangle inside one metaroom, with the metaroom's background behind it.
// It scrolls, follows an agent, stays inside its metaroom or runs round one that wraps, and renders
// itself through the display engine. All positions are world pixels.
class Camera : public PersistentObject {
public:
    enum class PanMode { Jump = 0, Smooth = 1, SmoothIfVisible = 2 };
    // What happens when the tracked agent leaves the tracking rectangle: tracking ends; the view
    // stays where the player put it; the view is pulled along.
    enum class TrackStyle { Brittle = 0, Flexible = 1, Hard = 2 };

    class CameraException : public NumberedException {
    public:
        using NumberedException::NumberedException;
    };

    Camera() : Camera(false) {}
    ~Camera() override;
    Camera(const Camera&) = delete;
    Camera& operator=(const Camera&) = delete;

    // -1, -1: as large as the drawing area and the background allow.
    void Create(int width, int height, const std::string& background);

    // --- The view ---

    Point GetPosition() const { return position; }
    // Right and bottom are left + width and top + height.
    const Rect& GetViewRect() const;
    Point GetScreenSize() const { return {GetViewRect().Width(), GetViewRect().Height()}; }
    virtual int GetMetaRoomID() const;
    bool IsRemote() const;
    // Rectangles that only touch the view count as visible.
    bool IsRectVisible(const Rect& rect) const;
    // The copy of a point that lies nearest to the view's centre, in a metaroom that wraps.
    float WrapX(float x, float y) const;
    // To be called when the drawing area or the background has changed its size.
    void UpdateViewRect();
    // After an install has replaced the file of a background.
    void BackgroundChanged(const Gallery& gallery);

    // The background of that name, in the first form that is there.
    static FilePath FindBackgroundFile(const std::string& name);
    // What is shown before a world has built its places. Empty in a game that has no such picture
    // and names no other.
    static std::string GetDefaultBackground();

    // --- Moving ---

    void MoveBy(int dx, int dy) { MoveTo({position.x + dx, position.y + dy}); }
    void CentreOn(int x, int y, PanMode mode);
    void PanTo(int x, int y);
    bool IsPanning() const;
    // Goes on with a smooth pan. False when there is none.
    bool UpdatePan(float elapsedMs);
    // The rectangle is the metaroom's. 0, 0 stands for its top-left corner.
    void MoveToMetaRoom(const std::string& background, const Rect& metaRoom, int x, int y,
                        bool centre);
    // The same by what the map knows of it; nothing happens when it has no background.
    void MoveToMetaRoom(const MetaRoom& metaRoom, int x, int y, bool centre);
    // Grows the view by so many pixels, about its centre when x and y are -1. Only views inside the
    // world can.
    virtual void ZoomView(int /*pixels*/, int /*x*/, int /*y*/) {}

    // --- Following an agent ---

    virtual void TrackAgent(const AgentHandle& agent, int xPercent, int yPercent, TrackStyle style,
                            int transition);
    void StopTracking() { trackedAgent = nullptr; }
    // Null also when the agent has died.
    const AgentHandle& GetTrackedAgent();
    // Once for every tick: keeps the agent in the tracking rectangle.
    void FollowTrackedAgent();
    // Catches up with an agent that has left the tracking rectangle, also into another metaroom.
    virtual void FollowAgentToMetaRoom();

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
    // Draws the view, and shows the frame unless something else is to be done with it.
    void UpdateView(bool show);
    // What the metaroom in view has to do with it: its shader, and whether it wraps.
    void ApplyCameraShader() const;
    void ApplyWrapState();

    // --- Saving ---

    const char* GetClassName() const override { return "Camera"; }
    bool Write(VivarionsArchive& archive) override;
    bool Read(VivarionsArchive& archive) override;

    // --- Switches of the application and of scripts ---

    // While set, nothing is rendered.
    bool suspended = true;
    // From the change of the metaroom to the end of its transition: the old picture stays.
    bool metaRoomChangePending = false;
    bool needsRedraw = true;
    // Off: neither the player nor a tracked agent scrolls the view.
    bool scrollingEnabled = true;

    // --- The player's hold on the view: the main camera's, though all are saved with one ---

    // The middle button drags the view; the anchor is where the mouse was, in view pixels.
    bool dragging = false;
    Point dragAnchor;
    // The pointer agent's picture. Its owner clears it.
    EntityImage* pointerImage = nullptr;

protected:
    explicit Camera(bool remote);

    // What a kind of camera does before every picture.
    virtual void PrepareView(bool /*show*/) {}
    void MoveTo(Point wanted);
    // False when the background cannot be loaded: the old one stays.
    bool ChangeMetaRoom(const std::string& background, const Rect& metaRoom, int x, int y,
                        bool centre);
    // Also tells how far the agent is outside: moving the view by that much less catches up.
    bool IsTrackedAgentInside(int& dx, int& dy) const;
    // The other metaroom that the camera must go to, to see the agent again. Null when it needn't;
    // in its own metaroom it has then caught up with the agent.
    const MetaRoom* FindMetaRoomToFollow();
    // The whole pixels of a movement; the rest stays for the next frame.
    static int TakeWhole(float& distance);
    // Of the view, if its metaroom wraps.
    const MetaRoom* GetWrappingMetaRoom() const;

    // Scrolling by edges and keys: it gets faster step by step, and slower when it ends.
    struct Nudge {
        int speed = 0;
        int step = 0;
        int direction = 0;

        int Advance(int wantedDirection, bool nextStep);
    };
    Nudge nudgeX;
    Nudge nudgeY;

    std::unique_ptr<CameraSprite> sprite;
    Point maximumSize{-1, -1};  // of the view; -1, -1: none
    AgentHandle trackedAgent;
    TrackStyle trackStyle = TrackStyle::Brittle;
    int trackTransition = 0;
    int trackedMetaRoom = -1;  // where the agent was last

private:
    template <class Record>
    void Describe(Record& record);
    template <class Record>
    void DescribeBackground(Record& record, Background& background, FilePath& file);
    void RestoreNamedBackground();
    static void ShowBackground(Background& background, const FilePath& file, Point size);

    Point GetVisibleSize();
    Point ClampToMetaRoom(Point wanted);

    Point position;
    Point visibleSize{-1, -1};
    FilePath backgroundFile;
    FilePath previousBackgroundFile;

    int trackXPercent = 75;
    int trackYPercent = 75;
    // At the last check: the agent was in the tracking rectangle, the camera was here.
    bool trackInside = false;
    Point trackCheckPosition;

    // The smooth pan: one step for each tick, shared out among the frames.
    Point panSpeed;
    Point panRemaining;
    Point panTravelled;
    float panStepTime = 0;
    Vector2 panFraction;
};
