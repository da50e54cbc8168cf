#pragma once
#include "base/Only.h"
#include "engine/interface/controls/Control.h"
#include "engine/interface/graphics/Label.h"
#include "rooms/wire/RoomValue.h"

// A countdown on a loading screen: all who are in the room go in at the same moment, but for those who skip it.
class LoadingTimer final : public Component {
 public:
  static inline Only<LoadingTimer> Instance;

  int duration = 60;  // seconds, when this device starts it
  Ref<Label> timeText, timeText2;
  Ref<Button> skipLoadSceneBtn;
  float timerToFix = 5;  // seconds until it starts all the same if nobody has

  int storedStartTime = 0, storedDuration = 0;  // what the room says; 0: nothing yet
  int currentTimer = 0;                         // seconds left; below 0: over
  bool finished = false, skip = false;

  bool isStillCounting() const { return currentTimer >= 0; }
  void Skip() { skip = true; }
  static int Left(int duration, int started, int now);  // both in the room's wrapping milliseconds

  void OnCreate() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnStart() override;
  void OnFrame() override;

 private:
  void Read(const RoomTable& properties);
  void Write();
  Routine FixLater();
  Routine OfferSkip();
  void Hear(const RoomTable& changes);
  void Show(int seconds);
  void Finish();
  bool offeringSkip_ = false;
};
