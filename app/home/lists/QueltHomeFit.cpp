#include "app/home/lists/QueltHomeFit.h"

#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/interface/widgets/QueltTopBar.h"

using namespace Quelt::UI;

void QueltHomeFit::OnLateFrame() {
  if (std::exchange(*seen_, Layout::Arranged()) == Layout::Arranged()) return;
  auto row = std::ranges::find_if(tabs, [](const Ref<Box>& one) { return one && one->node().shown(); });
  Canvas* canvas = Canvas::Of(node());
  if (row == tabs.end() || !canvas) return;
  const float room =
                  canvas->Root().node().Get<Box>()->width() + QueltTopBar::Inset.x - Gap - (*row)->anchoredPosition().x,
              needs = Layout::Preferred(**row, 0) + Layout::Preferred(*node().Get<Box>(), 0);
  if (needs > room) {
    if (!Silence()) Scale(std::max(room / needs, Smallest));
    return;
  }
  Scale(1);
  if (silent_->empty() || needs + silent_->back().second > room) return;
  if (silent_->back().first) silent_->back().first->SetActive(true);
  silent_->pop_back();
}

bool QueltHomeFit::Silence() {
  for (QueltButton* button : node().AllBelow<QueltButton>(false)) {
    Label* words = button->label.Get();
    if (!words || !words->node().active() || words->text().empty() || (!button->icon && !button->iconImage)) continue;
    silent_->emplace_back(words->node(), Layout::Preferred(words->box(), 0) + 8);
    words->node().SetActive(false);
    button->node().Need<QueltTooltipTarget>().words = Ref(words->node().Get<LocalizedText>());
    return true;
  }
  return false;
}

void QueltHomeFit::Scale(float scale) {
  if (std::abs(node().localScale().x - scale) < 0.002f) return;
  node().SetLocalScale({scale, scale, 1});
  for (const Ref<Box>& row : tabs) {
    if (row) row->node().SetLocalScale({scale, scale, 1});
  }
}
