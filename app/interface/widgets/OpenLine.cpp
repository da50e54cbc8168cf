/*
 * Puts a short line at the bottom of a button, or along the words of a tab. Show makes it when it
 * is first wanted, finds it by name afterwards, and switches it on and off. On a tab, AlongWords
 * sits on the line itself and fits it again whenever the layout has been arranged.
 */
#include "app/interface/widgets/OpenLine.h"

#include <algorithm>
#include <utility>

#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/widgets/QueltButton.h"
#include "engine/interface/canvas/LayoutGroup.h"

namespace Quelt::UI {

namespace {

// Below a tab, the line begins where its sign or its words do, and ends with them.
class AlongWords final : public Component {
 public:
  void OnLateFrame() override {
    // The count is stored before the checks below, so a label that has no lines yet waits for the
    // next arrangement.
    if (std::exchange(*seen_, Layout::Arranged()) == Layout::Arranged()) return;
    const Node& tab = *node().parent();
    const auto* button = tab.Get<QueltButton>();
    if (!button || !button->label || button->label->layout().lines().empty()) return;
    const Label& words = *button->label;
    const auto& line = words.layout().lines().front();
    const float edge = tab.Get<Box>()->rect().x;
    const float begins = words.node().localPosition().x + words.corner().x + line.left - edge;
    float from = begins;
    if (const Image* sign = button->iconImage.Get(); sign && sign->node().active())
      from = std::min(from, sign->node().localPosition().x + sign->box().rect().x - edge);
    Box& box = *node().Get<Box>();
    // With words that begin at 30 and are 50 wide, and a sign at 10, the line begins at 10 and is
    // 70 wide.
    box.SetAnchoredPosition({from, 0}).SetSize({begins + line.width - from, box.height()});
  }

 private:
  Live<uint32_t> seen_;
};

}  // namespace

void OpenLine::Show(Node& button, bool shown, bool isTab) {
  constexpr std::string_view Name = "OpenLine";
  constexpr float Width = 22, Height = 3;
  Node* line = button.Child(Name);
  if (!line && shown) {
    Image& made = QueltUIFactory::Panel(button, std::string(Name), ColorRole::Accent, 2);
    // Otherwise the line could take presses meant for the button.
    made.pointerTarget = false;
    made.box().SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetAnchoredPosition({0, 0}).SetSize({Width, Height});
    if (isTab) {
      // AlongWords counts from the tab's left edge, so the line is anchored there and not in the
      // middle. As this happens when the line is made, a later isTab changes nothing.
      made.box().SetAnchors({0, 0}).SetPivot({0, 0});
      made.node().Add<AlongWords>();
    }
    QueltUIFactory::Size(made).SetIgnored(true);
    line = &made.node();
  }
  if (line && line->active() != shown) line->SetActive(shown);
}

}  // namespace Quelt::UI
