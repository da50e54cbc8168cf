#pragma once
#include "headsets/bridge/AdbServer.h"
#include "headsets/worn/PlayedHeadset.h"
#include "tests/support/rooms/OwnPort.h"

// The real server of the debug bridge, one for this test alone, and gone with it.
class OwnBridge {
  const OwnPort port_;

 public:
  OwnBridge();
  ~OwnBridge();
  Quelt::HeadsetHub::AdbServer server;
  // Connects a headset as one in the network; answers the name that the bridge gives it.
  std::string Attach(Quelt::HeadsetHub::PlayedHeadset& headset);
};
