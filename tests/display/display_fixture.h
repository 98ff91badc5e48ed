#pragma once

#include <SDL3/SDL.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <string>
#include <vector>

#include "display/camera_world.h"
#include "display/gpu/gpu_display_engine.h"
#include "display/main_camera.h"
#include "display/sdl/sdl_display_engine.h"
#include "images/bitmap.h"
#include "images/image_codecs.h"
#include "images/pixel.h"
#include "support/game_folder.h"

constexpr std::uint16_t red565 = 0xF800, green565 = 0x07E0, blue565 = 0x001F;
constexpr std::uint32_t red = 0xFF0000FF, green = 0xFF00FF00, blue = 0xFFFF0000, black = 0xFF000000;

// What somebody would see.
struct Picture {
    std::vector<std::uint32_t> pixels;
    int width = 0;
    int height = 0;

    std::uint32_t At(int x, int y) const {
        return pixels.at(static_cast<std::size_t>(y) * static_cast<std::size_t>(width) +
                         static_cast<std::size_t>(x));
    }
};

// The same as letters, a line for each row: r, g, b, w, . for black and ? for anything else.
inline std::string Sketch(const Picture& picture, const Rect& part) {
    std::string text;
    for (int y = part.top; y < part.bottom; ++y) {
        for (int x = part.left; x < part.right; ++x) {
            switch (picture.At(x, y)) {
                case red:
                    text += 'r';
                    break;
                case green:
                    text += 'g';
                    break;
                case blue:
                    text += 'b';
                    break;
                case 0xFFFFFFFF:
                    text += 'w';
                    break;
                case black:
                    text += '.';
                    break;
                default:
                    text += '?';
            }
        }
        text += '\n';
    }
    return text;
}

inline std::unique_ptr<Bitmap> MakeBitmap(int width, int height,
                                          const std::vector<std::uint16_t>& pixels) {
    auto own = std::make_unique<std::uint16_t[]>(pixels.size());
    std::copy(pixels.begin(), pixels.end(), own.get());
    auto bitmap = std::make_unique<Bitmap>();
    bitmap->width = width;
    bitmap->height = height;
    bitmap->SetPixels(std::move(own));
    return bitmap;
}

inline std::unique_ptr<Bitmap> MakeBitmap(int width, int height, std::uint16_t colour) {
    return MakeBitmap(width, height,
                      std::vector<std::uint16_t>(static_cast<std::size_t>(width * height), colour));
}

// Where the screen is only pretended there is none.
inline bool HasGraphicsCard() {
    const char* driver = std::getenv("SDL_VIDEO_DRIVER");
    return driver && std::string_view(driver) == "x11";
}

// A game in a folder of its own, with a window that nobody sees, of 800 x 600 pixels, and a main
// camera that looks at an empty world from 0, 0.
class DisplayTest : public testing::Test {
protected:
    explicit DisplayTest(std::string_view settings = {})
        : folder("\"Main Directory\" .\n", "SplitDirectory 0\n" + std::string(settings)) {}

    void SetUp() override {
        ASSERT_TRUE(SDL_Init(SDL_INIT_VIDEO)) << SDL_GetError();
        // Both engines pass these tests: the other one where there is a graphics card for it.
        if (HasGraphicsCard()) {
            DisplayEngine::Replace(std::make_unique<GPUDisplayEngine>());
        } else {
            DisplayEngine::Replace(std::make_unique<SDLDisplayEngine>());
        }
        ASSERT_TRUE(Engine().Start("", false));
        Camera().Create(-1, -1, "");
        Camera().disabled = Camera().suspended = false;
    }

    void TearDown() override {
        MainCamera::Destroy();
        DisplayEngine::Replace(nullptr);
        CameraWorld::Show(nullptr);
        SDL_Quit();
    }

    static DisplayEngine& Engine() { return DisplayEngine::Instance(); }
    static MainCamera& Camera() { return MainCamera::Instance(); }

    // Draws a frame and reads back what the window shows.
    Picture RenderWindow() {
        const std::string path = folder.Path("window.png");
        Engine().SetWindowSnapshotPath(path);
        Camera().Render(0, false, true);
        return ReadPicture("window.png");
    }

    Picture ReadPicture(const std::string& name) {
        const std::string file = folder.Read(name);
        Picture picture;
        std::uint32_t width = 0, height = 0;
        const auto pixels = DecodePNG(
            {reinterpret_cast<const std::uint8_t*>(file.data()), file.size()}, width, height);
        if (!pixels) return picture;
        picture.width = static_cast<int>(width);
        picture.height = static_cast<int>(height);
        picture.pixels.assign(pixels.get(), pixels.get() + std::size_t{width} * height);
        return picture;
    }

    // A picture of so many tiles, each in one of the colours, column by column.
    void WriteBackground(const std::string& name, int columns,
                         const std::vector<std::uint16_t>& tiles) {
        std::vector<std::uint16_t> words = {1, 0, static_cast<std::uint16_t>(columns),
                                            static_cast<std::uint16_t>(tiles.size() / columns),
                                            static_cast<std::uint16_t>(tiles.size())};
        constexpr std::size_t side = 128;
        std::size_t offset = 10 + tiles.size() * 8;
        for (std::size_t i = 0; i < tiles.size(); ++i, offset += side * side * 2) {
            words.insert(words.end(), {static_cast<std::uint16_t>(offset),
                                       static_cast<std::uint16_t>(offset >> 16), side, side});
        }
        for (const std::uint16_t colour : tiles) {
            words.insert(words.end(), side * side, colour);
        }
        folder.Write("Backgrounds/" + name + ".blk",
                     {reinterpret_cast<const char*>(words.data()), words.size() * 2});
    }

    GameFolder folder;
};
