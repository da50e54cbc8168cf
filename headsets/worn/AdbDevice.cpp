#include "headsets/worn/AdbDevice.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstring>

#include "headsets/bridge/AdbWire.h"

namespace Quelt::HeadsetHub {

namespace {

enum Command : uint32_t {
  Connect = 0x4e584e43,  // "CNXN"
  Open = 0x4e45504f,     // "OPEN"
  Okay = 0x59414b4f,     // "OKAY"
  Close = 0x45534c43,    // "CLSE"
  Write = 0x45545257     // "WRTE"
};
struct Head {
  uint32_t command, first, second, length, sum, check;
};
constexpr uint32_t Version = 0x01000001, MostData = 256 << 10;

sockaddr_in LocalAddress(int port) {
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  address.sin_port = htons(static_cast<uint16_t>(port));
  return address;
}

}  // namespace

// ---- one bridge's server

class AdbDevice::Host final : NetLine::Owner, public std::enable_shared_from_this<Host> {
 public:
  Host(int socket, AdbDevice& device) : device_(device), line_(socket, nullptr, true) {}
  void Begin() { line_.Join(device_.loop_, *this); }
  void Cut() {
    for (const auto& [id, stream] : std::exchange(streams_, {})) stream->line.Cut();
    line_.Cut();
  }

 private:
  // A stream that the bridge has opened. One packet is under way at a time, until the bridge confirms it.
  struct Stream final : NetLine::Owner {
    Stream(Host& of, uint32_t myId, uint32_t theirId, int socket)
        : host(of), id(myId), other(theirId), line(socket, nullptr, false) {}
    void OnData(std::span<char> bytes) override {
      line.Pause(true);
      host.Send(Write, id, other, {bytes.data(), bytes.size()});
    }
    void OnEnd(NetLine::End) override { host.Drop(id); }
    Host& host;
    uint32_t id, other;
    NetLine line;
    std::string pushed;  // by one who pushes a file, which needs no line
  };

  void Send(uint32_t command, uint32_t first, uint32_t second, std::string_view data = {}) {
    uint32_t sum = 0;
    for (char one : data) sum += static_cast<uint8_t>(one);
    const Head head{command, first, second, static_cast<uint32_t>(data.size()), sum, ~command};
    std::string packet(reinterpret_cast<const char*>(&head), sizeof head);
    line_.Write(packet.append(data));
  }

  void OnData(std::span<char> bytes) override {
    kept_.append(bytes.data(), bytes.size());
    size_t used = 0;
    Head head;
    while (kept_.size() - used >= sizeof head) {
      std::memcpy(&head, kept_.data() + used, sizeof head);
      if (head.check != ~head.command || head.length > 4 * MostData) return End();
      if (kept_.size() - used < sizeof head + head.length) break;
      Take(head, kept_.substr(used + sizeof head, head.length));
      used += sizeof head + head.length;
    }
    kept_.erase(0, used);
  }

  void Take(const Head& head, std::string data) {
    if (head.command == Connect) {
      return Send(Connect, Version, MostData,
                  "device::ro.product.name=" + device_.answers_.product + ";ro.product.model=" + device_.answers_.name +
                      ";ro.product.device=quelt;features=");
    }
    if (head.command == Open) return OpenStream(head.first, std::string(data.c_str()));
    const auto found = streams_.find(head.second);
    if (found == streams_.end()) return;
    const std::shared_ptr<Stream> stream = found->second;
    if (head.command == Okay) stream->line.Pause(false);
    if (head.command == Close) {
      // Bytes written before the end must still arrive.
      stream->line.Finish();
      streams_.erase(found);
      ending_.push_back(stream);
      std::erase_if(ending_, [](const auto& one) { return !one->line.open(); });
    }
    if (head.command != Write) return;
    stream->id == Pushes ? Push(*stream, data) : stream->line.Write(data);
    Send(Okay, stream->id, stream->other);
  }

  void OpenStream(uint32_t other, const std::string& service) {
    const auto after = [&](std::string_view prefix) { return service.substr(prefix.size()); };
    int socket = -1;
    if (service.starts_with("shell:")) socket = device_.answers_.shell(after("shell:"));
    if (service.starts_with("localabstract:")) socket = device_.answers_.socket(after("localabstract:"));
    if (service == "sync:") return Send(Okay, BeginPush(other), other);
    if (socket < 0) return Send(Close, 0, other);
    fcntl(socket, F_SETFL, fcntl(socket, F_GETFL) | O_NONBLOCK);
    const auto stream = std::make_shared<Stream>(*this, ++lastId_, other, socket);
    streams_[stream->id] = stream;
    Send(Okay, stream->id, other);
    stream->line.Join(device_.loop_, *stream);
  }

  void Drop(uint32_t id) {
    const auto found = streams_.find(id);
    if (found == streams_.end()) return;
    Send(Close, id, found->second->other);
    device_.loop_.Bury(found->second);
    streams_.erase(found);
  }

  // ---- files: SEND with the path, DATA in pieces, DONE

  static constexpr uint32_t Pushes = 1;
  uint32_t BeginPush(uint32_t other) {
    streams_[Pushes] = std::make_shared<Stream>(*this, Pushes, other, -1);
    return Pushes;
  }
  void Push(Stream& stream, std::string_view data) {
    std::string& waiting = stream.pushed += data;
    while (waiting.size() >= 8) {
      uint32_t length;
      std::memcpy(&length, waiting.data() + 4, 4);
      const std::string what = waiting.substr(0, 4);
      if (what == "QUIT") return Drop(Pushes);
      if (what == "DONE") {
        waiting.erase(0, 8);
        const std::string why = device_.answers_.push(path_, std::exchange(content_, {}));
        std::string answer = why.empty() ? "OKAY" : "FAIL";
        const auto size = static_cast<uint32_t>(why.size());
        answer.append(reinterpret_cast<const char*>(&size), 4).append(why);
        Send(Write, Pushes, stream.other, answer);
        continue;
      }
      if (length > MostData || waiting.size() < 8 + length) return;
      const std::string part = waiting.substr(8, length);
      waiting.erase(0, 8 + length);
      if (what == "SEND") path_ = part.substr(0, part.rfind(','));
      if (what == "DATA") content_ += part;
    }
  }

  void OnEnd(NetLine::End) override { End(); }
  void End() {
    const auto self = shared_from_this();
    Cut();
    std::erase(device_.hosts_, self);
    device_.loop_.Bury(self);
  }

  AdbDevice& device_;
  NetLine line_;
  std::string kept_, path_, content_;
  std::map<uint32_t, std::shared_ptr<Stream>> streams_;
  std::vector<std::shared_ptr<Stream>> ending_;
  uint32_t lastId_ = Pushes;
};

// ---- waiting for bridges

class AdbDevice::Entrance final : NetLoop::Watcher {
 public:
  Entrance(int socket, AdbDevice& device) : socket_(socket), device_(device) {
    device_.loop_.Watch(socket_, *this, false);
  }
  ~Entrance() {
    device_.loop_.Unwatch(socket_, *this);
    close(socket_);
  }

 private:
  void OnReady(bool, bool) override {
    const int socket = accept4(socket_, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC);
    if (socket < 0) return;
    device_.hosts_.push_back(std::make_shared<Host>(socket, device_));
    device_.hosts_.back()->Begin();
  }
  int socket_;
  AdbDevice& device_;
};

AdbDevice::AdbDevice(Answers answers) : answers_(std::move(answers)) {}

AdbDevice::~AdbDevice() {
  loop_.DoAndWait([this] {
    entrance_.reset();
    for (const auto& host : std::exchange(hosts_, {})) host->Cut();
  });
  loop_.Stop();
}

int AdbDevice::Listen(bool whereBridgesLook) {
  constexpr int First = 5555, Last = 5585;
  for (int port = whereBridgesLook ? First : 0; port <= Last; port += 2) {
    const int listener = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    sockaddr_in address = LocalAddress(port);
    socklen_t size = sizeof address;
    auto* place = reinterpret_cast<sockaddr*>(&address);
    if (bind(listener, place, size) == 0 && listen(listener, 4) == 0 && getsockname(listener, place, &size) == 0) {
      loop_.DoAndWait([&] { entrance_ = std::make_unique<Entrance>(listener, *this); });
      return ntohs(address.sin_port);
    }
    close(listener);
  }
  return 0;
}

void AdbDevice::Announce(int port, int bridge) {
  const int line = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  const sockaddr_in address = LocalAddress(bridge);
  if (connect(line, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0) {
    const std::string request = AdbWire::EncodeRequest("host:emulator:" + std::to_string(port));
    send(line, request.data(), request.size(), MSG_NOSIGNAL);
  }
  close(line);
}

}  // namespace Quelt::HeadsetHub
