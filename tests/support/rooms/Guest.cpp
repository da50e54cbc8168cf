#include "tests/support/rooms/Guest.h"

#include <thread>

#include "tests/support/Patience.h"

Guest::Guest(Web& web, std::string name) : client(Make<RoomClient>(web)), name(std::move(name)) {
  client->me().nickname = this->name;
  client->hasAllViews = false;
  client->Disconnected.Listen(this, &Guest::OnDisconnected);
  client->RoomJoined.Listen(this, &Guest::OnJoined);
  client->Happened.Listen(this, &Guest::OnHappened);
  client->Connected.Listen(this, [this] {
    if (!roomName_.empty()) Meet(matchKey_, roomName_);
  });
}

void Guest::Connect(const std::string& url, const std::string& ticket) {
  client->Connect(url, {{"ticket", ticket}, {"version", "test"}, {"platform", "linux"}});
}

void Guest::Meet(const std::string& matchKey, const std::string& roomName) {
  matchKey_ = matchKey;
  roomName_ = roomName;
  if (!client->ready()) return;  // once connected
  RoomClient::Options options;
  options.properties = {{"MatchKey", matchKey}};
  options.shown = {"MatchKey"};
  client->JoinOrCreate({{"MatchKey", matchKey}}, roomName, options);
}

void Guest::Stream(size_t bytes) { streamed_ = bytes; }

void Guest::OnJoined() {
  if (tries_ >= 0) ++returns;
  tries_ = -1;
  Look();
}

// Everybody's body has the first number of its range.
void Guest::Look() {
  if (!client->room()) return;
  for (auto& [actor, player] : client->room()->players) {
    Own<RoomView>& view = actor == client->me().actor ? body_ : bodies_[actor];
    if (!view) {
      view = Make<RoomView>(*client);
      if (actor == client->me().actor) {
        view->Writing.Listen(this, [this](RoomList& values) {
          if (streamed_) values.push_back(Bytes(streamed_, ++step_));
        });
      } else {
        view->Reading.Listen(this, [this, number = actor](StreamReader&, const SentBy&) { ++streams[number]; });
      }
    }
    view->SetId(actor * Protocol::ViewsPerPlayer + 1);
  }
}

void Guest::OnDisconnected(Cause cause) {
  causes.push_back(cause);
  int number = static_cast<int>(cause);
  bool may = number == 1 || number == 2 || (number >= 4 && number <= 8) || number == 10;
  if (!may) return;
  double now = NetLoop::Now();
  if (tries_ < 0) {
    tries_ = 0;
    droppedAt_ = now;
  } else {
    ++tries_;
  }
  tryAt_ = tries_ < 5 ? now + patience * (1 << tries_) : 0;
}

void Guest::Pump() {
  client->Pump();
  if (client->room() && bodies_.size() + 1 < client->room()->players.size()) Look();
  if (!tryAt_ || NetLoop::Now() < tryAt_) return;
  tryAt_ = 0;
  if (NetLoop::Now() - droppedAt_ < 55) client->ReconnectAndRejoin();
}

Guest& Guests::Add(const std::string& name) { return *all.emplace_back(Make<Guest>(web, name)); }

void Guests::Pump() {
  web.Pump();
  for (auto& guest : all) guest->Pump();
}

bool Guests::Until(const std::function<bool()>& holds, double seconds) {
  for (Patience patience(seconds * Slower); patience.Lasts();) {
    Pump();
    if (holds()) return true;
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
  }
  return false;
}

void Guests::Run(double seconds) {
  for (const double end = NetLoop::Now() + seconds; NetLoop::Now() < end;) {
    Pump();
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
  }
}

bool Guests::Settle() {
  const auto listens = [](const Own<Guest>& guest) { return guest->In() && !guest->client->held(); };
  for (int round = 0; round < 2; ++round) {
    std::map<std::string, int> said;  // in each room
    for (const Own<Guest>& guest : all) {
      guest->echoes = 0;
      if (!listens(guest)) continue;
      Guest::SayEcho(*guest->client);
      ++said[guest->client->room()->name];
    }
    const auto heard = [&](const Own<Guest>& guest) {
      return !listens(guest) || guest->echoes >= said[guest->client->room()->name];
    };
    if (!Until([&] { return std::ranges::all_of(all, heard); }, 60)) return false;
  }
  return true;
}
