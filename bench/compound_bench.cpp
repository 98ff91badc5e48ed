// What agents of many parts cost beside agents of one image: their ticks, buttons, and texts.

#include <benchmark/benchmark.h>

#include "agents/agent_manager.h"
#include "agents/compound_agent.h"
#include "agents/pointer_agent.h"
#include "agents/text_part.h"
#include "display/display_engine.h"
#include "display/input_event_queue.h"
#include "display/main_camera.h"
#include "images/picture_files.h"
#include "images/picture_names.h"
#include "support/game_folder.h"
#include "world/world.h"

namespace {

constexpr int partsEach = 6;

// A world without rooms, and a picture of 20 by 10 pixels in four poses.
class Stage {
public:
    Stage() {
        folder.Write("Images/tile.s16", MakeS16(std::vector(4, Drawing(20, 10, 0xFF3060C0))));
        folder.Write("Images/page.s16", MakeS16({Drawing(400, 300, 0xFF101010)}));
        folder.Write("Images/font.s16", MakeS16(std::vector(224, Drawing(7, 12, 0xFFFFFFFF))));
    }
    ~Stage() {
        AgentManager::Instance().KillAllAgents();
        MainCamera::Destroy();
    }

    static FilePath Tile() { return MakeSpriteFilePath("tile"); }
    template <class Kind>
    Kind& Add(std::int32_t number) {
        auto* agent = new Kind({2, 1, 1}, 0, Tile(), 0, 0, 100);
        agent->notYetPlaced = false;
        agent->MoveTo(
            {static_cast<float>(number % 100 * 30), static_cast<float>(number / 100 * 15)});
        AgentManager::Instance().AddAgent(agent);
        return *agent;
    }

    GameFolder folder;
    World world;
};

void Tick(benchmark::State& state) {
    AgentManager::Instance().Update();
    for (auto _ : state)
        AgentManager::Instance().Update();
}

const std::vector<std::uint8_t> frames{0, 1, 2, 3, 255};

// The same number of images either way. With 1 they are animated.
void SimpleAgentsTick(benchmark::State& state) {
    Stage stage;
    for (int i = 0; i < 1000 * partsEach; ++i) {
        auto& agent = stage.Add<SimpleAgent>(i);
        if (state.range(0)) agent.SetAnimation(frames, 0);
    }
    Tick(state);
}

void CompoundAgentsTick(benchmark::State& state) {
    Stage stage;
    for (int i = 0; i < 1000; ++i) {
        auto& agent = stage.Add<CompoundAgent>(i);
        for (int part = 0; part < partsEach; ++part) {
            if (part > 0) {
                agent.AddPart(part,
                              std::make_unique<CompoundPart>(PartPicture{Stage::Tile(), 0, {}, 1}));
            }
            if (state.range(0)) agent.SetAnimation(frames, part);
        }
    }
    Tick(state);
}

// A panel of buttons that notice the hand, and the hand moving over them.
void ButtonsUnderTheHand(benchmark::State& state) {
    Stage stage;
    auto& panel = stage.Add<CompoundAgent>(0);
    for (int i = 1; i <= state.range(0); ++i) {
        const Vector2 place{static_cast<float>(i % 20 * 25), static_cast<float>(i / 20 * 15)};
        auto button = std::make_unique<UIButton>(PartPicture{Stage::Tile(), 0, place, 1}, 0);
        button->hoverAnimation = {1, 2, 255};
        panel.AddPart(i, std::move(button));
    }
    auto* hand = new PointerAgent({2, 1, 1}, 0, Stage::Tile(), 1, 0);
    AgentManager::Instance().AddAgent(hand);
    PointerAgentHandle = hand;
    float x = 0;
    for (auto _ : state) {
        x = x < 400 ? x + 3 : 0;
        inputEventQueue.SetMousePosition({x, 75});
        AgentManager::Instance().Update();
        inputEventQueue.EndTick();
    }
}

std::string MakePage() {
    std::string page;
    for (int i = 0; i < 180; ++i)
        page += i % 7 ? "word " : "longer ";
    return page;
}

void TextLaidOut(benchmark::State& state) {
    FontMetrics font;
    font.widths.fill(7);
    font.height = 12;
    const std::string page = MakePage();
    TextLayout layout;
    for (auto _ : state)
        layout.Build(page, font, {400, 300}, {});
    state.counters["pages"] = static_cast<double>(layout.pages.size());
}

PartPicture PagePicture() {
    return {MakeSpriteFilePath("page"), 0, {}, 1};
}

void TextMoved(benchmark::State& state) {
    Stage stage;
    auto& agent = stage.Add<CompoundAgent>(0);
    auto part = std::make_unique<UIFixedText>(PagePicture(), TextStyle{"font"});
    UIFixedText& text = *part;
    agent.AddPart(1, std::move(part));
    text.SetText(MakePage());
    float x = 0;
    for (auto _ : state) {
        agent.MoveTo({x += 1, 0});
        benchmark::DoNotOptimize(text.CountPages());
    }
}

void TextDrawn(benchmark::State& state) {
    Stage stage;
    UIFixedText text(PagePicture(), TextStyle{"font"});
    text.SetText(MakePage());
    for (auto _ : state)
        text.Draw();
}

}  // namespace

BENCHMARK(SimpleAgentsTick)->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);
BENCHMARK(CompoundAgentsTick)->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);
BENCHMARK(ButtonsUnderTheHand)->Arg(20)->Arg(200)->Unit(benchmark::kMicrosecond);
BENCHMARK(TextLaidOut)->Unit(benchmark::kMicrosecond);
BENCHMARK(TextMoved)->Unit(benchmark::kMicrosecond);
BENCHMARK(TextDrawn)->Unit(benchmark::kMicrosecond);
