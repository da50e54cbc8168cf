#pragma once
#include "app/older/events/QueltEventTrigger.h"

namespace Quelt::Creator {

// Triggers, effects and conditions of events as people read them.
class OlderEventWords {
 public:
  static std::string Trigger(std::string_view name);
  static std::string Group(const std::string& name);
  static std::string Step(const DoubleTarget& step) { return Step(step.isEvent, step.kind); }
  static std::string Step(bool isEvent, std::string_view kind);
  static std::string FirstStep(const QueltEventTrigger& event);  // empty where there is none
};

// Which elements a step can have as its target, and what else it wants to know.
class EventTargets {
 public:
  struct Choice {
    std::string id, words;  // of the backend; as scripts call it too
  };
  enum class Extra : uint8_t { None, Parent, Animation, Value };
  static Extra ExtraOf(bool isEvent, std::string_view kind);
  static std::vector<Choice> List(bool isEvent, std::string_view kind);
  static std::vector<Choice> All() { return List(true, "None"); }
  static std::vector<std::string> AnimationsOf(std::string_view target);
  static std::string NameOf(std::string_view id);  // empty if it no longer stands here
};

}  // namespace Quelt::Creator
