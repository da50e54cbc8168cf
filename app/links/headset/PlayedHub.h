#pragma once
#include "headsets/worn/PlayedHeadset.h"

// Plays what stands around this program on a real headset: its hub service, and a debug bridge through which trainers
// on this machine find it. One for a run of the program.
class PlayedHub {
 public:
  PlayedHub();
  ~PlayedHub();

 private:
  Quelt::HeadsetHub::PlayedHeadset headset_;
};
