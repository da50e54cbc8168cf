#pragma once
#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>

// The framing of WebSockets (RFC 6455), for both sides. Knows nothing of sockets.
namespace WebFrames {

enum Kind : uint8_t { Continued = 0, Text = 1, Bytes = 2, Close = 8, Ping = 9, Pong = 10 };

// Appends a whole message as one frame; clients mask theirs.
void Append(std::string& to, Kind kind, std::string_view payload, bool masked);
std::string AcceptKey(std::string_view key);

// Puts whole messages together from what arrives in pieces.
class Reader {
 public:
  // The reader of a server takes only masked frames, that of a client only bare ones.
  Reader(bool masked, size_t limit) : masked_(masked), limit_(limit) {}
  void Allow(size_t limit) { limit_ = limit; }  // from the next frame on
  // Hands on each message and each control frame. Answers 0, or the code with which to close.
  template <class F>
  int Take(std::span<char> bytes, F message) {
    if (kept_.empty()) {
      size_t used = 0;
      int code = Run(bytes, used, message);
      if (code == 0) kept_.assign(bytes.data() + used, bytes.size() - used);
      return code;
    }
    kept_.append(bytes.data(), bytes.size());
    if (kept_.size() < needed_) return 0;
    std::string all = std::move(kept_);
    kept_.clear();
    size_t used = 0;
    int code = Run(all, used, message);
    if (code == 0) kept_ = used ? all.substr(used) : std::move(all);
    return code;
  }

 private:
  struct Frame {
    Kind kind;
    bool last;
    std::span<char> payload;
  };
  // Above 0: a code to close with. Below 0: more is needed.
  int Next(std::span<char> bytes, size_t& used, Frame& frame);
  int Join(const Frame& frame, Kind& kind, std::string_view& whole);

  template <class F>
  int Run(std::span<char> bytes, size_t& used, F& message) {
    while (true) {
      Frame frame;
      int code = Next(bytes.subspan(used), used, frame);
      if (code < 0) return 0;
      if (code > 0) return code;
      Kind kind;
      std::string_view whole;
      code = Join(frame, kind, whole);
      if (code < 0) continue;
      if (code > 0) return code;
      if (!message(kind, whole)) return 0;  // it wants no more
      if (!whole.empty() && whole.data() == parts_.data()) parts_.clear();
    }
  }

  bool masked_;
  size_t limit_, needed_ = 0;
  std::string kept_, parts_;
  Kind partsKind_ = Continued;  // of the message that is under way
};

}  // namespace WebFrames
