#pragma once

#include <array>
#include <cstdint>

#include "creature/faculty.h"

// Sex, age, sleep and death.
class LifeFaculty : public Faculty {
public:
    enum State : std::int32_t {
        zombie,  // does nothing of its own accord
        alert,
        asleep,
        dreaming,
        unconscious,
        dead
    };
    static constexpr std::int32_t senile = 6;  // the last of seven stages; who ages then, dies
    // What a monitor is told of a change of state that the body brings about.
    enum Cause : std::int32_t { unknown = -1, nameWasSaid = 2, deathLocusRose = 3, age = 4 };

    void Update() override;
    float* GetLocusAddress(const LocusName& name) override;
    PERSISTENT_MEMBERS(LifeFaculty)

    // Everything here may run scripts.
    State GetState() const { return state; }
    void SetState(State newState);  // for all states but the last
    void SetAsleep(bool asleep);
    void Die(Cause cause = unknown);  // once

    // Goes on to the next stage of life, as soon as the body is ready for it. At the end of the
    // last one the creature dies.
    void AgeOnce();
    std::int32_t GetStage() const { return stage; }
    std::int32_t pendingAgeings = 0;  // for which the body wasn't ready

    std::int32_t sex = 1;  // as Sex names them
    std::int32_t variant = 0;
    bool born = false;  // until then it has no age
    std::int32_t ageInTicks = 0;

private:
    void EnterNextStage();
    bool IsStarvedOfLife();
    void LeaveAlertness();
    void RecordState(State newState);
    void AddLifeEvent(std::int32_t type);

    Locus asleepLocus;
    Locus deathLocus;
    std::array<Locus, 7> ageLoci;  // each ends a stage of life
    State state = alert;
    std::int32_t stage = 0;
};
