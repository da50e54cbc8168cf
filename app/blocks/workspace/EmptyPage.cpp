/*
 * Shows a short hint in the middle of the workspace while the page has no blocks, with a button
 * that opens the palette at the category of events. Each change of the workspace leads to Look,
 * which acts only when the page turns from empty to filled or back.
 */
#include "app/blocks/workspace/EmptyPage.h"

#include "app/blocks/language/BlockCatalog.h"
#include "app/blocks/workspace/BlockPalette.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/LitStage.h"

using namespace Quelt::UI;
using Quelt::Creator::CreatorUI;
using Factory = QueltUIFactory;

EmptyPage& EmptyPage::Build(Workspace& workspace) {
  Box& box = Factory::Rect(workspace.node(), "EmptyPage");
  box.SetAnchors({0.5f, 0.5f}).SetSize({520, 240});
  Factory::Column(box, 10).SetAlign(Align::MiddleCenter).SetExpand(false, false);
  Quelt::Creator::LitStage::Sign(box, "bolt");
  for (auto [key, role] : {std::pair("flow.empty.title", TextRole::Subheading), {"flow.empty.line", TextRole::Body}}) {
    Label& label = CreatorUI::Label(box, key, role, ColorRole::TextSecondary);
    label.SetAlign(AlignX::Center, AlignY::Middle);
    label.pointerTarget = false;
  }
  CreatorUI::Button(box, "flow.empty.events", Quelt::Creator::ButtonVariant::Secondary, "bolt", Action<>([] {
                      const auto& all = BlockCatalog::Categories();
                      const auto events = std::ranges::find(all, "Events", &BlockCategoryDefinition::categoryName);
                      // Without such a category, or before there is a palette, the press does
                      // nothing.
                      if (events != all.end() && BlockPalette::Instance) BlockPalette::Instance->Open(**events);
                    }));
  EmptyPage& page = box.node().Add<EmptyPage>();
  page.words_ = box.node();
  workspace.changed.Listen(&page, &EmptyPage::Look);
  page.Look();
  return page;
}

void EmptyPage::Look() {
  const Workspace& workspace = *Workspace::Instance;
  const bool empty = workspace.stacks().empty() && workspace.Ready();
  // The words start visible and wasEmpty_ starts true, so the two agree from the beginning. A
  // first look at a filled page therefore hides them, while one at an empty page changes nothing
  // and leaves the board's view alone.
  if (std::exchange(wasEmpty_, empty) == empty) return;
  words_->SetActive(empty);
  if (empty) workspace.board().Fit();  // what comes next has its usual size
}
