#pragma once
#include <memory>

#include "engine/headset/Headset.h"

// A real headset, by way of the runtime that its maker has installed on this machine. Found before the window opens,
// since some runtimes only take pictures from one kind of window; begun once that is there.
class OpenXrHeadset final : public HeadsetDevice {
 public:
  static std::unique_ptr<OpenXrHeadset> Find();  // none, with a line in the log: no runtime, or no headset
  bool WantsGlx() const;                         // the window has to draw in the old way
  bool Begin();                                  // false, with a line in the log: it can't take our pictures
  ~OpenXrHeadset() override;

  HeadsetReport Report() override;
  void Buzz(Hand hand, float strength, float seconds) override;
  bool Wait() override;
  std::span<const HeadsetEye> Eyes() override;
  void Shown() override;

 private:
  struct Runtime;
  explicit OpenXrHeadset(std::unique_ptr<Runtime> runtime);
  std::unique_ptr<Runtime> runtime_;
};
