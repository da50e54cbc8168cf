#pragma once
#include "app/interface/notices/ScreenCard.h"

// Tells who has never walked on this device how that is done, and how one looks around, until they have done both or
// have had the time to read it. What they have found out isn't told any more.
class WalkHint final : public Component {
 public:
  void OnFrame() override;
  void OnDisable() override;

 private:
  void Show(bool walked, bool looked);
  void Hide();
  std::optional<float> turned_;  // how their view was turned when they came
  Vector3 came_;                 // where they came in
  double since_ = 0, read_ = 0;  // the second: seconds for which they have seen it
  float way_ = 0;                // metres that they have walked
  bool looked_ = false;
  std::optional<std::pair<bool, bool>> shown_;  // what they could do by then
  Ref<Quelt::UI::ScreenCard> card_;
  double nextLook_ = 0;
  bool onButtons_ = false;  // of the room
};
