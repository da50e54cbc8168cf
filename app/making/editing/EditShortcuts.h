#pragma once
#include "app/making/editing/EditWorldInput.h"

namespace Quelt::Editing {

enum class EditShortcut : int32_t {
  None,
  Select,
  Move,
  Rotate,
  Scale,
  Focus,
  Deselect,
  Delete,
  ToggleSpace,
  Undo,
  Redo,
  Copy,
  Paste,
  All,
  Duplicate
};

// The keys of editing: at most one of them in a frame, and none while somebody types. Letters are those that the keys
// print, wherever they stand.
class EditShortcutInput final : public Component {
 public:
  Ref<EditSession> Session;
  bool IsListening = true;
  Event<EditShortcut> Fired;
  static std::optional<EditTool> ToolFor(EditShortcut shortcut);
  void OnFrame() override;
};

// The number pad moves what is selected, step by step, again and again while a key is held.
class EditNudgeInput final : public Component {
 public:
  static constexpr double RepeatAfter = 0.35, RepeatRate = 12;  // seconds; steps a second
  Ref<EditSession> Session;
  Ref<EditWorldInput> Pointer;  // has the steps, and the camera
  bool IsListening = true;
  bool Busy() const { return group_.Busy(); }
  Event<> Stepped;
  void Settle();  // as when the keys are let go: all of it is one thing to undo
  void OnFrame() override;
  void OnDisable() override { Settle(); }

 private:
  EditGroupMove group_;
  double nextAt_ = 0;
  bool running_ = false;
};

}  // namespace Quelt::Editing
