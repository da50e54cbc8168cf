/*
 * Asks SDL for the user's first language and hands web links to it.
 */
#include "engine/scene/System.h"

#include <SDL.h>

#include "base/Text.h"

std::string System::Language() {
  SDL_Locale* all = SDL_GetPreferredLocales();
  std::string first = all && all->language ? all->language : "en";
  SDL_free(all);
  return first;
}

bool System::OpenLink(std::string_view link) {
  // Eight characters hold the longer of the two prefixes; a shorter link is taken whole.
  const std::string scheme = Text::Lower(link.substr(0, 8));  // phones begin it with a capital
  bool web = scheme.starts_with("https://") || scheme.starts_with("http://");
  return web && SDL_OpenURL(std::string(link).c_str()) == 0;
}
