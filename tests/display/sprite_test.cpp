#include "display/sprite.h"

#include <functional>

#include "display/display_fixture.h"
#include "display/draw_list.h"

TEST_F(DisplayTest, DrawsSpritesInEveryShape) {
    const auto image = MakeBitmap(3, 2, {red565, green565, green565, 0, 0, blue565});
    const auto whiteDot = MakeBitmap(1, 1, 0xFFFF);
    const struct {
        const char* name;
        std::function<void(Sprite&)> edit;
        const char* picture;  // of the rows 2 to 5, the sprite standing at 3, 3
    } cases[] = {
        {"plain", [](Sprite&) {},
         "........\n"
         "...rgg..\n"
         ".....b..\n"
         "........\n"},
        {"mirrored", [](Sprite& s) { s.mirrorAll = s.layers[0].mirror = true; },
         "........\n"
         "...ggr..\n"
         "...b....\n"
         "........\n"},
        {"flipped", [](Sprite& s) { s.flipAll = s.layers[0].flip = true; },
         "........\n"
         ".....b..\n"
         "...rgg..\n"
         "........\n"},
        {"mirrored and flipped",
         [](Sprite& s) { s.mirrorAll = s.flipAll = s.layers[0].mirror = s.layers[0].flip = true; },
         "........\n"
         "...b....\n"
         "...ggr..\n"
         "........\n"},
        {"turned by a quarter", [](Sprite& s) { s.EditOptions().Rotation = 450; },
         "........\n"
         "....r...\n"
         "....g...\n"
         "...bg...\n"},
        {"turned about its corner",
         [](Sprite& s) {
             s.EditOptions().Rotation = 90;
             s.EditOptions().KeepPivotInPlace = true;
         },
         "........\n"
         "..r.....\n"
         "..g.....\n"
         ".bg.....\n"},
        {"turned by a half, and flipped",
         [](Sprite& s) {
             s.EditOptions().Rotation = 180;
             s.flipAll = s.layers[0].flip = true;
         },
         "........\n"
         "...ggr..\n"
         "...b....\n"
         "........\n"},
        {"scaled about its centre",
         [](Sprite& s) {
             s.EditOptions().UseScale = true;
             s.EditOptions().Scale = 2;
         },
         ".rrgggg.\n"
         ".rrgggg.\n"
         ".....bb.\n"
         ".....bb.\n"},
        {"stretched, which overrides the scale",
         [](Sprite& s) {
             DrawOptions& o = s.EditOptions();
             o.UseScale = o.UseSize = true;
             o.Scale = 5;
             o.Width = 3;
             o.Height = 4;
         },
         "...rgg..\n"
         "...rgg..\n"
         ".....b..\n"
         ".....b..\n"},
        {"outlined",
         [](Sprite& s) {
             DrawOptions& o = s.EditOptions();
             o.UseGlow = true;
             o.GlowRed = o.GlowGreen = o.GlowBlue = 255;
             o.GlowRadius = 0;
         },
         "..wwwww.\n"
         "..wrggw.\n"
         "..wwwbw.\n"
         "....www.\n"},
        {"invisible",
         [](Sprite& s) {
             s.useTransparency = true;
             s.transparency = 256;
         },
         "........\n"
         "........\n"
         "........\n"
         "........\n"},
        {"under another layer", [&](Sprite& s) { s.layers[1].bitmap = whiteDot.get(); },
         "........\n"
         "...wgg..\n"
         ".....b..\n"
         "........\n"},
        {"alone again",
         [&](Sprite& s) {
             s.layers[1].bitmap = whiteDot.get();
             s.ShowLayer(0);
         },
         "........\n"
         "...rgg..\n"
         ".....b..\n"
         "........\n"},
    };
    for (const auto& [name, edit, picture] : cases) {
        Sprite sprite;
        sprite.layers[0].bitmap = image.get();
        edit(sprite);
        sprite.UpdateBounds({3, 3, 6, 5});
        DrawList::Add(sprite);
        EXPECT_EQ(Sketch(RenderWindow(), {0, 2, 8, 6}), picture) << name;
    }
}

TEST_F(DisplayTest, DrawsShadowsTintsAndTransparency) {
    const auto white = MakeBitmap(20, 20, 0xFFFF);
    Sprite backdrop;
    backdrop.layers[0].bitmap = white.get();
    backdrop.UpdateBounds({0, 0, 20, 20});
    DrawList::Add(backdrop);

    const auto dot = MakeBitmap(2, 2, red565);
    Sprite sprite;
    sprite.layers[0].bitmap = dot.get();
    DrawOptions& options = sprite.EditOptions();
    options.UseShadow = true;
    options.ShadowOffsetX = -5;
    options.ShadowOffsetY = -3;
    options.ShadowTransparency = 128;
    sprite.UpdateBounds({5, 5, 7, 7});
    DrawList::Add(sprite);
    Picture picture = RenderWindow();
    EXPECT_EQ(picture.At(5, 5), red);
    EXPECT_EQ(picture.At(10, 8), 0xFF808080);
    EXPECT_EQ(sprite.GetBounds(), (Rect{5, 5, 13, 11}));

    options.UseShadow = false;
    sprite.useTransparency = true;
    sprite.transparency = 128;
    EXPECT_EQ(RenderWindow().At(5, 5), 0xFF8080FF);

    // Red takes the place of green, and none of the darkening of a double conversion shows.
    sprite.useTransparency = false;
    sprite.tintOn = true;
    sprite.tint = MakeTintParams(128, 128, 128, 1, 128);
    EXPECT_EQ(RenderWindow().At(5, 5), PackRGBA(TintColour(sprite.tint, {255, 0, 0})));
    EXPECT_GT(UnpackRGBA(RenderWindow().At(5, 5)).green, 250);
    sprite.tintOn = false;
    EXPECT_EQ(RenderWindow().At(5, 5), red);
}
