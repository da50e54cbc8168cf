#pragma once
#include "app/activity/present/CutsceneBlock.h"
#include "app/space/elements/PlacedFeature.h"
#include "app/space/nodes/QueltHiddenRecord.h"
#include "base/Event.h"
#include "base/PerRun.h"

class RoomPlayer;

namespace Quelt::Creator {

// A film that the makers of a space have made of it. Its element is hidden: there is nothing to see of it but the film.
// `CutscenePlayer::Play(film->Id())` shows it.
class QueltCutscene final : public PlacedMarker<QueltCutscene, CutsceneBlock> {
 public:
  static constexpr const char* Kind = "cutscene";
  static std::vector<QueltCutscene*> Present();
  static inline PerRun<Event<>> Changed;  // films came, went, or are others now

  // ---- on this device
  Event<> OnStarted, OnFinished;  // not when another film takes its place
  Event<int> OnShot;              // its number, in the order of time
  Event<RoomPlayer*> OnSkipped;   // by who plays here

  static void Boot();
  void OnCreate() override { QueltHiddenRecord::On(*this); }
};

}  // namespace Quelt::Creator
