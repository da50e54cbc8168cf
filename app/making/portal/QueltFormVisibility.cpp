/*
 * Draws the choice of who may find a space or a scene as a block within a form, with a warning for
 * the people inside. VisibilityChoice holds what is chosen. A new choice redraws the block, a
 * smaller edit only runs Refresh, and both end in Changed().
 */
#include "app/making/portal/QueltFormVisibility.h"

#include "app/home/lists/HomeParts.h"
#include "app/interface/panels/CreatorUI.h"
#include "engine/interface/controls/ScrollView.h"

namespace Quelt::Approval {

using Creator::CreatorUI;

QueltFormVisibility& QueltFormVisibility::Make(Node& parent, int index, bool forSpace) {
  Box& block = CreatorUI::Column(parent, forSpace ? "SpaceVisibility" : "SceneVisibility", 8);
  // A negative index leaves the block last in its parent.
  if (index >= 0) block.node().SetIndex(index);
  auto& made = block.node().Add<QueltFormVisibility>();
  // The leading colons are needed: a plain Make would mean this class's own method.
  made.choice_ = ::Make<VisibilityChoice>(forSpace);
  made.ForNew();
  return made;
}

void QueltFormVisibility::ForNew(std::string_view begins) { ForExisting(begins, false); }

void QueltFormVisibility::ForExisting(std::string_view visibility, bool hasPassword, int inside) {
  inside_ = inside;
  choice_->Begin(visibility, hasPassword);
  Draw();
}

std::string QueltFormVisibility::Problem() const {
  const std::string_view key = choice_->Problem();
  return key.empty() ? "" : Creator::QueltLoc::Get(key);
}

void QueltFormVisibility::Draw() {
  CreatorUI::Clear(node());
  CreatorUI::Label(node(), choice_->forSpace ? "visibility.who.space" : "visibility.who.scene",
                   Creator::TextRole::Label);
  choice_->Draw(node(), true, {this, &QueltFormVisibility::OnChosen}, {this, &QueltFormVisibility::Refresh});
  Label& warning = CreatorUI::Label(node(), Creator::QueltLoc::PluralKey("portal.inside", inside_),
                                    Creator::TextRole::BodySmall, Creator::ColorRole::Warning, {inside_});
  warning.SetWrap(true);
  warning_ = warning;
  Refresh();
}

// What a choice asks for stands below it, perhaps beyond the edge of the form.
void QueltFormVisibility::OnChosen() {
  Draw();
  auto* form = node().Above<ScrollView>();
  if (!form) return;
  // The parts were only just made, so they need their sizes before the form can scroll to them.
  Layout::Update();
  form->Show(*node().Get<Box>(), HomeParts::Fade);
}

void QueltFormVisibility::Refresh() {
  // The warning is made each time but seen only if both hold: with 3 people inside it appears once
  // the choice closes the place, with 0 it stays hidden.
  warning_->node().SetActive(inside_ > 0 && choice_->Closes());
  Changed();
}

}  // namespace Quelt::Approval
