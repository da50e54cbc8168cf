#pragma once
#include "app/people/arriving/Stroller.h"
#include "content/spaces/FurnishedSpace.h"
#include "engine/scene/Component.h"

// Fills the room with people who walk about, stop, and wave: for looking at it, measuring it and showing it. They lead
// nothing, and no activity counts them.
class Strollers final : public Component {
 public:
  static inline int Wanted = 0;             // by the command line, for all rooms
  static inline bool WithHeadsets = false;  // all of them wear one

  int count = Wanted;
  FurnishedSpace::Walks walks;  // none: around the middle of the open ground
  void OnStart() override;
  void OnFrame() override;

 private:
  void OpenRing();
  void Chat();
  Live<std::vector<Own<Stroller>>> people_;
  Live<float> silence_;  // seconds until one of them writes something
  Live<size_t> said_;
  Live<double> nextReturn_;
};
