#include "engine/scene/System.h"

#include <SDL.h>

std::string System::Language() {
  SDL_Locale* all = SDL_GetPreferredLocales();
  std::string first = all && all->language ? all->language : "en";
  SDL_free(all);
  return first;
}

bool System::OpenLink(std::string_view link) {
  bool web = link.starts_with("https://") || link.starts_with("http://");
  return web && SDL_OpenURL(std::string(link).c_str()) == 0;
}
