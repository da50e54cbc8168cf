#pragma once
#include <string>
#include <vector>

#include "base/data/Json.h"
#include "headsets/bridge/AdbParsers.h"

namespace Quelt::HeadsetHub {

// Asks the debug bridge's server on this machine, and starts it if none runs. Each call waits for its answer, so make
// them on workers. The bridge says "OKAY" before it has tried: what it prints after that tells whether it worked.
class AdbServer {
 public:
  static constexpr int UsualPort = 5037;
  static constexpr double Patience = 10, PatienceToInstall = 180;  // seconds without a word
  explicit AdbServer(int port = PortFromSettings()) : port_(port) {}
  static int PortFromSettings();  // as the bridge's own tools find it
  int port() const { return port_; }

  Reading<std::vector<AdbDeviceEntry>> Devices() const;
  Reading<std::string> Shell(const std::string& serial, const std::string& command, double patience = Patience) const;
  Reading<std::string> Connect(const std::string& address) const;  // to a headset in the network
  // Answers what went wrong, or nothing.
  std::string Push(const std::string& serial, const std::string& content, const std::string& path) const;
  std::string Install(const std::string& serial, const std::string& content) const;  // an app
  // A line to something on the headset, such as one of its sockets.
  Reading<int> Open(const std::string& serial, const std::string& service, double patience = Patience) const;

 private:
  class Line;
  Reading<std::string> Ask(const std::string& request) const;
  const int port_;
};

}  // namespace Quelt::HeadsetHub
