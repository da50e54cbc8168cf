#include "engine/scene/System.h"

#include <SDL.h>

std::string System::Language() {
  SDL_Locale* all = SDL_GetPreferredLocales();
  std::string first = all && all->language ? all->language : "en";
  SDL_free(all);
  return first;
}
