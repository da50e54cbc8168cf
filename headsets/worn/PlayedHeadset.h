#pragma once
#include <mutex>

#include "headsets/worn/AdbDevice.h"
#include "headsets/worn/HubService.h"
#include "headsets/worn/PlayedMirror.h"

namespace Quelt::HeadsetHub {

// A headset that this machine plays, as a trainer's device sees it: reached through the debug bridge, with a shell that
// knows the commands a trainer needs, the hub service and a display that can be mirrored.
class PlayedHeadset {
 public:
  explicit PlayedHeadset(HubService::Setup setup);
  HubService& service() { return service_; }
  AdbDevice& bridge() { return bridge_; }

  struct Device {
    int battery = 80;  // percent
    bool charging = false;
    int volume = 7;
  };
  Device device();
  void SetDevice(const Device& device);
  std::string Run(const std::string& command);  // what the shell prints

 private:
  int Shell(const std::string& command);
  std::string Install(const std::string& command);
  HubService service_;
  PlayedMirror mirror_;
  std::mutex lock_;
  Device device_;
  std::map<std::string, std::string> files_;  // that were pushed
  AdbDevice bridge_;
};

}  // namespace Quelt::HeadsetHub
