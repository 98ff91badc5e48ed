/*
 * Times the GPU display engine and, beside it, a bare program that sends as many quads by hand, so
 * that the engine's own share can be read from the difference. The engine's cases draw a Crowd
 * through the camera, record quads with the rendering left off the clock, or draw pictures made
 * just before. The bare program uploads its indices and its one page of pixels at the start, then
 * builds and uploads the vertices anew for each frame.
 */
#include <benchmark/benchmark.h>

#include <cstring>

#include "bench_window.h"
#include "crowd.h"
#include "display/gpu/gpu_display_engine.h"

// These need a graphics card, or SDL_VIDEO_DRIVER=x11 under xvfb-run, where the processor plays
// one: then only the proportions tell something.

namespace {

// Sizes the crowd as well as the buffers and the draw call of BareProgram, which have to agree.
constexpr int spriteCount = 5000;
constexpr int pageSide = 2048;

void DrawSpritesOnGPU(benchmark::State& state) {
    const BenchWindow window(std::make_unique<GPUDisplayEngine>());
    if (!window.isOpen) return state.SkipWithError("no graphics card");
    // One picture for all sprites against 2000 to choose from, which shows what a variety of
    // pictures costs.
    Crowd crowd(spriteCount, 1560, 1160, static_cast<int>(state.range(0)));
    MainCamera& camera = BenchWindow::OpenCamera();
    for (auto _ : state) {
        camera.Render(16, false, true);
    }
}
// The processor time is that of the whole process, so work on other threads counts too; the wall
// clock decides how many iterations run.
BENCHMARK(DrawSpritesOnGPU)
    ->ArgName("pictures")
    ->Arg(1)
    ->Arg(2000)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();

// The same quads in the same order by a program that does nothing else.
class BareProgram {
public:
    explicit BareProgram(SDL_Window* window) : window(window) {
        // If either step fails, isReady stays false and Draw must not be called, as the buffers
        // and the picture don't exist.
        if (!device.Create(window) || !pipelines.Create(device)) return;
        device.SetPresentMode(false);
        SDL_GPUBufferCreateInfo info = {SDL_GPU_BUFFERUSAGE_VERTEX,
                                        spriteCount * 4 * sizeof(QuadVertex), 0};
        vertices = {SDL_CreateGPUBuffer(device.Get(), &info), {device.Get()}};
        info = {SDL_GPU_BUFFERUSAGE_INDEX, spriteCount * 6 * sizeof(std::uint32_t), 0};
        indices = {SDL_CreateGPUBuffer(device.Get(), &info), {device.Get()}};
        // Shared by both kinds of upload and sized for the larger: 20000 vertices take more room
        // than 30000 indices of four bytes.
        transfer = device.CreateTransferBuffer(spriteCount * 4 * sizeof(QuadVertex));
        picture = device.CreateTexture({pageSide, pageSide}, false);
        // All zeros means nearest filtering in SDL.
        SDL_GPUSamplerCreateInfo nearest{};
        sampler = {SDL_CreateGPUSampler(device.Get(), &nearest), {device.Get()}};
        std::vector<std::uint32_t> corners;
        for (std::uint32_t quad = 0; quad < spriteCount; ++quad) {
            // Two triangles that share the edge from 1 to 2. Quad 1 gives 4, 5, 6, 6, 5, 7. The
            // pattern doesn't depend on positions, so one upload serves all frames.
            for (const std::uint32_t corner : {0, 1, 2, 2, 1, 3}) {
                corners.push_back(quad * 4 + corner);
            }
        }
        // Untouched memory would be read faster than any picture.
        const GPUTransferBuffer pixels = device.CreateTransferBuffer(pageSide * pageSide * 4);
        void* mapped = SDL_MapGPUTransferBuffer(device.Get(), pixels.get(), false);
        std::memset(mapped, 0xFF, pageSide * pageSide * 4);
        SDL_UnmapGPUTransferBuffer(device.Get(), pixels.get());
        SDL_GPUCommandBuffer* commands = device.BeginCommands();
        // Has to come before the copy pass below, because Upload opens a pass of its own and
        // passes can't nest.
        Upload(commands, indices.get(), corners.data(), corners.size() * sizeof(std::uint32_t));
        const SDL_GPUTextureTransferInfo from = {pixels.get(), 0, pageSide, pageSide};
        const SDL_GPUTextureRegion to = {picture.get(), 0, 0, 0, 0, 0, pageSide, pageSide, 1};
        SDL_GPUCopyPass* pass = SDL_BeginGPUCopyPass(commands);
        SDL_UploadToGPUTexture(pass, &from, &to, false);
        SDL_EndGPUCopyPass(pass);
        SDL_SubmitGPUCommandBuffer(commands);
        isReady = true;
    }

    // Pictures stand on the page in the order of their numbers.
    void Draw(const Crowd& crowd, const std::vector<int>& pictures) {
        // 2048 / 40 gives 51 columns, and as many rows, so the page holds 2601 pictures. Picture
        // 1999 stands in column 10 of row 39, at 10 * 40 / 2048 = 0.195 from the left and 0.762
        // from the top.
        constexpr int columns = pageSide / spriteSide;
        constexpr float part = static_cast<float>(spriteSide) / pageSide;
        // Keeps its memory, so frames after the first need no new allocation.
        corners.clear();
        for (std::size_t i = 0; i < pictures.size(); ++i) {
            // The n-th picture goes to the n-th sprite, so there may not be more pictures than
            // sprites.
            const auto& sprite = crowd.sprites[i];
            const float left = static_cast<float>(pictures[i] % columns) * part;
            const float top = static_cast<float>(pictures[i] / columns) * part;
            const auto x = static_cast<float>(sprite->Bounds().left);
            const auto y = static_cast<float>(sprite->Bounds().top);
            for (int corner = 0; corner < 4; ++corner) {
                // Bit 0 of the corner means right and bit 1 means bottom, the numbering that the
                // indices count on: corner 2 is bottom left.
                const auto u = static_cast<float>(corner & 1), v = static_cast<float>(corner >> 1);
                // Position and place on the page differ by corner; the last four values, the
                // bounds of the picture on the page, are equal at all four.
                corners.push_back({x + u * spriteSide,
                                   y + v * spriteSide,
                                   left + u * part,
                                   top + v * part,
                                   0xFFFFFFFF,
                                   0,
                                   0,
                                   {0, 0},
                                   left,
                                   top,
                                   left + part,
                                   top + part});
            }
        }
        SDL_GPUCommandBuffer* commands = device.BeginCommands();
        // Copies aren't allowed inside a render pass, so the vertices go up before it begins.
        Upload(commands, vertices.get(), corners.data(), corners.size() * sizeof(QuadVertex));
        SDL_GPUColorTargetInfo target{};
        std::uint32_t width = 0, height = 0;
        // May wait for the window to have an image free, and that wait is part of the real time.
        // It also tells the size that goes into the uniforms below.
        SDL_WaitAndAcquireGPUSwapchainTexture(commands, window, &target.texture, &width, &height);
        // The other fields stay zero, which in SDL means clearing to transparent black and storing
        // the result.
        target.load_op = SDL_GPU_LOADOP_CLEAR;
        SDL_GPURenderPass* pass = SDL_BeginGPURenderPass(commands, &target, 1, nullptr);
        const SDL_GPUBufferBinding vertexBinding = {vertices.get(), 0};
        const SDL_GPUBufferBinding indexBinding = {indices.get(), 0};
        const SDL_GPUTextureSamplerBinding pictureBinding = {picture.get(), sampler.get()};
        // A pipeline is tied to the format of its target, hence the window's format in the
        // request.
        SDL_BindGPUGraphicsPipeline(
            pass, pipelines.Get(PipelineKind::Sprite, BlendMode::Blend, device.GetWindowFormat()));
        SDL_BindGPUVertexBuffers(pass, 0, &vertexBinding, 1);
        SDL_BindGPUIndexBuffer(pass, &indexBinding, SDL_GPU_INDEXELEMENTSIZE_32BIT);
        SDL_BindGPUFragmentSamplers(pass, 0, &pictureBinding, 1);
        const float place[] = {1, 1, 0, 0, static_cast<float>(width), static_cast<float>(height),
                               0, 0};
        SDL_PushGPUVertexUniformData(commands, 0, place, sizeof place);
        // The other 260 numbers are zero, but the whole block of 1056 bytes is pushed.
        const std::array<float, 264> numbers = {1.0f / pageSide, 1.0f / pageSide, pageSide,
                                                pageSide};
        SDL_PushGPUFragmentUniformData(commands, 0, numbers.data(), sizeof numbers);
        // One call draws all 5000 quads, since they share a page and nothing has to be bound
        // between them. The count is fixed, so the caller has to pass exactly spriteCount
        // pictures.
        SDL_DrawGPUIndexedPrimitives(pass, spriteCount * 6, 1, 0, 0, 0);
        SDL_EndGPURenderPass(pass);
        SDL_SubmitGPUCommandBuffer(commands);
    }

    bool isReady = false;

private:
    // Records a copy into the command buffer; it takes place once the caller submits. No pass may
    // be open on the commands, and the size has to fit both the transfer buffer and the target.
    void Upload(SDL_GPUCommandBuffer* commands, SDL_GPUBuffer* to, const void* data,
                std::size_t size) {
        // Cycling gives other memory if an earlier upload is still in use. Without it the
        // constructor's indices or the last frame's vertices could be overwritten before the card
        // has read them.
        void* mapped = SDL_MapGPUTransferBuffer(device.Get(), transfer.get(), true);
        std::memcpy(mapped, data, size);
        SDL_UnmapGPUTransferBuffer(device.Get(), transfer.get());
        const SDL_GPUTransferBufferLocation from = {transfer.get(), 0};
        const SDL_GPUBufferRegion region = {to, 0, static_cast<std::uint32_t>(size)};
        SDL_GPUCopyPass* pass = SDL_BeginGPUCopyPass(commands);
        // The target cycles too, so a frame still being drawn keeps its own vertices.
        SDL_UploadToGPUBuffer(pass, &from, &region, true);
        SDL_EndGPUCopyPass(pass);
    }

    // Borrowed: the caller destroys it, after this object.
    SDL_Window* window;
    // Stands before all that is made from it and so is destroyed last; the deleters of buffers and
    // sampler hold its handle.
    GPUDevice device;
    GPUPipelines pipelines;
    GPUBuffer vertices, indices;
    GPUTransferBuffer transfer;
    GPUTexture picture;
    GPUSampler sampler;
    std::vector<QuadVertex> corners;
};

void DrawSameQuadsByHand(benchmark::State& state) {
    SDL_Init(SDL_INIT_VIDEO);
    SDL_Window* window = SDL_CreateWindow("", 1600, 1200, 0);
    {
        // The inner block ends the program, and its device with it, before the window is destroyed
        // and SDL quits.
        BareProgram program(window);
        if (!program.isReady) return state.SkipWithError("no graphics card");
        // One bitmap is enough, because Draw reads only the bounds of the sprites.
        const Crowd crowd(spriteCount, 1560, 1160, 1);
        std::mt19937 random(2);
        std::vector<int> pictures;
        for (int i = 0; i < spriteCount; ++i) {
            pictures.push_back(static_cast<int>(random() % static_cast<unsigned>(state.range(0))));
        }
        for (auto _ : state) {
            program.Draw(crowd, pictures);
        }
    }
    SDL_DestroyWindow(window);
    SDL_Quit();
}
BENCHMARK(DrawSameQuadsByHand)
    ->ArgName("pictures")
    ->Arg(1)
    ->Arg(2000)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();

// From the call to the list of what goes to the card.
void RecordQuads(benchmark::State& state) {
    const BenchWindow window(std::make_unique<GPUDisplayEngine>());
    if (!window.isOpen) return state.SkipWithError("no graphics card");
    Crowd crowd(spriteCount, 1560, 1160);
    DisplayEngine& engine = DisplayEngine::Instance();
    // Gathered beforehand, so that the timed loop doesn't have to go through the sprites.
    std::vector<std::pair<Point, Bitmap*>> pictures;
    for (const auto& sprite : crowd.sprites) {
        pictures.push_back({{sprite->Bounds().left, sprite->Bounds().top}, sprite->GetBitmap()});
    }
    for (auto _ : state) {
        for (const auto& [position, bitmap] : pictures) {
            engine.DrawImageWithOptions(position, *bitmap, {});
        }
        // Each batch is rendered with the clock stopped, which leaves only the recording in the
        // result.
        state.PauseTiming();
        engine.RenderFrame(nullptr);
        state.ResumeTiming();
    }
    // Iterations times 5000 over the time, turned upside down, is the seconds for one quad: a pass
    // of 1 ms gives 200 ns.
    state.counters["per quad"] = benchmark::Counter(
        spriteCount, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}
BENCHMARK(RecordQuads)->Unit(benchmark::kMicrosecond)->Iterations(50);

// When a crowd turns round, all its pictures are new at once. Beside it, the same frame again.
void DrawNewPictures(benchmark::State& state) {
    const BenchWindow window(std::make_unique<GPUDisplayEngine>());
    if (!window.isOpen) return state.SkipWithError("no graphics card");
    MainCamera& camera = BenchWindow::OpenCamera();
    for (auto _ : state) {
        state.PauseTiming();
        // Made anew in each iteration, off the clock. The sprites pick among 1000 bitmaps with
        // repeats, so about 632 different ones appear.
        Crowd crowd(1000, 1560, 1160, 1000);
        // With 0 the pictures are drawn once off the clock, and the timed frame repeats them; with
        // 1 the timed frame is their first.
        if (state.range(0) == 0) camera.Render(16, false, true);
        state.ResumeTiming();
        camera.Render(16, false, true);
        state.PauseTiming();
        // Emptied while the clock stands, or the destructor would do this work in timed code at
        // the end of the iteration. Sprites go first, as they point to the bitmaps.
        crowd.sprites.clear();
        crowd.bitmaps.clear();
        state.ResumeTiming();
    }
}
BENCHMARK(DrawNewPictures)
    ->ArgName("new")
    ->Arg(0)
    ->Arg(1)
    ->Iterations(30)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();

}  // namespace
