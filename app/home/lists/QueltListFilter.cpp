/*
 * Decides which rows of a list are seen and in which order. A change of either control, or of the
 * number of children, leads to Apply, which first passes the order to the list's source, then
 * hides or brings back rows by Matches, and sorts them itself only if there is no source. It
 * remembers the rows it has hidden, so that those hidden by others stay hidden.
 */
#include "app/home/lists/QueltListFilter.h"

#include "app/home/lists/QueltSpaceManager.h"
#include "app/home/lists/QueltTpCard.h"
#include "app/interface/kit/QueltSkeleton.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/QueltPanelParts.h"
#include "base/Text.h"

namespace Quelt::UI {

void QueltListFilter::OnEnable() {
  if (orderControl) orderControl->changed.Listen(this, &QueltListFilter::OnOrder);
  if (platformControl) platformControl->changed.Listen(this, &QueltListFilter::OnPlatform);
  // No count equals -1, so the next late frame applies the filter anew.
  lastSeen_ = -1;
}

void QueltListFilter::OnOrder(int value) {
  order = static_cast<Order>(std::clamp(value, 0, 2));
  Apply();
}

void QueltListFilter::OnPlatform(int value) {
  platform = static_cast<Platform>(std::clamp(value, 0, 4));
  Apply();
}

void QueltListFilter::OnLateFrame() {
  if (!content) return;
  auto count = static_cast<int>(content->children().size());
  // Only the number is compared: a row exchanged for another within one frame doesn't lead to
  // Apply.
  if (std::exchange(lastSeen_, count) != count) Apply();
}

void QueltListFilter::Apply() {
  if (!content) return;
  IQueltListSource* source = QueltListSources::For(content.Get());
  // The source is asked only when the order differs from the one it was last given.
  if (source && std::exchange(appliedToSource_, order) != order) source->Order(order);

  std::vector<Node*> rows;
  for (Node* row : content->children()) {
    if (!row->Get<QueltSkeleton::Placeholder>()) rows.push_back(row);
  }
  for (Node* row : rows) {
    bool ours = hidden_->contains(row->id());
    if (Matches(*row)) {
      // A row that the pool holds is out of use and must stay inactive, but it is forgotten here
      // all the same.
      if (ours && !QueltPool::Holding(row)) row->SetActive(true);
      hidden_->erase(row->id());
    } else if (row->active()) {
      row->SetActive(false);
      hidden_->insert(row->id());
    }
  }
  if (source || order == Order::Default) return;
  // Stable, so rows with equal titles keep their places among themselves.
  std::stable_sort(rows.begin(), rows.end(), [this](Node* a, Node* b) {
    int which = Text::Order(Title(*a), Title(*b));
    return order == Order::NameAscending ? which < 0 : which > 0;
  });
  // Counts from 0 over the real rows, which leaves the placeholders behind them.
  for (size_t i = 0; i < rows.size(); ++i) rows[i]->SetIndex(static_cast<int>(i));
}

bool QueltListFilter::Matches(const Node& row) const {
  auto* identifier = row.Get<QueltSpaceIdentifier>();
  if (identifier && !identifier->found) return false;
  // Rows that say nothing about a space can't be judged by platform, so they stay.
  if (platform == Platform::Any || !identifier || !identifier->myScene) return true;
  const QueltSpaceScene& space = *identifier->myScene;
  switch (platform) {
    case Platform::ThisDevice: return Here(space);
    case Platform::Pc: return space.isPC;
    case Platform::Mobile: return space.isMobile;
    // Any has returned above, so this is Vr.
    default: return QueltSpacePlatform::SupportsAnyHeadset(&space);
  }
}

bool QueltListFilter::Here(const QueltSpaceScene& space) {
  // Without a DeviceManager there is nothing to compare with, and all spaces count as fitting.
  return !DeviceManager::Instance.Get() || QueltSpacePlatform::Supports(&space);
}

std::string QueltListFilter::Title(const Node& row) {
  auto* identifier = row.Get<QueltSpaceIdentifier>();
  if (identifier && identifier->textName) return identifier->textName->text();
  auto* card = row.Get<QueltTpCard>();
  if (card && card->title) return card->title->text();
  auto* label = row.Below<Label>();
  return label ? label->text() : row.name;
}

}  // namespace Quelt::UI
