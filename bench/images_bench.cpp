/*
 * Measures the image code: decoding and expanding pictures, building a tint table, and fetching or
 * composing galleries. The sprite cases start from one drawn disc, which FillBitmap turns into
 * 16-bit pixels and EncodeC16 into runs. The PNG cases decode an equal stream, once through
 * DecodePNG and once through bare libpng, so their rates can be compared. The gallery cases read
 * sprite files from a temporary folder that lives as long as the benchmark function.
 */
#include <benchmark/benchmark.h>
#include <png.h>

#include <algorithm>
#include <ctime>
#include <filesystem>
#include <fstream>

#include "images/bytes.h"
#include "images/creature_gallery.h"
#include "images/image_codecs.h"
#include "images/pixel.h"
#include "images/shared_gallery.h"
#include "images/sprite_formats.h"
#include "images/tint_manager.h"

namespace {

constexpr std::int32_t Side = 512;

// A round body with a soft shade, on nothing: what sprites look like.
std::vector<std::uint32_t> DrawPicture(std::int32_t side = Side) {
    std::vector<std::uint32_t> pixels;
    for (std::int32_t y = 0; y < side; ++y) {
        for (std::int32_t x = 0; x < side; ++x) {
            const std::int32_t dx = x - side / 2, dy = y - side / 2;
            // The radius is the side over the root of 5, about 229 pixels for 512. The disc covers
            // some 63 percent of the square, so rows hold empty stretches as well as filled ones.
            const bool inside = dx * dx + dy * dy < side * side / 5;
            // The exclusive or changes blue from pixel to pixel, so the disc isn't one flat
            // colour.
            pixels.push_back(inside ? PackRGBA({x * 255 / side, y * 255 / side, (x ^ y) & 0xFF})
                                    : 0);
        }
    }
    return pixels;
}

void FillBitmap(Bitmap& image, std::int32_t side = Side) {
    const std::vector<std::uint32_t> picture = DrawPicture(side);
    auto pixels = std::make_unique<std::uint16_t[]>(picture.size());
    std::transform(picture.begin(), picture.end(), pixels.get(), RGBATo565);
    image.width = image.height = side;
    image.SetPixels(std::move(pixels));
}

void CountPixels(benchmark::State& state) {
    // Becomes pixels per second, at 262144 for each iteration. Call it after the loop, when the
    // count of iterations is complete.
    state.counters["pixels"] = benchmark::Counter(
        static_cast<double>(state.iterations()) * Side * Side, benchmark::Counter::kIsRate);
}

void DecodeC16Image(benchmark::State& state) {
    Bitmap image;
    FillBitmap(image);
    CompressedBitmap runs;
    EncodeC16(image, runs);
    const auto& words = runs.GetRuns().words;
    // Two bytes to a word. The view lies in the runs and not in the image, so the loop may decode
    // over the image that they were made from.
    const std::span<const std::uint8_t> file(reinterpret_cast<const std::uint8_t*>(words.data()),
                                             words.size() * 2);
    for (auto _ : state)
        DecodeC16(file, image);
    CountPixels(state);
}
BENCHMARK(DecodeC16Image);

// What an upload of a compressed sprite begins with.
void ExpandC16Image(benchmark::State& state) {
    Bitmap image;
    FillBitmap(image);
    CompressedBitmap runs;
    EncodeC16(image, runs);
    std::vector<std::uint32_t> pixels(Side * Side);
    for (auto _ : state)
        runs.GetRGBA(pixels.data());
    CountPixels(state);
}
BENCHMARK(ExpandC16Image);

void DecodePNGImage(benchmark::State& state) {
    const std::vector<std::uint8_t> stream = EncodePNG(DrawPicture().data(), Side, Side);
    for (auto _ : state) {
        std::uint32_t width = 0, height = 0;
        benchmark::DoNotOptimize(DecodePNG(stream, width, height));
    }
    CountPixels(state);
}
BENCHMARK(DecodePNGImage);

// The same stream through libpng's rows alone.
void PlainLibpng(benchmark::State& state) {
    const std::vector<std::uint8_t> stream = EncodePNG(DrawPicture().data(), Side, Side);
    // No conversion is asked of libpng, so this counts on rows of 8-bit RGBA, 2048 bytes each.
    std::vector<std::uint8_t> pixels(Side * Side * 4);
    for (auto _ : state) {
        std::size_t at = 0;
        // libpng hands its reader a single pointer, so the data and the position in it travel as a
        // pair. Both start afresh in each iteration.
        std::pair<const std::uint8_t*, std::size_t*> source{stream.data(), &at};
        png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
        png_infop info = png_create_info_struct(png);
        png_set_read_fn(png, &source, [](png_structp p, png_bytep out, png_size_t size) {
            auto& [data, position] =
                *static_cast<std::pair<const std::uint8_t*, std::size_t*>*>(png_get_io_ptr(p));
            std::memcpy(out, data + *position, size);
            *position += size;
        });
        png_read_info(png, info);
        // Reading each row once is enough only for a picture that isn't interlaced.
        for (std::int32_t y = 0; y < Side; ++y) {
            png_read_row(png, pixels.data() + static_cast<std::size_t>(y) * Side * 4, nullptr);
        }
        png_read_end(png, nullptr);
        png_destroy_read_struct(&png, &info, nullptr);
    }
    CountPixels(state);
}
BENCHMARK(PlainLibpng);

void BuildTintTable(benchmark::State& state) {
    TintManager tint;
    // Flips between 1 and 0, so a table kept from the call before never fits the next one.
    std::int16_t red = 0;
    for (auto _ : state)
        tint.BuildTintTable(red ^= 1, 100, 200, 140, 120);
}
BENCHMARK(BuildTintTable)->Unit(benchmark::kMillisecond);

// A folder that is gone at the end.
struct Folder {
    Folder() { std::filesystem::create_directories(path); }
    ~Folder() { std::filesystem::remove_all(path); }
    std::string Write(const std::string& name, std::span<const std::uint8_t> content) const {
        // The stream is a temporary and closes at the end of this statement, so the file is
        // complete when its path is returned.
        std::ofstream(path + name, std::ios::binary) << AsText(content);
        return path + name;
    }
    // Ends in a slash because Write puts the name straight behind it. It is set before the
    // constructor's body makes the folder.
    std::string path = std::filesystem::temp_directory_path() / "vivarions-images-bench/";
};

void Get10000LoadedGalleries(benchmark::State& state) {
    const Folder folder;
    Bitmap image;
    FillBitmap(image, 20);
    std::vector<std::string> names;
    for (int i = 0; i < 100; ++i) {
        CompressedBitmap runs;
        EncodeC16(image, runs);
        const std::vector<Bitmap*> images{&runs};
        names.push_back(folder.Write("sprite" + std::to_string(i) + ".c16",
                                     EncodeSpriteFile(PixelsAre565 | ImagesAreRuns, images)));
        // Loaded before the clock runs and not released until DestroyAll, so the loop finds each
        // gallery in use already.
        SharedGallery::GetGallery(names.back());
    }
    for (auto _ : state) {
        // Each of the 100 names comes up 100 times. A result of 1 ms means 100 ns for one get and
        // its release.
        for (int i = 0; i < 10000; ++i) {
            SharedGallery::Release(
                SharedGallery::GetGallery(names[static_cast<std::size_t>(i % 100)]));
        }
    }
    SharedGallery::DestroyAll();
}
BENCHMARK(Get10000LoadedGalleries)->Unit(benchmark::kMillisecond);

// A creature of 17 parts of 150 images. Tells the longest of the steps in milliseconds.
void ComposeCreature(benchmark::State& state) {
    const Folder folder;
    Bitmap image;
    FillBitmap(image, 60);
    CompressedBitmap runs;
    EncodeC16(image, runs);
    const std::vector<Bitmap*> images(150, &runs);
    const std::string file =
        folder.Write("part.c16", EncodeSpriteFile(PixelsAre565 | ImagesAreRuns, images));
    // Sums for each step number over all iterations. There is room for 100 steps, so a gallery has
    // to be done by then.
    std::vector<double> steps(100);
    for (auto _ : state) {
        CreatureGallery gallery(folder.path, 6, "creature");
        for (std::size_t part = 0; part < CreatureGallery::PartCount; ++part)
            gallery.TakePart(part, file, MakeTintParams(90, 170, 128, 128, 128));
        bool done = false;
        // CreateGallery does a part of the work in each call and returns true when the gallery is
        // complete.
        for (std::size_t step = 0; !done; ++step) {
            const std::clock_t start = std::clock();
            done = SharedGallery::CreateGallery(gallery, "creature", 1, false);
            steps[step] += static_cast<double>(std::clock() - start) * 1000 / CLOCKS_PER_SEC;
        }
    }
    const auto longest = std::max_element(steps.begin(), steps.end());
    // The step with the largest sum, as an average: 30 ms over 10 iterations tells 3 ms. One slow
    // run is thus evened out. The step's number below counts from 0.
    state.counters["longest step"] = *longest / static_cast<double>(state.iterations());
    state.counters["its number"] = static_cast<double>(longest - steps.begin());
}
BENCHMARK(ComposeCreature)->Unit(benchmark::kMillisecond);

}  // namespace
