#include "display/shader_pack.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "support/game_folder.h"

namespace {

std::string Number(std::uint32_t value) {
    std::string bytes;
    for (int shift = 0; shift < 32; shift += 8) {
        bytes.push_back(static_cast<char>(value >> shift & 0xFF));
    }
    return bytes;
}

struct Section {
    std::string tag;
    std::string data;
};

std::string MakePack(const std::vector<Section>& sections, std::uint32_t container = 1,
                     std::uint32_t interface = 1) {
    const auto count = static_cast<std::uint32_t>(sections.size());
    std::string table, data;
    for (const Section& section : sections) {
        table += section.tag + Number(24 + count * 12 + static_cast<std::uint32_t>(data.size())) +
                 Number(static_cast<std::uint32_t>(section.data.size()));
        data += section.data;
    }
    return "QVSHADPK" + Number(container) + Number(interface) + Number(count) + Number(0) + table +
           data;
}

class ShaderPackTest : public testing::Test {
protected:
    ShaderPackTest() { ShaderPack::FreeAll(); }
    ~ShaderPackTest() override { ShaderPack::FreeAll(); }

    // The first line about a file that is refused.
    std::string LoadBad(const std::string& content) {
        folder.Write("Shaders/bad.qvshad", content);
        ShaderPack::FreeAll();
        testing::internal::CaptureStderr();
        EXPECT_EQ(ShaderPack::Load("Bad"), nullptr);
        const std::string said = testing::internal::GetCapturedStderr();
        return said.substr(0, said.find('\n'));
    }

    GameFolder folder;
};

}  // namespace

TEST_F(ShaderPackTest, ReadsEverySection) {
    folder.Write(
        "Shaders/Glow.qvshad",
        MakePack({{"SPV ", "spirv"},
                  {"MSL ", "metal"},
                  {"XTRA", "skipped"},
                  {"META", Number(1) + Number(2) + Number(3) + Number(5000) + Number(1)}}));
    const ShaderPack* pack = ShaderPack::Load("GLOW.");
    ASSERT_NE(pack, nullptr);
    EXPECT_EQ(pack->spirv.size(), 5u);
    EXPECT_EQ(pack->msl, std::string("metal\0", 6));
    EXPECT_EQ(pack->bleed, (ShaderMargins{1, 2, 3, 4096}));
    EXPECT_TRUE(pack->readsScene);
    EXPECT_EQ(ShaderPack::Load("glow"), pack);
    EXPECT_TRUE(ShaderPack::FileExists("glow"));
    EXPECT_FALSE(ShaderPack::FileExists("gloom"));

    testing::internal::CaptureStderr();
    EXPECT_FALSE(pack->CompileHLSL("Glow"));
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "ShaderPack 'Glow': no HLSL section for DXBC\n");
}

TEST_F(ShaderPackTest, RefusesDamagedPacks) {
    const std::string good = MakePack({{"SPV ", "code"}});
    std::string manySections = good;
    manySections.replace(16, 4, Number(65));
    std::string outOfBounds = good;
    outOfBounds.replace(32, 4, Number(5));
    std::string inTable = good;
    inTable.replace(28, 4, Number(30));
    std::string overlapping = MakePack({{"SPV ", "code"}, {"DXIL", "code"}});
    overlapping.replace(40, 4, Number(51));
    const struct {
        std::string content;
        const char* problem;
    } cases[] = {
        {"QVSHADPK", "file too small"},
        {std::string(24, 'x'), "bad magic"},
        {MakePack({}, 2), "container version 2 (engine wants 1)"},
        {MakePack({}, 1, 3), "interface version 3 (engine wants 1) - rebuild the pack"},
        {manySections, "too many sections"},
        {good.substr(0, 30), "truncated section table"},
        {outOfBounds, "section out of bounds"},
        {inTable, "section overlaps header/table"},
        {overlapping, "overlapping sections"},
        {MakePack({{"SPV ", "a"}, {"SPV ", "b"}}), "duplicate 'SPV ' section"},
        {MakePack({{"GLSL", "text"}}), "no shader code sections"},
        {good + std::string(8388608, ' '), "file too large (8388648 bytes, limit 8388608)"},
    };
    for (const auto& [content, problem] : cases) {
        EXPECT_EQ(LoadBad(content), std::string("ShaderPack 'Bad': ") + problem);
    }
}

TEST_F(ShaderPackTest, ReportsAMissingPackOnceAndFindsItLater) {
    testing::internal::CaptureStderr();
    EXPECT_EQ(ShaderPack::Load("late"), nullptr);
    EXPECT_NE(testing::internal::GetCapturedStderr().find("ShaderPack 'late': cannot open "),
              std::string::npos);
    testing::internal::CaptureStderr();
    EXPECT_EQ(ShaderPack::Load("Late"), nullptr);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
    folder.Write("Shaders/late.qvshad", MakePack({{"DXIL", "code"}}));
    EXPECT_NE(ShaderPack::Load("late"), nullptr);
}
