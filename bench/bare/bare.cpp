// The least that a program with a picture does: what the game's start is compared with.

#include <SDL3/SDL.h>
#include <SDL3/SDL_main.h>

int main(int, char**) {
    SDL_Window* window = nullptr;
    SDL_Renderer* renderer = nullptr;
    if (!SDL_Init(SDL_INIT_VIDEO) ||
        !SDL_CreateWindowAndRenderer("Bare", 800, 600, 0, &window, &renderer)) {
        return 1;
    }
    SDL_SetRenderDrawColor(renderer, 40, 80, 120, 255);
    SDL_RenderClear(renderer);
    SDL_RenderPresent(renderer);
    SDL_Log("first frame");
    return 0;
}
