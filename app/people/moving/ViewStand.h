#pragma once
#include <optional>

#include "base/Math.h"

class CameraOrbit;

// Where the view stands behind the person here: over the shoulder that has room, right behind them in a doorway, and
// with a wall right behind, further round them. Between walls there is no room for it.
class ViewStand {
 public:
  struct Place {
    float aside = 0;   // metres over the right shoulder, from as far as the view usually is
    float round = 0;   // degrees further round them, to the right
    float lower = 0;   // degrees
    float higher = 0;  // metres
  };
  // Where the view may go so that the person no longer stands before something: times as far over the same shoulder, or
  // over the other one, and metres higher. The least first.
  struct Other {
    float aside, higher;
  };
  static constexpr Other Others[] = {{1, 0.5f}, {1.5f, 0}, {1, 1}, {1.5f, 0.7f}, {-1, 0}, {-1, 0.7f}, {-1.5f, 0.7f}};
  // From the head to that place, as far away as usual.
  static Vector3 Way(const CameraOrbit& orbit, const Place& place);

  // Looks for room now and then, and glides there. `aside`: how far over which shoulder it has to be, if that matters.
  void Move(const CameraOrbit& orbit, Vector3 head, std::optional<float> aside);
  void Stay(float aside);
  // Goes there, if there is as much room, and stays until the person walks on.
  bool StandAt(const CameraOrbit& orbit, Vector3 head, const Other& other);
  const Other& other() const { return other_; }
  const Place& place() const { return place_; }
  float free() const { return free_; }               // free metres on the way to where it glides
  float side() const { return side_; }               // -1: it usually is over the left shoulder
  bool isNowhere() const { return isNowhere_; }      // one has to look out of the person's own eyes
  bool hasJustCome() const { return hasJustCome_; }  // the person was somewhere else before this frame

 private:
  bool IsUsual() const;  // neither round them nor lower
  void ChooseShoulder(const CameraOrbit& orbit, Vector3 head);
  float Find(const CameraOrbit& orbit, Vector3 head, float aside);
  void Look(const CameraOrbit& orbit, Vector3 head, float aside);

  Place place_, goal_, speed_;
  float side_ = 1, free_ = 1;
  bool isNowhere_ = false, hasJustCome_ = false;
  Other other_{1, 0};
  std::optional<Vector3> chosenFor_;  // where the person stood when another place was asked for
  Vector3 head_, angles_;             // at the last look: of whom, and how it was turned and how far away it was to be
  double lookedAt_ = -10, nextShoulder_ = 0, sinceWhen_ = 0;
};
