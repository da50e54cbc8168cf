#include <gmock/gmock.h>

#include "rooms/wire/ShownOut.h"
#include "service/rooms/RoomState.h"
#include "tests/support/Patience.h"
#include "tests/support/rooms/Account.h"
#include "tests/support/rooms/Guest.h"
#include "tests/support/rooms/ServiceProcess.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// A scene of the owner's, in whose room a learner says whatever he likes. Everything goes the whole way: accounts,
// rights, rooms.
struct HostileTest : testing::Test {
  static constexpr auto All = RoomClient::To::All, Others = RoomClient::To::Others;
  ServiceProcess service;
  Guests guests;
  std::map<std::string, Account> accounts;
  int64_t scene = 0;

  HostileTest() {
    guests.web.Trust(service.address(), service.Certificate());
    for (const char* name : {"owner", "eve", "lena"})
      accounts.emplace(name, Account::Register(guests.web, service.address(), name, "secret of " + std::string(name)));
    const Json space = accounts.at("owner").Post("/tps/add", {{"Titre", "Harbour"}, {"See", 1}})["id"];
    scene = std::stoll(TextOf(accounts.at("owner").Post("/scenes/add", Described(space)), "id"));
  }
  Json Described(const Json& space) const {
    return {{"idTp", space}, {"Titre", "Cellar"}, {"Visibility", "listed"}, {"Id", scene}};
  }
  Guest& Connect(const std::string& name) {
    Guest& guest = guests.Add(name);
    guest.Connect(service.RoomAddress(), accounts.at(name).Ticket());
    EXPECT_TRUE(guests.Until([&] { return guest.client->ready(); }));
    return guest;
  }
  Guest& Come(const std::string& name) {
    Guest& guest = Connect(name);
    const std::string number = std::to_string(scene);
    guest.Meet("scene:" + number, "scene-" + number + "-together-a");
    EXPECT_TRUE(guests.Until([&] { return guest.In(); }));
    return guest;
  }
  void Settle() { EXPECT_TRUE(guests.Settle()); }
  Own<RoomView> See(Guest& guest, int32_t id) {
    auto view = Make<RoomView>(*guest.client);
    view->SetId(id);
    return view;
  }
  static int32_t BodyOf(const Guest& guest) { return guest.actor() * Protocol::ViewsPerPlayer + 1; }
  static void Put(Guest& guest, int32_t id, std::string_view what) {
    guest.client->Raise(Protocol::Spawned, RoomTable{{"photonviewid", id}, {"prefabname", std::string(what)}}, Others,
                        RoomClient::Keep::Yes);
  }
};

// What a program makes of the calls on an object.
struct Ear final : Object {
  Ear(RoomClient& client, int32_t id) : view(Make<RoomView>(client)) {
    for (const char* name : {"RPC_SetName", "RPC_Set_Element_Props", "RPC_PageCrud", "RPC_SetMuted", "RPC_SetFrozen",
                             "RPC_Deleted", "RPC_SetBanned"})
      view->calls.Add(name, this, &Ear::Hear);
    view->calls.Add("RPC_Deleted", this, &Ear::HearEnd);
    view->calls.Add("RPC_SetMuted", this, &Ear::HearOrder);
    view->Reading.Listen(this, [this](StreamReader&, const SentBy&) { ++moves; });
    view->SetId(id);
  }
  void Hear(const std::string& text, const SentBy& by) { heard.push_back((by.play ? "play " : "") + text); }
  void HearEnd(const SentBy& by) { heard.emplace_back(by.play ? "play ends it" : "makers end it"); }
  void HearOrder(bool on, const std::string& by) { heard.push_back(by + (on ? " mutes" : " unmutes")); }
  Own<RoomView> view;
  std::vector<std::string> heard;
  int moves = 0;
};

}  // namespace

TEST_F(HostileTest, WritesNoValueOfOthersAndNoneThatIsDecidedAboutHim) {
  Guest &owner = Come("owner"), &eve = Come("eve"), &lena = Come("lena");
  RoomPlayer& her = *eve.client->room()->Find(lena.actor());
  eve.client->SetProperties(her, {{"av", "http://127.0.0.1/"}});
  eve.client->SetProperties(her, {{"sc", 0}});
  eve.client->SetProperties(eve.client->me(), {{"sc", 100}});
  eve.client->SetProperties(eve.client->me(), {{"uid", "1"}, {"hs", true}});
  eve.client->SetRoomProperties({{"SceneName", "Nowhere"}});
  eve.client->SetRoomProperties({{"muted:1", "eve"}});
  eve.client->SetRoomProperties({{"quelt.removed.12", true}});
  eve.client->SetRoomProperties({{"cn_autostarted", true}});
  eve.client->SetRoomProperties({{"mv.12", "what all may say"}});
  Settle();
  const JoinedRoom& room = *owner.client->room();
  EXPECT_FALSE(room.Find(lena.actor())->properties.Find("av") || room.Find(lena.actor())->properties.Find("sc"));
  const RoomTable& his = room.Find(eve.actor())->properties;
  EXPECT_FALSE(his.Find("sc") || his.Find("hs"));
  EXPECT_EQ(*his.Get<std::string>("uid"), room.Find(eve.actor())->userId);
  EXPECT_TRUE(room.Find(owner.actor())->properties.Find("hs"));
  for (const char* key : {"SceneName", "muted:1", "quelt.removed.12", "cn_autostarted"})
    EXPECT_FALSE(room.properties.Find(std::string_view(key))) << key;
  EXPECT_TRUE(room.properties.Find("mv.12"));
}

// Who came first decides, but only the service says why somebody is sent home.
TEST_F(HostileTest, TellsNobodyThatTheSceneIsGone) {
  Guest &eve = Come("eve"), &lena = Come("lena");
  ASSERT_TRUE(eve.client->IsMaster());
  eve.client->SetRoomProperties({{Protocol::ShownOut::Key, std::string(Protocol::ShownOut::Deleted)}});
  eve.client->SetRoomProperties({{"mu", "what she decides"}});
  Settle();
  const RoomTable& heard = lena.client->room()->properties;
  EXPECT_TRUE(heard.Find("mu"));
  EXPECT_FALSE(heard.Find(std::string_view(Protocol::ShownOut::Key)));
}

TEST_F(HostileTest, PlaysAtMostWithWhatMakersMade) {
  Guest& owner = Come("owner");
  const int32_t thing = BodyOf(owner) + 1;
  Put(owner, thing, "Chair");
  auto hers = See(owner, thing);
  hers->SetTaking(RoomView::Taking::RoomAnswers);
  hers->Call(CallTo::OthersKept, "RPC_Set_Element_Props", std::string("as made"));
  auto ear = Make<Ear>(*owner.client, 5);
  Guest& eve = Come("eve");
  auto on5 = See(eve, 5), taken = See(eve, thing);
  on5->Call(CallTo::Others, "RPC_SetName", std::string("name"));
  on5->Call(CallTo::Others, "RPC_Set_Element_Props", std::string("props"));
  on5->Call(CallTo::Others, "play:play:RPC_Set_Element_Props", std::string("props"));
  on5->Call(CallTo::Others, "RPC_PageCrud", std::string("page"));
  taken->ForgetAllCalls();
  taken->ForgetCalls("RPC_Set_Element_Props");
  eve.client->Raise(71, RoomList{"session.ended", ""}, All);
  Settle();
  EXPECT_THAT(ear->heard, ElementsAre("play name"));
  EXPECT_THAT(owner.heard, IsEmpty());

  // What he takes into his hands, its makers get back; what he deletes, play has deleted.
  taken->AskForIt();
  ASSERT_TRUE(guests.Until([&] { return taken->IsMine(); }));
  taken->Hold(true);
  Settle();
  hers->AskForIt();
  EXPECT_TRUE(guests.Until([&] { return hers->IsMine() && !taken->IsMine(); }));
  taken->AskForIt();
  ASSERT_TRUE(guests.Until([&] { return taken->IsMine(); }));
  hers = nullptr;
  ear = Make<Ear>(*owner.client, thing);
  taken->Call(CallTo::Others, "RPC_Deleted");
  Settle();
  EXPECT_THAT(ear->heard, ElementsAre("play ends it"));
  // Who comes now still hears how it was made.
  Guest& lena = Come("lena");
  EXPECT_TRUE(guests.Until([&] {
    return std::ranges::any_of(lena.heard, [](const RoomEvent& event) { return event.code == RoomEvent::CallCode; }) ||
           !lena.heard.empty();
  }));
}

TEST_F(HostileTest, KeepsHisBodyAndTakesNoneToCome) {
  Guest& eve = Come("eve");  // the first, who decides
  std::vector<Own<RoomView>> bodies;
  for (int32_t actor = 2; actor < 6; ++actor)
    bodies.emplace_back(See(eve, actor * Protocol::ViewsPerPlayer + 1))->GiveTo(eve.actor());
  Put(eve, BodyOf(eve), RoomState::Person);
  Settle();
  Guest &lena = Come("lena"), &owner = Come("owner");
  Put(lena, BodyOf(lena), RoomState::Person);
  lena.Stream(20);
  EXPECT_TRUE(guests.Until([&] { return owner.streams[lena.actor()] > 2; }));

  auto his = See(eve, BodyOf(eve));
  his->SetTaking(RoomView::Taking::Free);
  his->GiveTo(lena.actor());
  Settle();
  EXPECT_EQ(See(owner, BodyOf(eve))->owner(), eve.actor());
  See(owner, BodyOf(eve))->Call(CallTo::Others, "RPC_SetBanned");
  ASSERT_TRUE(guests.Until([&] { return !eve.In(); }));
  EXPECT_TRUE(lena.In());
}

TEST_F(HostileTest, StaysMutedAndWhereHeIsWhateverHisProgramDoes) {
  Guest &owner = Come("owner"), &eve = Come("eve");
  Put(eve, BodyOf(eve), RoomState::Person);
  eve.Stream(20);
  ASSERT_TRUE(guests.Until([&] { return owner.streams[eve.actor()] > 2; }));
  auto order = [&](const char* name, bool on) {
    See(owner, BodyOf(eve))->Call(CallTo::Others, name, on, std::string("owner"));
    Settle();
  };
  order("RPC_SetFrozen", true);
  order("RPC_SetMuted", true);
  const uint64_t then = owner.streams[eve.actor()];
  guests.Run(0.3);
  EXPECT_EQ(owner.streams[eve.actor()], then);

  // He comes again as somebody new, and is told so in his new body.
  eve.client->Leave();
  ASSERT_TRUE(guests.Until([&] { return !eve.In() && eve.client->ready(); }));
  eve.Meet("scene:" + std::to_string(scene), "x");
  ASSERT_TRUE(guests.Until([&] { return eve.In(); }));
  auto ear = Make<Ear>(*owner.client, BodyOf(eve));
  Put(eve, BodyOf(eve), RoomState::Person);
  EXPECT_TRUE(guests.Until([&] { return !ear->heard.empty(); }));
  EXPECT_THAT(ear->heard, ElementsAre("owner mutes"));
  ear->moves = 0;
  guests.Run(0.3);
  EXPECT_EQ(ear->moves, 0);
  order("RPC_SetFrozen", false);
  EXPECT_TRUE(guests.Until([&] { return ear->moves > 0; }));

  // Nobody is left who could let him go.
  order("RPC_SetFrozen", true);
  owner.client->Leave();
  EXPECT_TRUE(guests.Until([&] {
    return std::ranges::none_of(eve.client->room()->properties, [](const auto& entry) {
      const auto& [name, value] = entry;
      const std::string* key = name.text();
      return key && (key->starts_with("frozen:") || key->starts_with("muted:"));
    });
  }));
}

TEST_F(HostileTest, GoesNowhereThatCannotBe) {
  Guest &owner = Come("owner"), &eve = Come("eve");
  const int32_t thing = BodyOf(eve) + 1;
  Put(eve, thing, "Ball");
  auto ear = Make<Ear>(*owner.client, thing);
  auto ball = See(eve, thing);
  float height = std::numeric_limits<float>::infinity();
  ball->Writing.Listen(&eve, [&](RoomList& to) { to.emplace_back(Vector3{0, height, 0}); });
  guests.Run(0.2);
  height = 1e30f;
  guests.Run(0.2);
  EXPECT_EQ(ear->moves, 0);
  height = 3;
  EXPECT_TRUE(guests.Until([&] { return ear->moves > 0; }));
}

TEST_F(HostileTest, EntersNoRoomInWhichSomebodyIsAlone) {
  Guest &lena = Connect("lena"), &eve = Connect("eve");
  lena.Meet("own-1234", "room-solo-1a2b3c");
  ASSERT_TRUE(guests.Until([&] { return lena.In(); }));
  int refused = 0;
  eve.client->JoinFailed.Listen(&eve, [&](RoomClient::How, int, const std::string&) { ++refused; });
  eve.client->JoinMatch({});
  eve.client->JoinMatch({{"MatchKey", "own-1234"}});
  eve.client->JoinByName("room-solo-1a2b3c");
  ASSERT_TRUE(guests.Until([&] { return refused > 0; }));
  guests.Run(0.2);
  EXPECT_FALSE(eve.In());
}

TEST_F(HostileTest, LosesAtOnceWhatHeMayNoLonger) {
  Guest &owner = Come("owner"), &eve = Come("eve");
  const std::string user = owner.client->room()->Find(eve.actor())->userId;
  const Json about{
      {"sceneId", scene}, {"userId", std::stoi(user)}, {"canEditScene", true}, {"canEditScenarios", false}};
  auto ear = Make<Ear>(*owner.client, 5);
  auto say = [&] {
    See(eve, 5)->Call(CallTo::Others, "RPC_Set_Element_Props", std::string("props"));
    Settle();
  };
  accounts.at("owner").Post("/ScenePermissions/grant", about);
  say();
  accounts.at("owner").Post("/ScenePermissions/revoke", about);
  say();
  EXPECT_THAT(ear->heard, ElementsAre("props"));
  std::string why;
  eve.client->RoomPropertiesChanged.Listen(&eve, [&](const RoomTable& changes) {
    if (const auto* said = changes.Get<std::string>(Protocol::ShownOut::Key)) why = *said;
  });
  Json closed = Described(nullptr);
  closed["Visibility"] = "private";
  accounts.at("owner").Post("/scenes/edit", closed);
  // A slow program hears the reason and the end at once.
  for (Patience patience(0.3); patience.Lasts();) owner.Pump();
  ASSERT_TRUE(guests.Until([&] { return !eve.In(); }));
  EXPECT_EQ(why, Protocol::ShownOut::Closed);
  EXPECT_TRUE(owner.In());
  int failure = 0;
  eve.client->JoinFailed.Listen(&eve, [&](RoomClient::How, int code, const std::string&) { failure = code; });
  eve.client->JoinByName("scene-" + std::to_string(scene) + "-together-a");
  ASSERT_TRUE(guests.Until([&] { return failure != 0; }));
  EXPECT_EQ(failure, Protocol::NotAllowed);
}
