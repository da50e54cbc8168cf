/*
 * Keeps the drawn gauges matched to the list from QueltGauges::Mine. OnFrame runs Sync when a
 * change was signalled or half a second has passed, and Sync makes missing views, passes the
 * current definition to those it keeps and destroys the rest. In edit mode nothing is kept, so all
 * gauges go.
 */
#include "app/activity/results/GaugeDriver.h"

#include "app/activity/results/QueltGauges.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/screen/DeviceManager.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

void GaugeDriver::OnCreate() {
  QueltGauges::Changed->Listen(Action<>(this, [this] { stale_ = true; }));
}

void GaugeDriver::OnFrame() {
  constexpr double Every = 0.5;  // seconds; characters come and go, and setups change
  if (!stale_ && Clock::RealTime() < next_) return;
  stale_ = false;
  next_ = Clock::RealTime() + Every;
  Sync();
}

void GaugeDriver::Sync() {
  std::set<std::pair<std::string, std::string>> kept;
  if (!EditMode::IsOn()) {
    for (const QueltGauges::Seen& one : QueltGauges::Mine()) {
      const ScoreDef* score = QueltScore::Setup().Score(one.score);
      QueltCharacter* character = one.character.empty() ? nullptr : QueltCharacter::Get(one.character);
      if (!score || (one.character.empty() ? DeviceManager::IsHeadset() : !character)) continue;
      // The look is part of the key because a view is built for one look: going from bar to dial
      // gives a new key, thus a new view, and the old one is erased below.
      const std::pair key{one.score + "/" + score->gauge, one.character};
      Ref<GaugeView>& view = views_[key];
      if (!view) view = character ? GaugeView::Over(*score, *character) : GaugeView::OnScreen(*score);
      view->Follow(*score, character);
      kept.insert(key);
    }
  }
  std::erase_if(views_, [&](const auto& entry) {
    if (kept.contains(entry.first)) return false;
    if (entry.second) Destroy(entry.second->node());
    return true;
  });
}

}  // namespace Quelt::Creator
