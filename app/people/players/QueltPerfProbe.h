#pragma once
#include <string>
#include <vector>

#include "engine/scene/Node.h"

// Measures some frames and what goes over the line meanwhile, says it in one line of the log, and is gone.
// Nothing in the program uses it now. Developers add it to a node for a moment.
class QueltPerfProbe final : public Component {
 public:
  static constexpr int FewestFrames = 10;
  static QueltPerfProbe& Run(std::string label, int count);
  void OnFrame() override;

 private:
  void Report();
  std::string label_;
  size_t frames_ = FewestFrames;
  std::vector<float> times_;  // milliseconds
  double startedAt_ = 0;
  uint64_t before_[4] = {};  // bytes out, packets out, bytes in, packets in
  bool begun_ = false, counted_ = false;
};
