#include "service/rooms/Peer.h"

#include "service/rooms/RoomClock.h"

Peer::Peer(std::shared_ptr<WebSocket> socket, const RoomClock& clock, std::atomic<uint32_t>& online)
    : socket_(std::move(socket)), clock_(clock), online_(online), heard_(NetLoop::Now()) {
  ++online_;
}

void Peer::MoveIn(NetLoop& loop, Home& home) {
  home_ = &home;
  loop_ = &loop;
  heard_ = NetLoop::Now();
  socket_->line().Pause(false);
  socket_->Join(loop, *this);
}

void Peer::MoveTo(NetLoop& to, std::function<void()> arrive) {
  home_ = nullptr;
  // Not at once: his message is still being read here.
  loop_->Do([self = shared_from_this(), &to, arrive = std::move(arrive)] {
    self->socket_->Leave();
    to.Do(std::move(arrive));
  });
}

void Peer::Trust(std::string who) {
  user = std::move(who);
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
  if (owes_ < BurstSeconds || !home_) return;
  socket_->line().Pause(true);
  loop_->After(BurstSeconds / 8, [self = shared_from_this(), loop = loop_] {
    self->heard_ = NetLoop::Now();
    if (self->loop_ == loop && self->socket_->open()) self->socket_->line().Pause(false);
  });
}

void Peer::OnBytes(std::string_view message) {
  heard_ = NetLoop::Now();
  WireReader reader(message);
  auto stamp = reader.Fixed<uint32_t>();
  // A client that is wrong about the time, or says nothing of it, gets ours.
  uint64_t now = clock_.Now();
  auto age = static_cast<int32_t>(static_cast<uint32_t>(now) - stamp);
  sentAt_ = stamp && age > -2000 && age < 5000 ? now - static_cast<uint64_t>(static_cast<int64_t>(age)) : now;

  while (reader.ok() && !reader.rest().empty()) {
    WireReader record(reader.Text());
    if (!reader.ok() || record.rest().size() > Protocol::LargestRecord) break;
    Spend(record.rest().size());
    auto what = static_cast<Protocol::Say>(record.Byte());
    if (what == Protocol::Say::Clock) {
      auto theirs = record.Fixed<uint32_t>();
      Tell(Protocol::Tell::Clock, [&](WireWriter& to) { to.Fixed(theirs).Fixed(clock_.Now()); });
      continue;
    }
    if (!home_) return;  // on his way to another home: whatever he says now comes too early
    home_->Take(*this, what, record);
  }
  if (reader.ok() && reader.rest().empty()) return;
  // Lengths that don't add up: nothing after this can be read.
  if (Home* home = std::exchange(home_, nullptr)) home->Lost(*this);
  Close(4);
}

void Peer::OnClosed(int, std::string_view) {
  if (Home* home = std::exchange(home_, nullptr)) home->Lost(*this);
}
