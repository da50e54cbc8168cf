#pragma once
#include "base/Action.h"
#include "engine/interface/controls/ScrollView.h"

namespace Quelt::UI {

// Asks for more items as the end of a list comes near, until its owner says that there are no more.
class QueltLazyList final : public Component {
 public:
  static constexpr float Pause = 0.12f;  // seconds between two askings
  Ref<ScrollView> scroll;
  float lookAhead = 1.1f;  // how near is near, in heights of what is seen
  Action<> more;
  bool hasMore = false;

  static QueltLazyList* Drive(ScrollView* list, Action<> more);
  void Finished() { hasMore = false; }
  void Ask();
  void OnLateFrame() override;

 private:
  double settle_ = 0;
};

}  // namespace Quelt::UI
