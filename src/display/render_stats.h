#pragma once

// What frames take. The sums of a second or so are printed as averages, then begin anew.
struct RenderStats {
    // After each frame. Engines that count their passes have a line of their own.
    void PrintWhenDue();

    double frames = 0;
    double frameMs = 0;
    double presentMs = 0;

    // What there was to draw
    double tiles = 0;
    double visible = 0;
    double drawn = 0;
    double targetViews = 0;
    double effects = 0;

    // What the graphics card was told
    double passes = 0;
    double batches = 0;
    double draws = 0;

    // Textures
    double created = 0;
    double uploaded = 0;  // again
    double uploadedBytes = 0;
    double prepareMs = 0;
    double uploadMs = 0;
};
