#pragma once
#include "base/Event.h"
#include "base/Only.h"
#include "base/PerRun.h"
#include "engine/scene/Component.h"

namespace Quelt::Social {

// Says when lists of people are read: after somebody signs in, each time the line is back, now and then while it is
// down, and when the user returns to the program.
class QueltSocialRunner final : public Component {
 public:
  static constexpr double FirstRead = 1.5, WhileOffline = 60, OnReturn = 15, SweepEvery = 15;  // seconds
  static inline Only<QueltSocialRunner> Instance;
  static inline PerRun<Event<>> SignedInChanged, Read, Swept;  // swept: what is over goes

  static bool SignedIn() { return Instance && !Instance->key_.empty(); }
  static int Session() { return Instance ? Instance->session_ : 0; }  // another one with each sign-in
  void ReadNow();

  void OnCreate() override;
  void OnFrame() override;

 private:
  void OnFocus(bool focused);
  std::string key_;
  int session_ = 0;
  double nextRead_ = 0, lastRead_ = -999, nextSweep_ = 0;
};

}  // namespace Quelt::Social
