#pragma once
#include <array>
#include <string>
#include <string_view>

namespace Quelt::HeadsetHub {

// Builds command lines for a headset's shell. Values from outside are checked and quoted, so that none can change what
// a command does.
class ShellCommand {
 public:
  static constexpr std::string_view DeviceTempDir = "/data/local/tmp/";
  static constexpr std::string_view Battery = "dumpsys battery";
  static constexpr std::string_view ThirdPartyPackages = "pm list packages -3";
  static constexpr std::string_view AllPackages = "pm list packages";
  static constexpr std::string_view Model = "getprop ro.product.model";
  static constexpr std::string_view Manufacturer = "getprop ro.product.manufacturer";
  static constexpr std::string_view Reboot = "reboot";
  static constexpr std::string_view PowerOff = "reboot -p";
  static constexpr std::string_view ForegroundActivity =
      "dumpsys activity activities | grep -m 1 -E 'mResumedActivity|topResumedActivity'";
  static constexpr std::string_view WlanAddress = "ip -f inet addr show wlan0";
  static constexpr std::string_view MountState = "dumpsys vrpowermanager 2>/dev/null | grep -m 1 '^State:'";
  static constexpr std::string_view GetMediaVolume = "cmd media_session volume --stream 3 --get";
  static constexpr std::array<std::string_view, 2> SetupPermissions{"android.permission.WRITE_SECURE_SETTINGS",
                                                                    "android.permission.POST_NOTIFICATIONS"};

  static bool IsValidPackage(std::string_view text);
  static std::string RequirePackage(std::string_view package);
  static bool IsValidTempName(std::string_view text);
  static std::string Quote(std::string_view value);  // one word of the shell, whatever it holds

  static std::string Launch(std::string_view package);
  static std::string ForceStop(std::string_view package);
  static std::string SetMediaVolume(int step);
  static std::string InstallTemp(std::string_view tempName);
  static std::string RemoveTemp(std::string_view tempName);
  static std::string GrantPermission(std::string_view package, std::string_view permission);
  static std::string PackagePath(std::string_view package);
  static std::string StartHubWithCode(std::string_view package, std::string_view code);
  static std::string AllowOverlay(std::string_view package);
};

}  // namespace Quelt::HeadsetHub
