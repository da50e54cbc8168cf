#include "headsets/trainer/MirrorLine.h"

#include <fcntl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <thread>

#include "base/Random.h"
#include "base/Text.h"
#include "base/data/Assets.h"
#include "base/data/Hash.h"
#include "headsets/HubNames.h"

namespace Quelt::HeadsetHub {

namespace {

bool IsPlayed(const AdbServer& bridge, const std::string& serial) {
  const auto devices = bridge.Devices();
  return devices && std::ranges::any_of(*devices, [&](const AdbDeviceEntry& one) {
           return one.Serial == serial && one.Product == PlayedProduct;
         });
}

}  // namespace

std::string MirrorLine::ServerFile() {
  std::string content = Assets::Read("headsets/quelt-scrcpy.jar").value_or("");
  return Text::Hex(Hash::Sha256(content)) == ScrcpyProtocol::ServerSha256 ? content : "";
}

Reading<MirrorLine::Sockets> MirrorLine::Begin(const AdbServer& bridge, const std::string& serial,
                                               const StreamSettings& settings, const CropRect& crop) {
  const auto failed = [](const std::string& why) { return Reading<Sockets>::Failed(why); };
  const std::string server = ServerFile();
  if (server.empty()) return failed("The mirroring server is missing");
  // A note lies in its place: only played headsets do without it.
  if (!server.starts_with("PK") && !IsPlayed(bridge, serial))
    return failed("This build has no mirroring server: use cast");
  if (std::string why = bridge.Push(serial, server, std::string(ScrcpyProtocol::DevicePath)); !why.empty()) {
    return failed(why);
  }
  const std::string scid = ScrcpyProtocol::NewScid(Random::Shared());
  const auto shell = bridge.Open(serial, "shell:" + ScrcpyProtocol::ServerCommand(scid, settings, crop, 0));
  if (!shell) return failed(shell.why);
  // The bridge takes the connection before the server listens. Only the byte that the server sends first shows that it
  // is there.
  constexpr int Tries = 50;
  for (int i = 0; i < Tries; ++i) {
    const auto stream = bridge.Open(serial, ScrcpyProtocol::SocketName(scid));
    char first;
    if (stream && recv(*stream, &first, 1, 0) == 1) return Sockets{*shell, *stream};
    if (stream) close(*stream);
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
  }
  char said[500];
  const ssize_t length = recv(*shell, said, sizeof said, MSG_DONTWAIT);
  close(*shell);
  return failed(length > 0 ? Text::Trim(std::string_view(said, static_cast<size_t>(length)))
                           : "The mirroring server didn't start");
}

std::shared_ptr<MirrorLine> MirrorLine::Take(Sockets sockets, NetLoop& loop, Taker taker) {
  auto line = std::make_shared<MirrorLine>(sockets, loop, std::move(taker));
  loop.Do([line] { line->line_.Join(line->loop_, *line); });
  return line;
}

MirrorLine::MirrorLine(Sockets sockets, NetLoop& loop, Taker taker)
    : loop_(loop), shell_(sockets.shell), line_(sockets.stream, nullptr, false), taker_(std::move(taker)) {
  fcntl(sockets.stream, F_SETFL, fcntl(sockets.stream, F_GETFL) | O_NONBLOCK);
}

MirrorLine::~MirrorLine() { close(shell_); }

void MirrorLine::End() {
  loop_.Do([self = shared_from_this()] { self->line_.Cut(); });
}

void MirrorLine::OnData(std::span<char> bytes) {
  const auto self = shared_from_this();
  kept_.append(bytes.data(), bytes.size());
  Read();
}

void MirrorLine::Read() {
  constexpr size_t Opening = ScrcpyProtocol::DeviceNameLength + 4;
  size_t used = 0;
  if (!begun_) {
    if (kept_.size() < Opening) return;
    begun_ = true;
    used = Opening;
  }
  ScrcpyProtocol::Header header;
  while (kept_.size() - used >= ScrcpyProtocol::HeaderLength) {
    const std::string_view rest = std::string_view(kept_).substr(used);
    if (!ScrcpyProtocol::TryParseHeader(rest, header)) {
      line_.Cut();
      return taker_.end();
    }
    const auto length = static_cast<size_t>(header.Length);
    if (rest.size() < ScrcpyProtocol::HeaderLength + length) break;
    const std::string_view payload = rest.substr(ScrcpyProtocol::HeaderLength, length);
    used += ScrcpyProtocol::HeaderLength + length;
    using enum ScrcpyProtocol::PacketKind;
    if (header.Kind == Session) taker_.size(header.Width, header.Height);
    if (header.Kind == Config) parameters_ = payload;
    if (header.Kind != Frame) continue;
    if (header.KeyFrame) {
      taker_.picture(parameters_ + std::string(payload), header.Pts, true);
    } else {
      taker_.picture(payload, header.Pts, false);
    }
  }
  kept_.erase(0, used);
}

void MirrorLine::OnEnd(NetLine::End) { taker_.end(); }

}  // namespace Quelt::HeadsetHub
