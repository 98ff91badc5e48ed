#include <cstdlib>
#include <random>

#include "display/display_fixture.h"
#include "display/draw_list.h"
#include "display/gpu/shader_check.h"
#include "display/shader_pack.h"
#include "display/sprite.h"
#include "support/places.h"

namespace {

// A red square of 4 x 4 pixels at 10, 10, drawn with a shader.
class GPUShaders : public DisplayTest {
protected:
    GPUShaders() : DisplayTest("ScaleMethod nearest\nFullscreenShaderLimit 2\n") {}

    void SetUp() override {
        if (!HasGraphicsCard()) GTEST_SKIP() << "needs a window on a real or virtual screen";
        DisplayTest::SetUp();
        ShaderPack::FreeAll();
        square = MakeBitmap(4, 4, red565);
        sprite.layers[0].bitmap = square.get();
        sprite.UpdateBounds({10, 10, 14, 14});
        DrawList::Add(sprite);
    }
    void TearDown() override {
        ShaderPack::FreeAll();
        if (HasGraphicsCard()) DisplayTest::TearDown();
    }

    // As an author does it.
    void MakeShader(const std::string& name, const std::string& text) {
        folder.Write("Shaders/" + name + ".frag", text);
        const std::string command = SourceFolder() + "/tools/make_shader '" +
                                    folder.Path("Shaders/" + name + ".frag") + "'";
        ASSERT_EQ(std::system(command.c_str()), 0);
    }

    std::string SketchAround(const Rect& part = {8, 8, 16, 16}) {
        return Sketch(RenderWindow(), part);
    }

    std::unique_ptr<Bitmap> square;
    Sprite sprite;
};

const char* const plainSquare =
    "........\n"
    "........\n"
    "..rrrr..\n"
    "..rrrr..\n"
    "..rrrr..\n"
    "..rrrr..\n"
    "........\n"
    "........\n";

}  // namespace

TEST_F(GPUShaders, DrawSpritesWithTheNumbersOfTheirScript) {
    MakeShader("paint", "void main() { result = vec4(param(0), param(5), param(63), 1.0); }");
    sprite.EditShader().name = "Paint";
    sprite.EditShader().params.emplace();
    (*sprite.EditShader().params)[5] = 1;
    EXPECT_EQ(RenderWindow().At(12, 12), green);
    (*sprite.EditShader().params)[63] = 1;
    EXPECT_EQ(RenderWindow().At(12, 12), green | blue);
}

TEST_F(GPUShaders, DrawOutsideTheirSprites) {
    MakeShader("frame",
               "#define QVSHAD_BLEED 1\n"
               "void main() { result = isInsideSprite(uv) ? spriteAt(uv) : vec4(0, 1, 0, 1); }");
    sprite.EditShader().name = "frame";
    sprite.EditShader().margins = ShaderPack::Load("frame")->bleed;
    EXPECT_EQ(SketchAround(),
              "........\n"
              ".gggggg.\n"
              ".grrrrg.\n"
              ".grrrrg.\n"
              ".grrrrg.\n"
              ".grrrrg.\n"
              ".gggggg.\n"
              "........\n");
}

TEST_F(GPUShaders, SeeTheSceneBehindTheirSprites) {
    MakeShader("glass",
               "#define QVSHAD_SCENE\n"
               "void main() { result = vec4(sceneAt(vec2(2.0, 0.0)).rgb, 1.0); }");
    sprite.EditShader().name = "glass";
    DrawList::Remove(sprite);
    sprite.plane = 1;
    DrawList::Add(sprite);
    const auto dot = MakeBitmap(1, 1, blue565);
    Sprite behind;
    behind.layers[0].bitmap = dot.get();
    behind.UpdateBounds({13, 11, 14, 12});
    DrawList::Add(behind);
    Sprite another;
    another.layers[0].bitmap = square.get();
    another.EditShader().name = "glass";
    another.plane = 2;
    another.UpdateBounds({9, 11, 13, 15});
    DrawList::Add(another);
    // The second one sees the first, which has already moved the dot by two pixels.
    EXPECT_EQ(SketchAround(),
              "........\n"
              "........\n"
              "........\n"
              ".b......\n"
              "........\n"
              "........\n"
              "........\n"
              "........\n");
}

TEST_F(GPUShaders, TakeAnObjectOfSeveralLayersAsOnePicture) {
    MakeShader("mirror", "void main() { result = spriteAt(vec2(rect.x + rect.z - uv.x, uv.y)); }");
    const auto dot = MakeBitmap(1, 1, blue565);
    sprite.layers[1].bitmap = dot.get();
    sprite.EditShader().name = "mirror";
    EXPECT_EQ(SketchAround(),
              "........\n"
              "........\n"
              "..rrrb..\n"
              "..rrrr..\n"
              "..rrrr..\n"
              "..rrrr..\n"
              "........\n"
              "........\n");
}

TEST_F(GPUShaders, ColourTheBackgroundAlone) {
    MakeShader("paint", "void main() { result = vec4(0, 0, param(0), 1); }");
    WriteBackground("grass", 7, std::vector<std::uint16_t>(35, green565));
    Camera().MoveToMetaRoom("grass", {0, 0, 896, 640}, 0, 0, false);
    EXPECT_EQ(RenderWindow().At(100, 100), green);
    ShaderParams params{};
    params[0] = 1;
    Engine().SetCameraShader("paint", params);
    const Picture picture = RenderWindow();
    EXPECT_EQ(picture.At(100, 100), blue);
    EXPECT_EQ(picture.At(12, 12), red);
}

TEST_F(GPUShaders, ChangeTheWholeWindow) {
    MakeShader("swap", "void main() { result = spriteAt(uv).gbra; }");
    const ShaderCall swap = {"swap", {}};
    Engine().SetFullscreenShaders({swap});
    EXPECT_EQ(RenderWindow().At(12, 12), blue);
    // No more than the player allows.
    testing::internal::CaptureStdout();
    Engine().SetFullscreenShaders({swap, swap, swap, swap});
    EXPECT_EQ(RenderWindow().At(12, 12), green);
    EXPECT_EQ(RenderWindow().At(12, 12), green);
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "Fullscreen shader limit (2) reached; extra passes skipped. Raise "
              "FullscreenShaderLimit to run more.\n");
}

TEST_F(GPUShaders, AreNamedAndDrawnPlainWhenTheyAreBad) {
    folder.Write(
        "Shaders/bad.qvshad",
        std::string("QVSHADPK\1\0\0\0\1\0\0\0\1\0\0\0\0\0\0\0SPV \x24\0\0\0\4\0\0\0code", 40));
    testing::internal::CaptureStderr();
    EXPECT_FALSE(Engine().LoadShaderPack("bad"));
    const std::string said = testing::internal::GetCapturedStderr();
    EXPECT_EQ(std::count(said.begin(), said.end(), '\n'), 2) << said;
    EXPECT_TRUE(said.starts_with("User shader 'bad': ")) << said;
    sprite.EditShader().name = "bad";
    EXPECT_EQ(SketchAround(), plainSquare);
    // Once it is mended, it is used.
    MakeShader("bad", "void main() { result = vec4(0, 1, 0, 1); }");
    EXPECT_TRUE(Engine().LoadShaderPack("bad"));
    EXPECT_EQ(RenderWindow().At(12, 12), green);
}

// A driver trusts the code that it is given, and some of it would end the process.
TEST_F(GPUShaders, SurviveDamage) {
    MakeShader("whole",
               "#define QVSHAD_SCENE\n"
               "void main() {\n"
               "    vec4 sum = spriteAt(uv);\n"
               "    for (int i = 0; i < 4; ++i) sum += sceneAt(vec2(i, param(i)));\n"
               "    result = sum / 5.0;\n"
               "}");
    const std::string whole = folder.Read("Shaders/whole.qvshad");
    constexpr std::size_t codeStart = 24 + 3 * 12 + 5 * 4;
    const std::size_t codeSize = ShaderPack::Load("whole")->spirv.size() - codeStart;
    sprite.EditShader().name = "damaged";
    std::mt19937 random(3);
    constexpr int rounds = 150;
    int refused = 0;
    testing::internal::CaptureStderr();
    for (int round = 0; round < rounds; ++round) {
        std::string damaged = whole;
        damaged[codeStart + random() % codeSize] = static_cast<char>(random());
        folder.Write("Shaders/damaged.qvshad", damaged);
        Engine().ReloadShaderPacks();
        if (!Engine().LoadShaderPack("damaged")) ++refused;
        Camera().Render(0, false, true);
    }
    testing::internal::GetCapturedStderr();
    EXPECT_GT(refused, rounds / 2);
    EXPECT_LT(refused, rounds);
}
