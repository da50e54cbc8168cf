#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace Quelt::HeadsetHub {

enum class AdbDeviceState {
  Unknown,
  Device,
  Unauthorized,
  Offline,
  Connecting,
  Authorizing,
  Recovery,
  Bootloader,
  NoPermissions
};

struct AdbDeviceEntry {
  std::string Serial;
  AdbDeviceState State = AdbDeviceState::Unknown;
  std::optional<std::string> Model, Product, TransportId;
  bool IsNetwork = false;
  bool operator==(const AdbDeviceEntry&) const = default;
};

struct BatteryInfo {
  int Level = -1;  // percent; below 0: unknown
  bool Charging = false;
  static const BatteryInfo Unknown;
  bool operator==(const BatteryInfo&) const = default;
};
inline constexpr BatteryInfo BatteryInfo::Unknown{};

enum class WornState { Unknown, Worn, NotWorn };

// Reads what the debug bridge and the headset's own tools print. What can't be read gives the value for "unknown".
class AdbParsers {
 public:
  static AdbDeviceState ParseState(std::string_view text);
  static std::vector<AdbDeviceEntry> ParseDeviceList(std::string_view text);
  static BatteryInfo ParseBattery(std::string_view text);
  static std::vector<std::string> ParsePackages(std::string_view text);
  static std::optional<std::string> ParseForegroundPackage(std::string_view text);
  static bool TryParseVolume(std::string_view text, int& current, int& max);
  static std::optional<int> ReadInt(std::string_view text, size_t start);  // at most nine digits
  static std::optional<std::string> ParseInetAddress(std::string_view text);
  static WornState ParseMountState(std::string_view text);
};

// Asks a headset for its battery, its foreground app and whether it is worn, all with one command.
class StatusProbe {
 public:
  static constexpr std::string_view Marker = "--quelt-hub--";
  static constexpr std::string_view Command =
      "dumpsys battery; echo --quelt-hub--; "
      "dumpsys activity activities | grep -m 1 -E 'mResumedActivity|topResumedActivity'; echo --quelt-hub--; "
      "dumpsys vrpowermanager 2>/dev/null | grep -m 1 '^State:'";
  struct Result {
    BatteryInfo Battery;
    std::optional<std::string> Foreground;
    WornState Worn = WornState::Unknown;
    bool operator==(const Result&) const = default;
  };
  static Result Parse(std::string_view output);
};

}  // namespace Quelt::HeadsetHub
