/*
 * Puts a played headset's service where HubHeadsetAgent looks for one, and announces its bridge to
 * the debug server on this machine. It must exist before HubHeadsetAgent::Boot runs, which gives
 * up without a service.
 */
#include "app/links/headset/PlayedHub.h"

#include <cstdio>

#include "app/links/headset/HubKeys.h"
#include "base/Workers.h"
#include "base/data/Credentials.h"
#include "headsets/bridge/AdbServer.h"

using namespace Quelt::HeadsetHub;

namespace {

HubService::Setup SetupOfThisDevice() {
  const HubKeys keys("headset");
  Credentials::Prepare();
  const std::string id = keys.Id();
  // Keeping a key is left to a worker, which gets copies because the caller's references may be
  // gone by then.
  return {
      .id = id,
      .name = "Played headset " + id.substr(id.size() - 4),
      .keys = keys.All(),
      .keep = [keys](auto& trainer, auto& key) { Workers::Post([keys, trainer, key] { keys.Keep(trainer, key); }); }};
}

}  // namespace

PlayedHub::PlayedHub() : headset_(SetupOfThisDevice()) {
  HubBridge::Service = &headset_.service();
  const int port = headset_.bridge().Listen(true);
  if (!port) return;
  AdbDevice::Announce(port, AdbServer::PortFromSettings());
  std::printf("Trainers on this machine find this headset at 127.0.0.1:%d: ./run --hub\n", port);
  std::fflush(stdout);
}

PlayedHub::~PlayedHub() { HubBridge::Service = nullptr; }
