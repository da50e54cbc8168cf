#pragma once
#include "app/activity/zones/ZoneAmbience.h"
#include "app/activity/zones/ZoneKeepOut.h"
#include "app/activity/zones/ZoneVoices.h"

namespace Quelt::Creator {

// Does to who plays here what the zones say in which they stand: greets them, plays a sound, lets them talk among
// few, keeps them out.
class QueltZoneEffects final : public Component {
 public:
  static constexpr double CheckSeconds = 0.1;
  static inline PerRun<Event<QueltZone&>> KeptOut;  // somebody was brought back from there, on their own device

  static void Boot();
  void OnCreate() override;
  void OnFrame() override;

 private:
  struct Note {
    Ref<QueltZone> zone;
    std::string words;
    Action<> shown;
  };
  void Greet(QueltZone& zone);
  void SayNotes();
  std::vector<Note> notes_;  // that wait until one can read them
  Ref<ZoneAmbience> ambience_;
  Ref<ZoneKeepOut> keepOut_;
  Own<ZoneVoices> voices_;
  double nextCheck_ = 0;
};

}  // namespace Quelt::Creator
