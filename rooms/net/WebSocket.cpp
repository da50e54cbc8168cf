/*
 * Turns the bytes of a line into messages for a listener, and what is sent into frames. Arriving
 * bytes go from OnData through the reader to Take, which deals with closing and pings itself. Once
 * listener_ is null, nothing more is reported. The object must be held by a shared_ptr, because
 * timers and Bury keep it alive through shared_from_this.
 */
#include "rooms/net/WebSocket.h"

WebSocket::WebSocket(std::unique_ptr<NetLine> line, bool asServer, size_t limit, std::string alreadyRead)
    : line_(std::move(line)), reader_(asServer, limit), early_(std::move(alreadyRead)), asServer_(asServer) {}

void WebSocket::Join(NetLoop& loop, Listener& listener) {
  listener_ = &listener;
  home_ = &loop;
  line_->Join(loop, *this);
  if (early_.empty()) return;
  // Handed to the loop, so that the listener isn't called from within Join.
  loop.Do([self = shared_from_this()] {
    std::string bytes = std::move(self->early_);
    if (self->line_->open()) self->line_->Feed(bytes);
  });
}

void WebSocket::Send(std::string_view payload, WebFrames::Kind kind) {
  // One buffer per thread is enough, since Write copies what it can't send at once.
  static thread_local std::string frame;
  frame.clear();
  WebFrames::Append(frame, kind, payload, !asServer_);
  line_->Write(frame);
  if (frame.capacity() > 1 << 20) frame = {};
}

void WebSocket::Close(int code, std::string_view reason) {
  listener_ = nullptr;
  if (!line_->open() || closing_) return Cut();
  closing_ = true;
  // The high byte goes first: 1000 becomes 3 and 232.
  std::string payload{static_cast<char>(code >> 8), static_cast<char>(code)};
  // A control frame holds at most 125 bytes, two of which are the code.
  payload += reason.substr(0, 120);
  Send(payload, WebFrames::Close);
  // A paused line would not see the answer to this close.
  line_->Pause(false);
  line_->loop()->After(2, [self = shared_from_this()] { self->line_->Cut(); });
}

void WebSocket::Cut() {
  listener_ = nullptr;
  StayForNow();
  line_->Cut();
}

// The owner may drop it now, although calls of it are still under way.
void WebSocket::StayForNow() {
  if (NetLoop* loop = line_->loop()) loop->Bury(shared_from_this());
}

void WebSocket::OnData(std::span<char> bytes) {
  int code =
      reader_.Take(bytes, [this](WebFrames::Kind kind, std::string_view payload) { return Take(kind, payload); });
  if (code == 0 || closing_ || !line_->open()) return;
  // Close forgets the listener, so it is kept here to hear of the error.
  Listener* listener = listener_;
  Close(code);
  if (listener) listener->OnClosed(code, {});
}

bool WebSocket::Take(WebFrames::Kind kind, std::string_view payload) {
  if (kind == WebFrames::Close) {
    // This is the answer to our own close, so the line can go.
    if (closing_) {
      StayForNow();
      line_->Cut();
      return false;
    }
    int code = payload.size() < 2 ? NoCode : static_cast<uint8_t>(payload[0]) << 8 | static_cast<uint8_t>(payload[1]);
    std::string reason(payload.substr(std::min<size_t>(2, payload.size())));
    const bool isKnown =
        code == NoCode || (code >= 1000 && code < 5000 && code != 1004 && code != Broken && code != 1015);
    constexpr char Wrong[]{3, '\xEA'};  // 1002
    Send(isKnown ? payload.substr(0, 2) : std::string_view(Wrong, 2), WebFrames::Close);
    line_->Finish();
    // Finish waits for the other side, and this limits that wait to 2 s.
    if (NetLoop* loop = line_->loop()) loop->After(2, [self = shared_from_this()] { self->line_->Cut(); });
    Tell(code, reason);
    return false;
  }
  // Messages that cross our close are dropped, but reading goes on to find the answer.
  if (closing_) return true;
  if (kind == WebFrames::Ping) Answer(payload);
  if (!listener_) return false;
  if (kind == WebFrames::Pong) listener_->OnPong();
  if (kind == WebFrames::Text) listener_->OnText(payload);
  if (kind == WebFrames::Bytes) listener_->OnBytes(payload);
  return line_->open();
}

// Whoever pings without reading would fill the memory with answers. Only the latest ping needs one.
void WebSocket::Answer(std::string_view ping) {
  constexpr size_t MostUnsent = 64 << 10;
  if (line_->Unsent() > MostUnsent)
    unanswered_ = ping;
  else
    Send(ping, WebFrames::Pong);
}

void WebSocket::OnDrained() {
  // The exchange empties unanswered_, so the kept ping is answered once.
  if (const auto ping = std::exchange(unanswered_, std::nullopt)) Send(*ping, WebFrames::Pong);
  if (listener_) listener_->OnDrained();
}

void WebSocket::OnEnd(NetLine::End) {
  // The line has already left its loop by now, so home_ is needed to reach it.
  home_->Bury(shared_from_this());
  Tell(Broken, line_->error());
}

// Clearing listener_ before the call keeps OnClosed to one call, even if the listener calls Close
// or Cut in it.
void WebSocket::Tell(int code, std::string_view reason) {
  if (Listener* listener = std::exchange(listener_, nullptr)) listener->OnClosed(code, reason);
}
