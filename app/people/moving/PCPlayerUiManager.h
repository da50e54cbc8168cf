#pragma once
#include "app/people/moving/FixedJoystick.h"
#include "base/AnyOf.h"
#include "base/Only.h"
#include "base/PerRun.h"

// What a player has on the screen to move by: sticks, run and jump on a phone. Also keeps the step of a zoom button
// until the camera takes it.
class PCPlayerUiManager final : public Component {
 public:
  static inline Only<PCPlayerUiManager> Instance;  // of who plays here
  // Replies wait beside the thumbs, or the card of a thing: nobody runs or jumps then. The sticks stay, faint, so that
  // one can walk away.
  static inline PerRun<AnyOf<>> StandsStill;
  static inline PerRun<AnyOf<>> TellsOfLegs;  // somebody explains how one runs and jumps: both buttons are there

  Ref<FixedJoystick> rotationan, movean;
  Ref<Node> runbtn, jumpBtn;
  bool oldAnalogsState = true;  // what they return to
  float zoomValue = 0, zoomValueIncreament = 0.1f;

  // Whether a stick, or a round button beside it, takes what fingers do there; in pixels.
  static bool IsUnderThumbs(const Rect& area);

  void enableAllAnalogs(bool show);  // phones alone show them
  void enableRotationOnly();
  void hideAnalogs();
  void returnAnalogsToOriginalStatus() { enableAllAnalogs(oldAnalogsState); }
  void setZoomValue(bool in) { zoomValue = in ? zoomValueIncreament : -zoomValueIncreament; }
  void onClickRun();
  void onClickJump();

  void OnCreate() override;
  void OnStart() override;
  void OnFrame() override;

 private:
  void BuildScreen();
  void Show(bool look, bool move);
  void ShowForLegs();
  void ShowRunning();
  double legsUntil_ = 0;  // real time: then run and jump are gone
  bool showsRunning_ = false;
};
