#pragma once
#include "app/older/training/Target.h"
#include "base/Action.h"
#include "engine/interface/controls/DropDown.h"

// The list of the targets that are kept for this scene. Whichever one picks stands in its caption.
class ScrollField final : public Component {
 public:
  Action<const Target&> onSelectTarget;

  static ScrollField& Build(Node& parent);
  void loadAllTargets();
  void setSelected(const Target& target);
  void setSelectedText(std::string_view text);
  void resetSelected() { setSelectedText(""); }
  const std::optional<Target>& selectedTarget() const { return selectedTarget_; }
  DropDown& list() const { return *list_; }

 private:
  void Pick(int row);
  std::vector<Target> targets_;
  std::optional<Target> selectedTarget_;
  Ref<DropDown> list_;
};
