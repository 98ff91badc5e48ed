// Faces, moods and fertility follow from the drives and the chemistry.

#include "creature/creature_agent.h"
#include "creature/creature_test.h"
#include "creature/music_faculty.h"
#include "creature/reproductive_faculty.h"

namespace {

class Face : public CreatureAgent {
public:
    void SetEyesOpen(bool open) override { eyesOpen = open; }
    void SetExpression(std::int32_t expression) override { shown += std::to_string(expression); }
    std::int32_t GetExpression() const override { return shown.back() - '0'; }

    bool eyesOpen = false;
    std::string shown = "0";
};

class SmallFacultiesTest : public CreatureTest {
protected:
    SmallFacultiesTest() {
        // Expression 2 for drive 1; expression 7, which is 1, for the want of drive 3. The other
        // drives that they name don't exist.
        const std::string joy{2, 0, '\xFF', 1, '\xF8', 99, 0, 99, 0, 99, 0};
        const std::string grief{7, 0, '\xFF', 3, 0, 99, 0, 99, 0, 99, 0};
        game.Write("Genetics/first.gen",
                   "dna3" + GenusGene(0) + std::string(GeneText{Genes::expression, joy}) +
                       std::string(GeneText{Genes::expression, grief}) + "gend");
        PointerAgentHandle.GetAgentReference().GetGenomeStore().SetSlot(1, "first");
        AgentManager::Instance().AddCreature(AgentManager::Instance().MakeCreature(
            {4, PointerAgentHandle, 1, 1, 1}, [this](std::uint32_t) { return face = new Face; },
            ""));
    }
    void SetDrive(std::int32_t drive, float level) {
        *face->GetLocusAddress(
            {LocusName::receptor, LocusName::creature, LocusName::drives, drive}) = level;
    }

    Face* face = nullptr;
};

TEST_F(SmallFacultiesTest, FacesShowWhatIsFeltMost) {
    Faculty& expressive = face->GetFaculty(FacultyNumber::expressive);
    const auto update = [&] {
        expressive.Update();
        return face->shown;
    };
    EXPECT_EQ(update(), "01");
    SetDrive(3, 0.5f);
    SetDrive(1, 0.8f);
    EXPECT_EQ(update(), "010") << "by way of the usual face";
    EXPECT_EQ(update(), "0102");
    SetDrive(1, 0);
    SetDrive(3, 0.95f);
    EXPECT_EQ(update(), "01020") << "no feeling is strong enough";
    EXPECT_EQ(update(), "01020");

    int open = 0;
    for (int i = 0; i < 1800; ++i) {
        expressive.Update();
        open += face->eyesOpen;
    }
    EXPECT_NEAR(open, 1700, 40) << "it blinks";
    SetDrive(7, -1e30f);  // scripts may set any number
    expressive.Update();
    face->GetLifeFaculty().SetState(LifeFaculty::asleep);
    expressive.Update();
    EXPECT_FALSE(face->eyesOpen);
}

TEST_F(SmallFacultiesTest, MoodsFollowTheDrives) {
    MusicFaculty& music = face->GetMusicFaculty();
    EXPECT_FLOAT_EQ(music.CalculateMood(), 1 - 1020.0f / 4845);
    for (std::int32_t drive = 0; drive < 13; ++drive)
        SetDrive(drive, 1);
    EXPECT_FLOAT_EQ(music.CalculateMood(), 1 - 4860.0f / 4845);
    SetDrive(0, 1e30f);
    EXPECT_LT(music.CalculateMood(), 0);
    EXPECT_TRUE(music.IsSelectable());
    face->GetLifeFaculty().Die();
    EXPECT_EQ(music.CalculateMood(), 0);
}

TEST_F(SmallFacultiesTest, FertilityComesAndGoesLate) {
    ReproductiveFaculty& reproductive = face->GetReproductiveFaculty();
    float& ovulate =
        *face->GetLocusAddress({LocusName::receptor, LocusName::creature, LocusName::reproductive});
    const struct {
        float level;
        bool fertile;
    } rows[] = {{0.627f, false}, {0.6271f, true}, {0.314f, true}, {0.3139f, false}, {0.5f, false}};
    for (const auto& row : rows) {
        ovulate = row.level;
        reproductive.Update();
        EXPECT_EQ(reproductive.fertile, row.fertile) << row.level;
    }
    EXPECT_EQ(face->GetLocusAddress(
                  {LocusName::receptor, LocusName::creature, LocusName::reproductive, 4}),
              face->GetSpareLocus());
    *face->GetLocusAddress({LocusName::receptor, LocusName::creature, LocusName::reproductive, 2}) =
        1e30f;
    EXPECT_EQ(reproductive.GetMutation().chance, 1);
}

}  // namespace
