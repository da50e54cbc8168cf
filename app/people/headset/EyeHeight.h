#pragma once

class QueltXRRig;

// Puts the wearer's eyes where those of their avatar are: standing, crouched or sitting on a chair of the space,
// whatever they do in their own room. Learns how tall they are.
class EyeHeight {
 public:
  static constexpr float CrouchDepth = 0.55f, CrouchSeconds = 0.25f, SeatedEyeShare = 0.45f;
  bool crouched = false;

  void Follow(QueltXRRig& rig);  // each frame
  void Meet(int wearer);         // a new one is measured anew

 private:
  void Learn(float eye, float time);
  float SeatDrop(const QueltXRRig& rig) const;

  int wearer_ = 0;
  float standing_ = 0;                       // height of their eyes, in metres; 0: not known yet
  float lately_ = 0;                         // the height as it is now, smoothed
  float rising_ = 0, low_ = 0;               // seconds
  float match_ = 0, crouch_ = 0, seat_ = 0;  // metres: up, down, down
};
