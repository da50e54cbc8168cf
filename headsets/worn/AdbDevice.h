#pragma once
#include <functional>
#include <map>
#include <memory>

#include "headsets/HubNames.h"
#include "rooms/net/NetLine.h"

namespace Quelt::HeadsetHub {

// Plays the device's side of the debug bridge, so that the bridge's real server on a trainer's machine lists a played
// headset, runs commands on it and reaches its sockets.
class AdbDevice {
 public:
  struct Answers {
    std::string name;                                  // as the bridge lists it
    std::string product = std::string(PlayedProduct);  // by which a trainer knows that it is played
    // Each answers the other end of what was asked for, or -1. All of them on the device's own thread.
    std::function<int(const std::string& command)> shell;
    std::function<int(const std::string& name)> socket;                             // a local one of the headset
    std::function<std::string(const std::string& path, std::string content)> push;  // what went wrong, or nothing
  };
  explicit AdbDevice(Answers answers);
  ~AdbDevice();

  // Listens on the first free port that bridges look at on this machine, or on any. Returns the port; 0: none was free.
  int Listen(bool whereBridgesLook);
  // Tells a bridge that runs already.
  static void Announce(int port, int bridge = 5037);

 private:
  class Host;
  class Entrance;
  const Answers answers_;
  std::unique_ptr<Entrance> entrance_;
  std::vector<std::shared_ptr<Host>> hosts_;
  NetLoop loop_{"headset bridge"};
};

}  // namespace Quelt::HeadsetHub
