#include "headsets/bridge/AdbServer.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>

#include "base/Numbers.h"
#include "base/Random.h"
#include "base/Text.h"
#include "base/words/Dates.h"
#include "headsets/bridge/AdbWire.h"
#include "headsets/bridge/ShellCommand.h"

extern char** environ;

namespace Quelt::HeadsetHub {

namespace {

std::string StartServer(int port) {
  std::string name = "adb", option = "-P", number = std::to_string(port), order = "start-server";
  char* words[] = {name.data(), option.data(), number.data(), order.data(), nullptr};
  posix_spawn_file_actions_t quiet;
  posix_spawn_file_actions_init(&quiet);
  posix_spawn_file_actions_addopen(&quiet, 1, "/dev/null", 1, 0);
  posix_spawn_file_actions_addopen(&quiet, 2, "/dev/null", 1, 0);
  pid_t process = 0;
  const int failed = posix_spawnp(&process, "adb", &quiet, nullptr, words, environ);
  posix_spawn_file_actions_destroy(&quiet);
  if (failed) return "The debug bridge is not installed: adb is missing";
  int status = 0;
  waitpid(process, &status, 0);
  return status == 0 ? "" : "The debug bridge didn't start";
}

}  // namespace

// One connection to the server. What fails leaves its reason in `why`, and all later calls fail too.
class AdbServer::Line {
 public:
  Line(int port, double patience) {
    if (Dial(port, patience)) return;
    why = StartServer(port);
    if (why.empty() && !Dial(port, patience)) why = "The debug bridge doesn't answer";
  }
  ~Line() { close(socket_); }
  Line(const Line&) = delete;

  std::string why;
  int Release() { return std::exchange(socket_, -1); }

  bool Send(std::string_view bytes) {
    while (why.empty() && !bytes.empty()) {
      const ssize_t sent = send(socket_, bytes.data(), bytes.size(), MSG_NOSIGNAL);
      if (sent <= 0) why = "The debug bridge hung up";
      bytes.remove_prefix(static_cast<size_t>(std::max<ssize_t>(sent, 0)));
    }
    return why.empty();
  }
  std::string Read(size_t length) {
    std::string bytes(length, '\0');
    for (size_t got = 0; why.empty() && got < length;) {
      const ssize_t more = recv(socket_, bytes.data() + got, length - got, 0);
      if (more <= 0) why = more == 0 ? "The headset hung up" : "The headset doesn't answer";
      got += static_cast<size_t>(std::max<ssize_t>(more, 0));
    }
    return why.empty() ? bytes : "";
  }
  std::string ReadAll() {
    std::string all;
    char part[4096];
    while (why.empty() && all.size() < AdbWire::MaxReplyLength) {
      const ssize_t more = recv(socket_, part, sizeof part, 0);
      if (more < 0) why = "The headset doesn't answer";
      if (more <= 0) break;
      all.append(part, static_cast<size_t>(more));
    }
    return all;
  }
  std::string ReadText() {  // with its length in front
    const std::string digits = Read(4);
    int length = 0;
    if (why.empty() && !AdbWire::TryParseHex4(digits, 0, length)) why = "The debug bridge talks nonsense";
    return why.empty() ? Read(static_cast<size_t>(length)) : "";
  }
  bool Ask(const std::string& request) {
    if (!Send(AdbWire::EncodeRequest(request))) return false;
    const std::string status = Read(4);
    if (!why.empty() || AdbWire::IsOkay(status)) return why.empty();
    const std::string reason = ReadText();
    why = reason.empty() ? "The debug bridge refused" : reason;
    return false;
  }
  bool Choose(const std::string& serial) {
    if (!AdbWire::IsValidSerial(serial)) why = "\"" + serial + "\" is no headset";
    return why.empty() && Ask("host:transport:" + serial);
  }

 private:
  bool Dial(int port, double patience) {
    close(socket_);
    socket_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const auto seconds = static_cast<time_t>(patience);
    const timeval limit{seconds, 0};
    setsockopt(socket_, SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof limit);
    setsockopt(socket_, SOL_SOCKET, SO_SNDTIMEO, &limit, sizeof limit);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    address.sin_port = htons(static_cast<uint16_t>(port));
    return connect(socket_, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
  }
  int socket_ = -1;
};

int AdbServer::PortFromSettings() {
  const char* port = std::getenv("ANDROID_ADB_SERVER_PORT");
  return port ? Numbers::ParseInt(port).value_or(UsualPort) : UsualPort;
}

Reading<std::string> AdbServer::Ask(const std::string& request) const {
  Line line(port_, Patience);
  std::string answer = line.Ask(request) ? line.ReadText() : "";
  return line.why.empty() ? Reading(std::move(answer)) : Reading<std::string>::Failed(line.why);
}

Reading<std::vector<AdbDeviceEntry>> AdbServer::Devices() const {
  const Reading<std::string> listing = Ask("host:devices-l");
  if (!listing) return Reading<std::vector<AdbDeviceEntry>>::Failed(listing.why);
  return AdbParsers::ParseDeviceList(*listing);
}

Reading<std::string> AdbServer::Shell(const std::string& serial, const std::string& command, double patience) const {
  Line line(port_, patience);
  std::string printed = line.Choose(serial) && line.Ask("shell:" + command) ? line.ReadAll() : "";
  return line.why.empty() ? Reading(std::move(printed)) : Reading<std::string>::Failed(line.why);
}

Reading<std::string> AdbServer::Connect(const std::string& address) const {
  if (!AdbWire::IsValidHostPort(address)) {
    return Reading<std::string>::Failed("\"" + address + "\" is no address such as 192.168.1.23:5555");
  }
  Reading<std::string> said = Ask("host:connect:" + address);
  const bool connected = said && (said->starts_with("connected to") || said->starts_with("already connected"));
  return !said || connected ? said : Reading<std::string>::Failed(*said);
}

std::string AdbServer::Push(const std::string& serial, const std::string& content, const std::string& path) const {
  constexpr size_t Piece = 64 << 10;
  constexpr std::string_view Mode = ",33188";  // a plain file that all may read
  const auto part = [](std::string_view what, size_t number) {
    const auto value = static_cast<uint32_t>(number);
    return std::string(what).append(reinterpret_cast<const char*>(&value), 4);
  };
  Line line(port_, Patience);
  if (!line.Choose(serial) || !line.Ask("sync:")) return line.why;
  line.Send(part("SEND", path.size() + Mode.size()) + path + std::string(Mode));
  for (size_t at = 0; at < content.size(); at += Piece) {
    const std::string_view piece = std::string_view(content).substr(at, Piece);
    if (!line.Send(part("DATA", piece.size()).append(piece))) return line.why;
  }
  line.Send(part("DONE", static_cast<size_t>(Dates::WholeSeconds(Dates::Now()))));
  const std::string answer = line.Read(8);
  if (!line.why.empty() || answer.starts_with("OKAY")) return line.why;
  uint32_t length;
  std::memcpy(&length, answer.data() + 4, 4);
  const std::string reason = line.Read(std::min<size_t>(length, AdbWire::MaxRequestLength));
  return reason.empty() ? "The headset refused the file" : reason;
}

std::string AdbServer::Install(const std::string& serial, const std::string& content) const {
  const std::string name = "quelt-" + Secure::HexId() + ".apk";
  if (std::string why = Push(serial, content, std::string(ShellCommand::DeviceTempDir) + name); !why.empty()) {
    return why;
  }
  const Reading<std::string> printed = Shell(serial, ShellCommand::InstallTemp(name), PatienceToInstall);
  Shell(serial, ShellCommand::RemoveTemp(name));
  if (!printed) return printed.why;
  if (printed->find("Success") != std::string::npos) return "";
  const std::string said = Text::Trim(*printed);
  return said.empty() ? "The headset didn't say whether it worked" : said;
}

Reading<int> AdbServer::Open(const std::string& serial, const std::string& service, double patience) const {
  Line line(port_, patience);
  if (!line.Choose(serial) || !line.Ask(service)) return Reading<int>::Failed(line.why);
  return line.Release();
}

}  // namespace Quelt::HeadsetHub
