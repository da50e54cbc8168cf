#pragma once
#include "app/activity/paths/MovePlan.h"
#include "app/activity/paths/QueltPath.h"
#include "base/Only.h"

namespace Quelt::Creator {

// Lets a maker see a path walked once, by a figure that nobody else sees.
class QueltPathPreview final : public Component {
 public:
  static bool IsRunning(const QueltPath& path);
  static void Play(QueltPath& path);  // in place of any other; nothing with fewer than two stops
  static void Stop();

  void OnFrame() override;

 private:
  void Begin(QueltPath& path);
  static inline Only<QueltPathPreview> instance_;
  Ref<QueltPath> path_;
  Live<MovePlan> plan_;
  double started_ = 0;
  Ref<Node> walker_;
};

}  // namespace Quelt::Creator
