#include "service/rooms/Peer.h"

#include <ctime>

#include "service/rooms/RoomClock.h"

Peer::Peer(std::shared_ptr<WebSocket> socket, const RoomClock& clock, std::atomic<uint32_t>& online,
           std::shared_ptr<void> asStranger)
    : socket_(std::move(socket)),
      asStranger_(std::move(asStranger)),
      clock_(clock),
      online_(online),
      heard_(NetLoop::Now()) {
  ++online_;
}

void Peer::MoveIn(NetLoop& loop, Home& home) {
  home_ = &home;
  loop_ = &loop;
  heard_ = NetLoop::Now();
  ++moves_;
  resting_ = held_ = false;
  socket_->line().Pause(false);
  socket_->Join(loop, *this);
}

void Peer::MoveTo(NetLoop& to, std::function<void()> arrive) {
  home_ = nullptr;
  unread_.clear();  // was meant for here
  // Not at once: his message is still being read here.
  loop_->Do([self = shared_from_this(), &to, arrive = std::move(arrive)] {
    self->socket_->Leave();
    to.Do(std::move(arrive));
  });
}

void Peer::Trust(std::string who) {
  user = std::move(who);
  trustedAt = NetLoop::Now();
  asStranger_ = nullptr;
  socket_->Allow(Protocol::LargestMessage);
}

void Peer::Close(int cause) {
  home_ = nullptr;
  socket_->Close(Protocol::CauseCode + cause);
}

void Peer::Spend(size_t bytes) {
  double now = NetLoop::Now();
  owes_ = std::max(0.0, owes_ - (now - std::exchange(owesSince_, now)));
  owes_ += 1 / RecordsPerSecond + static_cast<double>(bytes) / BytesPerSecond;
  if (owes_ >= BurstSeconds && home_) Rest(BurstSeconds / 8);
}

void Peer::Rest(double seconds) {
  if (std::exchange(resting_, true)) return;
  socket_->line().Pause(true);
  loop_->After(seconds, [self = shared_from_this(), move = moves_] {
    if (self->moves_ != move || !self->home_ || !self->socket_->open()) return;
    self->heard_ = NetLoop::Now();
    self->resting_ = false;
    self->GoOn();
  });
}

void Peer::Hold() {
  resting_ = held_ = true;
  socket_->line().Pause(true);
}

void Peer::Release() {
  if (!std::exchange(held_, false) || !home_ || !socket_->open()) return;
  heard_ = NetLoop::Now();
  resting_ = false;
  wasHeld = true;
  GoOn();
}

void Peer::GoOn() {
  while (!unread_.empty() && !resting_) {
    Unread next = std::move(unread_.front());
    unread_.pop_front();
    sentAt_ = next.sentAt;
    const std::string_view left = Read(next.records);
    if (!home_) return;
    if (!left.empty()) unread_.push_front({std::string(left), sentAt_});
  }
  if (!resting_) socket_->line().Pause(false);
}

void Peer::OnBytes(std::string_view message) {
  heard_ = NetLoop::Now();
  WireReader reader(message);
  auto stamp = reader.Fixed<uint32_t>();
  // A client that is wrong about the time, or says nothing of it, gets ours. No line stands still for longer.
  constexpr int32_t Longest = 15000;
  uint64_t now = clock_.Now();
  auto age = static_cast<int32_t>(static_cast<uint32_t>(now) - stamp);
  const uint64_t sentAt =
      stamp && age > -2000 && age < Longest ? now - static_cast<uint64_t>(static_cast<int64_t>(age)) : now;
  std::string_view left = reader.rest();
  if (!resting_ && reader.ok()) {
    sentAt_ = sentAt;
    left = Read(left);
  }
  if (home_ && !left.empty()) unread_.push_back({std::string(left), sentAt});
}

namespace {
double ProcessorTime() {  // of this thread
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
}
}  // namespace

// Answers what is left when its time is over.
std::string_view Peer::Read(std::string_view records) {
  const double began = NetLoop::Now(), busy = costly_ ? ProcessorTime() : 0;
  double took = 0;
  WireReader reader(records);
  while (reader.ok() && !reader.rest().empty() && !resting_) {
    const std::string_view whole = reader.rest();
    WireReader record(reader.Text());
    if (!reader.ok() || record.rest().size() > Protocol::LargestRecord) {
      reader.Fail();
      break;
    }
    Spend(record.rest().size());
    auto what = static_cast<Protocol::Say>(record.Byte());
    if (what == Protocol::Say::Clock) {
      auto theirs = record.Fixed<uint32_t>();
      Tell(Protocol::Tell::Clock, [&](WireWriter& to) { to.Fixed(theirs).Fixed(clock_.Now()); });
      continue;
    }
    if (!home_) return {};  // on his way to another home: whatever he says now comes too early
    home_->Take(*this, what, record);
    if (held_) return whole;
    took = NetLoop::Now() - began;
    if (took > Slice && home_ && !reader.rest().empty()) Rest(0);
  }
  // A busy machine may have kept this thread waiting, so the time on the clock alone proves nothing.
  if (costly_) owes_ += (ProcessorTime() - busy) / ShareOfLoop;
  costly_ = took > Slice / 4;
  if (reader.ok()) return home_ ? reader.rest() : std::string_view();
  // Lengths that don't add up: nothing after this can be read.
  if (Home* home = std::exchange(home_, nullptr)) home->Lost(*this);
  Close(4);
  return {};
}

void Peer::OnClosed(int, std::string_view) {
  if (Home* home = std::exchange(home_, nullptr)) home->Lost(*this);
}
