#pragma once
#include "app/blocks/workspace/canvas/Workspace.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/interface/widgets/QueltSwitch.h"

// The two buttons that take back what was done on a page of blocks, and do it again.
class StepButtons final : public Component {
 public:
  // `make`: builds a button from its name, icon, tooltip and press.
  template <class F>
  static void Add(const Component& row, F make) {
    StepButtons& buttons = row.node().Add<StepButtons>();
    buttons.undo_ = make("Undo", "undo", "flow.menu.undo", Action<>([] { UndoRedoManager::Instance().Undo(); }));
    buttons.redo_ = make("Redo", "redo", "flow.menu.redo", Action<>([] { UndoRedoManager::Instance().Redo(); }));
    for (const auto& one : {buttons.undo_, buttons.redo_}) {  // one presses them again and again
      if (auto* lock = one->node().template Get<Quelt::UI::QueltPressLock>()) lock->cooldown = 0;
    }
  }
  void OnCreate() override {
    Workspace::Instance->changed.Listen(this, [this] { Wake(); });
  }
  void OnLateFrame() override {
    Rest();
    const UndoRedoManager& history = UndoRedoManager::Instance();
    undo_->SetInteractable(history.CanUndo());
    redo_->SetInteractable(history.CanRedo());
  }

 private:
  Ref<Quelt::UI::QueltButton> undo_, redo_;
};
