#pragma once

#include <string>

#include "display/camera.h"

// A second view onto the world, made by scripts: the live picture of a camera part, or a
// photograph. It ticks while it is in the main camera's list, and its picture is drawn while it is
// in view.
class RemoteCamera : public Camera {
public:
    // Throws CameraException when there is no renderer to make its picture with.
    RemoteCamera(const Rect& view, const Rect& display, const std::string& background, int plane);
    // For the archive.
    RemoteCamera();
    // Takes it off the main camera's list.
    ~RemoteCamera() override;

    // For those who must notice when it is gone.
    std::weak_ptr<RemoteCamera> GetWeakPointer() const { return self; }

    // The size of its picture in the world.
    Point GetDisplaySize() const { return displaySize; }

    int GetMetaRoomID() const override;
    void ZoomView(int pixels, int x, int y) override;
    void TrackAgent(const AgentHandle& agent, int xPercent, int yPercent, TrackStyle style,
                    int transition) override;
    void FollowAgentToMetaRoom() override;
    void Tick() override;
    // Renders the view into its picture at once.
    void Refresh() override;

    const char* GetClassName() const override { return "RemoteCamera"; }
    bool Write(VivarionsArchive& archive) override;
    bool Read(VivarionsArchive& archive) override;

private:
    template <class Record>
    void DescribePicture(Record& record);

    Point displaySize;
    // Owns nothing.
    const std::shared_ptr<RemoteCamera> self{this, [](RemoteCamera*) {}};
};
