// What any SDL2 program needs at the least: shows an empty window and tells so in the file that it is given, in the words of
// the navigation program.
#include <SDL.h>

#include <cstdio>

int main(int, char** words) {
  if (SDL_Init(SDL_INIT_VIDEO) != 0) return 1;
  SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0");
  SDL_Window* window =
      SDL_CreateWindow("empty", SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, 1000, 600, SDL_WINDOW_RESIZABLE);
  SDL_GetWindowSurface(window);
  SDL_UpdateWindowSurface(window);
  std::FILE* file = std::fopen(words[1], "w");
  std::fputs("InitFinished\n", file);
  std::fclose(file);
  for (SDL_Event event; SDL_WaitEvent(&event) && event.type != SDL_QUIT;) continue;
}
