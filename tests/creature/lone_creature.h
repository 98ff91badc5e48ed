#pragma once

#include <array>
#include <cstdlib>
#include <memory>
#include <vector>

#include "agents/agent.h"
#include "creature/creature_faculty_interface.h"
#include "creature/life_faculty.h"
#include "creature/locus.h"
#include "creature/sensory_faculty.h"

// The loci of a creature: two lobes of four neurons, and those of the body that are free for any
// use. All others are the spare one.
class PlainLoci {
public:
    float* GetAddress(std::int32_t organ, std::int32_t tissue, std::int32_t locus) {
        if (organ == LocusName::brain && tissue >= 0 && tissue < 2 && locus >= 0 && locus < 16)
            return &neurons[static_cast<std::size_t>(tissue * 16 + locus)];
        if (organ == LocusName::creature && tissue == LocusName::circulatory && locus >= 0 &&
            locus < 32) {
            return &floating[static_cast<std::size_t>(locus)];
        }
        if (organ == LocusName::creature && tissue == LocusName::immune && locus == 0)
            return &death;
        return &spare;
    }

    std::vector<float*> GetAll() {
        std::vector<float*> all{&death, &spare};
        for (auto* loci : {&neurons, &floating}) {
            for (float& locus : *loci)
                all.push_back(&locus);
        }
        return all;
    }

    std::array<float, 32> neurons{};
    std::array<float, 32> floating{};
    float death = 0;
    float spare = 0;
};

// What a faculty needs of a creature to be tested by itself.
class LoneCreature : public CreatureFacultyInterface {
public:
    Agent agent;
    PlainLoci loci;
    LifeFaculty life;
    std::unique_ptr<SensoryFaculty> senses;

    void SetItAgent(const AgentHandle&) override {}
    AgentHandle GetItAgent() override { return nullptr; }
    void SetActionWithoutIt(bool) override {}
    bool IsActionWithoutIt() const override { return false; }
    float GetDriveLevel(std::int32_t) const override { return 0; }
    std::string GetMoniker() const override { return {}; }
    std::string GetShortMoniker() const override { return {}; }
    std::string GetMotherMoniker() const override { return {}; }
    std::string GetFatherMoniker() const override { return {}; }
    float* GetSpareLocus() override { return &loci.spare; }
    float* GetLocusAddress(const LocusName& name) override {
        return loci.GetAddress(name.organ, name.tissue, name.locus);
    }
    bool ReadFromGenome() override { return false; }
    Brain& GetBrain() override { std::abort(); }
    Biochemistry& GetBiochemistry() override { std::abort(); }
    LifeFaculty& GetLifeFaculty() override { return life; }
    LinguisticFaculty& GetLinguisticFaculty() override { std::abort(); }
    SensoryFaculty& GetSensoryFaculty() override { return *senses; }
    MotorFaculty& GetMotorFaculty() override { std::abort(); }
    ReproductiveFaculty& GetReproductiveFaculty() override { std::abort(); }
    MusicFaculty& GetMusicFaculty() override { std::abort(); }
    float DistanceToAgent(const AgentHandle&) override { return 0; }
    void StopAnimation() override {}
    bool PrepareGalleryForStage(std::int32_t) override { return true; }
    void SetEyesOpen(bool) override {}
    void SetExpression(std::int32_t) override {}
    std::int32_t GetExpression() const override { return 0; }
    Vector2 GetFootPoint() const override { return {}; }
};
