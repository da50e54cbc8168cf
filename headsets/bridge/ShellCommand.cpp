#include "headsets/bridge/ShellCommand.h"

#include <algorithm>

#include "base/Text.h"
#include "headsets/ArgumentError.h"
#include "headsets/crypto/HubSecurity.h"

namespace Quelt::HeadsetHub {

namespace {
bool IsPlainLetter(char one) { return (one >= 'a' && one <= 'z') || (one >= 'A' && one <= 'Z'); }
bool IsWord(char one) { return IsPlainLetter(one) || (one >= '0' && one <= '9') || one == '_'; }
std::string QuotedTemp(std::string_view name) {
  if (!ShellCommand::IsValidTempName(name)) throw ArgumentError("Invalid temp name", "tempName");
  return ShellCommand::Quote(std::string(ShellCommand::DeviceTempDir).append(name));
}
std::string QuotedPackage(std::string_view package) {
  return ShellCommand::Quote(ShellCommand::RequirePackage(package));
}
}  // namespace

bool ShellCommand::IsValidPackage(std::string_view text) {
  if (text.size() > 255) return false;
  const std::vector<std::string> parts = Text::Split(text, ".");
  return parts.size() > 1 && std::ranges::all_of(parts, [](const std::string& part) {
           return !part.empty() && IsPlainLetter(part[0]) && std::ranges::all_of(part, IsWord);
         });
}

std::string ShellCommand::RequirePackage(std::string_view package) {
  if (!IsValidPackage(package)) throw ArgumentError("Invalid package name", "package");
  return std::string(package);
}

bool ShellCommand::IsValidTempName(std::string_view text) {
  return !text.empty() && text.size() <= 96 && text != "." && text != ".." &&
         std::ranges::all_of(text, [](char one) { return IsWord(one) || one == '.' || one == '-'; });
}

std::string ShellCommand::Quote(std::string_view value) {
  if (value.find('\0') != std::string_view::npos) throw ArgumentError("NUL in shell argument", "value");
  return "'" + Text::Replace(value, "'", "'\\''") + "'";
}

std::string ShellCommand::Launch(std::string_view package) {
  return "monkey -p " + QuotedPackage(package) + " -c android.intent.category.LAUNCHER 1";
}
std::string ShellCommand::ForceStop(std::string_view package) { return "am force-stop " + QuotedPackage(package); }
std::string ShellCommand::PackagePath(std::string_view package) { return "pm path " + QuotedPackage(package); }
std::string ShellCommand::AllowOverlay(std::string_view package) {
  return "appops set " + QuotedPackage(package) + " SYSTEM_ALERT_WINDOW allow";
}

std::string ShellCommand::SetMediaVolume(int step) {
  if (step < 0 || step > 100) throw ArgumentError("The volume has steps from 0 to 100", "step");
  return "cmd media_session volume --stream 3 --set " + std::to_string(step);
}

std::string ShellCommand::InstallTemp(std::string_view tempName) { return "pm install -r " + QuotedTemp(tempName); }
std::string ShellCommand::RemoveTemp(std::string_view tempName) { return "rm -f " + QuotedTemp(tempName); }

std::string ShellCommand::GrantPermission(std::string_view package, std::string_view permission) {
  if (std::ranges::find(SetupPermissions, permission) == SetupPermissions.end()) {
    throw ArgumentError("Permission not on the allow list", "permission");
  }
  return "pm grant " + QuotedPackage(package) + " " + std::string(permission);
}

std::string ShellCommand::StartHubWithCode(std::string_view package, std::string_view code) {
  if (!Crypto::HubSecurity::IsValidCode(code)) throw ArgumentError("Code must be 6 digits", "code");
  const std::string service = RequirePackage(package) + "/com.quelt.hub.HubService";
  return "am start-foreground-service -n " + Quote(service) + " --es pair_code " + std::string(code);
}

}  // namespace Quelt::HeadsetHub
