#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string>

namespace Quelt::HeadsetHub {

// The hub service that runs beside the program on a headset and links it to a trainer's device. Called on the main
// thread; each call answers at once.
class HubBridge {
 public:
  static inline HubBridge* Service = nullptr;  // none on devices without it

  virtual void start() = 0;
  virtual std::optional<std::string> poll() = 0;         // takes the next order, as JSON
  virtual std::optional<std::string> pairingCode() = 0;  // that is shown now
  virtual std::string pairingFor() = 0;                  // who pairs; empty if they gave no name
  virtual int watchers() = 0;                            // of what the wearer sees
  virtual void reportStatus(const std::string& json) = 0;
  // One picture as NV12 with its time in microseconds. The bytes are lent for the call.
  virtual void pushFrame(std::span<const uint8_t> nv12, int64_t time) = 0;

 protected:
  ~HubBridge() = default;
};

}  // namespace Quelt::HeadsetHub
