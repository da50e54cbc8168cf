#pragma once
#include <memory>
#include <mutex>
#include <string>

#include "headsets/worn/HubService.h"

namespace Quelt::HeadsetHub {

// The mirroring server of a played headset: streams what its display shows, both eyes as they are, to the one who
// connects to its socket.
class PlayedMirror {
 public:
  explicit PlayedMirror(HubService& service) : service_(service) {}
  ~PlayedMirror();
  int Start(const std::string& command);  // the other end of its shell; it ends with the stream
  int Connect(const std::string& name);   // -1: it doesn't listen there

 private:
  class Stream;
  HubService& service_;
  std::string name_, command_;
  int shell_ = -1;
  std::shared_ptr<Stream> stream_;
  NetLoop loop_{"headset mirror"};
};

}  // namespace Quelt::HeadsetHub
