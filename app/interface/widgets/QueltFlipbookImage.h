#pragma once
#include "engine/interface/graphics/Image.h"

// Shows pictures one after the other on the image of its node, again and again: a small film for a tile. Several that
// start together are not in step.
class QueltFlipbookImage final : public Component {
 public:
  using Frames = std::vector<Own<Sprite>>;
  void Play(Frames frames, float fps = 10);  // at least one a second
  void Stop();                               // the last one stays
  bool playing() const { return !frames_.empty(); }
  void OnFrame() override;

 private:
  Frames frames_;
  float fps_ = 10;
  double began_ = 0;
  size_t shown_ = 0;
};
