#pragma once
#include <span>

#include "base/Event.h"
#include "engine/device/RenderTarget.h"
#include "engine/input/Controllers.h"

struct HeadsetPose {
  Vector3 position;  // metres, in the room
  Quaternion rotation;
  bool operator==(const HeadsetPose&) const = default;
};

// The report of a headset, measured from a point of its own.
struct HeadsetReport {
  bool display = false;    // a real one shows our pictures
  bool worn = false;       // the head is tracked
  bool knowsFloor = true;  // heights count from the floor; otherwise from the head at the start
  bool anew = false;       // since the last report its places count from elsewhere
  HeadsetPose head;
  Controller hands[2];
};

// The view of one eye, measured as the head is, and the picture that it gets.
struct HeadsetEye {
  HeadsetPose pose;
  float left = -1, right = 1, below = -1, above = 1;  // tangents of the angles from straight ahead to the edges
  Own<RenderTarget> target;
};

// A kind of headset: the simulated one, or a runtime on a device.
class HeadsetDevice {
 public:
  virtual ~HeadsetDevice() = default;
  virtual HeadsetReport Report() = 0;  // once a frame
  virtual void Buzz(Hand hand, float strength, float seconds) {}
  virtual void SetFoveation(float level, bool followsGaze) {}
  // Waits until the next frame is due. False: it doesn't say when, and the program keeps its own pace.
  virtual bool Wait() { return false; }
  virtual std::span<const HeadsetEye> Eyes() { return {}; }  // of this frame; none: it shows no pictures now
  virtual void Shown() {}                                    // they are drawn
};

// The headset as it is in this frame. Its controllers are `Controller::Of(hand)`, which input actions read too.
// Without one there is no head and no hand, and nothing buzzes.
class Headset {
 public:
  static void Begin();  // at the start of the program: joins the input
  static void SetDevice(HeadsetDevice* device);

  static bool Running();  // a real display shows what we draw
  static bool Tracked();  // there is a head to follow
  static bool KnowsFloor();
  static const HeadsetPose& Head();
  // From now on the wearer stands in the middle of the room and looks ahead; heights stay.
  static void Recentre();
  static void Buzz(Hand hand, float strength, float seconds);
  static void SetFoveation(float level, bool followsGaze);  // 0 to 1: how much coarser the rim may be
  // While a holder lives, the hands still move, but nothing on them counts as pressed.
  static void HoldButtons(const Object* holder);
  static void FreeButtons(const Object* holder);
  static std::span<const HeadsetEye> Eyes();  // those that are to be drawn now
  static void Shown();
  static Event<>& moved();  // each frame, when the poses are new
  // After `moved`, when the wearer is suddenly somewhere else in the room: recentred, or put on again.
  static Event<>& placedAnew();
  static int TimesWorn();  // how often it was put on: it may be somebody else each time

 private:
  static void Update();
};
