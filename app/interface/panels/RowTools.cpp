#include "app/interface/panels/RowTools.h"

#include "app/interface/kit/QueltMotion.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/screen/DeviceManager.h"
#include "engine/input/Mouse.h"
#include "engine/scene/Screen.h"

namespace Quelt::Creator {

void RowTools::Behind(Node& before, Node& card) {
  std::vector<QueltButton*> buttons;
  for (Node* node : before.parent()->children()) {
    auto* button = node->Get<QueltButton>();
    if (node->index() > before.index() && button && !button->selected()) buttons.push_back(button);
  }
  if (DeviceManager::IsMobile()) return InMenu(*before.parent(), buttons);
  if (!DeviceManager::IsDesktop()) return;
  RowTools& tools = card.Add<RowTools>();
  for (QueltButton* button : buttons) tools.tools_.emplace_back(button->node().Need<Group>()).Get()->SetAlpha(0);
}

namespace {

// Opens them as a menu. Rows may be copied, and their tools with them.
class RareTools final : public Component {
 public:
  Ref<Node> tools;
  void OnEnable() override { node().Get<QueltButton>()->clicked.Listen(this, &RareTools::Open); }
  void OnDisable() override { node().Get<QueltButton>()->clicked.Stop(this); }

 private:
  void Open() {
    std::vector<QueltContextMenu::Item> items;
    for (const Node* one : tools->children()) {
      auto* tool = one->active() ? one->Get<QueltButton>() : nullptr;
      const auto* tip = tool ? one->Get<UI::QueltTooltipTarget>() : nullptr;
      if (!tip) continue;
      const std::string icon = tool->iconImage && tool->iconImage->sprite() ? tool->iconImage->sprite()->name : "";
      items.push_back(QueltContextMenu::Item::Literal(tip->Say(), icon, {tool, &QueltButton::Press}, icon == "delete")
                          .Off(!tool->interactable()));
    }
    QueltContextMenu::Open(Mouse::Current() ? Mouse::Pointer() : Screen::Size() / 2, items);
  }
};

}  // namespace

void RowTools::InMenu(Node& row, const std::vector<QueltButton*>& tools, ControlSize size) {
  if (tools.empty()) return;
  Box& rare = UI::QueltUIFactory::Rect(row, "Rare");
  CreatorUI::Loose(rare);
  rare.node().Add<Group>([](Group& group) {
    group.SetAlpha(0);
    group.SetBlocksHits(false);
  });
  for (QueltButton* tool : tools) {
    tool->forKeys = false;
    tool->node().SetParent(&rare.node(), Keep::Local);
  }
  CreatorUI::IconButton(row, "More", "more_horiz", "list.more.tip", {}, size, ButtonVariant::Secondary)
      .node()
      .Add<RareTools>([&rare](RareTools& made) { made.tools = rare.node(); });
}

void RowTools::Show(bool shown) {
  for (const Ref<Group>& tool : tools_) {
    if (!tool) continue;
    Tween::StopAll(*tool);
    if (UI::QueltMotion::Reduced())
      tool->SetAlpha(shown);
    else
      Tween::FadeTo(*tool, shown, UI::QueltMotion::Fast()).InRealTime();
  }
}

}  // namespace Quelt::Creator
