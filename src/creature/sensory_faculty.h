#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "creature/faculty.h"
#include "creature/stimulus.h"
#include "foundation/geometry.h"

class Agent;
class HeardSentence;
struct NearAgent;
struct StimulusEvent;

// What became of a stimulus that changes a drive.
struct DriveChangeResult {
    enum Code : std::int32_t {
        plainChemical = 1,  // by the stimulus itself
        notToLearn = 2,     // by its sender
        notADrive = 3,
        noSender = 4,
        learnt = 5,
        learntAsleep = 6,
        // Where creatures learn only from what they meant to do:
        otherAction = 7,
        otherAgent = 8,
        otherActionAndAgent = 9
    };
    std::int32_t code = 0;
    std::int32_t drive = -1;
    std::int32_t expectedScript = -1;
    std::int32_t actualScript = -1;
};

// What a creature sees, feels and smells. With every update it tells the brain how things stand.
//
// Creatures think of categories of agents, such as toys. For each they have one agent in mind that
// stands for all; how it is chosen depends on the category. Other creatures and the hand they also
// remember one by one, as friends or foes.
class SensoryFaculty : public Faculty {
public:
    // Reads from the catalogue which chemical goes with each drive, and throws when that is
    // missing.
    SensoryFaculty();
    PERSISTENT_MEMBERS(SensoryFaculty)

    void Update() override;
    void ReadFromGenome(Genome& genome) override;
    void ReleaseReferences() override;

    // ---- Categories of agents -------------------------------------------------------------------

    // The smell by which creatures find agents of a category that they can't see; -1 for none.
    static std::int32_t FindSmellOfCategory(std::int32_t category);
    // After the table has changed: old categories keep what they had.
    void FitCategories();

    // The agent that the creature has in mind for a category, or null.
    AgentHandle GetAgentInMind(std::int32_t category) const {
        const auto place = static_cast<std::size_t>(category);
        return place < agentsInMind.size() && agentsInMind[place].IsLive() ? agentsInMind[place]
                                                                           : AgentHandle();
    }
    // Takes an agent in mind that it can see, or a creature that it hears. Both return the agent's
    // category, or -1 when it can't be noticed.
    std::int32_t NoticeAgent(const AgentHandle& noticed);
    std::int32_t TurnAttentionToSpeaker(const AgentHandle& speaker);

    std::vector<AgentHandle> agentsInMind;  // by category
    // How the agent in mind is chosen, by category. Other numbers stand for the first.
    enum Choice : std::int32_t { nearest, anyOne, nearestInRoom, nearestToGround, anyNear };
    std::vector<std::int32_t> categoryAlgorithms;

    // ---- Friends and foes -----------------------------------------------------------------------

    // Somebody whom the creature knows, by the neuron that stands for him. When he has left, the
    // name stays, in case he comes back.
    struct Acquaintance {
        AgentHandle agent;
        std::string name;      // his moniker; of the hand, the world's identifier
        std::int32_t age = 0;  // of the creature when they met
    };
    // Before the creature meets anybody: the brain says how many it can know.
    void SizeFriendOrFoeTables();
    std::int32_t FindAcquaintance(const AgentHandle& agent) const;  // -1 for a stranger
    // What the creature thinks of somebody: whether it likes him, and a second look at that. 0
    // and 0 for strangers.
    std::pair<float, float> GetFriendOrFoeOpinion(const AgentHandle& agent);
    // The brain is to learn from what just happened what to think of him.
    void LearnAbout(const AgentHandle& known);
    void ForgetDead(const AgentHandle& dead);
    // For one that has come into a world: it and those who are there know each other again.
    void MeetAgain();

    std::vector<Acquaintance> acquaintances;

    // ---- Stimuli --------------------------------------------------------------------------------

    // Something happens to the creature: what that does to it stands in its own table.
    void SendStimulusFromTable(const AgentHandle& from, std::int32_t number,
                               std::int32_t scriptNumber = -1, float strength = 1,
                               bool noLearning = false);
    // Applies a stimulus as it is. Whatever sentence comes with it is understood first.
    void HearSentence(const Stimulus& stimulus, HeardSentence& sentence);
    // Changes a chemical; when it is that of a drive, the brain learns from it.
    DriveChangeResult ApplyDriveChange(std::int32_t chemical, float change,
                                       std::int32_t scriptNumber, const AgentHandle& from);

    std::array<Stimulus, 99> stimulusTable;    // what each numbered stimulus does to this creature
    std::vector<std::int32_t> driveChemicals;  // by drive

private:
    using Near = std::span<const NearAgent* const>;
    using Seen = std::span<Agent* const>;  // the newest first

    Agent& GetSelf() const;
    float GetWidthBetween(const Agent& other) const;  // how far away, left or right
    static float GetLeastWidthTo(const NearAgent& near);

    // Steps of an update
    void FeelSituation();
    float FindNearestMate() const;
    void LookAtIt();
    void FeelDrives();
    void Smell();
    std::int32_t FindRoomUnderFoot() const;
    void TakeStandpoint() const;
    void SortNearAgents();
    void ChooseAgentsInMind();
    void ChooseAgentInMind(std::int32_t category, Near near);
    Seen FindSeen(Near near) const;
    Agent* ChooseNearest(Near near) const;
    Agent* ChooseNearestInRoom(Near near) const;
    Agent* ChooseNearestToGround(Near near) const;
    Agent* ChooseAnyOne(Seen seen, const AgentHandle& before) const;
    Agent* ChooseAnyNear(Seen seen, const AgentHandle& before) const;
    bool CanNotice(const AgentHandle& noticed) const;
    bool TakeInMind(std::int32_t category, const AgentHandle& noticed);  // false: nothing new
    void AddDirectionInputs(std::int32_t category);

    void LoseSightOfAcquaintances();
    void IntroduceToFriendOrFoe(const AgentHandle& met);
    std::int32_t FindFreeAcquaintance() const;
    void JudgeByKinship(std::int32_t place, const AgentHandle& met);
    void ExpectGoodAndBad(std::int32_t category);

    template <class Record>
    void DescribeMemory(Record& record);

    bool WakeByName(const std::string& heard);
    void HearNounAndVerb(const Stimulus& stimulus);
    void TakeChemicals(const Stimulus& stimulus, StimulusEvent& report);
    // Whether it comes from what the creature is doing, where that matters.
    bool IsOwnDoing(DriveChangeResult& result, std::int32_t scriptNumber,
                    const AgentHandle& from) const;
    std::int32_t FindDriveOfChemical(std::int32_t chemical) const;  // -1 for none

    bool introducedThisUpdate = false;  // a creature gets to know one at a time
    // Of the present update. All creatures share them: so they stay in the processor's cache.
    struct Standpoint {
        float x;
        float halfWidth;
        float ringWidth;  // of the metaroom, or 0
    };
    static Standpoint standpoint;
    static std::vector<NearAgent> nearAgents;
    static std::vector<std::vector<const NearAgent*>> nearByCategory;
    static std::vector<Agent*> seenAgents;
};
