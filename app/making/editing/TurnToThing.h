#pragma once
#include "app/making/editing/QueltEditTarget.h"
#include "base/Only.h"
#include "engine/animation/Tween.h"

// Whoever edits a space sees what they have chosen: where its panel hides it, or where it isn't in view, the camera
// turns to it. It does so again when a panel that opens or grows later hides it.
class TurnToThing final : public Component {
 public:
  static void Soon(RuntimeMadeObject& thing);           // once its panel is open
  static void WhereItLanded(RuntimeMadeObject& thing);  // whether or not it is chosen
  // The widest gap between the panels, at a share of the screen's height: its middle, from -1 at the left of the screen
  // to 1 at its right, and its share of the screen. None: there is hardly one.
  struct Gap {
    float middle = 0, width = 1;
  };
  static std::optional<Gap> WidestGap(float height = 0.5f);
  void OnFrame() override;

 private:
  static bool IsInHand();
  void WatchPanels();
  static inline Only<TurnToThing> instance_;
  Ref<RuntimeMadeObject> thing_, chosen_;  // the first: to be looked at soon
  Ref<Tween> turning_;
  double at_ = 0, nextLook_ = 0;
  std::vector<Rect> panels_;  // where they were, in pixels
};
