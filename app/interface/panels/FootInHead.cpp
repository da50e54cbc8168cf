/*
 * Moves the footer of a window into its head and back, depending on whether the head has room for
 * it. After each new arrangement of the layout, `OnLateFrame` asks `Fits`, changes the parent of
 * the footer if the answer differs from where it stands, and gives it a width to suit. The parent
 * itself is the state, so no flag can disagree with it.
 */
#include "app/interface/panels/FootInHead.h"

#include <algorithm>

#include "app/interface/panels/CreatorModal.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltButton.h"
#include "engine/interface/canvas/LayoutGroup.h"

namespace Quelt::Creator {

void FootInHead::On(CreatorModal& modal, bool atOnce) {
  modal.card->node().Add<FootInHead>([&](FootInHead& made) {
    made.head_ = modal.head;
    made.footer_ = modal.footer;
    made.title_ = modal.title;
    made.cross_ = modal.close->node();
    made.SetEnabled(atOnce);
  });
}

Label& FootInHead::Hint(CreatorModal& modal, std::string_view key) {
  const bool isPhone = UI::QueltPhoneSize::IsPhone();
  Label& hint = CreatorUI::Hint(isPhone ? *modal.title->node().parent() : modal.footer->node(), key);
  if (!isPhone) CreatorUI::Spring(*modal.footer);
  return hint;
}

void FootInHead::OnLateFrame() {
  // Measuring is costly, so nothing happens until the layout has been arranged again.
  if (seen_ == Layout::Arranged() || !footer_ || !head_->node().active()) return;
  Layout::Update();
  Node& footer = footer_->node();
  const bool fits = Fits();
  if (fits != (footer.parent() == &head_->node())) {
    footer.SetParent(fits ? &head_->node() : &node(), Keep::Local);
    // Taking the index of the cross puts the footer just before it.
    if (fits) footer.SetIndex(cross_->index());
    footer.Get<LayoutSize>()->SetFlexibleWidth(fits ? 0 : 1);
  }
  // In the head the footer insists on its preferred width; below, -1 lifts that demand.
  footer.Get<LayoutSize>()->SetMinWidth(fits ? WidthOfFooter() : -1);  // a long title or line above it gives way
  Layout::Update();
  // Read after the second update, since moving the footer arranges the layout too. An earlier
  // number would make this run again in the next frame.
  seen_ = Layout::Arranged();
}

float FootInHead::WidthOfFooter() const { return footer_->node().Get<RowLayout>()->Wants(0).preferred; }

// The whole title is seen: in two lines, if nothing else stands above or below it. The small line above it may be cut.
bool FootInHead::Fits() const {
  constexpr float HalfOfTitle = 0.65f;  // its lines are seldom equally long
  const Node& words = *title_->node().parent();
  const auto lines = std::ranges::count_if(words.children(), [](const Node* line) { return line->active(); });
  // A title that stands alone may break into two lines, so about two thirds of its length is
  // enough.
  const float share = lines == 1 ? HalfOfTitle : 1;
  const auto& row = *head_->node().Get<RowLayout>();
  float needed = WidthOfFooter() + row.spacing();
  for (const Node* part : head_->node().children()) {
    if (!part->active() || part == &footer_->node()) continue;
    const bool isTitle = title_->node().IsBelow(*part);
    needed += row.spacing() + (isTitle ? title_->Preferred().x * share : Layout::Preferred(*part->Get<Box>(), 0));
  }
  // The sum holds one spacing for each part, one more than there are gaps, hence the extra spacing
  // here. A footer of 300, a lone title of 400 and a cross of 40 with spacing 10 fit from a width
  // of 300 + 260 + 40 + 20 = 620.
  return needed <= head_->width() + row.spacing();
}

}  // namespace Quelt::Creator
