/*
 * Draws the steps of a change between two views. KeepSnapshot copies the snapshot as the old or
 * the new view, and DrawTransitionStep puts pieces of these copies and of an image together in the
 * snapshot. Each step overwrites the snapshot, so the copies have to be taken first. DrawColumns
 * stands apart and draws the left part of a bitmap.
 */
#include "display/gpu/gpu_display_engine.h"
#include "images/bitmap.h"
#include "images/pixel.h"

namespace {

using Piece = TransitionStep::Piece;

}  // namespace

bool GPUDisplayEngine::KeepSnapshot(Piece::Picture as) {
    RenderTexture& copy = as == Piece::OldView ? oldFrame : newFrame;
    if (!device.Fit(copy, snapshot.size)) return false;
    const DrawState previous = GetState();
    BindPicture(copy);
    Quad quad;
    quad.region = snapshot.GetRegion();
    quad.to = {0, 0, static_cast<float>(copy.size.x), static_cast<float>(copy.size.y)};
    // Replaces what the copy held before, alpha included.
    quad.blend = BlendMode::Opaque;
    batcher.Add(quad);
    SetState(previous);
    return true;
}

void GPUDisplayEngine::ForgetSnapshots(bool butTheSnapshot) {
    if (!butTheSnapshot) snapshot = {};
    oldFrame = {};
    newFrame = {};
}

void GPUDisplayEngine::DrawTransitionStep(const TransitionStep& step) {
    BindPicture(snapshot);
    Clear();
    for (const Piece& piece : step.pieces) {
        Quad quad;
        quad.region = piece.picture == Piece::OldView   ? oldFrame.GetRegion()
                      : piece.picture == Piece::NewView ? newFrame.GetRegion()
                                                        : textures.Find(*step.image);
        const bool isImage = piece.picture == Piece::Image;
        const Point size = isImage ? Point{step.image->width, step.image->height} : snapshot.size;
        const auto width = static_cast<float>(size.x), height = static_cast<float>(size.y);
        const FloatRect& from = piece.from;
        // Pieces are given in pixels of their source: x 160 in a view 640 wide becomes 0.25. An
        // image is measured by its own size.
        quad.part = {from.x / width, from.y / height, from.width / width, from.height / height};
        quad.to = piece.to;
        quad.blend = isImage ? BlendMode::Blend : BlendMode::Opaque;
        if (piece.to.width != from.width) quad.filter = settings.scaleMethod;
        // A piece may have shrunk to nothing in this step.
        if (piece.to.width > 0 && piece.to.height > 0) batcher.Add(quad);
    }
    // Comes last, so that it covers the pieces.
    FillBlack(step.black);
}

void GPUDisplayEngine::DrawColumns(Bitmap& bitmap, int columns) {
    Quad quad;
    quad.region = textures.Find(bitmap);
    // 80 columns of a bitmap 320 wide take 0.25 of it and are drawn 80 wide, so the picture is cut
    // off and not squeezed.
    quad.part.width = static_cast<float>(columns) / static_cast<float>(bitmap.width);
    quad.to = {static_cast<float>(bitmap.position.x), static_cast<float>(bitmap.position.y),
               static_cast<float>(columns), static_cast<float>(bitmap.height)};
    quad.filter = filter;
    batcher.Add(quad);
}
