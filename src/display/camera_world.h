#pragma once

#include <optional>
#include <vector>

#include "foundation/geometry.h"
#include "images/shader_params.h"

class AgentHandle;
class EntityImage;
class Gallery;

// What the display asks of the world and its agents, which stand above it. World implements this;
// what stands here is an empty world, in which there is nothing to see.
class CameraWorld {
public:
    // The world in view, or an empty one.
    static CameraWorld& Instance();
    // Whoever shows a world takes it away again, with null, before it goes.
    static void Show(CameraWorld* world);

    virtual ~CameraWorld() = default;

    // Takes the main camera to another metaroom.
    virtual bool SetMetaRoom(int /*metaRoom*/, int /*transition*/, int /*x*/, int /*y*/,
                             bool /*centre*/) {
        return false;
    }
    // The shaders over the whole screen in the order of their planes, if they are others than
    // before.
    virtual std::optional<std::vector<ShaderCall>> TakeChangedShaders() { return {}; }
    // How near the mouse must come to an edge of the window to scroll: 'l', 'r', 't' or 'b'.
    virtual int GetNudgeBorder(char /*side*/) { return 2; }

    // --- Agents ---

    // These two throw when the agent is dead or none.
    virtual Vector2 GetCentre(const AgentHandle& /*agent*/) { return {}; }
    virtual const EntityImage* GetMainImage(const AgentHandle& /*agent*/) { return nullptr; }
    // Puts the agents that move with the view where it is now. Runs no script.
    virtual void PlaceFloatingAgents() {}
    // After a zoom: those that float in the scale of the world keep their place in it.
    virtual void KeepFloatingAgentsInPlace() {}
    virtual std::optional<Vector2> GetPointerPosition() { return {}; }
    // The pointer lets go of what it carries. This runs scripts, which may end anything.
    virtual void DropCarried() {}

    // Before and after the pictures of a gallery change that others show as well.
    virtual void LetGoOfPictures(const Gallery& /*gallery*/) {}
    virtual void FindPicturesAgain(Gallery& /*gallery*/) {}
};
