#pragma once
#include "engine/interface/canvas/Events.h"

class EventSystem;

// Turns what devices report into events. Sits beside the event system, which can be given another one.
class InputModule : public Component {
 public:
  virtual void Process(EventSystem& system) = 0;
};

// Passes pointers and keys to the interface. There may be several; only the current one does anything.
class EventSystem final : public Component {
 public:
  float dragThreshold = 10;  // pixels; more where they are small

  static EventSystem* Current();
  void MakeCurrent();

  // The one object that the keys are for.
  Node* selected() const { return selected_->Get(); }
  void Select(Node* node);
  static Node* Selected() { return Current() ? Current()->selected() : nullptr; }

  static void Update();  // once in each frame, after the input

  void OnEnable() override;
  void OnDisable() override;

 private:
  Live<Ref<Node>> selected_;
};
