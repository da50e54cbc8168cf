#pragma once
#include <functional>

// Rests between two frames: as long as the screen needs to show one, and longer where nobody would see a difference,
// because nothing changes or the window is put away. Input ends that longer rest.
class Pace {
 public:
  explicit Pace(double screenRate);  // frames a second
  // `news`: the frame showed something new. `waitForInput` returns after these seconds, or once there is input.
  void Rest(bool news, const std::function<void(double seconds)>& waitForInput);

 private:
  const double frame_;  // seconds
  double begun_, newsAt_;
};
