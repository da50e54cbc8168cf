#pragma once
#include <string>
#include <string_view>

#include "engine/scene/Node.h"

// Scripts show, hide, write or move things for one person alone, and only that person's device knows it. The person's
// values in the room keep a copy: if the program crashes, the things are so again on return. What the room was told
// later of a thing counts more.
//
//   EffectsForOne::Add("visible", &ShownAt);             // when the room was told last, by its clock
//   EffectsForOne::Keep("visible", thing, "", payload);  // wherever the effect is applied
class EffectsForOne {
 public:
  using ToldAt = uint64_t (*)(const Node& thing);
  static void Add(std::string_view effect, ToldAt toldAt);
  // With the side of the thing that it changes, if the effect has several. Without a payload: no longer.
  static void Keep(std::string_view effect, const Node& thing, std::string_view side, const std::string& payload);
  static void Boot();
};
