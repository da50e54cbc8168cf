#pragma once
#include <functional>

#include "app/interface/panels/CreatorUI.h"
#include "app/making/panels/CreatorEdit.h"

class RuntimeMadeObject;

namespace Quelt::Creator {

// The list of unfinished things in a space, and the way into play and back. Each feature says what it misses:
//
//   QueltSceneCheck::Add({.icon = "route", .lineKey = "check.path.noStops", .find = &PathsWithoutStops});
class QueltSceneCheck {
 public:
  struct Unfinished {
    std::string name;
    Ref<RuntimeMadeObject> element;  // that one goes to, to finish it
    std::string tab = {};            // of its panel, where that is done
    std::string lineKey = {};        // in place of the rule's
    Action<> show = {};              // opens what is no element
  };
  struct Rule {
    std::string icon, lineKey;
    std::function<std::vector<Unfinished>()> find;
    bool isFault = true;  // else it can stay so, and is named below the others
  };
  struct Problem : Unfinished {
    std::string icon;
  };
  static void Add(Rule rule);                            // one with the same line takes the place of the first
  static std::vector<Problem> Find(bool faults = true);  // by rule
  static void Open();
  static void LookAgain();  // somebody knows more now

  // ---- trying it out, as somebody who comes in
  static void Try();
  static void BackToEditing();
  static void StartFrom(CreatorEdit::Spot place) { start_ = place; }
  static const std::optional<CreatorEdit::Spot>& Start() { return start_.Get(); }  // none: at the entrance
  // The activity is to begin anew, or to be as it was made.
  static inline PerRun<Event<>> Begins;

  static void Boot();  // its buttons, in the card of the creator's tools

 private:
  static inline PerRun<std::optional<CreatorEdit::Spot>> start_;  // of this scene
};

}  // namespace Quelt::Creator
