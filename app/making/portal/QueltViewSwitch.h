#pragma once
#include "app/interface/kit/QueltChatWords.h"
#include "engine/scene/Node.h"

namespace Quelt::UI {

// Shows either the grid of one's spaces or the grid of one space's scenes, never both.
class QueltViewSwitch final : public Component {
 public:
  Ref<Node> spaces, levels;
  Ref<Label> heading;  // with the name of the space whose scenes are shown
  bool onLevels = false;

  void ShowSpaces() { Show(false); }
  void ShowLevels() { Show(true); }
  void Name(std::string_view space) { QueltChatWords::Typed(heading.Get(), space); }
  void OnLateFrame() override { Apply(); }

 private:
  void Show(bool scenes) {
    onLevels = scenes;
    Apply();
  }
  void Apply() {
    if (spaces) spaces->SetActive(!onLevels);
    if (levels) levels->SetActive(onLevels);
  }
};

}  // namespace Quelt::UI
