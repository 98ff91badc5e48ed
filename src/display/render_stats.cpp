#include "display/render_stats.h"

#include <cstdio>

void RenderStats::PrintWhenDue() {
    constexpr double period = 60;
    if (frames < period) return;
    const auto average = [this](double total) { return total / frames; };
    const double frame = average(frameMs);
    std::fprintf(stderr,
                 "[render-stats] render/s=%.1f frame=%.2fms present=%.2fms | bg-tiles=%.0f "
                 "obj-vis=%.0f obj-drawn=%.0f remote-cams=%.2f | ",
                 frame > 0 ? 1000 / frame : 0, frame, average(presentMs), average(tiles),
                 average(visible), average(drawn), average(targetViews));
    if (passes > 0) {
        std::fprintf(stderr, "passes=%.1f batches=%.1f draws=%.1f | ", average(passes),
                     average(batches), average(draws));
    }
    std::fprintf(stderr, "tex-create=%.2f tex-reupload=%.1f tex-upload=%.0fKB ", average(created),
                 average(uploaded), average(uploadedBytes) / 1024);
    if (passes > 0) {
        std::fprintf(stderr, "prep=%.2fms", average(prepareMs));
    } else {
        std::fprintf(stderr, "| tex-prep=%.2fms tex-up=%.2fms", average(prepareMs),
                     average(uploadMs));
    }
    std::fprintf(stderr, " | fx-extra=%.1f\n", average(effects));
    std::fflush(stderr);
    *this = {};
}
