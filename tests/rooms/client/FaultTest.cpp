#include <gmock/gmock.h>

#include <random>

#include "tests/rooms/House.h"

using Protocol::Say;

namespace {
class FaultTest : public HouseTest {
 protected:
  Guest& Come(const std::string& name) {
    Guest& guest = guests_.Add(name);
    guest.patience = 0.05;
    guest.Meet("scene:1", "one");
    guest.Connect(house_->url(), "for 1");
    EXPECT_TRUE(guests_.Until([&] { return guest.In(); }));
    return guest;
  }
};
}  // namespace

TEST_F(FaultTest, OneWhoStopsReadingHarmsNobody) {
  Guest &ada = Come("Ada"), &ben = Come("Ben"), &stuck = Come("Stuck");
  std::vector<std::pair<bool, double>> left;
  ada.client->PlayerAway.Listen(&ada, [&](RoomPlayer& player) { left.emplace_back(player.inactive, NetLoop::Now()); });
  stuck.client->line()->Freeze(true);
  double start = NetLoop::Now(), slowest = 0;
  std::string much(60000, 'x');
  int heard = 0;
  // Far more than the buffers on the way can hold.
  for (int i = 0; i < 700 && left.empty(); ++i) {
    ada.client->Raise(1, much);
    ben.heard.clear();
    ada.client->Flush();
    double sent = NetLoop::Now();
    ASSERT_TRUE(guests_.Until([&] { return !ben.heard.empty(); }));
    slowest = std::max(slowest, NetLoop::Now() - sent);
    ++heard;
  }
  EXPECT_GT(heard, 200);
  EXPECT_LT(slowest, 5);  // he is given up after 10 s
  ASSERT_TRUE(guests_.Until([&] { return !left.empty(); }, 20));
  EXPECT_TRUE(left[0].first);  // his place is kept
  EXPECT_LT(left[0].second - start, 25);
  // He finds out why, and comes back.
  stuck.client->line()->Freeze(false);
  ASSERT_TRUE(guests_.Until([&] { return stuck.returns == 1; }, 20));
}

TEST_F(FaultTest, NobodyNoticesWhatIsRefused) {
  Guest &ada = Come("Ada"), &ben = Come("Ben");
  ada.client->SetRoomProperties({{"it.1", 1}});
  auto record = [](Say what, auto fill) {
    std::string bytes;
    Protocol::Append(bytes, what, fill);
    return bytes;
  };
  std::string nested;
  for (int i = 0; i < 1000; ++i) nested += "\x0b\x01";
  std::vector<std::string> bad = {
      record(Say::Event, [&](WireWriter& to) { to.Byte(1).Byte(0).Byte(0).Raw(nested); }),
      record(Say::Event, [](WireWriter& to) { to.Byte(1).Byte(0).Byte(0).Byte(99); }),
      record(Say::Event, [](WireWriter& to) { to.Byte(1).Byte(9).Byte(0).Byte(0); }),
      record(Say::Event, [](WireWriter& to) { to.Byte(1).Byte(3).Count(1u << 30); }),
      record(Say::Call, [](WireWriter& to) { to.Int(5).Text("\xff").Byte(0).Byte(0).PutAsValue({}); }),
      record(Say::Properties, [](WireWriter& to) { to.Int(0).Count(1u << 30); }),
      record(Say::Stream, [&](WireWriter& to) { to.Int(ben.actor() * Protocol::ViewsPerPlayer + 7).PutAsValue({1}); }),
      record(Say::GiveOwner,
             [&](WireWriter& to) { to.Int(ben.actor() * Protocol::ViewsPerPlayer + 7).Int(ada.actor()); }),
      record(static_cast<Say>(77), [](WireWriter& to) { to.Int(5); }),
      record(Say::Hello, [](WireWriter& to) { to.Int(5); }),
  };
  for (const std::string& bytes : bad) ada.client->line()->Send(bytes);
  ada.client->Raise(2, "and on");
  ASSERT_TRUE(guests_.Until([&] { return !ben.heard.empty(); }));
  EXPECT_EQ(1u, ben.heard.size());
  EXPECT_EQ(2, ben.heard[0].code);
  EXPECT_TRUE(ada.causes.empty() && ben.causes.empty());
  // Where even the lengths make no sense, the line ends, and he comes back.
  ada.client->line()->Send("\xff\xff\xff\x7f");
  ASSERT_TRUE(guests_.Until([&] { return ada.returns == 1; }));
  EXPECT_THAT(ada.causes, testing::ElementsAre(Cause::Exception));
  EXPECT_TRUE(ben.causes.empty());
}

TEST_F(FaultTest, APlaceOpensOnlyToItsOwnSecret) {
  Guest &ada = Come("Ada"), &ben = Come("Ben");
  struct Thief final : WebSocket::Listener {
    void OnBytes(std::string_view message) override {
      WireReader reader(message);
      WireReader record(reader.Text());
      what = record.Byte();
      code = record.Int();
    }
    void OnClosed(int, std::string_view) override {}
    std::shared_ptr<WebSocket> socket;
    std::atomic<int> what = 0, code = 0;
  };
  RoomClient::Place place = ada.client->place();
  std::string secret = place.secret;
  secret[5] = static_cast<char>(secret[5] + 1);
  struct Case {
    std::string room, secret;
    int32_t actor;
    int code;
  } cases[] = {{place.room, secret, place.actor, Protocol::PlaceGone},
               {place.room, ben.client->place().secret, place.actor, Protocol::PlaceGone},
               {place.room, "", 99, Protocol::PlaceGone},
               {"elsewhere", place.secret, place.actor, Protocol::NoRoom},
               {place.room, place.secret, place.actor, Protocol::StillPresent}};
  for (auto& [room, key, actor, code] : cases) {
    auto thief = std::make_shared<Thief>();
    Dial::Open(guests_.web, house_->url() + Protocol::RoomPath, {}, 1 << 20, [&, thief](Dial::Outcome outcome) {
      thief->socket = outcome.socket;
      thief->socket->Join(guests_.web.loop(), *thief);
      std::string message(4, '\0');
      Protocol::Append(message, Say::Back,
                       [&](WireWriter& to) { to.Count(Protocol::Version).Text(room).Int(actor).Text(key); });
      thief->socket->Send(message);
    });
    ASSERT_TRUE(guests_.Until([&] { return thief->what != 0; }));
    EXPECT_EQ(static_cast<int>(Protocol::Tell::JoinFailed), thief->what);
    EXPECT_EQ(code, thief->code);
    guests_.web.loop().DoAndWait([&] { thief->socket->Cut(); });
  }
  EXPECT_TRUE(ada.causes.empty());
}

// Whatever a client sends, the service stands and the others play on.
TEST_F(FaultTest, TheServiceStandsAnyMutation) {
  Guest& ada = Come("Ada");
  std::vector<std::string> good(7);
  Protocol::Append(good[0], Say::Event, [](WireWriter& to) {
    to.Byte(22).Byte(3).Count(2).Int(1).Int(2).Byte(1).Put(
        RoomTable{{"photonviewid", 5}, {"a", RoomList{1, "b", 2.5}}});
  });
  Protocol::Append(good[1], Say::Call,
                   [](WireWriter& to) { to.Int(5).Text("RPC").Byte(1).Byte(1).PutAsValue({1, "b"}); });
  Protocol::Append(good[2], Say::Properties,
                   [](WireWriter& to) { to.Int(0).Put(RoomTable{{"a", 1}, {"b", nullptr}}).Put(RoomTable{{"a", 1}}); });
  Protocol::Append(good[3], Say::Stream, [](WireWriter& to) { to.Int(100001).PutAsValue({Bytes(20)}); });
  Protocol::Append(good[4], Say::ForgetCalls, [](WireWriter& to) { to.Int(5).Byte(1).Text("RPC"); });
  Protocol::Append(good[5], Say::FreeForAll, [](WireWriter& to) { to.Byte(1).Count(2).Int(5).Int(6); });
  Protocol::Append(good[6], Say::Hold, [](WireWriter& to) { to.Byte(1).Int(5); });
  std::mt19937 random(5);
  std::vector<Own<Guest>> wild;
  for (int i = 0; i < 3; ++i) wild.emplace_back(Come("Wild"));
  for (int round = 0; round < 20000; ++round) {
    std::string bytes = good[random() % good.size()];
    std::string body = bytes.substr(1);  // all are short, so that their length is one byte
    for (int changes = static_cast<int>(random() % 4); changes > 0; --changes) {
      size_t at = 1 + random() % (body.size() - 1);  // the kind of record stays
      if (random() % 3) {
        body[at] = static_cast<char>(random());
      } else {
        body.insert(at, random() % 3, static_cast<char>(random()));
      }
    }
    bytes = static_cast<char>(body.size()) + body;
    wild[static_cast<size_t>(round) % 3]->client->line()->Send(bytes);
    if (round % 500 == 0) guests_.Run(0.005);
  }
  Guest& ben = Come("Ben");
  ben.heard.clear();
  ada.client->Raise(2, "still here");
  EXPECT_TRUE(guests_.Until([&] { return !ben.heard.empty() && ben.heard.back().code == 2; }));
  EXPECT_TRUE(ada.causes.empty());
}
