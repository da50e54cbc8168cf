/*
 * Checks who gets into a room, what they may do there and what outlasts a restart of the service.
 * Most tests run guests against a House with the standard table of rights; some use a bare Line
 * that speaks the protocol by hand, and the last ones start a whole service with accounts. Nothing
 * happens at once: a test sends, then waits with Until for a visible effect. To show that
 * something was refused, it often sends a permitted thing afterwards and waits for that, since
 * what came earlier has been dealt with by then.
 */
#include <gmock/gmock.h>

#include "rooms/wire/UnsavedChanges.h"
#include "service/rooms/RoomClock.h"
#include "service/rooms/RoomStore.h"
#include "tests/rooms/House.h"
#include "tests/support/rooms/Account.h"
#include "tests/support/rooms/ServiceProcess.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {
// Scene 7 is private to user 1; nobody can tell about scene 13.
class DoorTest : public HouseTest {
 protected:
  // The base makes the house, so it has to come first. The rights are asked by user and scene:
  // scene 7 refuses everybody but user 1, scene 13 throws, and the second right belongs to user 1
  // in every scene.
  void SetUp() override {
    HouseTest::SetUp();
    house_->rights = [](const std::string& user, int64_t scene) {
      if (scene == 13) throw std::runtime_error("as it should");
      return RoomRights{scene != 7 || user == "1", user == "1"};
    };
  }
  // The base asks for this while it builds the house in SetUp, when the object is complete, so
  // this table is the one the rooms get.
  const Rights& table() const override { return Rights::Standard(); }
  // Returns when the guest is ready to ask for a room, not when they are in one; the way in is
  // what the tests are about. All guests write into the same failures_, so a test has to know who
  // was trying.
  Guest& Connect(const std::string& name, const std::string& user) {
    Guest& guest = guests_.Add(name);
    guest.patience = 0.05;
    guest.client->JoinFailed.Listen(
        &guest, [this](RoomClient::How, int code, const std::string&) { failures_.push_back(code); });
    guest.Connect(house_->url(), "for " + user);
    EXPECT_TRUE(guests_.Until([&] { return guest.client->ready(); }));
    return guest;
  }
  // The key is both set and shown, so that JoinMatch can find the room by it.
  static RoomClient::Options Keyed(const std::string& key) {
    return {.properties = {{"MatchKey", key}}, .shown = {"MatchKey"}};
  }
  std::vector<int> failures_;
  int32_t said_ = 0;
};

// A program that says no more than it must.
struct Line final : WebSocket::Listener {
  // One message can hold several records, each with its own length, so it reads until nothing is
  // left. After Joined the first text is skipped; number and secret follow, and the fields have to
  // be read in exactly this order.
  void OnBytes(std::string_view message) override {
    for (WireReader reader(message); reader.ok() && !reader.rest().empty();) {
      WireReader record(reader.Text());
      const auto what = static_cast<Protocol::Tell>(record.Byte());
      if (what == Protocol::Tell::Joined) {
        record.Text();
        actor = record.Int();
        secret = record.Text();
        // Set last: who sees joined may read actor and secret, which are not atomic themselves.
        joined = true;
      }
      if (what == Protocol::Tell::JoinFailed) failure = record.Int();
    }
  }
  void OnClosed(int code, std::string_view) override { closed = code; }
  template <class F>
  void Say(Protocol::Say what, F fill) {
    std::string message(4, '\0');
    Protocol::Append(message, what, fill);
    socket->Send(message);
  }
  std::shared_ptr<WebSocket> socket;
  std::string secret;
  int32_t actor = 0;
  std::atomic<bool> joined = false;
  std::atomic<int> failure = 0, closed = 0;
};
}  // namespace

// Who may edit its scene finds it again, also much later. Others begin with a new one.
TEST_F(DoorTest, AnEmptyRoomWithUnsavedChangesWaitsForItsMakers) {
  // Replaces the rights of SetUp: everybody may enter here, but only user 1 edits.
  house_->rights = [](const std::string& user, int64_t) { return RoomRights{.edits = user == "1"}; };
  Guest &maker = Connect("Maker", "1"), &learner = Connect("Learner", "2");
  RoomClient::Options closes = Keyed("scene:7");
  closes.emptyKept = 1;  // not at once: then nobody looks what is in it
  const auto leave = [&](Guest& who) {
    who.client->Leave();
    return guests_.Until([&] { return who.client->ready() && !who.In(); });
  };
  // Tries once and leaves again if it worked, so that it can be repeated. The failures are emptied
  // first, or an old one would end the wait before the answer is there.
  const auto finds = [&](Guest& who) {
    failures_.clear();
    who.client->JoinMatch({{"MatchKey", "scene:7"}});
    EXPECT_TRUE(guests_.Until([&] { return who.In() || !failures_.empty(); }));
    return who.In() && leave(who);
  };
  for (const char* last : {UnsavedChanges::Before, UnsavedChanges::LetGo}) {
    SCOPED_TRACE(last);
    maker.client->JoinOrCreate({{"MatchKey", "scene:7"}}, std::string("scene-7-together-") + last, closes);
    ASSERT_TRUE(guests_.Until([&] { return maker.In(); }));
    maker.client->SetRoomProperties({{std::string(UnsavedChanges::Before) + "12", "{}"}});
    // The first round ends with changes that are still open, the second with the sign that they
    // have been let go. Only this last property differs between the rounds.
    maker.client->SetRoomProperties({{last, true}});
    ASSERT_TRUE(guests_.Until([&] { return maker.client->room()->properties.Find(last); }));
    ASSERT_TRUE(leave(maker));
    // The room stays open to all for a moment after it empties, so the learner tries until he no
    // longer finds it. Only then does the maker's try tell whether it waits for her.
    ASSERT_TRUE(guests_.Until([&] { return !finds(learner); }));
    // She finds it in the first round; in the second the room is gone for her too.
    EXPECT_EQ(finds(maker), last == UnsavedChanges::Before);
  }
}

TEST_F(DoorTest, ARoomAsksForTheRightsOfItsScene) {
  Guest &owner = Connect("Owner", "1"), &spy = Connect("Spy", "2");
  owner.client->JoinOrCreate({{"MatchKey", "scene:7"}}, "scene-7-together-a", Keyed("scene:7"));
  ASSERT_TRUE(guests_.Until([&] { return owner.In(); }));
  using Try = std::function<void(RoomClient&)>;
  // Each way in, with the code it must fail with. Asking for the room directly gives NotAllowed,
  // while a search gives NoMatch, as if there were no such room.
  const std::pair<Try, int> tries[] = {
      {[](RoomClient& spy) { spy.JoinOrCreate({{"MatchKey", "scene:7"}}, "x", Keyed("scene:7")); },
       Protocol::NotAllowed},
      {[](RoomClient& spy) { spy.JoinByName("scene-7-together-a"); }, Protocol::NotAllowed},
      {[](RoomClient& spy) { spy.JoinMatch({{"MatchKey", "scene:7"}}); }, Protocol::NoMatch},
      {[](RoomClient& spy) { spy.JoinMatch({}); }, Protocol::NoMatch},
      // Those who may would come to him.
      {[](RoomClient& spy) { spy.Create("mine", Keyed("scene:7")); }, Protocol::NotAllowed},
      {[](RoomClient& spy) { spy.Create("scene-7-together-b", Keyed("mine")); }, Protocol::NotAllowed},
      {[](RoomClient& spy) { spy.Create("scene-8-together-b", Keyed("scene:7")); }, Protocol::NotAllowed},
      // Nobody promotes himself.
      {[](RoomClient& spy) { spy.Create("room", {.properties = {{"promoted:2", true}}}); }, Protocol::NoMatch},
  };
  for (size_t i = 0; i < std::size(tries); ++i) {
    tries[i].first(*spy.client);
    // One try adds one code, so after the try with index 2 there must be three. Waiting for that
    // number keeps an answer from being taken for that of the next try.
    ASSERT_TRUE(guests_.Until([&] { return failures_.size() == i + 1; })) << i;
    EXPECT_EQ(failures_.back(), tries[i].second) << i;
  }
  spy.client->Create("mine", Keyed("mine"));
  ASSERT_TRUE(guests_.Until([&] { return spy.In(); }));
  // Entering with a harmless key and changing it later must not work either. The door is set
  // afterwards: once it is seen, the change of the key has been decided, and the key still reads
  // "mine".
  spy.client->SetRoomProperties({{"MatchKey", "scene:7"}});
  spy.client->SetRoomProperties({{"mv.door", "open"}});
  ASSERT_TRUE(guests_.Until([&] { return spy.client->room()->properties.Find(RoomKey("mv.door")); }));
  EXPECT_EQ(*spy.client->room()->properties.Get<std::string>("MatchKey"), "mine");
}

TEST_F(DoorTest, WhatFailsOnANetworkThreadEndsOneLineAlone) {
  Guest &ada = Connect("Ada", "1"), &unlucky = Connect("Unlucky", "2");
  ada.client->Create("room", Keyed("room"));
  ASSERT_TRUE(guests_.Until([&] { return ada.In(); }));
  // Asking for the rights of scene 13 throws inside the service. Only the line that asked may end;
  // Ben can still join, and Ada has been given no cause for a break.
  unlucky.client->JoinOrCreate({{"MatchKey", "scene:13"}}, "x", Keyed("scene:13"));
  ASSERT_TRUE(guests_.Until([&] { return !unlucky.causes.empty(); }));
  Guest& ben = Connect("Ben", "3");
  ben.client->JoinByName("room");
  EXPECT_TRUE(guests_.Until([&] { return ben.In() && ada.client->room()->players.size() == 2; }));
  EXPECT_THAT(ada.causes, IsEmpty());
}

TEST_F(DoorTest, WhoeverIsHereCannotBeDeleted) {
  Guest &ada = Connect("Ada", "1"), &ben = Connect("Ben", "2");
  // Ben enters first, which makes him the one who decides in the room.
  for (Guest* guest : {&ben, &ada}) {  // even the one who decides in the room can't
    guest->client->JoinOrCreate({{"MatchKey", "room"}}, "room", Keyed("room"));
    ASSERT_TRUE(guests_.Until([&] { return guest->In(); }));
  }
  auto body = Make<RoomView>(*ada.client), seen = Make<RoomView>(*ben.client);
  const int32_t id = ada.client->AllocateViewId();
  body->SetId(id);
  seen->SetId(id);
  // This table names Ada's thing in all that follows: when it is spawned, forgotten and deleted.
  const RoomTable named{{"photonviewid", id}};
  ada.client->Raise(Protocol::Spawned, named, RoomClient::To::Others, RoomClient::Keep::Yes);
  ASSERT_TRUE(guests_.Until([&] { return ben.heard.size() == 1; }));
  // Tries every way to get rid of the thing: taking it over, forgetting its kept event by name,
  // forgetting all such events, and deleting it. Then comes "done", which everybody may say. If
  // the deletion was let through, Ben hears both events and the count is 2; if it was refused, he
  // hears "done" alone.
  auto remove = [&] {
    seen->SetTaking(RoomView::Taking::Free);
    seen->AskForIt();
    ben.client->ForgetEvents(Protocol::Spawned, named);
    ben.client->ForgetEvents(Protocol::Spawned, {});
    ben.client->Raise(Protocol::Deleted, named, RoomClient::To::All);
    ben.client->Raise(1, "done", RoomClient::To::All);
    ben.heard.clear();
    EXPECT_TRUE(guests_.Until([&] { return !ben.heard.empty() && ben.heard.back().code == 1; }));
    return ben.heard.size() == 2;
  };
  EXPECT_FALSE(remove());
  EXPECT_EQ(body->owner(), ada.actor());
  // Nor does he take the number of what she makes next.
  const RoomTable next{{"photonviewid", id + 1}};
  // The number after hers would be that of Ada's next thing. Cem comes later and gets only what
  // was kept: one event, with the number she really used.
  ben.client->Raise(Protocol::Spawned, next, RoomClient::To::Others, RoomClient::Keep::Yes);
  Guest& cem = Connect("Cem", "3");
  cem.client->JoinByName("room");
  ASSERT_TRUE(guests_.Until([&] { return !cem.heard.empty(); }));
  EXPECT_EQ(cem.heard[0].content, RoomValue(named));
  EXPECT_EQ(cem.heard.size(), 1u);
  ada.client->Leave();
  ASSERT_TRUE(guests_.Until([&] { return ben.client->room()->players.size() == 2; }));
  // With Ada gone her thing has nobody it stands for, and the same steps now succeed.
  EXPECT_TRUE(remove());
}

TEST_F(DoorTest, OrderIsKeptByThoseWhoMay) {
  Guest &owner = Connect("Owner", "1"), &ben = Connect("Ben", "2"), &cem = Connect("Cem", "3");
  // Gives up as soon as anybody fails, rather than waiting for an entry that can't come.
  auto enter = [&](Guest& guest) {
    guest.client->JoinOrCreate({{"MatchKey", "scene:9"}}, "scene-9-together-a", Keyed("scene:9"));
    return guests_.Until([&] { return guest.In() || !failures_.empty(); }) && failures_.empty();
  };
  std::map<Guest*, Own<RoomView>> bodies;  // by whose it is, as the owner sees them
  for (Guest* guest : {&owner, &ben, &cem}) {
    ASSERT_TRUE(enter(*guest));
    bodies[guest] = Make<RoomView>(*owner.client);
    // Each number is allocated by the guest's own client, so that the body counts as theirs,
    // though the view is made at the owner's.
    bodies[guest]->SetId(guest->client->AllocateViewId());
  }
  // Stands for Cem's own body in his program and notes which calls really reach him.
  struct Ear final : Object {
    explicit Ear(RoomClient& client, int32_t id) : view(Make<RoomView>(client)) {
      view->calls.Add("RPC_SetMuted", this, &Ear::Muted);
      view->SetId(id);
    }
    void Muted(bool muted, const std::string& by) { heard.push_back(by + (muted ? " mutes" : " unmutes")); }
    Own<RoomView> view;
    std::vector<std::string> heard;
  };
  auto ear = Make<Ear>(*cem.client, bodies[&cem]->id());
  // Calls through the body of the one it is about, from the caller's side. The counter is written
  // after the call, so when Cem sees the new number, the call has been passed on or refused. Once
  // he is in no room, said_ is compared with itself and the wait ends at once.
  auto call = [&](Guest& by, Guest& whom, const char* name, auto... arguments) {
    auto view = Make<RoomView>(*by.client);
    const int32_t id = bodies[&whom]->id();
    view->SetId(id);
    view->Call(CallTo::EveryoneInOrder, name, arguments...);
    by.client->Flush();
    by.client->SetRoomProperties({{"mv.said", ++said_}});
    EXPECT_TRUE(guests_.Until([&] {
      const int32_t* said = cem.client->room() ? cem.client->room()->properties.Get<int32_t>("mv.said") : &said_;
      return said && *said == said_;
    }));
  };
  call(ben, cem, "RPC_SetMuted", true, std::string("Ben"));
  // The same call with something put before its name must not slip past the rules.
  call(ben, cem, "play:play:RPC_SetMuted", true, std::string("Ben"));
  EXPECT_THAT(ear->heard, IsEmpty());
  call(owner, cem, "RPC_SetMuted", true, std::string("Owner"));
  EXPECT_THAT(ear->heard, ElementsAre("Owner mutes"));
  // Whom the owner promotes may do the same, but for the owner.
  call(ben, ben, "RPC_SetAdmin", true, std::string("Ben"));
  call(ben, cem, "RPC_SetMuted", false, std::string("Ben"));
  // Still one: Ben's attempt to promote himself changed nothing.
  EXPECT_EQ(ear->heard.size(), 1u);
  call(owner, ben, "RPC_SetAdmin", true, std::string("Owner"));
  call(ben, cem, "RPC_SetMuted", false, std::string("Ben"));
  EXPECT_THAT(ear->heard, ElementsAre("Owner mutes", "Ben unmutes"));
  // A promoted guest may not send out the owner, neither by the call nor by writing the property.
  // That "ban:1" is missing below shows both were refused.
  call(ben, owner, "RPC_SetBanned");
  ben.client->SetRoomProperties({{"ban:1", true}});

  // A ban is written by the service, whatever the program of the banned one does.
  call(ben, cem, "RPC_SetBanned");
  // The number after "ban:" is the user's from the ticket, not the player's in the room, so it
  // still fits when Cem comes with a new program.
  EXPECT_TRUE(ben.client->room()->properties.Find(RoomKey("ban:3")));
  EXPECT_FALSE(ben.client->room()->properties.Find(RoomKey("ban:1")));
  // He tries to wipe out his own ban. He is sent out all the same, and the tries below fail.
  cem.client->SetRoomProperties({{"ban:3", nullptr}});
  ASSERT_TRUE(guests_.Until([&] { return !cem.In() && cem.client->ready(); }));
  EXPECT_TRUE(owner.In());
  int port = house_->server.port();
  // First against the running service, then against one that has only its folder to remember by.
  for (bool restarted : {false, true}) {
    if (restarted) {
      guests_.Run(0.05);
      cem.patience = 1000;  // his first program would try to return meanwhile
      auto rights = house_->rights;
      // The old house must be gone before the new one takes its folder and port. The rights were
      // copied above because a new house starts with its own.
      house_.reset();
      house_ = std::make_unique<House>(folder_, port, table());
      house_->rights = rights;
      // Nobody connects anew here: their programs find the way back to the same port by
      // themselves.
      ASSERT_TRUE(guests_.Until([&] { return owner.In() && ben.In(); }, 20));
    }
    Guest& again = restarted ? Connect("Cem again", "3") : cem;
    using Try = std::function<void(RoomClient&)>;
    // By key, by name, and with a new room for the same scene: the ban holds for the scene and not
    // just for the room it was spoken in.
    for (const Try& attempt : std::initializer_list<Try>{
             [](RoomClient& client) { client.JoinOrCreate({{"MatchKey", "scene:9"}}, "x", Keyed("scene:9")); },
             [](RoomClient& client) { client.JoinByName("scene-9-together-a"); },
             [](RoomClient& client) { client.Create("scene-9-together-b", Keyed("scene:9")); }}) {
      failures_.clear();
      attempt(*again.client);
      ASSERT_TRUE(guests_.Until([&] { return !failures_.empty(); }));
      EXPECT_EQ(failures_.back(), Protocol::SentOut);
    }
  }
}

// Unlike the test above, this one stops the service as soon as the ban is written, possibly with
// Cem still inside. After the restart he would return to his kept place like the owner, so the ban
// has to be looked at on that way too.
TEST_F(DoorTest, ABanHoldsThoughTheServiceRestartsBeforeHeIsShownOut) {
  Guest &owner = Connect("Owner", "1"), &cem = Connect("Cem", "3");
  for (Guest* guest : {&owner, &cem}) {
    guest->client->JoinOrCreate({{"MatchKey", "scene:9"}}, "scene-9-together-a", Keyed("scene:9"));
    ASSERT_TRUE(guests_.Until([&] { return guest->In(); }));
  }
  auto body = Make<RoomView>(*owner.client);
  body->SetId(cem.client->AllocateViewId());
  body->Call(CallTo::EveryoneInOrder, "RPC_SetBanned");
  owner.client->Flush();
  // Waits for the property and for nothing more; waiting for Cem to leave would miss the point.
  ASSERT_TRUE(guests_.Until([&] { return owner.client->room()->properties.Find(RoomKey("ban:3")) != nullptr; }));
  guests_.Run(0.05);
  const int port = house_->server.port();
  auto rights = house_->rights;
  house_.reset();
  house_ = std::make_unique<House>(folder_, port, table());
  house_->rights = rights;
  EXPECT_TRUE(guests_.Until([&] { return owner.In() && !cem.In() && cem.client->ready(); }, 20));
}

TEST_F(DoorTest, PropertiesTakeNoMoreThanTheirShare) {
  Guest& ada = Connect("Ada", "1");
  ada.client->Create("room", Keyed("room"));
  ASSERT_TRUE(guests_.Until([&] { return ada.In(); }));
  const std::string much(900'000, 'x');
  // Together 22.5 million characters, more than a room takes, so some of the later ones are
  // refused.
  for (int i = 0; i < 25; ++i) ada.client->SetRoomProperties({{"mv." + std::to_string(i), much}});
  // Removing one has to give its room back, or the small value would be refused as well. As it is
  // set last, seeing it means that all the others have been decided.
  ada.client->SetRoomProperties({{"mv.0", nullptr}});
  ada.client->SetRoomProperties({{"mv.0", "small"}});
  ASSERT_TRUE(guests_.Until([&] {
    const std::string* first = ada.client->room()->properties.Get<std::string>("mv.0");
    return first && *first == "small";
  }));
  // Of 25 large values fewer than 20 remain, though the key is counted with them.
  EXPECT_LT(ada.client->room()->properties.size(), 20u);
}

TEST_F(DoorTest, ARoomSaysWhenItsChangesCannotBeKept) {
  Guest& ada = Connect("Ada", "1");
  ada.client->Create("room", Keyed("room"));
  ASSERT_TRUE(guests_.Until([&] { return ada.In(); }));
  auto unsaved = [&] { return ada.client->room()->properties.Find(RoomKey(Protocol::Unsaved)) != nullptr; };
  EXPECT_FALSE(unsaved());
  const std::filesystem::path away = folder_.string() + "-away";
  // With its folder moved away the service can't write there. The change still reaches the room,
  // along with the sign that it isn't kept; when the folder is back, the sign has to go by itself.
  std::filesystem::rename(folder_, away);
  ada.client->SetRoomProperties({{"mv.door", "open"}});
  EXPECT_TRUE(guests_.Until([&] { return unsaved() && ada.client->room()->properties.Find(RoomKey("mv.door")); }));
  std::filesystem::rename(away, folder_);
  EXPECT_TRUE(guests_.Until([&] { return !unsaved(); }));
}

TEST_F(DoorTest, StrangersHaveLittleToSay) {
  Guest& ada = Connect("Ada", "1");
  ada.client->Create("room", Keyed("room"));
  ASSERT_TRUE(guests_.Until([&] { return ada.In(); }));
  // Somebody who has said who they are may send 900,000 characters at once. The stranger below is
  // cut off at 5,000, before any greeting.
  ada.client->SetRoomProperties({{"mv.long", std::string(900'000, 'x')}});
  EXPECT_TRUE(guests_.Until([&] { return ada.client->room()->properties.Find(RoomKey("mv.long")); }));
  auto stranger = std::make_shared<Line>();
  // The line is captured by value, since the answer comes later on the network's loop. Joining the
  // loop comes before sending, so that the closing is heard.
  Dial::Open(guests_.web, house_->url() + Protocol::RoomPath, {}, 1 << 20, [&, stranger](Dial::Outcome outcome) {
    stranger->socket = outcome.socket;
    stranger->socket->Join(guests_.web.loop(), *stranger);
    stranger->socket->Send(std::string(5000, 'x'));
  });
  // 1009 is the WebSocket code for a message that is too big.
  EXPECT_TRUE(guests_.Until([&] { return stranger->closed == 1009; }));
}

// In a room that keeps no places, whoever comes back while his old line seems alive finds neither.
TEST_F(DoorTest, NobodyReturnsToAPlaceThatWasNotKept) {
  // The line and what it says first are copied into the callback, which runs on the loop after
  // this has returned.
  auto open = [&](const std::shared_ptr<Line>& line, std::function<void()> begin) {
    Dial::Open(guests_.web, house_->url() + Protocol::RoomPath, {}, 1 << 20, [&, line, begin](Dial::Outcome outcome) {
      line->socket = outcome.socket;
      line->socket->Join(guests_.web.loop(), *line);
      begin();
    });
  };
  auto old = std::make_shared<Line>(), next = std::make_shared<Line>();
  open(old, [old] {
    old->Say(Protocol::Say::Hello,
             [](WireWriter& to) { to.Count(Protocol::Version).Put(RoomTable{{"ticket", "for 1"}}); });
    // Sent right behind the greeting without waiting for an answer; the service has to take both
    // in order.
    old->Say(Protocol::Say::Join, [](WireWriter& to) {
      to.Byte(static_cast<uint8_t>(Protocol::How::Create)).Text("room").Put(RoomTable());
      to.Count(20).Count(0).Count(0).Put(RoomTable()).Put(RoomList()).Text("Ada").Put(RoomTable());
    });
  });
  ASSERT_TRUE(guests_.Until([&] { return old->joined.load(); }));
  guests_.Run(2.6);
  // The old socket is still open here. The new one shows the right number and secret, which may be
  // read since joined was seen, and must still be told that the place is gone.
  open(next, [old, next] {
    next->Say(Protocol::Say::Back,
              [&](WireWriter& to) { to.Count(Protocol::Version).Text("room").Int(old->actor).Text(old->secret); });
  });
  ASSERT_TRUE(guests_.Until([&] { return next->failure != 0; }));
  EXPECT_EQ(next->failure, Protocol::PlaceGone);
  Guest& ben = Connect("Ben", "2");  // the service stands
  ben.client->Create("another", Keyed("another"));
  EXPECT_TRUE(guests_.Until([&] { return ben.In(); }));
  // Cuts both on the loop's own thread and waits for it, so that no message is on its way to a
  // Line when the test lets go of them.
  guests_.web.loop().DoAndWait([&] {
    old->socket->Cut();
    next->socket->Cut();
  });
}

// The whole way: accounts, a scene of one of them, and the rooms of the same service.
TEST(Door, OfAPrivateSceneIsOpenToItsOwnerAlone) {
  ServiceProcess service;
  Guests guests;
  // The service brings its own certificate, which the client has to know before the first request.
  guests.web.Trust(service.address(), service.Certificate());
  Account ada = Account::Register(guests.web, service.address(), "ada", "secret of ada"),
          ben = Account::Register(guests.web, service.address(), "ben", "secret of ben");
  const Json space = ada.Post("/tps/add", {{"Titre", "Harbour"}, {"See", 1}})["id"];
  const std::string scene =
      TextOf(ada.Post("/scenes/add", {{"idTp", space}, {"Titre", "Cellar"}, {"Visibility", "private"}}), "id");
  int failure = 0;
  // Ben comes first and is refused; then Ada gets in. Her turn leaves failure as Ben set it, so
  // the check holds in both rounds and would notice another code on her way.
  for (Account* account : {&ben, &ada}) {
    Guest& guest = guests.Add("Guest");
    guest.client->JoinFailed.Listen(&guest, [&](RoomClient::How, int code, const std::string&) { failure = code; });
    guest.Connect(service.RoomAddress(), account->Ticket());
    guest.Meet("scene:" + scene, "scene-" + scene + "-together-a");
    ASSERT_TRUE(guests.Until([&] { return account == &ada ? guest.In() : failure != 0; }));
    EXPECT_EQ(failure, Protocol::NotAllowed);
  }
}

TEST(Door, NobodyComesInUnderAnothersName) {
  ServiceProcess service;
  Guests guests;
  guests.web.Trust(service.address(), service.Certificate());
  for (const char* account : {"ada", "eve"}) {
    // Both programs call themselves "ada". Only the tickets differ, and it is from them that the
    // service takes the names.
    Guest& guest = guests.Add("ada");
    guest.Connect(service.RoomAddress(), service.Ticket(guests.web, account));
    guest.Meet("room", "the room");
    ASSERT_TRUE(guests.Until([&] { return guest.In(); }));
  }
  const Guest &ada = *guests.all[0], &eve = *guests.all[1];
  ASSERT_TRUE(guests.Until([&] { return ada.client->room()->players.size() == 2; }));
  EXPECT_EQ(ada.client->me().nickname, "ada");
  EXPECT_EQ(ada.client->room()->Find(eve.actor())->nickname, "eve");
  EXPECT_EQ(eve.client->me().nickname, "eve");  // her own program knows it too
}

TEST(RoomClock, GoesOnWhenTheSystemsClockWasSetBack) {
  std::string name = testing::TempDir() + "quelt-clock-XXXXXX";
  const std::filesystem::path folder = mkdtemp(name.data());
  // The first round starts with an empty store and leaves a time in it that is far ahead; the
  // second opens the same store again. The clock must then begin at least NotedEvery past the
  // noted 5,000,000, and stay below 5,060,000, though hardly any time has gone by.
  for (uint64_t shown : {uint64_t{0}, uint64_t{5'000'000}}) {
    RoomStore store;
    store.Open(folder / "rooms.db");
    RoomClock clock;
    clock.Begin(store.epoch(), store.time());
    EXPECT_GE(clock.Now(), shown ? shown + RoomClock::NotedEvery : 0);  // it was noted a while before the end
    EXPECT_LT(clock.Now(), shown + 60'000);
    store.Put(1, RoomRecorder::Part::Head, "", "a room");
    // Noted at the end of each round, as the last thing the store learns before it closes.
    store.NoteTime(5'000'000);
  }
  remove_all(folder);
}
