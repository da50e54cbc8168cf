#pragma once
#include "app/people/pointing/QueltInteractable.h"

class ElementMedia;
class RuntimeMadeObject;

// Lets people who are near a sound play and pause it, for those whom its properties name. Conversations pause it, so
// that one hears what is said.
class ListenPrompt final : public Component {
 public:
  static void Keep(RuntimeMadeObject& element, const ElementMedia& media, bool wanted);  // adds it, or takes it away
  static inline PerRun<int> Conversations;         // that have begun; whoever begins one counts it
  static void Toggle(RuntimeMadeObject& element);  // as somebody here asks; they hear if it can't be had

  void OnStart() override;
  void OnDestroy() override;

 private:
  void Say(bool running);
  Ref<QueltInteractable> use_;
  bool saysPause_ = false;
  int heard_ = Conversations;
};
