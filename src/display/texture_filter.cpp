#include "display/texture_filter.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>

namespace {

bool IsOpaque(std::uint32_t pixel) {
    return pixel > 0xFFFFFF;
}

int Channel(std::uint32_t pixel, int index) {
    return static_cast<int>(pixel >> (8 * index) & 0xFF);
}

int Brightest(std::uint32_t pixel) {
    return std::max({Channel(pixel, 0), Channel(pixel, 1), Channel(pixel, 2)});
}

// The colour that looks, half transparent, as bright as half of the pixels in the given colour do.
std::uint8_t ForHalf(int channel) {
    static const std::array<std::uint8_t, 256> table = [] {
        std::array<std::uint8_t, 256> t{};
        for (std::size_t i = 0; i < t.size(); ++i) {
            const double c = static_cast<double>(i) / 255;
            const double light = c <= 0.04045 ? c / 12.92 : std::pow((c + 0.055) / 1.055, 2.4);
            const double half = light * 0.5;
            const double encoded =
                half <= 0.0031308 ? half * 12.92 : 1.055 * std::pow(half, 1 / 2.4) - 0.055;
            t[i] = static_cast<std::uint8_t>(std::clamp(2 * encoded * 255 + 0.5, 0.0, 255.0));
        }
        return t;
    }();
    return table[static_cast<std::size_t>(channel)];
}

// Calls visit(index) for every pixel next to one: four sides, inside the image.
template <class Visit>
void ForEachSide(int x, int y, int width, int height, Visit visit) {
    const int index = y * width + x;
    if (x > 0) visit(index - 1);
    if (x + 1 < width) visit(index + 1);
    if (y > 0) visit(index - width);
    if (y + 1 < height) visit(index + width);
}

template <class Visit>
void ForEachNeighbour(int x, int y, int width, int height, Visit visit) {
    for (int dy = -1; dy <= 1; ++dy) {
        for (int dx = -1; dx <= 1; ++dx) {
            const int nx = x + dx, ny = y + dy;
            if ((dx == 0 && dy == 0) || nx < 0 || ny < 0 || nx >= width || ny >= height) continue;
            visit(ny * width + nx, dx, dy);
        }
    }
}

int WordsIn(int width) {
    return (width + 63) / 64;
}

// The bits of a row's word that stand for pixels.
std::uint64_t PixelsInWord(int word, int width) {
    const int count = width - word * 64;
    return count >= 64 ? ~std::uint64_t{0} : (std::uint64_t{1} << count) - 1;
}

}  // namespace

void TextureFilter::FindOpaque(const std::vector<std::uint32_t>& pixels, int width, int height) {
    const int words = WordsIn(width);
    opaque.assign(static_cast<std::size_t>(words) * static_cast<std::size_t>(height), 0);
    const std::uint32_t* pixel = pixels.data();
    for (int y = 0; y < height; ++y) {
        std::uint64_t* row = &opaque[static_cast<std::size_t>(y) * static_cast<std::size_t>(words)];
        for (int x = 0; x < width; ++x, ++pixel) {
            row[x / 64] |= static_cast<std::uint64_t>(IsOpaque(*pixel)) << (x % 64);
        }
    }
}

// A pixel counts as dithered when at least three of its four sides differ from it in opacity.
void TextureFilter::FindDithering(const std::vector<std::uint32_t>& pixels, int width, int height) {
    FindOpaque(pixels, width, height);
    dithered.assign(opaque.size(), 0);
    const int words = WordsIn(width);
    const std::uint64_t lastWord = PixelsInWord(words - 1, width);
    for (int y = 0; y < height; ++y) {
        const std::size_t start = static_cast<std::size_t>(y) * static_cast<std::size_t>(words);
        for (int w = 0; w < words; ++w) {
            const std::size_t i = start + static_cast<std::size_t>(w);
            const std::uint64_t here = opaque[i];
            const std::uint64_t inside = PixelsInWord(w, width);
            const std::uint64_t fromLeft = w > 0 ? opaque[i - 1] >> 63 : here & 1;
            const std::uint64_t fromRight = w < words - 1 ? opaque[i + 1] << 63 : 0;
            const std::uint64_t hasRight = w < words - 1 ? ~std::uint64_t{0} : lastWord >> 1;
            const std::uint64_t left = here ^ (here << 1 | fromLeft);
            const std::uint64_t right = (here ^ (here >> 1 | fromRight)) & hasRight;
            const std::uint64_t above =
                y > 0 ? here ^ opaque[i - static_cast<std::size_t>(words)] : 0;
            const std::uint64_t below =
                y + 1 < height ? here ^ opaque[i + static_cast<std::size_t>(words)] : 0;
            dithered[i] =
                inside & ((left & right & (above | below)) | (above & below & (left | right)));
        }
    }
}

// A twentieth of the image, or two blocks with a quarter of theirs.
bool TextureFilter::IsDithered(int width, int height) const {
    constexpr int blockSide = 32;
    const int words = WordsIn(width);
    const int blocksAcross = (width + blockSide - 1) / blockSide;
    std::int64_t total = 0;
    int denseBlocks = 0;
    for (int top = 0; top < height; top += blockSide) {
        const int bottom = std::min(top + blockSide, height);
        for (int block = 0; block < blocksAcross; ++block) {
            int count = 0;
            for (int y = top; y < bottom; ++y) {
                const std::uint64_t word =
                    dithered[static_cast<std::size_t>(y * words + block / 2)];
                count += std::popcount(static_cast<std::uint32_t>(word >> (block % 2 * 32)));
            }
            const int area = (bottom - top) * std::min(blockSide, width - block * blockSide);
            if (area >= 256 && count * 4 >= area) ++denseBlocks;
            total += count;
        }
    }
    return total * 20 >= std::int64_t{width} * height || denseBlocks >= 2;
}

bool TextureFilter::Undither(std::vector<std::uint32_t>& pixels, int width, int height,
                             Dithering dithering) {
    if (width <= 2 || height <= 2 ||
        pixels.size() < static_cast<std::size_t>(width) * static_cast<std::size_t>(height)) {
        return false;
    }
    FindDithering(pixels, width, height);
    if (dithering == Dithering::Unknown && !IsDithered(width, height)) return false;

    original = pixels;
    constexpr std::uint32_t half = 0x80u << 24;
    const int words = WordsIn(width);
    for (int y = 0; y < height; ++y) {
        for (int w = 0; w < words; ++w) {
            std::uint64_t left = dithered[static_cast<std::size_t>(y * words + w)];
            for (; left != 0; left &= left - 1) {
                const int x = w * 64 + std::countr_zero(left);
                int sums[3] = {}, count = 0;
                const auto add = [&](std::uint32_t pixel) {
                    if (!IsOpaque(pixel)) return;
                    ++count;
                    for (int c = 0; c < 3; ++c) {
                        sums[c] += Channel(pixel, c);
                    }
                };
                const auto index = static_cast<std::size_t>(y * width + x);
                if (IsOpaque(original[index])) {
                    add(original[index]);
                } else {
                    ForEachSide(x, y, width, height,
                                [&](int side) { add(original[static_cast<std::size_t>(side)]); });
                }
                if (count == 0) continue;
                std::uint32_t colour = half;
                for (int c = 0; c < 3; ++c) {
                    colour |= static_cast<std::uint32_t>(ForHalf(sums[c] / count)) << (8 * c);
                }
                pixels[index] = colour;
            }
        }
    }
    return true;
}

// Finds the transparent pixels that hang together with the image's border.
void TextureFilter::MarkOutside(int width, int height) {
    outside.assign(original.size(), 0);
    queue.clear();
    const auto mark = [&](int index) {
        std::uint8_t& marked = outside[static_cast<std::size_t>(index)];
        if (marked || IsOpaque(original[static_cast<std::size_t>(index)])) return;
        marked = 1;
        queue.push_back(index);
    };
    for (int x = 0; x < width; ++x) {
        mark(x);
        mark((height - 1) * width + x);
    }
    for (int y = 0; y < height; ++y) {
        mark(y * width);
        mark(y * width + width - 1);
    }
    for (std::size_t next = 0; next < queue.size(); ++next) {
        const int index = queue[next];
        ForEachSide(index % width, index / width, width, height, mark);
    }
}

void TextureFilter::Defringe(std::vector<std::uint32_t>& pixels, int width, int height) {
    if (width < 1 || height < 1 ||
        pixels.size() < static_cast<std::size_t>(width) * static_cast<std::size_t>(height)) {
        return;
    }
    original = pixels;
    MarkOutside(width, height);
    if (queue.empty()) return;

    const auto pixelAt = [&](int x, int y) -> std::uint32_t {
        if (x < 0 || y < 0 || x >= width || y >= height) return 0;
        return original[static_cast<std::size_t>(y * width + x)];
    };
    // Whether the dark pixel may be the bright one, seen against black.
    const auto isShadeOf = [](std::uint32_t dark, int brightness, std::uint32_t bright) {
        const int full = Brightest(bright);
        if (full <= std::max(brightness, 63) ||
            static_cast<float>(brightness) / static_cast<float>(full) >= 0.65f) {
            return false;
        }
        for (int c = 0; c < 3; ++c) {
            const int shaded = (Channel(bright, c) * brightness + full / 2) / full;
            if (std::abs(shaded - Channel(dark, c)) > 14) return false;
        }
        return true;
    };

    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            const auto index = static_cast<std::size_t>(y * width + x);
            const std::uint32_t pixel = original[index];
            const int brightness = Brightest(pixel);
            if (!IsOpaque(pixel) || brightness <= 5) continue;
            int best = 0;
            ForEachNeighbour(x, y, width, height, [&](int neighbour, int dx, int dy) {
                if (!outside[static_cast<std::size_t>(neighbour)]) return;
                // Away from the background, and a step to either side.
                for (int depth = 1; depth <= 2; ++depth) {
                    const int ix = x - depth * dx, iy = y - depth * dy;
                    if (ix < 0 || iy < 0 || ix >= width || iy >= height) continue;
                    for (int side = -1; side <= 1; ++side) {
                        const std::uint32_t inner = pixelAt(ix - side * dy, iy + side * dx);
                        if (IsOpaque(inner) && isShadeOf(pixel, brightness, inner)) {
                            best = std::max(best, Brightest(inner));
                        }
                    }
                }
            });
            if (best == 0) continue;
            const float ratio = static_cast<float>(brightness) / static_cast<float>(best);
            std::uint32_t lit = std::max(static_cast<std::uint32_t>(ratio * 255 + 0.5f), 1u) << 24;
            for (int c = 0; c < 3; ++c) {
                const float channel = static_cast<float>(Channel(pixel, c)) * (1 / ratio) + 0.5f;
                lit |= static_cast<std::uint32_t>(std::min(channel, 255.0f)) << (8 * c);
            }
            pixels[index] = lit;
        }
    }
}

void TextureFilter::SpreadColours(std::vector<std::uint32_t>& pixels, int width, int height) {
    FindOpaque(pixels, width, height);
    const int words = WordsIn(width);
    // The opaque pixels of a word, or of those above and below.
    const auto nearby = [&](int x, int y) {
        std::uint64_t found = 0;
        for (int row = std::max(y - 1, 0); x >= 0 && x < words && row < std::min(y + 2, height);
             ++row) {
            found |= opaque[static_cast<std::size_t>(row * words + x)];
        }
        return found;
    };
    for (int y = 0; y < height; ++y) {
        for (int w = 0; w < words; ++w) {
            const std::uint64_t here = nearby(w, y);
            std::uint64_t left =
                here | here << 1 | here >> 1 | nearby(w - 1, y) >> 63 | nearby(w + 1, y) << 63;
            left &= ~opaque[static_cast<std::size_t>(y * words + w)] & PixelsInWord(w, width);
            for (; left != 0; left &= left - 1) {
                const int x = w * 64 + std::countr_zero(left);
                std::uint32_t sums[3] = {}, weight = 0;
                ForEachNeighbour(x, y, width, height, [&](int neighbour, int, int) {
                    const std::uint32_t pixel = pixels[static_cast<std::size_t>(neighbour)];
                    const std::uint32_t alpha = pixel >> 24;
                    weight += alpha;
                    for (int c = 0; c < 3; ++c) {
                        sums[c] += static_cast<std::uint32_t>(Channel(pixel, c)) * alpha;
                    }
                });
                std::uint32_t colour = 0;
                for (int c = 0; c < 3; ++c) {
                    colour |= (sums[c] + weight / 2) / weight << (8 * c);
                }
                pixels[static_cast<std::size_t>(y * width + x)] = colour;
            }
        }
    }
}
