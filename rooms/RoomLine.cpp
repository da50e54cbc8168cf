/*
 * Carries records over a web socket and estimates the service's clock. Open dials; Live joins the
 * socket to the loop, sends the hello and starts KeepAlive, which asks for the time at each beat
 * and ends a line that stays silent too long. Send, Close, Break, Freeze and Mute hand their work
 * to the loop together with a shared pointer, so the line outlives it. What arrives gathers in
 * arrivals_ under lock_ until Fetch takes it.
 */
#include "rooms/RoomLine.h"

using Protocol::Say;
using Protocol::Tell;

int64_t RoomLine::Now() {
  return std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now().time_since_epoch())
      .count();
}

uint64_t RoomLine::ServerTime() const {
  int64_t ahead = ahead_;
  // INT64_MIN marks that there is no estimate yet, and callers get 0.
  if (ahead == INT64_MIN) return 0;
  // A better estimate may lie a little behind the last one; time itself never does.
  auto now = static_cast<uint64_t>(std::max<int64_t>(1, Now() + ahead));
  uint64_t last = lastTime_;
  // Small steps back are hidden: after 5000, a reading of 4990 still gives 5000. One of 3000 is
  // taken as it is, since it lies a second or more behind.
  if (now < last && last - now < 1000) return last;
  lastTime_ = now;
  return now;
}

// The samples stay behind, so the first clock answer on the new line replaces this estimate.
void RoomLine::KeepTimeOf(const RoomLine& before) {
  ahead_ = before.ahead_.load();
  lastTime_ = before.lastTime_.load();
}

void RoomLine::Open(const std::string& url, std::string hello) {
  hello_ = std::move(hello);
  Dial::Open(web_, url, {}, 256 << 20,
             [self = shared_from_this()](Dial::Outcome outcome) { self->Live(std::move(outcome)); });
}

void RoomLine::Live(Dial::Outcome outcome) {
  if (!outcome.socket) {
    Cause cause = outcome.problem == Web::Problem::Name      ? Cause::NameLookUp
                  : outcome.problem == Web::Problem::Address ? Cause::BadServerAddress
                                                             : Cause::ExceptionOnConnect;
    return End(cause, outcome.error);
  }
  socket_ = std::move(outcome.socket);
  // Close may have come during the dial, when its own task found no socket to close.
  if (closed_) return socket_->Cut();
  socket_->Join(web_.loop(), *this);
  heard_ = beatAt_ = NetLoop::Now();
  {
    std::lock_guard hold(lock_);
    arrivals_.opened = true;
  }
  Send(std::move(hello_));
  KeepAlive();
}

void RoomLine::Send(std::string records) {
  web_.loop().Do([self = shared_from_this(), records = std::move(records)] {
    if (!self->socket_ || !self->socket_->open()) return;
    std::string message;
    uint64_t now = self->ServerTime();
    // Each message starts with the low 32 bits of the shared time, or 0 before there is an
    // estimate. Messages held by Mute keep the stamp from when they were held.
    WireWriter(message).Fixed(static_cast<uint32_t>(now)).Raw(records);
    if (self->muted_) return self->muted_->push_back(std::move(message));
    self->socket_->Send(message);
    self->unsent_ = self->socket_->line().Unsent();
    if (!self->traffic.counted) return;
    self->traffic.bytesOut += message.size();
    ++self->traffic.packetsOut;
  });
}

void RoomLine::Close() {
  // Set before the socket goes, so that End returns early and Fetch reports no ending that was
  // asked for.
  closed_ = true;
  web_.loop().Do([self = shared_from_this()] {
    if (self->socket_) std::exchange(self->socket_, nullptr)->Close(1000);
  });
}

void RoomLine::Fetch(Arrivals& into) {
  std::lock_guard hold(lock_);
  into = std::exchange(arrivals_, {});
}

void RoomLine::Break() {
  web_.loop().Do([self = shared_from_this()] {
    if (!self->socket_) return;
    std::exchange(self->socket_, nullptr)->Cut();
    self->End(Cause::ReceiveException, "cut");
  });
}

void RoomLine::Freeze(bool frozen) {
  web_.loop().Do([self = shared_from_this(), frozen] {
    if (self->socket_) self->socket_->line().Pause(frozen);
  });
}

void RoomLine::Mute(bool muted) {
  web_.loop().Do([self = shared_from_this(), muted] {
    // What waited goes out in its old order, also when Mute(true) is called a second time.
    const auto waited =
        std::exchange(self->muted_, muted ? std::optional<std::vector<std::string>>(std::in_place) : std::nullopt);
    for (const std::string& message : waited.value_or(std::vector<std::string>())) {
      if (self->socket_) self->socket_->Send(message);
    }
  });
}

void RoomLine::KeepAlive() {
  if (!socket_ || !socket_->open()) return;
  double now = NetLoop::Now();
  // When this very thread was held up, the silence is its own.
  if (now - beatAt_ > 3) heard_ = now;
  if (now - heard_ > Silence / Web::Pace) {
    std::exchange(socket_, nullptr)->Cut();
    return End(Cause::ClientTimeout, "nothing was heard for 10 s");
  }
  beatAt_ = now;
  std::string question;
  Protocol::Append(question, Say::Clock, [](WireWriter& to) { to.Fixed(static_cast<uint32_t>(Now())); });
  Send(std::move(question));
  // A few in a row at first, for a good idea of the time.
  web_.loop().After(++beats_ < 5 ? 0.1 : Beat / Web::Pace, [self = weak_from_this()] {
    if (auto line = self.lock()) line->KeepAlive();
  });
}

void RoomLine::OnClock(WireReader& record) {
  auto asked = record.Fixed<uint32_t>();
  auto theirs = record.Fixed<uint64_t>();
  // Unsigned subtraction keeps the trip right when the 32 bits wrap. Asked at 1000, answered at
  // 1080 with 501040: took is 80, and the sample is 501040 + 40 - 1080 = 500000 ahead.
  int64_t now = Now(), took = static_cast<uint32_t>(now) - asked;
  if (!record.ok() || took > 10000) return;
  samples_.emplace_back(took, static_cast<int64_t>(theirs) + took / 2 - now);
  if (samples_.size() > 16) samples_.erase(samples_.begin());
  ahead_ = std::min_element(samples_.begin(), samples_.end())->second;  // the quickest answer knows best
}

void RoomLine::OnBytes(std::string_view message) {
  heard_ = NetLoop::Now();
  if (traffic.counted) {
    traffic.bytesIn += message.size();
    ++traffic.packetsIn;
  }
  if (direct) {
    WireReader all(message);
    bool taken = true;
    while (all.ok() && !all.rest().empty()) taken &= direct(all.Text());
    // If even one record was refused, the whole message is queued, including the records that
    // direct took.
    if (taken) return;
  }
  // Answers about the time come alone and are handled here.
  WireReader reader(message);
  WireReader record(reader.Text());
  auto what = static_cast<Tell>(record.Byte());
  if (reader.Whole() && what == Tell::Clock) return OnClock(record);
  // A first rough estimate, with no allowance for the trip. The message is still queued
  // afterwards.
  if (what == Tell::Welcome && ahead_ == INT64_MIN) {
    record.Text();
    if (auto theirs = record.Fixed<uint64_t>(); record.ok()) ahead_ = static_cast<int64_t>(theirs) - Now();
  }
  std::lock_guard hold(lock_);
  arrivals_.messages.emplace_back(message);
}

void RoomLine::OnClosed(int code, std::string_view reason) {
  socket_ = nullptr;
  Cause cause = Cause::ServerReasonUnknown;
  // The service sends its cause as an offset: CauseCode + 3 becomes the Cause with value 3.
  if (code >= Protocol::CauseCode && code <= Protocol::CauseCode + 20)
    cause = static_cast<Cause>(code - Protocol::CauseCode);
  if (code == WebSocket::Broken && reason != "closed") cause = Cause::ReceiveException;
  End(cause, std::string(reason));
}

void RoomLine::End(Cause cause, const std::string& error) {
  // Only the first ending counts; later ones can't overwrite its cause.
  if (closed_.exchange(true)) return;
  std::lock_guard hold(lock_);
  arrivals_.ended = true;
  arrivals_.cause = cause;
  arrivals_.error = error;
}
