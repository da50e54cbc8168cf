#pragma once
#include <memory>
#include <string>

namespace Quelt::HeadsetHub {
struct VideoPicture;
}

// A window that shows what a headset sees. Opened with the first picture; without a display there is none.
class WatchWindow {
 public:
  WatchWindow();
  ~WatchWindow();
  void Show(const Quelt::HeadsetHub::VideoPicture& picture, const std::string& title);  // an empty one closes it
  bool Closed();  // somebody closed it since the last time

 private:
  struct Parts;
  std::unique_ptr<Parts> parts_;
};
