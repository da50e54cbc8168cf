/*
 * Keeps the buttons of a list row out of sight until they are wanted. On a desktop, Behind hides
 * them and leaves a RowTools on the card, which fades them in and out as pointer and keyboard
 * focus come and go. On mobile devices, two or more of them move into a hidden holder, and a new
 * button lists them as a menu that presses the originals. Devices that are neither keep their
 * buttons as they are.
 */
#include "app/interface/panels/RowTools.h"

#include "app/interface/kit/QueltMotion.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/screen/DeviceManager.h"
#include "engine/input/Mouse.h"
#include "engine/interface/canvas/EventSystem.h"
#include "engine/scene/Screen.h"

namespace Quelt::Creator {

void RowTools::Behind(Node& before, Node& card) {
  // Collected before anything changes, because InMenu moves these nodes to another parent and
  // would alter the children that this loop walks through.
  std::vector<QueltButton*> buttons;
  for (Node* node : before.parent()->children()) {
    auto* button = node->Get<QueltButton>();
    if (node->index() > before.index() && button && !button->selected()) buttons.push_back(button);
  }
  if (DeviceManager::IsMobile()) {
    if (buttons.size() > 1) InMenu(*before.parent(), buttons);  // a single one, such as the bin, is found more easily
    return;
  }
  if (!DeviceManager::IsDesktop()) return;
  RowTools& tools = card.Add<RowTools>();
  for (QueltButton* button : buttons) {
    Group& tool = button->node().Need<Group>();
    tool.SetAlpha(0);
    TakeRoom(tool, false);
    tools.tools_.emplace_back(tool);
  }
}

// Transparency alone would leave a gap in the row, so a hidden tool is also ignored by the layout
// and put offstage.
void RowTools::TakeRoom(const Group& tool, bool takes) {
  tool.node().Need<LayoutSize>().SetIgnored(!takes);
  tool.node().Get<Box>()->SetOffstage(!takes);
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
    // The list is made anew at each opening, so it follows which tools are active and interactable
    // now. A tool without a tooltip is left out, as its words come from there.
    for (const Node* one : tools->children()) {
      auto* tool = one->active() ? one->Get<QueltButton>() : nullptr;
      const auto* tip = tool ? one->Get<UI::QueltTooltipTarget>() : nullptr;
      if (!tip) continue;
      const std::string icon = tool->iconImage && tool->iconImage->sprite() ? tool->iconImage->sprite()->name : "";
      items.push_back(QueltContextMenu::Item::Literal(tip->Say(), icon, {tool, &QueltButton::Press}, icon == "delete")
                          .Off(!tool->interactable()));
    }
    // Without a mouse there is no pointer position to open at, so the middle of the screen serves.
    QueltContextMenu::Open(Mouse::Current() ? Mouse::Pointer() : Screen::Size() / 2, items);
  }
};

}  // namespace

QueltButton& RowTools::InMenu(Node& row, const std::vector<QueltButton*>& tools, ControlSize size) {
  Box& rare = UI::QueltUIFactory::Rect(row, "Rare");
  CreatorUI::Loose(rare);
  // Hidden by alpha and not by deactivation: Open skips tools that are inactive, and the menu
  // still presses these buttons.
  rare.node().Add<Group>([](Group& group) {
    group.SetAlpha(0);
    group.SetBlocksHits(false);
  });
  for (QueltButton* tool : tools) {
    tool->forKeys = false;
    tool->node().SetParent(&rare.node(), Keep::Local);
  }
  QueltButton& more =
      CreatorUI::IconButton(row, "More", "more_horiz", "list.more.tip", {}, size, ButtonVariant::Secondary);
  more.node().Add<RareTools>([&rare](RareTools& made) { made.tools = rare.node(); });
  return more;
}

// Who has no pointer reaches them with Tab.
void RowTools::OnFrame() {
  // Focus counts when it is on something below the card, so moving from one tool to the next keeps
  // them shown.
  const Node* selected = EventSystem::Selected();
  const bool hasKeys = selected && selected->IsBelow(node());
  if (std::exchange(hasKeys_, hasKeys) != hasKeys) Show(isPointedAt_, hasKeys);
}

void RowTools::Show(bool isPointedAt, bool hasKeys) {
  const bool shown = isPointedAt || hasKeys;
  // Pointer and keys count together: if the pointer leaves while the focus is still inside,
  // nothing changes and no fade starts.
  if (std::exchange(shown_, shown) == shown) return;
  for (const Ref<Group>& tool : tools_) {
    if (!tool) continue;
    // A fade that still runs the other way has to end first, or both would work on the same alpha.
    Tween::StopAll(*tool);
    // Room is taken before the fade in, so the tool appears in its place. On the way out it is
    // kept until the fade is over, or the tool would vanish at once.
    if (shown) TakeRoom(*tool, true);
    // Decides by the alpha reached at the end: at 0 the room is given back, above it the tool
    // keeps it.
    const Action<> leave(tool.Get(), [tool] { TakeRoom(*tool, tool->alpha() > 0); });
    if (UI::QueltMotion::Reduced()) {
      tool->SetAlpha(shown);
      leave();
    } else {
      Tween::FadeTo(*tool, shown, UI::QueltMotion::Fast()).InRealTime().OnDone(leave);
    }
  }
}

}  // namespace Quelt::Creator
