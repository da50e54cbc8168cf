#pragma once
#include <functional>

#include "base/NamedList.h"
#include "base/PerRun.h"

namespace Quelt::Creator {

// From when on players may read a document of the scene's knowledge bases: always, or once something has happened, as
// "clue:knife" says. Features add what that can be, and whoever makes the scene chooses.
class RevealRules {
 public:
  struct Choice {
    std::string rule, words;
  };
  struct Kind {
    std::string id;                             // its rules begin with it and a colon
    std::function<std::vector<Choice>()> all;   // what one can choose in this scene
    std::function<bool(std::string_view)> met;  // by the player here: what stands behind the colon
  };
  static inline PerRun<NamedList<Kind>> Kinds;

  static std::vector<Choice> All();                     // "always" comes first
  static std::string Of(const std::string& reference);  // empty: always
  static void Set(const std::string& reference, const std::string& rule);
  static bool Met(std::string_view rule);            // also one that nobody knows
  static bool Allows(const std::string& reference);  // what was given to the player can always be read
};

}  // namespace Quelt::Creator
