#include "app/blocks/workspace/EditorToolbar.h"

#include "app/blocks/workspace/BlockPalette.h"
#include "app/blocks/workspace/CommandsManager.h"
#include "app/blocks/workspace/EditorParts.h"
#include "app/blocks/workspace/PagesBar.h"
#include "app/blocks/workspace/SaveLoadButtons.h"
#include "app/blocks/workspace/StepButtons.h"
#include "app/blocks/workspace/look/CobbleTheme.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/questions/QueltPrompt.h"
#include "app/interface/screen/DeviceManager.h"
#include "base/Text.h"

using namespace Quelt::UI;
using Quelt::Creator::CreatorUI;
using Factory = QueltUIFactory;
using T = CobbleTheme;

namespace {

constexpr float MostNameOnPhone = 280;  // or it would lie under the buttons

Box& RowAt(Node& bar, std::string name, float share, float x, float spacing) {
  Box& row = Factory::Rect(bar, std::move(name));
  row.SetAnchors({share, 0}, {share, 1}).SetPivot({share, 0.5f}).SetAnchoredPosition({x, 0}).SetSizeDelta({10, 0});
  Factory::Row(row, spacing);
  row.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred);
  return row;
}

Label& Words(Node& parent, std::string name, float size, const Color& color) {
  Label& label = Factory::Rect(parent, std::move(name)).node().Add<Label>();
  label.SetSize(size)
      .SetBold(true)
      .SetTags(false)
      .SetWrap(false)
      .SetAlign(AlignX::Left, AlignY::Middle)
      .SetColor(color);
  label.pointerTarget = false;
  return label;
}

}  // namespace

EditorToolbar& EditorToolbar::Build(Node& editor, float side) {
  Image& plate = Factory::Panel(editor, "Header", ColorRole::Surface, 0);
  plate.box()
      .SetAnchors({0, 1}, {1, 1})
      .SetPivot({0.5f, 1})
      .SetSizeDelta({0, T::ToolbarHeight})
      .SetAnchoredPosition({0, 0});
  ScreenPieces::Add(plate.box(), {.rank = ScreenRank::Bar});
  Node& bar = plate.node();
  bar.Add<Canvas>();
  bar.Add<PointerTester>();
  Factory::Divider(bar, "Border")
      .box()
      .SetAnchors({0, 0}, {1, 0})
      .SetPivot({0.5f, 0})
      .SetSizeDelta({0, 1.25f})
      .SetAnchoredPosition({0, 0});
  EditorToolbar& toolbar = bar.Add<EditorToolbar>();

  Box& left = RowAt(bar, "Left", 0, side + 20, 12);
  Words(left, "Title", T::FontToolbar, T::P().textSecondary).SetText(QueltLoc::Get("flow.title"));
  Image& mark = Factory::Panel(left, "SavedStatus", ColorRole::SurfaceRaised, 7.5f);
  CreatorUI::Loose(Factory::Outline(mark.node(), "Stroke", ColorRole::Border, 7.5f));
  Factory::Row(mark, 5.25f, {10, 10, 0, 0}, Align::MiddleCenter);
  Factory::Size(mark, -1, 34.1f);
  toolbar.tick_ = QueltIconSprites::Make(mark.node(), "Tick", "check", 17.5f, T::P().success);
  toolbar.saved_ = Words(mark, "State", T::FontSmall(), T::P().success);

  Box& page = RowAt(bar, "PageName", 0, side + BlockPalette::Width() + 20, 8);
  toolbar.name_ = Words(page, "Name", 19, T::TextPrimary());
  toolbar.name_->SetOverflow(Overflow::Ellipsis);
  CreatorUI::IconButton(page, "Edit", "edit", "flow.rename.tip", {&toolbar, &EditorToolbar::Rename}, ControlSize::Small,
                        ButtonVariant::Ghost);

  Box& right = RowAt(bar, "Right", 1, -side - 15, 8);
  CommandsManager& manager = *CommandsManager::Instance;
  auto pill = [&](const char* name, std::string_view key, ButtonVariant variant, std::string_view icon,
                  void (CommandsManager::*press)(), std::string_view tip) {
    QueltButton& button = CreatorUI::Button(right, key, variant, icon, {&manager, press}, ControlSize::Medium, tip);
    if (DeviceManager::IsMobile()) Factory::Size(button, -1, EditorParts::PressHeight());
    button.node().name = name;
    return Ref<Node>(button.node());
  };
  auto gap = [&] { Factory::Size(Factory::Rect(right, "Gap"), 10); };
  auto sign = [&](const char* name, std::string_view icon, std::string_view tip,
                  const Action<>& press) -> QueltButton& {
    QueltButton& button = CreatorUI::IconButton(right, name, icon, tip, press);
    if (DeviceManager::IsMobile()) Factory::Size(button, EditorParts::PressHeight(), EditorParts::PressHeight());
    return button;
  };
  if (!DeviceManager::IsMobile()) {
    StepButtons::Add(right, sign);
    gap();
  }
  sign("Load", "history", "flow.load.tip", {&SaveLoadButtons::OpenMenu});
  sign("Save", "save", "flow.save.tip", {&manager, &CommandsManager::Save});
  gap();
  toolbar.run_ =
      pill("Play", "flow.run", ButtonVariant::Success, "play_arrow", &CommandsManager::Execute, "flow.run.tip");
  toolbar.stop_ = pill("Stop", "flow.stop", ButtonVariant::Danger, "stop", &CommandsManager::Stop, "flow.stop.tip");
  gap();
  sign("ShowPages", "article", "flow.pages.tip", {&PagesBar::Toggle});
  sign("Close", "close", "common.close", {&manager, &CommandsManager::Close});
  manager.restated.Listen(&toolbar, &EditorToolbar::Show);
  toolbar.Show();
  return toolbar;
}

void EditorToolbar::Show() {
  const PageData* page = PageManager::Instance ? PageManager::Instance->CurrentPage.Get() : nullptr;
  bool runs = page && page->IsExecuting;
  run_->SetActive(!runs);
  stop_->SetActive(runs);
  name_->SetText(page ? page->Name : "");
  if (DeviceManager::IsMobile()) Factory::Size(*name_, std::min(name_->Preferred().x + 1, MostNameOnPhone));
  using Kept = CommandsManager::Kept;
  Kept kept = CommandsManager::Instance->kept();
  tick_->node().SetActive(kept == Kept::Saved);
  saved_->SetText(QueltLoc::Get(kept == Kept::Saved    ? "flow.saved"
                                : kept == Kept::Saving ? "flow.saving"
                                                       : "flow.notSaved"));
  saved_->SetColor(kept == Kept::Saved    ? T::P().success
                   : kept == Kept::Saving ? T::P().textSecondary
                   : kept == Kept::Failed ? T::P().danger
                                          : T::P().warning);
}

void EditorToolbar::Rename() {
  if (PageManager::Instance->CurrentPage) PagesBar::Rename(*PageManager::Instance->CurrentPage);
}
