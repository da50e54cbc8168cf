/*
 * Builds the bar along the top of the editor and keeps it in step with the current page and the
 * state of its saving. Build makes a group of controls at each end and binds most presses to
 * CommandsManager. From then on its restated signal leads to Show, which reads the page and the
 * kept state afresh instead of storing either. Fit scales the bar apart from the blocks and ends
 * with Show, because the room for the name depends on the width. Phones and tablets get other
 * sizes, and phones fewer controls.
 */
#include "app/blocks/workspace/EditorToolbar.h"

#include "app/blocks/workspace/CommandsManager.h"
#include "app/blocks/workspace/PagesBar.h"
#include "app/blocks/workspace/SaveLoadButtons.h"
#include "app/blocks/workspace/StepButtons.h"
#include "app/blocks/workspace/look/CobbleTheme.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/panels/StudioChip.h"
#include "app/interface/panels/WayBack.h"
#include "app/interface/questions/QueltPrompt.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltFairSize.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "engine/scene/Screen.h"

using namespace Quelt::UI;
using Quelt::Creator::CreatorUI, Quelt::Creator::Studio, Quelt::Creator::StudioChip;
using Factory = QueltUIFactory;
using T = CobbleTheme;

namespace {

constexpr float MostName = 0.24f;  // of the bar: what follows needs its room

// Of what stands in it. As in the bars of the studios, some air is left above and below.
float ToolHeight() { return QueltPhoneSize::IsPhone() ? 50 : 44; }

// How much larger than the blocks it is drawn.
float Growth() { return DeviceManager::IsMobile() ? 1 : QueltFairSize::Unit(Screen::Size()) / CommandsManager::Unit(); }

// Share is both anchor and pivot, so a row at 0 grows rightwards from the left edge and one at 1
// leftwards from the right edge. The width of 10 is only a start, as the fitter replaces it with
// what the content needs.
Box& RowAt(Node& bar, std::string name, float share, float x) {
  Box& row = Factory::Rect(bar, std::move(name));
  row.SetAnchors({share, 0}, {share, 1}).SetPivot({share, 0.5f}).SetAnchoredPosition({x, 0}).SetSizeDelta({10, 0});
  Factory::Row(row, 8, {}, Align::MiddleLeft);
  row.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred);
  return row;
}

}  // namespace

// Fit sets the unscaled height and then scales the node, so whoever places something below the bar
// has to use this product.
float EditorToolbar::Height() { return T::ToolbarHeight * Growth(); }

void EditorToolbar::Fit() {
  const float growth = Growth(), room = node().parent()->Get<Box>()->width();
  node().SetLocalScale(One * growth);
  // The anchors span the parent, so this is a difference to its width. With a room of 1000 and a
  // growth of 1.25 it is 800 - 1000 = -200: the bar is 800 wide and, once scaled, fills the 1000
  // again.
  node().Get<Box>()->SetSizeDelta({room / growth - room, T::ToolbarHeight});
  Show();
}

EditorToolbar& EditorToolbar::Build(Node& editor, float side) {
  Image& plate = Factory::Panel(editor, "Header", ColorRole::Surface, 0);
  plate.box().SetAnchors({0, 1}, {1, 1}).SetPivot({0.5f, 1}).SetAnchoredPosition({0, 0});
  ScreenPieces::Add(plate.box(), {.rank = ScreenRank::Bar});
  Node& bar = plate.node();
  bar.Add<Canvas>();
  bar.Add<PointerTester>();
  Factory::Divider(bar, "Border")
      .box()
      .SetAnchors({0, 0}, {1, 0})
      .SetPivot({0.5f, 0})
      .SetSizeDelta({0, 1})
      .SetAnchoredPosition({0, 0});
  EditorToolbar& toolbar = bar.Add<EditorToolbar>();
  const float margin = std::max(side, 12.0f);

  CommandsManager& manager = *CommandsManager::Instance;
  Box& left = RowAt(bar, "Left", 0, margin);
  // Both the way back at the left and the cross at the right end use the manager's Close, so
  // leaving takes one path.
  const Action<> leave(&manager, &CommandsManager::Close);
  if (QueltPhoneSize::IsPhone()) {
    QueltButton& back = CreatorUI::IconButton(left, "Back", "arrow_back", "flow.scene.tip", leave, ControlSize::Medium,
                                              ButtonVariant::Ghost);
    Factory::Size(back, ToolHeight(), ToolHeight());
  } else {
    QueltButton& back = Quelt::Creator::WayBack::Add(left, "flow.title", leave);
    if (DeviceManager::IsMobile()) Factory::Size(back, -1, ToolHeight());
    Factory::Size(Factory::Divider(left, "Divider", true), 1, 28, -1, 0);
  }
  Box& page = CreatorUI::Row(left, "PageName", 8);
  toolbar.name_ = CreatorUI::Words(page, "", TextRole::Subheading);
  toolbar.name_->SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis).node().name = "Name";
  CreatorUI::IconButton(page, "Edit", "edit", "flow.rename.tip", {&toolbar, &EditorToolbar::Rename}, ControlSize::Small,
                        ButtonVariant::Ghost);
  toolbar.saved_ = StudioChip::Build(left, "SavedStatus", {&manager, &CommandsManager::Save});

  Box& right = RowAt(bar, "Right", 1, -margin);
  auto pill = [&](const char* name, std::string_view key, ButtonVariant variant, std::string_view icon,
                  void (CommandsManager::*press)(), std::string_view tip) {
    QueltButton& button = CreatorUI::Button(right, key, variant, icon, {&manager, press}, ControlSize::Medium, tip);
    if (DeviceManager::IsMobile()) Factory::Size(button, -1, ToolHeight());
    button.node().name = name;
    return Ref<Node>(button.node());
  };
  const auto gap = [&] {
    if (!QueltPhoneSize::IsTablet()) Factory::Size(Factory::Rect(right, "Gap"), 10);  // its words need the room
  };
  auto sign = [&](const char* name, std::string_view icon, std::string_view tip,
                  const Action<>& press) -> QueltButton& {
    // Save, for example, looks for the text "flow.bar.Save". Where there is none, and on phones in
    // any case, the control is an icon alone, and on mobile devices a square one.
    const std::string word = std::string("flow.bar.") + name;
    const bool hasWord = !QueltPhoneSize::IsPhone() && QueltLoc::Has(word);
    QueltButton& button =
        hasWord ? CreatorUI::Button(right, word, ButtonVariant::Ghost, icon, press, ControlSize::Medium, tip)
                : CreatorUI::IconButton(right, name, icon, tip, press);
    button.node().name = name;
    if (DeviceManager::IsMobile()) Factory::Size(button, hasWord ? -1 : ToolHeight(), ToolHeight());
    return button;
  };
  // On phones the steps are left out of the bar together with the gap after them.
  if (!QueltPhoneSize::IsPhone()) {
    StepButtons::Add(right, sign);
    gap();
  }
  sign("Load", "history", "flow.load.tip", {&SaveLoadButtons::OpenMenu});
  toolbar.save_ = sign("Save", "save", "flow.save.tip", {&manager, &CommandsManager::Save});
  gap();
  toolbar.run_ =
      pill("Play", "flow.run", ButtonVariant::Success, "play_arrow", &CommandsManager::Execute, "flow.run.tip");
  toolbar.stop_ = pill("Stop", "flow.stop", ButtonVariant::Danger, "stop", &CommandsManager::Stop, "flow.stop.tip");
  gap();
  sign("ShowPages", "article", "flow.pages.tip", {&PagesBar::Toggle});
  sign("Close", "close", "common.close", {&manager, &CommandsManager::Close});
  manager.restated.Listen(&toolbar, &EditorToolbar::Show);
  // This has to come after all controls are made and kept, since Fit calls Show, which uses each
  // of them without a check.
  toolbar.Fit();
  return toolbar;
}

// Run and stop share one place: exactly one of them is active, and without a page it is run.
void EditorToolbar::Show() {
  const PageData* page = PageManager::Instance ? PageManager::Instance->CurrentPage.Get() : nullptr;
  bool runs = page && page->IsExecuting;
  run_->SetActive(!runs);
  stop_->SetActive(runs);
  name_->SetText(page ? page->Name : "");
  // The name takes its own width plus one unit, but at most its share of the bar: in a bar 800
  // wide that is 192, and a longer name ends in an ellipsis. The text must be set before, as it is
  // what gets measured.
  Factory::Size(*name_, std::min(name_->Preferred().x + 1, MostName * node().Get<Box>()->width()));
  const CommandsManager::Kept kept = CommandsManager::Instance->kept();
  save_->SetInteractable(kept != CommandsManager::Kept::Saved);  // else one would wonder whether one has to
  switch (kept) {
    case CommandsManager::Kept::Saved: return saved_->Say(Studio::Saved);
    case CommandsManager::Kept::Saving: return saved_->Say(Studio::Saving);
    case CommandsManager::Kept::Failed: return saved_->Say(Studio::NotSaved);
    case CommandsManager::Kept::Changed: saved_->Say("edit", "flow.notSaved", ColorRole::Warning);
  }
  // Only the changed state gets here, as the other cases return from within the switch.
  saved_->LetPress(false);
}

void EditorToolbar::Rename() {
  if (PageManager::Instance->CurrentPage) PagesBar::Rename(*PageManager::Instance->CurrentPage);
}
