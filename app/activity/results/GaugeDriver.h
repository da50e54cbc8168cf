#pragma once
#include <map>

#include "app/activity/results/GaugeView.h"

namespace Quelt::Creator {

// Keeps the gauges that are drawn in step with the list of the player here.
class GaugeDriver final : public Component {
 public:
  void OnCreate() override;
  void OnFrame() override;

 private:
  void Sync();
  std::map<std::pair<std::string, std::string>, Ref<GaugeView>> views_;  // by score with its look, and character
  bool stale_ = true;
  double next_ = 0;
};

}  // namespace Quelt::Creator
