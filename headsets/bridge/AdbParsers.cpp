#include "headsets/bridge/AdbParsers.h"

#include <arpa/inet.h>

#include <algorithm>

#include "base/Numbers.h"
#include "base/Text.h"
#include "headsets/bridge/AdbWire.h"
#include "headsets/bridge/ShellCommand.h"

namespace Quelt::HeadsetHub {

namespace {

bool IsNumeral(char one) { return one >= '0' && one <= '9'; }

std::vector<std::string_view> Words(std::string_view text, std::string_view between) {
  std::vector<std::string_view> words;
  while (true) {
    text.remove_prefix(std::min(text.find_first_not_of(between), text.size()));
    if (text.empty()) return words;
    words.push_back(text.substr(0, text.find_first_of(between)));
    text.remove_prefix(words.back().size());
  }
}

// The text after a prefix, or none.
std::optional<std::string> After(std::string_view text, std::string_view prefix) {
  if (!text.starts_with(prefix)) return std::nullopt;
  return std::string(text.substr(prefix.size()));
}

}  // namespace

AdbDeviceState AdbParsers::ParseState(std::string_view text) {
  using enum AdbDeviceState;
  static constexpr std::pair<std::string_view, AdbDeviceState> States[] = {
      {"device", Device},         {"unauthorized", Unauthorized},    {"offline", Offline},
      {"connecting", Connecting}, {"authorizing", Authorizing},      {"recovery", Recovery},
      {"bootloader", Bootloader}, {"no permissions", NoPermissions}, {"no", NoPermissions}};
  const auto* found = std::ranges::find(States, text, &std::pair<std::string_view, AdbDeviceState>::first);
  return found == std::end(States) ? Unknown : found->second;
}

std::vector<AdbDeviceEntry> AdbParsers::ParseDeviceList(std::string_view text) {
  std::vector<AdbDeviceEntry> devices;
  for (const std::string& one : Text::Split(text, "\n")) {
    const std::string line = Text::Trim(one);
    if (line.starts_with("List of devices") || line.starts_with("*")) continue;
    const std::vector<std::string_view> words = Words(line, " \t");
    if (words.size() < 2 || !AdbWire::IsValidSerial(words[0])) continue;
    AdbDeviceEntry device{.Serial = std::string(words[0]), .State = ParseState(words[1])};
    for (size_t i = 2; i < words.size(); ++i) {
      if (auto model = After(words[i], "model:")) device.Model = Text::Replace(*model, "_", " ");
      if (auto product = After(words[i], "product:")) device.Product = product;
      if (auto transport = After(words[i], "transport_id:")) device.TransportId = transport;
    }
    const size_t colon = words[0].find(':', 1);
    device.IsNetwork = colon != std::string_view::npos ||
                       words[0].find("._adb-tls-connect.") != std::string_view::npos ||
                       words[0].find("._adb._tcp") != std::string_view::npos;
    devices.push_back(std::move(device));
  }
  return devices;
}

BatteryInfo AdbParsers::ParseBattery(std::string_view text) {
  bool powered = false;
  int scale = 100, level = -1, status = -1;
  for (const std::string& one : Text::Split(text, "\n")) {
    const std::string line = Text::Trim(one);
    const size_t colon = line.find(':');
    if (colon == std::string::npos || colon == 0) continue;
    const std::string key = Text::Trim(line.substr(0, colon)), value = Text::Trim(line.substr(colon + 1));
    const int number = Numbers::ParseInt(value).value_or(0);
    if (key == "scale") scale = number < 1 ? 100 : number;
    if (key == "level") level = number;
    if (key == "status") status = number;
    if (key == "AC powered" || key == "USB powered" || key == "Wireless powered" || key == "Dock powered") {
      powered = powered || value == "true";
    }
  }
  if (level < 0) return BatteryInfo::Unknown;
  constexpr int IsCharging = 2, IsFull = 5;
  return {std::clamp(Numbers::RoundToInt(level * 100.0 / scale), 0, 100),
          status == IsCharging || (status == IsFull && powered)};
}

std::vector<std::string> AdbParsers::ParsePackages(std::string_view text) {
  std::vector<std::string> packages;
  for (const std::string& line : Text::Split(text, "\n")) {
    const auto package = After(Text::Trim(line), "package:");
    if (package && ShellCommand::IsValidPackage(*package)) packages.push_back(*package);
  }
  std::ranges::sort(packages);
  return packages;
}

std::optional<std::string> AdbParsers::ParseForegroundPackage(std::string_view text) {
  for (std::string_view word : Words(text, " \t\n{}")) {
    const size_t slash = word.find('/');
    if (slash == std::string_view::npos || slash == 0) continue;
    if (ShellCommand::IsValidPackage(word.substr(0, slash))) return std::string(word.substr(0, slash));
  }
  return std::nullopt;
}

bool AdbParsers::TryParseVolume(std::string_view text, int& current, int& max) {
  constexpr std::string_view Volume = "volume is ", Range = "range [";
  current = max = -1;
  const size_t volume = text.find(Volume), range = text.find(Range);
  if (volume == std::string_view::npos || range == std::string_view::npos) return false;
  const size_t dots = text.find("..", range);
  if (dots == std::string_view::npos) return false;
  const auto step = ReadInt(text, volume + Volume.size()), most = ReadInt(text, dots + 2);
  if (!step || !most) return false;
  current = *step;
  max = *most;
  return max > 0 && current <= max;
}

std::optional<int> AdbParsers::ReadInt(std::string_view text, size_t start) {
  if (start >= text.size() || !IsNumeral(text[start])) return std::nullopt;
  int number = 0;
  for (size_t i = start; i < std::min(text.size(), start + 9) && IsNumeral(text[i]); ++i) {
    number = number * 10 + (text[i] - '0');
  }
  return number;
}

std::optional<std::string> AdbParsers::ParseInetAddress(std::string_view text) {
  constexpr std::string_view Inet = "inet ";
  const size_t at = text.find(Inet);
  if (at == std::string_view::npos) return std::nullopt;
  text.remove_prefix(at + Inet.size());
  const std::string address(text.substr(0, std::min(text.find_first_not_of("0123456789."), text.size())));
  in_addr room;
  return inet_pton(AF_INET, address.c_str(), &room) == 1 ? std::optional(address) : std::nullopt;
}

WornState AdbParsers::ParseMountState(std::string_view text) {
  if (text.find("HEADSET_UNMOUNTED") != std::string_view::npos) return WornState::NotWorn;
  if (text.find("HEADSET_MOUNTED") != std::string_view::npos) return WornState::Worn;
  return WornState::Unknown;
}

StatusProbe::Result StatusProbe::Parse(std::string_view output) {
  std::vector<std::string> parts = Text::Split(output, Marker);
  parts.resize(std::max<size_t>(parts.size(), 3));
  return {AdbParsers::ParseBattery(parts[0]), AdbParsers::ParseForegroundPackage(parts[1]),
          AdbParsers::ParseMountState(parts[2])};
}

}  // namespace Quelt::HeadsetHub
