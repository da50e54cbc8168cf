#include "tests/support/headsets/OwnBridge.h"

#include <cstdlib>

#include "base/Log.h"

using namespace Quelt::HeadsetHub;

OwnBridge::OwnBridge() : server(port_.number) {
  // Bridges look for played headsets on this machine by themselves. Somebody may have one open.
  setenv("ADB_LOCAL_TRANSPORT_MAX_PORT", "1", 1);
}

OwnBridge::~OwnBridge() {
  const std::string stop = "adb -P " + std::to_string(server.port()) + " kill-server";
  Expect(std::system(stop.c_str()) == 0, "The bridge doesn't end");
}

std::string OwnBridge::Attach(PlayedHeadset& headset) {
  const std::string address = "127.0.0.1:" + std::to_string(headset.bridge().Listen(false));
  const auto said = server.Connect(address);
  Expect(bool(said), said.why);
  return address;
}
