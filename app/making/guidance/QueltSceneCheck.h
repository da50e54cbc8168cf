#pragma once
#include <functional>

#include "app/interface/panels/CreatorUI.h"

class RuntimeMadeObject;

namespace Quelt::Creator {

// What isn't finished yet in a space, and the way into play and back. Each feature says what it misses:
//
//   QueltSceneCheck::Add({.icon = "route", .lineKey = "check.path.noStops", .find = &PathsWithoutStops});
class QueltSceneCheck {
 public:
  struct Unfinished {
    std::string name;
    Ref<RuntimeMadeObject> element;  // that one goes to, to finish it
    std::string lineKey = {};        // in place of the rule's
    Action<> show = {};              // opens what is no element
  };
  struct Rule {
    std::string icon, lineKey;
    std::function<std::vector<Unfinished>()> find;
  };
  struct Problem : Unfinished {
    std::string icon;
  };
  static void Add(Rule rule);          // one with the same line takes the place of the first
  static std::vector<Problem> Find();  // by rule
  static void Open();
  static void Try();  // as people will see it
  static void BackToEditing();
  static void Boot();  // its buttons, in the card of the creator's tools
};

}  // namespace Quelt::Creator
