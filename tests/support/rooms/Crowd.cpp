#include "tests/support/rooms/Crowd.h"

#include <thread>

using Protocol::Say;

struct Crowd::Walker final : WebSocket::Listener, std::enable_shared_from_this<Walker> {
  Walker(Crowd& all, Web& own, std::string name, std::string ticket)
      : crowd(all), web(own), room(std::move(name)), ticket(std::move(ticket)) {}

  void Send(std::string_view records) {
    std::string message;
    WireWriter(message).Fixed(uint32_t{0}).Raw(records);
    socket->Send(message);
  }
  void Live(Dial::Outcome outcome) {
    if (!outcome.socket) {
      ++crowd.lost_;
      return;
    }
    socket = std::move(outcome.socket);
    socket->Join(web.loop(), *this);
    std::string records;
    Protocol::Append(records, Say::Hello,
                     [&](WireWriter& to) { to.Count(Protocol::Version).Put(RoomTable{{"ticket", ticket}}); });
    Protocol::Append(records, Say::Join, [&](WireWriter& to) {
      to.Byte(static_cast<uint8_t>(Protocol::How::MatchOrCreate)).Text(room).Put(RoomTable{{"MatchKey", room}});
      to.Count(20)
          .Count(0)
          .Count(0)
          .Put(RoomTable{{"MatchKey", room}})
          .Put(RoomList{"MatchKey"})
          .Text("")
          .Put(RoomTable());
    });
    Send(records);
  }
  void Step() {
    if (!socket->open()) return;
    web.loop().After(0.05, [self = shared_from_this()] { self->Step(); });
    records_.clear();
    if (crowd.walking_) {
      double now = NetLoop::Now();
      Bytes bytes(36);  // with its type and length 40 on the line
      std::memcpy(bytes.data(), &now, sizeof now);
      Protocol::Append(records_, Say::Stream, [&](WireWriter& to) {
        to.Int(actor * Protocol::ViewsPerPlayer + 1).PutAsValue({std::move(bytes)});
      });
      ++tally.sent;
    } else if (++quiet_ % 40 == 0) {
      Protocol::Append(records_, Say::Clock, [](WireWriter& to) { to.Fixed(uint32_t{1}); });
    }
    if (!records_.empty()) Send(records_);
  }
  void OnBytes(std::string_view message) override {
    double now = NetLoop::Now();
    WireReader reader(message);
    while (reader.ok() && !reader.rest().empty()) {
      WireReader record(reader.Text());
      auto what = static_cast<Protocol::Tell>(record.Byte());
      if (what == Protocol::Tell::Stream || what == Protocol::Tell::Played) {
        record.Int();
        record.Fixed<uint32_t>();
        record.Int();
        record.Raw(4);  // a list of one: bytes, and how many
        auto sent = record.Fixed<double>();
        auto after = static_cast<size_t>(std::max(0.0, (now - sent) * 1000));
        ++tally.after[std::min(after, tally.after.size() - 1)];
        ++tally.heard;
      } else if (what == Protocol::Tell::Joined) {
        record.Text();
        actor = record.Int();
        ++crowd.in_;
        // Everybody walks at his own moment.
        web.loop().After(0.05 * (rand() % 1000) / 1000, [self = shared_from_this()] { self->Step(); });
      }
    }
  }
  void OnClosed(int, std::string_view) override { ++crowd.lost_; }

  Crowd& crowd;
  Web& web;
  std::string room, ticket, records_;
  std::shared_ptr<WebSocket> socket;
  int32_t actor = 0;
  int quiet_ = 0;
  Tally tally;
};

double Crowd::Tally::Share(double part) const {
  auto left = static_cast<int64_t>(part * static_cast<double>(heard));
  for (size_t i = 0; i < after.size(); ++i) {
    if ((left -= after[i]) <= 0) return static_cast<double>(i) + 1;
  }
  return static_cast<double>(after.size());
}

Crowd::Crowd(const std::string& address, const std::filesystem::path& certificate, std::vector<std::string> tickets)
    : address_("ws" + address.substr(4) + Protocol::RoomPath), tickets_(std::move(tickets)) {
  for (int i = 0; i < 4; ++i) webs_.emplace_back(std::make_unique<Web>())->Trust(address, certificate);
}

Crowd::~Crowd() {
  for (auto& web : webs_) web->loop().Stop();
  walkers_.clear();
  webs_.clear();
}

bool Crowd::Fill(int rooms, int players) {
  size_t before = walkers_.size();
  for (int room = 0; room < rooms; ++room) {
    std::string name = "room-" + std::to_string(before) + "-" + std::to_string(room);
    // People of one room share a loop: on one machine it is the service that pays for waking them.
    Web& web = *webs_[static_cast<size_t>(room) % webs_.size()];
    for (int i = 0; i < players; ++i) {
      auto walker = walkers_.emplace_back(
          std::make_shared<Walker>(*this, web, name, tickets_[static_cast<size_t>(room + i) % tickets_.size()]));
      // A few at a time: people arrive one after another.
      while (static_cast<int>(walkers_.size()) - in_ - lost_ > 64)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
      Dial::Open(web, address_, {}, 16 << 20, [walker](Dial::Outcome outcome) { walker->Live(std::move(outcome)); });
    }
  }
  for (double end = NetLoop::Now() + 60; in_ < static_cast<int>(walkers_.size());) {
    if (lost_ || NetLoop::Now() > end) return false;
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
  }
  return true;
}

Crowd::Tally Crowd::Walk(double seconds) {
  auto each = [&](auto work) {
    for (auto& web : webs_) {
      web->loop().DoAndWait([&] {
        for (auto& walker : walkers_) {
          if (&walker->web == web.get()) work(*walker);
        }
      });
    }
  };
  // The first second is for warming up.
  walking_ = true;
  std::this_thread::sleep_for(std::chrono::seconds(1));
  walking_ = false;
  std::this_thread::sleep_for(std::chrono::milliseconds(500));
  each([](Walker& walker) { walker.tally = {}; });
  walking_ = true;
  std::this_thread::sleep_for(std::chrono::duration<double>(seconds));
  walking_ = false;
  std::this_thread::sleep_for(std::chrono::milliseconds(1000));
  Tally all;
  each([&](Walker& walker) {
    all.sent += walker.tally.sent;
    all.heard += walker.tally.heard;
    for (size_t i = 0; i < all.after.size(); ++i) all.after[i] += walker.tally.after[i];
  });
  return all;
}
