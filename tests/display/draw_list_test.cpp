/*
 * Checks the order in which the draw list paints sprites, and that it still finds them after they
 * move or grow, by rendering the window and reading single pixels.
 */
#include "display/draw_list.h"

#include "display/display_fixture.h"
#include "display/sprite.h"

namespace {

// A sprite of one colour.
struct Block {
    Block(int x, int y, int width, int height, std::uint16_t colour, int plane = 0)
        : bitmap(MakeBitmap(width, height, colour)) {
        sprite.layers[0].bitmap = bitmap.get();
        sprite.plane = plane;
        sprite.UpdateBounds({x, y, x + width, y + height});
        DrawList::Add(sprite);
    }

    // The sprite only points to the bitmap. Declared first, the bitmap is destroyed last.
    std::unique_ptr<Bitmap> bitmap;
    Sprite sprite;
};

}  // namespace

TEST_F(DisplayTest, DrawsByPlaneAndThenByAge) {
    Block front(10, 10, 30, 30, red565, 5);
    Block older(20, 20, 30, 30, green565, 1);
    Block newer(30, 30, 30, 30, blue565, 1);
    Picture picture = RenderWindow();
    ASSERT_EQ(picture.width, 800);
    ASSERT_EQ(picture.height, 600);
    // The squares cover 10 to 39, 20 to 49 and 30 to 59 both ways. All three meet at 39, the two
    // of plane 1 at 40, and row 29 lies just above the newest.
    EXPECT_EQ(picture.At(39, 39), red);
    EXPECT_EQ(picture.At(40, 40), blue);
    EXPECT_EQ(picture.At(40, 29), green);
    EXPECT_EQ(picture.At(60, 60), black);

    // Added again, it is the newest of its plane.
    DrawList::Remove(older.sprite);
    DrawList::Add(older.sprite);
    EXPECT_EQ(RenderWindow().At(40, 40), green);
}

TEST_F(DisplayTest, FindsDrawablesWhereverTheyMove) {
    Block block(10, 10, 10, 10, red565);
    EXPECT_EQ(RenderWindow().At(15, 15), red);
    block.sprite.UpdateBounds({700, 500, 710, 510});
    Picture picture = RenderWindow();
    EXPECT_EQ(picture.At(15, 15), black);
    EXPECT_EQ(picture.At(705, 505), red);
    // Larger than any group of cells.
    block.sprite.EditOptions().UseSize = true;
    block.sprite.EditOptions().Width = block.sprite.EditOptions().Height = 3000;
    // The size in the options outweighs these ten pixels.
    block.sprite.UpdateBounds({0, 0, 10, 10});
    EXPECT_EQ(RenderWindow().At(400, 300), red);
}
