/*
 * Translates between layer names and numbers by a fixed table, in which a name's place is its
 * number. Masks are built from it, so Default and UI give 1 + 16 = 17.
 */
#include "engine/scene/Layers.h"

namespace {
constexpr std::string_view Names[32] = {
    "Default",         "",       "Ignore Raycast", "",    "UI",      "", "Grabbable", "LocalAvatarBody",
    "LocalAvatarHead", "Player", "ChatBot",        "Map", "NotInMap"};
}

int Layers::Number(std::string_view name) {
  for (int number = 0; number < 32; ++number) {
    // Entries that the table doesn't fill are empty, so an empty name would match one of them.
    if (!name.empty() && Names[number] == name) return number;
  }
  return -1;
}

std::string_view Layers::Name(int number) { return number >= 0 && number < 32 ? Names[number] : ""; }

uint32_t Layers::Mask(std::initializer_list<std::string_view> names) {
  uint32_t mask = 0;
  for (std::string_view name : names) {
    if (int number = Number(name); number >= 0) mask |= 1u << number;
  }
  return mask;
}
