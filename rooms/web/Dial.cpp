/*
 * Opens the client's side of a WebSocket: Open has a stream made, and Handshake sends the HTTP
 * upgrade over it, checks the answer and wraps the line in a WebSocket. The closures left with the
 * loop keep the handshake alive. `done_` also tells whether it is still going on: success or Fail,
 * whichever comes first, empties it, and what comes later does nothing.
 */
#include "rooms/web/Dial.h"

#include <openssl/rand.h>

#include "base/Text.h"
#include "base/data/Base64.h"

namespace {
// Speaks the handshake on a fresh line and then hands it on.
class Handshake final : NetLine::Owner, public std::enable_shared_from_this<Handshake> {
 public:
  Handshake(NetLoop& loop, Web::Address address, Dial::Headers headers, size_t largest,
            std::function<void(Dial::Outcome)> done)
      : loop_(loop),
        address_(std::move(address)),
        headers_(std::move(headers)),
        largest_(largest),
        done_(std::move(done)) {}

  void Begin(int socket, ssl_ctx_st* tls) {
    line_ = std::make_unique<NetLine>(socket, tls, false, address_.host);
    line_->Join(loop_, *this);
    // The timer isn't cancelled on success; it then finds `done_` empty.
    loop_.After(15 / Web::Pace, [self = shared_from_this()] { self->Fail("timed out"); });
  }
  void Fail(const std::string& error, Web::Problem problem = Web::Problem::Connect) {
    if (!done_) return;
    // Fail may be called from the line's own OnData or OnEnd, so this object, which owns the line,
    // must outlast that call.
    loop_.Bury(shared_from_this());
    if (line_) line_->Cut();
    std::exchange(done_, nullptr)({nullptr, problem, error});
  }

 private:
  void OnOpen() override {
    // A fresh key for each handshake: the answer must be computed from it, so an old or canned one
    // doesn't fit.
    std::array<uint8_t, 16> random;
    RAND_bytes(random.data(), random.size());
    key_ = Base64::Encode(random);
    // The usual port is left out of Host, and an IPv6 address needs brackets: "::1" with port 8080
    // becomes "[::1]:8080".
    bool usual = address_.port == (address_.secure ? 443 : 80), six = address_.host.find(':') != std::string::npos;
    std::string host = six ? "[" + address_.host + "]" : address_.host;
    std::string request = "GET " + address_.path + " HTTP/1.1\r\nHost: " + host +
                          (usual ? "" : ":" + std::to_string(address_.port)) +
                          "\r\nUpgrade: websocket\r\nConnection: Upgrade\r\nSec-WebSocket-Version: 13\r\n"
                          "Sec-WebSocket-Key: " +
                          key_ + "\r\n";
    for (auto& [name, value] : headers_) {
      std::string line = name + ": " + value;
      // A line break inside a value would begin another header or end the request early.
      std::erase_if(line, [](char c) { return c == '\r' || c == '\n'; });
      request += line + "\r\n";
    }
    line_->Write(request + "\r\n");
  }
  void OnData(std::span<char> bytes) override {
    if (!done_) return;
    answer_.append(bytes.data(), bytes.size());
    size_t end = answer_.find("\r\n\r\n");
    // The head may come in pieces, so they are gathered until the empty line, up to 32 KiB.
    if (end == std::string::npos) return answer_.size() > 32 << 10 ? Fail("an answer without end") : void();
    const std::vector<std::string> head = Text::Split(answer_.substr(0, end), "\r\n");
    bool fits = std::ranges::any_of(head, [this](const std::string& line) {
      size_t colon = line.find(':');
      return colon != std::string::npos && Text::EqualIgnoringCase(line.substr(0, colon), "Sec-WebSocket-Accept") &&
             Text::Trim(line.substr(colon + 1)) == WebFrames::AcceptKey(key_);
    });
    if (!head[0].starts_with("HTTP/1.1 101") || !fits) return Fail("refused: " + head[0]);
    line_->Leave();
    // The line is still in the middle of a read; it goes on once that has returned.
    loop_.Do([self = shared_from_this(), rest = answer_.substr(end + 4)] {
      // The timer or the line's end may have come first.
      if (!self->done_) return;
      // The server may send its first frames along with the answer; `rest` passes on those bytes,
      // which the line won't deliver again.
      auto socket = std::make_shared<WebSocket>(std::move(self->line_), false, self->largest_, rest);
      std::exchange(self->done_, nullptr)({std::move(socket), Web::Problem::None, {}});
    });
  }
  void OnEnd(NetLine::End) override { Fail(line_->error()); }

  NetLoop& loop_;
  Web::Address address_;
  Dial::Headers headers_;
  size_t largest_;
  std::function<void(Dial::Outcome)> done_;
  std::unique_ptr<NetLine> line_;
  std::string key_, answer_;
};
}  // namespace

void Dial::Open(Web& web, const std::string& url, const Headers& headers, size_t largestMessage,
                std::function<void(Outcome)> done) {
  Web::Address address = Web::Parse(url);
  auto handshake = std::make_shared<Handshake>(web.loop(), address, headers, largestMessage, std::move(done));
  // Posted rather than called, so that `done` comes on the network thread here too, not from
  // inside Open.
  if (!address.port) {
    web.loop().Do([handshake] { handshake->Fail("not an address", Web::Problem::Address); });
    return;
  }
  web.OpenStream(address.host, address.port,
                 [&web, handshake, address](int socket, Web::Problem problem, std::string error) {
                   if (socket < 0) return handshake->Fail(error, problem);
                   handshake->Begin(socket, web.TlsFor(address));
                 });
}
