/*
 * Plays a headset for a trainer's device: the bridge asks for shells, sockets and pushes, and the
 * answers come from a small device state, the pushed files, the hub service and the mirror. Shell
 * hands the mirroring server's command to the mirror and lets Run print the answer to all else. A
 * push has to come before what uses it, since installing and mirroring both look for their file
 * among those kept. One lock guards the device state and the files.
 */
#include "headsets/worn/PlayedHeadset.h"

#include <sys/socket.h>
#include <unistd.h>

#include "base/Numbers.h"
#include "base/Text.h"
#include "headsets/HubNames.h"
#include "headsets/bridge/AdbParsers.h"
#include "headsets/bridge/ShellCommand.h"
#include "headsets/pictures/ScrcpyProtocol.h"

namespace Quelt::HeadsetHub {

// The bridge is the last member, so it is destroyed first, while all that its callbacks reach
// through this still exists.
PlayedHeadset::PlayedHeadset(HubService::Setup setup)
    : service_(std::move(setup)),
      mirror_(service_),
      bridge_({.name = service_.setup().name,
               .shell = [this](const std::string& command) { return Shell(command); },
               .socket =
                   [this](const std::string& name) {
                     return HubSocket.ends_with(":" + name) ? service_.Connect() : mirror_.Connect(name);
                   },
               .push =
                   [this](const std::string& path, std::string content) {
                     // Only paths in the temporary folder take a push; an empty answer means that
                     // the content was kept.
                     if (!path.starts_with(ShellCommand::DeviceTempDir)) return std::string("Permission denied");
                     std::lock_guard hold(lock_);
                     files_[path] = std::move(content);
                     return std::string();
                   }}) {}

PlayedHeadset::Device PlayedHeadset::device() {
  std::lock_guard hold(lock_);
  return device_;
}
void PlayedHeadset::SetDevice(const Device& device) {
  std::lock_guard hold(lock_);
  device_ = device;
}

int PlayedHeadset::Shell(const std::string& command) {
  if (command.starts_with("CLASSPATH=")) {
    std::lock_guard hold(lock_);
    // Without the pushed server the command falls through to Run, which prints the error of a
    // class that isn't found.
    if (files_.contains(std::string(ScrcpyProtocol::DevicePath))) return mirror_.Start(command);
  }
  int ends[2];
  if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) return -1;
  const std::string printed = Run(command);
  // The few lines wait in the socket's buffer, so nobody has to read yet; closing this end lets
  // the reader meet the end right after them.
  send(ends[1], printed.data(), printed.size(), MSG_NOSIGNAL);
  close(ends[1]);
  return ends[0];
}

std::string PlayedHeadset::Run(const std::string& command) {
  const Device now = device();
  // Android's numbers for the battery's state: 2 is charging, 3 is discharging.
  const std::string battery = Numbers::Fill(
      "Current Battery Service state:\n  AC powered: false\n  USB powered: {0}\n  status: {1}\n  level: {2}\n"
      "  scale: 100\n",
      {now.charging ? "true" : "false", now.charging ? 2 : 3, now.battery});
  const std::string front =
      "  topResumedActivity=ActivityRecord{1f u0 " + std::string(AppPackage) + "/.MainActivity t1}\n";
  const std::string marker = std::string(StatusProbe::Marker) + "\n";
  // Whether it is worn the program itself knows: this system has no such service.
  if (command == StatusProbe::Command) return battery + marker + front + marker;
  if (command == ShellCommand::Battery) return battery;
  if (command == ShellCommand::ForegroundActivity) return front;
  if (command == ShellCommand::Model) return service_.setup().name + "\n";
  if (command == ShellCommand::AllPackages || command == ShellCommand::ThirdPartyPackages) {
    return "package:" + std::string(AppPackage) + "\n";
  }
  if (command == ShellCommand::GetMediaVolume) {
    return "[V] volume is " + std::to_string(now.volume) + " in range [0..15]\n";
  }
  if (command.starts_with("am start-foreground-service ") && command.find(" --es pair_code ") != std::string::npos) {
    // The code is the command's last word: "--es pair_code 4711" shows "4711".
    service_.ShowCode(command.substr(command.rfind(' ') + 1));
    return "Starting service: Intent { cmp=" + std::string(AppPackage) + "/com.quelt.hub.HubService (has extras) }\n";
  }
  for (std::string_view quiet : {"pm grant ", "appops set ", "rm -f ", "monkey -p ", "am force-stop "}) {
    if (command.starts_with(quiet)) return "";
  }
  if (command == ShellCommand::PowerOff) return "It is played in a window: close that one\n";
  if (command.starts_with("pm install ")) return Install(command);
  if (command.starts_with("cmd media_session volume --stream 3 --set ")) {
    Device changed = now;
    changed.volume = Numbers::ParseInt(command.substr(command.rfind(' '))).value_or(now.volume);
    SetDevice(changed);
    return "";
  }
  if (command.starts_with("CLASSPATH=")) return "Error: Could not find or load main class\n";
  return "/system/bin/sh: " + Text::Split(command, " ")[0] + ": inaccessible or not found\n";
}

std::string PlayedHeadset::Install(const std::string& command) {
  // Without two quotes from isn't less than to, and it ends like an unknown file; "pm install
  // 'a.apk'" looks for a.apk.
  const size_t from = command.find('\''), to = command.rfind('\'');
  std::lock_guard hold(lock_);
  const auto file = from < to ? files_.find(command.substr(from + 1, to - from - 1)) : files_.end();
  if (file == files_.end()) return "Failure [INSTALL_FAILED_INVALID_URI]\n";
  // An APK is a ZIP archive, and those begin with PK.
  return file->second.starts_with("PK") ? "Success\n" : "Failure [INSTALL_PARSE_FAILED_NOT_APK]\n";
}

}  // namespace Quelt::HeadsetHub
