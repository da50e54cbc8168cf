/*
 * Passes text through SDL's clipboard while its video is up, and otherwise keeps it in one string
 * here.
 */
#include "engine/input/Clipboard.h"

#include <SDL.h>

#include "base/PerRun.h"
#include "base/Text.h"

namespace {
PerRun<std::string> own;
}

bool Clipboard::Write(const std::string& text, std::string* reason) {
  if (!SDL_WasInit(SDL_INIT_VIDEO)) {
    own = text;
    return true;
  }
  if (SDL_SetClipboardText(text.c_str()) == 0) return true;
  if (reason) *reason = SDL_GetError();
  return false;
}

std::string Clipboard::Read() {
  if (!SDL_WasInit(SDL_INIT_VIDEO)) return own.Get();
  char* text = SDL_GetClipboardText();
  // Null reads as empty; the copy comes before SDL_free.
  std::string copy = Text::Repaired(text ? text : "");
  SDL_free(text);
  return copy;
}
