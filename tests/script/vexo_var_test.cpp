#include "script/vexo_var.h"

#include <gtest/gtest.h>

#include <limits>
#include <sstream>

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "foundation/archive.h"
#include "world/world.h"

namespace {

using Sequence = VEXOVar::Sequence;

const float notANumber = std::nanf("");

VEXOVar Nested(int levels) {
    VEXOVar value{Sequence()};
    for (; levels > 1; --levels)
        value = VEXOVar(Sequence{value});
    return value;
}

VEXOVar Blob(std::string_view bytes) {
    VEXOVar value;
    value.SetBlob(bytes);
    return value;
}

VEXOVar Reread(VEXOVar value, int version = 66) {
    std::stringstream stream;
    VivarionsArchive writer(stream, version);
    value.Write(writer);
    writer.Finish();
    VivarionsArchive reader(stream);
    VEXOVar result("before");
    result.Read(reader);
    return result;
}

std::string ReadErrorOf(std::initializer_list<std::int32_t> numbers) {
    std::stringstream stream;
    VivarionsArchive writer(stream, 66);
    for (const std::int32_t number : numbers)
        writer.WriteInt(number);
    writer.Finish();
    VivarionsArchive reader(stream);
    try {
        VEXOVar().Read(reader);
        return "";
    } catch (const VivarionsArchive::Exception& error) {
        return error.what();
    }
}

}  // namespace

TEST(VEXOVar, ConvertsNumbers) {
    const struct {
        VEXOVar value;
        std::int32_t integer;
        float real;
    } rows[] = {{VEXOVar(), 0, 0},
                {VEXOVar(16777217), 16777217, 16777216},
                {VEXOVar(2.7f), 2, 2.7f},
                {VEXOVar(-2.7f), -2, -2.7f},
                {VEXOVar(3e9f), std::numeric_limits<std::int32_t>::min(), 3e9f},
                {VEXOVar("5"), 0, 0},
                {VEXOVar(Sequence()), 0, 0}};
    for (const auto& row : rows) {
        EXPECT_EQ(row.value.GetInteger(), row.integer);
        EXPECT_EQ(row.value.GetFloat(), row.real);
    }
    EXPECT_EQ(VEXOVar(notANumber).GetInteger(), std::numeric_limits<std::int32_t>::min());
    EXPECT_THROW(Blob("x").GetInteger(), VEXOVar::TypeErr);
}

TEST(VEXOVar, CopiesWhatItHolds) {
    VEXOVar list(Sequence{VEXOVar("text"), VEXOVar(Sequence{VEXOVar(1)})});
    VEXOVar copy = list;
    copy.GetList()[0].GetString() = "other";
    copy.GetList()[1].GetList().pop_back();
    EXPECT_EQ(list.GetList()[0].GetString(), "text");
    EXPECT_EQ(list.GetList()[1].GetList().size(), 1u);

    // A stale value keeps its text, but nobody sees it.
    VEXOVar stale("old");
    stale.MarkStale();
    copy = stale;
    EXPECT_EQ(copy.GetKind(), VEXOVar::Kind::Integer);
    EXPECT_FALSE(copy.IsStale());
    EXPECT_TRUE(stale.IsStale());
    EXPECT_TRUE(VEXOVar::Equals(stale, VEXOVar(0)));
    list = list.GetList()[1];  // out of itself
    EXPECT_TRUE(VEXOVar::Equals(list, VEXOVar(Sequence{VEXOVar(1)})));
}

// A velocity stays bound to its agent, however something is stored in it.
TEST(VEXOVar, KeepsVelocitiesBound) {
    const AgentHandle handle(new Agent);
    Agent& agent = handle.GetAgentReference();
    agent.ComeToRest();
    VEXOVar& variable = agent.velocityX;
    variable = VEXOVar(2.6f);
    EXPECT_EQ(agent.GetVelocity().x, 2.6f);
    EXPECT_FALSE(agent.IsAtRest());
    EXPECT_EQ(variable.GetInteger(), 3);
    const VEXOVar other(5);
    variable = other;
    variable.SetInteger(variable.GetInteger() + 1);
    EXPECT_EQ(agent.GetVelocity().x, 6);
    EXPECT_THROW(variable = VEXOVar("text"), VEXOVar::TypeErr);
    EXPECT_EQ(agent.GetVelocity().x, 6);
    agent.Trash();
}

TEST(VEXOVar, HasAnOrderForScriptsAndOneForKeys) {
    World world;
    const AgentHandle agent(new Agent);
    AgentManager::Instance().AddAgent(agent);
    // Each is less than the next, for scripts.
    const std::vector<VEXOVar> ascending = {
        VEXOVar(-1),
        VEXOVar(1.5f),
        VEXOVar(5),
        VEXOVar(notANumber),
        VEXOVar(""),
        VEXOVar("ab"),
        VEXOVar("abc"),
        VEXOVar("b"),
        VEXOVar("\xff"),
        VEXOVar(AgentHandle()),
        VEXOVar(agent),
        VEXOVar(Sequence()),
        VEXOVar(Sequence{VEXOVar(1), VEXOVar(2)}),
        VEXOVar(Sequence{VEXOVar(1), VEXOVar(2), VEXOVar(3)}),
        VEXOVar(Sequence{VEXOVar(1), VEXOVar(3)}),
        Blob("a"),
    };
    for (std::size_t i = 0; i < ascending.size(); ++i) {
        for (std::size_t k = 0; k < ascending.size(); ++k) {
            const VEXOVar& a = ascending[i];
            const VEXOVar& b = ascending[k];
            EXPECT_EQ(VEXOVar::Less(a, b), i < k) << i << ' ' << k;
            EXPECT_EQ(VEXOVar::Equals(a, b), i == k && i != 3) << i << ' ' << k;
            // Keys: each pair has exactly one order, and NaN finds itself again.
            EXPECT_EQ(VEXOVar::Compare(a, b) + VEXOVar::Compare(b, a), i != k) << i << ' ' << k;
        }
    }
    EXPECT_TRUE(VEXOVar::Equals(VEXOVar(1), VEXOVar(1.0f)));
    EXPECT_TRUE(VEXOVar::Compare(VEXOVar(5), VEXOVar(1.0f)));
}

TEST(VEXOVar, MeasuresNesting) {
    EXPECT_TRUE(Nested(1).ListDeeperThan(0));
    EXPECT_FALSE(VEXOVar(Sequence{VEXOVar(1)}).ListDeeperThan(1));
    EXPECT_TRUE(Nested(2).ListDeeperThan(1));
    EXPECT_FALSE(VEXOVar(1).ListDeeperThan(0));
    EXPECT_TRUE(VEXOVar(1).ListDeeperThan(-1));
}

TEST(VEXOVar, SurvivesAnArchive) {
    const VEXOVar values[] = {VEXOVar(-7),  VEXOVar(1.5f),
                              VEXOVar("a"), VEXOVar(Sequence{VEXOVar("x"), VEXOVar(Sequence())}),
                              Nested(100),  Blob(std::string("\0\1", 2))};
    for (const VEXOVar& value : values) {
        EXPECT_TRUE(VEXOVar::Equals(Reread(value), value));
    }
    // Worlds for older engines know neither lists nor blobs.
    EXPECT_TRUE(VEXOVar::Equals(Reread(values[3], 49), VEXOVar(0)));
    EXPECT_TRUE(VEXOVar::Equals(Reread(values[3], 50), values[3]));
    EXPECT_TRUE(VEXOVar::Equals(Reread(values[5], 53), VEXOVar(0)));
    VEXOVar stale("old");
    stale.MarkStale();
    EXPECT_FALSE(Reread(stale).IsStale());

    EXPECT_EQ(ReadErrorOf({6}), "CRA0013: unknown VEXOVar type");
    EXPECT_EQ(ReadErrorOf({4, 1000001}), "CRA0011: list size out of range");
    EXPECT_EQ(ReadErrorOf({4, -1}), "CRA0011: list size out of range");
    EXPECT_THROW(Reread(Nested(101)), VivarionsArchive::Exception);
}
