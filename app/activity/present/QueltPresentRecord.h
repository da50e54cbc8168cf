#pragma once
#include "app/activity/stage/PresentBlock.h"
#include "app/space/elements/ElementFeature.h"
#include "app/space/nodes/QueltHiddenRecord.h"

namespace Quelt::Creator {

// Hidden words of the scene that carry its cards, lines and pieces of music.
class QueltPresentRecord final : public ElementFeature<PresentBlock> {
 public:
  bool HidesWords() const override { return true; }
  void OnCreate() override { QueltHiddenRecord::On(*this); }
  static void Boot();
};

}  // namespace Quelt::Creator
