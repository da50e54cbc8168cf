#include "tests/support/headsets/OwnBridge.h"

#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdlib>

#include "base/Log.h"

using namespace Quelt::HeadsetHub;

namespace {

int FreePort() {
  const int probe = socket(AF_INET, SOCK_STREAM, 0);
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  socklen_t size = sizeof address;
  auto* place = reinterpret_cast<sockaddr*>(&address);
  Expect((bind(probe, place, size) | getsockname(probe, place, &size)) == 0, "No port is free");
  close(probe);
  return ntohs(address.sin_port);
}

}  // namespace

OwnBridge::OwnBridge() : server(FreePort()) {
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
