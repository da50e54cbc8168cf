/*
 * A fixed table that pairs the text key for each look's name with the program's own avatar link,
 * which OrDefault lets through unchanged.
 */
#pragma once
#include <array>
#include <string_view>

// Ready-made looks that people can give to characters.
struct QueltAvatarService {
  struct Preset {
    std::string_view NameKey, Url;
  };
  static constexpr std::array<Preset, 3> Presets{{{"npc.look.nirk", "quelt:visitor/48"},
                                                  {"npc.look.nova", "quelt:visitor/76"},
                                                  {"npc.look.classic", "quelt:visitor"}}};
};
