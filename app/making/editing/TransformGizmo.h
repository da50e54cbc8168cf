#pragma once
#include "app/making/editing/handles/EditTool.h"
#include "base/Event.h"
#include "base/Only.h"
#include "engine/scene/Node.h"

// What is selected for editing and with which handles, for features that only want to select a thing or to hear of it.
// All of it happens in the editing session.
class TransformGizmo final : public Component {
 public:
  enum HandleType { POSITION, ROTATION, SCALE, ALL };
  static inline Only<TransformGizmo> Instance;
  static TransformGizmo& Ensure();

  HandleType type = POSITION;              // of the handles that CreateHandles shows
  Ref<Node> mainTargetRoot;                // none while nothing is selected
  bool isEnabled = true;                   // off while the person sits
  Event<Node*, Node*> onSelectionChanged;  // what was selected, and what is now

  static Quelt::Editing::EditTool ToolFor(HandleType type);
  void CreateHandles();
  void SelectTarget(Node* object, bool force = false);  // begins editing, where one may
  void ClearTargets();
  bool isFrozen() const { return frozen_; }
  void SetObjectMovementFrozen(bool frozen);
  void Announce(Node* selected);  // by the editing session

  void OnCreate() override {
    if (!Instance.Get()) Instance = this;
  }

 private:
  bool frozen_ = false;
};
