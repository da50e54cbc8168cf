// Roles and teams: who gets which, and what becomes of them when lines drop, hosts decide and setups change.
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/players/RoleDesk.h"
#include "app/activity/roles/AssignEditor.h"
#include "app/activity/roles/CopyPlayers.h"
#include "app/activity/roles/QueltHostView.h"
#include "app/activity/roles/QueltOpeningScreen.h"
#include "app/activity/roles/QueltOutfit.h"
#include "app/activity/roles/QueltRolePicker.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/notices/QueltNotices.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/HubRoom.h"
#include "app/people/arriving/Strollers.h"
#include "base/Workers.h"
#include "content/people/PersonModel.h"
#include "engine/animation/Animator.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/models/Model.h"
#include "engine/render/SkinnedRenderer.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/LearnersTest.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;

namespace {

// Checks how roles and teams are given, refused, kept and taken back, from the setup's text to the
// windows people see. In most tests this device decides: a guest's wish goes to it as event 70,
// its answer comes back as event 71 and is read with Told, and the outcome is read from the
// players with Who. Setups are JSON in the properties of element 11, put there by Open before the
// scene loads and replaced by Change. Plain functions for ids, labels, address lists and copying
// are tested without a room, and an outfit is tried on a bare model.
TEST(PlayersSetup, MakesIdsFromNames) {
  // Accents go, letters become small, and a run of other characters turns into one underscore,
  // with none left at the ends. A name in Arabic script gives an empty slug, and the last one is
  // cut after 24 letters, at x.
  const struct {
    const char *name, *slug;
  } cases[]{{"Équipe Rouge!", "equipe_rouge"},
            {"a - b", "a_b"},
            {"__x__", "x"},
            {"فريق", ""},
            {"Abcdefghijklmnopqrstuvwxyz1234", "abcdefghijklmnopqrstuvwx"}};
  for (const auto& [name, slug] : cases) {
    EXPECT_EQ(PlayersSetup::Slug(name), slug);
    EXPECT_NE(PlayersSetup::NewId(name), PlayersSetup::NewId(name)) << "also where the first was deleted";
  }
}

TEST(PlayersSetup, NamesPeopleWithoutTheirAddresses) {
  // An address goes together with the brackets round it, and the blank before them. Text without
  // an address comes back untouched, even with blanks at its ends, and an @ with nothing before it
  // is no address.
  const struct {
    const char *stored, *shown;
  } cases[]{{"Lena Maas (lena@maas.org)", "Lena Maas"},
            {"lena@maas.org", ""},
            {"Lena <l@m.org>, b@m.org", "Lena ,"},
            {"Lena (7b)", "Lena (7b)"},
            {"@lena", "@lena"},
            {" Lena ", " Lena "}};
  for (const auto& [stored, shown] : cases) EXPECT_EQ(PlayersSetup::WithoutAddresses(stored), shown);
}

// A person as everybody has one who never chose another, and a tinted top.
TEST(Outfit, TintsTheShirtAloneAndStaysOnUntilItChanges) {
  Stage stage{StartQuelt};
  const Own<Model> model = Model::Load(PersonModel(PersonLook{}).Glb());
  // The model loads in the background, so the workers are finished and a frame is run in turns
  // until it is done; there is nothing to place before that.
  while (!model->Done()) {
    Workers::Finish();
    stage.Frame();
  }
  Node& body = *model->Place(stage.Add("Person"));
  std::vector<NamedBone> names;
  for (size_t bone = 0; bone < HumanBoneCount; ++bone)
    names.push_back({PersonModel::JointName(static_cast<HumanBone>(bone)), NameOf(static_cast<HumanBone>(bone))});
  const Animator& animator = body.Add<Animator>([&](Animator& made) { made.SetBody(Humanoid::Build(body, names)); });
  body.SetActive(true);
  // Gathers the vertex colors of all skinned parts in one list. The parts come in the same order
  // each time, so entry i before dressing and entry i after it are the same corner.
  const auto corners = [&] {
    std::vector<Color> all;
    for (const SkinnedRenderer* part : body.AllBelow<SkinnedRenderer>())
      all.insert(all.end(), part->mesh()->colors.begin(), part->mesh()->colors.end());
    return all;
  };
  const std::vector<Color> plain = corners();
  RoleDef role;
  role.color = "#FF0000";
  role.outfit.accessories = {"blazer", "cap"};
  WornOutfit worn;
  worn.Wear(role, nullptr, body, &animator);
  const std::vector<Color> dressed = corners();
  ASSERT_EQ(dressed.size(), plain.size());
  size_t red = 0, others = 0;
  for (size_t i = 0; i < plain.size(); ++i) {
    if (dressed[i] == plain[i]) {
      ++others;
    } else {
      ++red;
      // The tint is #FF0000, so in a changed corner red must be at least twice as strong as green.
      EXPECT_GE(dressed[i].r, 2 * dressed[i].g);
    }
  }
  // With 2000 corners, more than 100 must have changed and more than 1000 must not have: a shirt's
  // worth, not the whole body.
  EXPECT_GT(red, plain.size() / 20);
  EXPECT_GT(others, plain.size() / 2);

  // The Ref turns false once its node is destroyed. That tells an outfit left alone from one taken
  // off and put on again, which would look the same.
  const Ref<Node> cap(body.Need<Animator>().Bone(HumanBone::Head)->Find("Accessory_cap"));
  role.can.pickUp = false;
  worn.Wear(role, nullptr, body, &animator);
  EXPECT_TRUE(cap) << "nobody is dressed anew for what isn't worn";
  role.color = "#0000FF";
  worn.Wear(role, nullptr, body, &animator);
  EXPECT_FALSE(cap);
  worn.TakeOff();
  // The very same colors must be back, so the tint has to be undone from the originals rather than
  // reversed by calculation.
  EXPECT_EQ(corners(), plain);
}

// This device decides; lena, ben and zoe come one after the other.
struct PlayersTest : ElementsTest {
  // Starts from people who may just play. Tests that need a host call LetHost afterwards and
  // before Open, so that the right is there on entering.
  PlayersTest() { PlainWorld::LetOnlyPlay(backend.service); }
  // In order of arrival, which is also the order in Who. The list doesn't own the guests, and one
  // who leaves stays in it.
  std::vector<Guest*> guests;
  // Waits until the setup has been read as well as the scene. The setup must therefore hold a role
  // or a team, or the wait fails.
  void Open(const char* setup) {
    TP level = Level();
    level.Textes[0].properties = std::string(R"({"players":)") + setup + "}";
    Enter();
    Furnish(level);
    ASSERT_TRUE(Until([&] {
      return maker->IsSceneFullyLoaded && (QueltPlayers::Setup().HasRoles() || QueltPlayers::Setup().HasTeams());
    }));
  }
  // Replaces the whole text of the element that carries the setup: roles or teams not named in the
  // new one are gone.
  void Change(const char* setup) {
    RuntimeMadeObject::WithId("11")->SetElementBlob(std::string(R"({"players":)") + setup + "}");
  }
  Guest& Come(const char* name) { return *guests.emplace_back(&RoomsTest::Come(name)); }
  void Ask(Guest& guest, const char* kind, const char* wish = "") {
    // What was heard before is dropped, so that Told gives the answer to this wish alone and an
    // empty string means that none came.
    guest.heard.clear();
    guest.client->post.Raise(70, RoomList{kind, wish}, Protocol::To::Master);
    CatchUp();
  }
  // What somebody was told last.
  static std::string Told(const Guest& guest) {
    std::string last;
    for (const RoomEvent& event : guest.heard) {
      const RoomList* list = event.code == 71 ? event.content.As<RoomList>() : nullptr;
      // The blank is added even if nothing follows it, hence "players.wait " with a blank at its
      // end in the expectations.
      if (list) last = (*list)[0].Or<std::string>("") + " " + (*list)[1].Or<std::string>("");
    }
    return last;
  }
  // Gives "name:role/team " for each guest, as in "lena:captain/red ". Someone with neither reads
  // "lena:/ ". Who plays on this device isn't listed.
  std::string Who() {
    std::string all;
    for (const Guest* guest : guests) {
      const RoomPlayer* player = Net::Find(guest->client->place().actor);
      all += guest->name + ":" + std::string(QueltPlayers::RoleOf(player)) + "/" +
             std::string(QueltPlayers::TeamOf(player)) + " ";
    }
    return all;
  }
};

// Two teams with one captain each make two places for captains, so a third learner must become a
// cook. The boss is a role for hosts and isn't dealt out to learners.
constexpr const char* Crew =
    R"({"roles":[{"id":"boss","host":true},{"id":"captain","limit":{"perTeam":1}},{"id":"cook"}],
  "teams":[{"id":"red","max":2},{"id":"blue","max":2}],"assign":{"roles":"auto","hosts":"same"}})";

TEST_F(PlayersTest, EverybodyGetsARoleAndATeamWithRoomInIt) {
  Open(Crew);
  for (const char* name : {"lena", "ben", "zoe"}) Ask(Come(name), "players.arrive");
  // Limited places fill up first, and each team has one captain.
  EXPECT_EQ(Who(), "lena:captain/red ben:captain/blue zoe:cook/red ");
  EXPECT_EQ(QueltPlayers::FreeFor("captain", "red"), 0);
  // Asked for lena, who holds the place herself, it counts as free: her own place doesn't stand in
  // her way.
  EXPECT_EQ(QueltPlayers::FreeFor("captain", "red", Net::Find(guests[0]->actor())), 1);
  EXPECT_EQ(QueltPlayers::Of({Audience::Kinds::Team, "red"}).size(), 2u);
  // Balancing may move people between teams, and a captain moved into the other team would make
  // two there. It is repeated because one lucky round would prove little.
  for (int i = 0; i < 5; ++i) {
    QueltPlayers::BalanceTeams(false);
    CatchUp();
    EXPECT_EQ(QueltPlayers::InRole("captain", "red").size(), 1u) << Who();
    EXPECT_EQ(QueltPlayers::InRole("captain", "blue").size(), 1u) << Who();
  }
  // A deleted role is none, and its people get another.
  Change(R"({"roles":[{"id":"cook"}],"assign":{"roles":"auto"}})");
  // Her captain's role isn't in the new setup, so it reads as none until she arrives again and
  // gets the one role left.
  EXPECT_EQ(QueltPlayers::RoleOf(Net::Find(guests[0]->actor())), "");
  Ask(*guests[0], "players.arrive");
  EXPECT_EQ(QueltPlayers::RoleOf(Net::Find(guests[0]->actor())), "cook");
}

TEST_F(PlayersTest, WhoMayTakeWhat) {
  Open(
      R"({"roles":[{"id":"boss","host":true},{"id":"pilot","limit":{"room":1}},{"id":"cook"}],"teams":[{"id":"red","max":1}],
           "assign":{"teams":"choose"}})");
  Guest &lena = Come("lena"), &ben = Come("ben");
  // The steps build on each other and must stay in this order: ben finds the pilot's place full
  // because lena took it one step before. A role that doesn't exist is refused with the same word
  // as a full one. Taking again what one has is no change and is answered with nothing, but lena's
  // switch from pilot to cook is refused.
  const struct {
    Guest& by;
    const char *kind, *wish, *told;
  } steps[]{
      {lena, "players.arrive", "", R"(players.pick {"timeout":30,"teams":false,"roles":true,"change":false})"},
      {lena, "players.take", R"({"role":"pilot"})", ""},
      {ben, "players.take", R"({"role":"pilot"})", "players.refused full"},
      {ben, "players.take", R"({"role":"king"})", "players.refused full"},
      {ben, "players.take", R"({"role":"cook","team":"red"})", "players.refused teamFull"},
      {ben, "players.take", R"({"role":"cook"})", ""},
      {ben, "players.take", R"({"role":"cook"})", ""},  // no change
      {lena, "players.take", R"({"role":"cook"})", "players.refused change"},
  };
  for (const auto& [by, kind, wish, told] : steps) {
    Ask(by, kind, wish);
    EXPECT_EQ(Told(by), told) << by.name << " " << wish;
  }
  // Lena named no team and still has the single place in red. That is why ben's wish for red was
  // refused and why he is in no team.
  EXPECT_EQ(Who(), "lena:pilot/red ben:cook/ ");
  // Nobody else places people, not even in the name of a script that the scene doesn't have.
  const std::string place = R"({"actor":)" + std::to_string(lena.actor()) + R"(,"script":true,"role":"cook"})";
  Ask(ben, "players.place", place.c_str());
  EXPECT_EQ(Told(ben), "players.refused notHost");
  // Invited, one may choose once more.
  QueltPlayers::OpenPickerFor({Net::Find(lena.actor())});
  CatchUp();
  // One invitation is good for one change: this wish uses it up, and the next one is refused like
  // before.
  Ask(lena, "players.take", R"({"role":"cook"})");
  EXPECT_EQ(Told(lena), "");
  Ask(lena, "players.take", R"({"role":"pilot"})");
  EXPECT_EQ(Told(lena), "players.refused change");
  // With nothing to choose, one waits instead.
  Ask(ben, "players.arrive");
  EXPECT_EQ(Told(ben), "players.wait ");
}

// "Student" is the only role for learners, so it is given at once: the team is still theirs to choose.
TEST_F(PlayersTest, WhoHasTheirRoleIsStillAskedForTheirTeam) {
  Open(R"({"roles":[{"id":"teacher","host":true},{"id":"student"}],"teams":[{"id":"red"},{"id":"blue"}],
           "assign":{"teams":"choose"}})");
  Net::Request(RoleDesk::AskArrive);
  ASSERT_TRUE(Until(&QueltRolePicker::IsOpen, 5));
  // The role is there while the window is still open, so the window is about the team alone. A
  // click on the team is enough here, without Confirm.
  EXPECT_EQ(QueltPlayers::RoleOf(), "student");
  stage.Click("Team_blue");
  EXPECT_TRUE(Until([] { return QueltPlayers::TeamOf() == "blue" && !QueltRolePicker::IsOpen(); }, 5));
}

TEST_F(PlayersTest, FullTeamsHoldNobodyBeforeTheirWindow) {
  Open(R"({"roles":[{"id":"cook"},{"id":"pilot"}],"teams":[{"id":"red","max":1},{"id":"blue","max":1}],
           "assign":{"teams":"choose"}})");
  Net::Request(RoleDesk::AskArrive);
  ASSERT_TRUE(Until(&QueltRolePicker::IsOpen, 5));
  // The window was opened while both teams had room. Lena and ben now take the one place in each,
  // so no team is left to choose, and confirming a role alone must still be accepted and close the
  // window.
  Ask(Come("lena"), "players.take", R"({"role":"cook","team":"red"})");
  Ask(Come("ben"), "players.take", R"({"role":"cook","team":"blue"})");
  stage.Click("Role_cook");
  stage.Click("Confirm");
  EXPECT_TRUE(Until([] { return QueltPlayers::RoleOf() == "cook" && !QueltRolePicker::IsOpen(); }, 5));
}

TEST_F(PlayersTest, ThereAreNoMoreCaptainsThanTeamsToChooseFrom) {
  Open(R"({"roles":[{"id":"captain","limit":{"perTeam":1}},{"id":"cook"}],"teams":[{"id":"red"},{"id":"blue"}],
           "assign":{"roles":"auto","teams":"choose"}})");
  // Nobody has a team yet, so the limit per team can't be counted team by team. One captain for
  // each of two teams makes two places, and zoe, the third, becomes a cook.
  for (const char* name : {"lena", "ben", "zoe"}) Ask(Come(name), "players.arrive");
  EXPECT_EQ(Who(), "lena:captain/ ben:captain/ zoe:cook/ ");
}

// Nobody here has a role for hosts, and who plays here may host.
TEST_F(PlayersTest, WhoLeadsLearnersIsInNoTeamUnlessTheyChooseOne) {
  PlainWorld::LetHost(backend.service, "tester");
  Open(R"({"roles":[{"id":"cook"}],"teams":[{"id":"red","max":1},{"id":"blue","max":2}],
           "assign":{"roles":"auto","teams":"auto","auto":"order"}})");
  ASSERT_TRUE(QueltPlayers::MayHost());
  Net::Request(RoleDesk::AskArrive);
  CatchUp();
  EXPECT_EQ(QueltPlayers::TeamOf(), "red") << "alone, they try out what a team does";
  // Red has one place, and the host holds it. Lena gets it all the same, because the host gives it
  // up once there is a learner to lead.
  Ask(Come("lena"), "players.arrive");
  EXPECT_EQ(QueltPlayers::TeamOf(), "");
  EXPECT_EQ(Who(), "lena:cook/red ");
  // Neither balancing nor arriving once more may put the host back into a team, though blue has
  // room for two.
  QueltPlayers::BalanceTeams(false);
  Net::Request(RoleDesk::AskArrive);
  CatchUp();
  EXPECT_EQ(QueltPlayers::TeamOf(), "");
  // Chosen by the host in person, the team stays: ben's arrival doesn't take it away as lena's
  // did.
  QueltPlayers::Take({}, "blue");
  CatchUp();
  Ask(Come("ben"), "players.arrive");
  EXPECT_EQ(QueltPlayers::TeamOf(), "blue");
}

TEST_F(PlayersTest, WhoLeadsLearnersWaitsForNoTeamOnceTheyHaveARole) {
  PlainWorld::LetHost(backend.service, "tester");
  Open(R"({"roles":[{"id":"cook"},{"id":"pilot"}],"teams":[{"id":"red"},{"id":"blue"}],
           "assign":{"roles":"choose","teams":"auto"}})");
  // Lena comes first, so that there is already a learner to lead when the host asks for a role.
  Ask(Come("lena"), "players.arrive");
  Net::Request(RoleDesk::AskArrive);
  ASSERT_TRUE(Until(&QueltRolePicker::IsOpen, 5));
  QueltPlayers::Take("cook", {});
  EXPECT_TRUE(Until([] { return QueltPlayers::RoleOf() == "cook" && !QueltRolePicker::IsOpen(); }, 5));
  stage.Run(1);
  // Teams are given automatically here, but not to who leads learners. A window that waited for a
  // team after the role was taken would stay for good.
  EXPECT_FALSE(QueltRolePicker::IsWaiting());
}

TEST_F(PlayersTest, MakersDecideWhetherSmallNewsAreShown) {
  Open(R"({"roles":[{"id":"cook"}],"assign":{"roles":"host"}})");
  // Posts a small notice, gives it time to show and tells whether a label is among the toasts. Has
  // is asked first, since there may be no toasts to search.
  const auto reads = [&] {
    QueltNotices::Minor("You have found a spoon");
    stage.Run(0.3);
    return stage.Has("QueltToasts") && !stage.Find("QueltToasts").AllBelow<::Label>(false).empty();
  };
  EXPECT_FALSE(reads());
  Change(R"({"roles":[{"id":"cook"}],"notices":"all"})");
  EXPECT_TRUE(reads());
}

TEST_F(PlayersTest, TheBoardSaysWhatPeopleAreDoing) {
  Open(R"({"roles":[{"id":"cook"}],"assign":{"roles":"auto"}})");
  // The tasks are in an element of their own, 12, next to the setup in 11. Lena's progress is a
  // property of hers whose key ends in that id, "ob.12", and the board has to bring the two
  // together.
  RuntimeMadeObject::WithId("12")->SetElementBlob(
      R"({"objectives":{"name":"Tour","title":{"en":"Tour"},"tasks":[{"id":"a","title":{"en":"Find Mars"}}]}})");
  Guest& lena = Come("lena");
  Ask(lena, "players.arrive");
  lena.client->SetProperties(lena.client->me(), {{"ob.12", R"({"s":1000})"}});
  CatchUp();
  QueltHostView::Open();
  stage.Frame();
  const Node& card = stage.Find("Person_" + std::to_string(lena.actor()));
  // Just the beginning is compared, so more may follow the name of the task on the card.
  EXPECT_TRUE(std::ranges::any_of(card.AllBelow<::Label>(),
                                  [](const ::Label* label) { return label->text().starts_with("Tour : Find Mars"); }));
}

// They came with this program, to be looked at.
TEST_F(PlayersTest, StrollingGuestsCountForNothing) {
  Open(R"({"roles":[{"id":"cook"}],"assign":{"roles":"auto"}})");
  stage.Add("Guests").Add<Strollers>([](Strollers& guests) { guests.count = 2; });
  // Two strollers and this device make three people in the room, yet EveryoneNow must count one.
  ASSERT_TRUE(Until([&] { return People() == 3; }));
  CatchUp();
  EXPECT_EQ(Net::EveryoneNow().size(), 1u);
  Guest& lena = Come("lena");
  // Lena marks herself with the key of the strollers. She is still counted, since anybody could
  // otherwise vanish from the lists by setting a property.
  lena.client->SetProperties(lena.client->me(), {{HubRoom::ExtraKey, true}});
  CatchUp();
  EXPECT_EQ(Net::EveryoneNow().size(), 2u) << "nobody hides among them";
}

TEST_F(PlayersTest, WhomAHostTakesOutStaysOutUntilTheSessionStarts) {
  Open(R"({"roles":[{"id":"cook"},{"id":"pilot"}],"assign":{"roles":"auto","auto":"order"}})");
  Guest& lena = Come("lena");
  Ask(lena, "players.arrive");
  EXPECT_EQ(Who(), "lena:cook/ ");
  // An empty string takes the role away, while nullopt leaves the team as it is. The difference
  // matters below, where the team is emptied and the role isn't mentioned.
  QueltPlayers::Assign(Net::Find(lena.actor()), "", std::nullopt, false);
  for (int i = 0; i < 2; ++i) {
    // Roles are automatic, so this arrival would give her cook again if being taken out weren't
    // remembered. The second round shows that a change of her team doesn't wipe that memory.
    Ask(lena, "players.arrive");
    EXPECT_EQ(Who(), "lena:/ ");
    EXPECT_EQ(Told(lena), "players.wait ");
    QueltPlayers::Assign(Net::Find(lena.actor()), std::nullopt, "", false);  // says nothing of the role
  }
  Ask(lena, "players.start");
  EXPECT_FALSE(QueltPlayers::SessionStarted()) << "it isn't for learners to start";
  // The start forgets who was taken out: lena is dealt a role again, and in the order of the setup
  // that is cook, the first.
  QueltPlayers::StartTheSession();
  CatchUp();
  EXPECT_EQ(Who(), "lena:cook/ ");
  EXPECT_TRUE(QueltPlayers::SessionStarted());
}

TEST_F(PlayersTest, TheNextGroupWaitsForItsOwnStart) {
  Open(R"({"roles":[{"id":"cook"}],"assign":{"roles":"auto","when":"start"}})");
  // Started with no learner in the room, so lena counts as a latecomer to a running session.
  QueltPlayers::StartTheSession();
  Guest& lena = Come("lena");
  Ask(lena, "players.arrive");
  EXPECT_EQ(Who(), "lena:cook/ ") << "latecomers have theirs at once";
  QueltScore::EndSession(false);
  ASSERT_TRUE(Until([] { return !QueltPlayers::SessionStarted(); }));
  Guest& ben = Come("ben");
  Ask(ben, "players.arrive");
  // The end of the session leaves lena her role but closes the door for new ones: ben has to wait
  // for the next start.
  EXPECT_EQ(Who(), "lena:cook/ ben:/ ");
  QueltPlayers::StartTheSession();
  CatchUp();
  EXPECT_EQ(Who(), "lena:cook/ ben:cook/ ");
}

TEST_F(PlayersTest, ADroppedLineKeepsThePlaceAndWhoComesBackLaterLooksForAFreeOne) {
  Open(R"({"roles":[{"id":"pilot","limit":{"room":1}},{"id":"cook"}],"assign":{"roles":"auto"}})");
  Guest& lena = Come("lena");
  lena.patience = 1000;
  Ask(lena, "players.arrive");
  lena.client->line()->Break();
  ASSERT_TRUE(Until([&] { return Net::IsAway(Net::Find(lena.client->place().actor)); }));
  // Ben arrives while lena is away but not gone. The single pilot's place is still hers, so he
  // becomes a cook.
  Guest& ben = Come("ben");
  Ask(ben, "players.arrive");
  EXPECT_EQ(Who(), "lena:pilot/ ben:cook/ ");

  lena.client->ReconnectAndRejoin();
  ASSERT_TRUE(Until([&] { return lena.In(); }));
  // Leaving, unlike a broken line, frees the place. Two people remain, ben and this device, and
  // ben can now be made pilot.
  lena.client->Leave();
  ASSERT_TRUE(Until([&] { return People() == 2; }));
  QueltPlayers::Assign(Net::Find(ben.actor()), "pilot", std::nullopt, false);
  Guest& again = Come("lena");
  Ask(again, "players.arrive");
  // She was a pilot before, but ben has the one place by now, so what she had can't be given back.
  EXPECT_EQ(QueltPlayers::RoleOf(Net::Find(again.actor())), "cook");
  // But where there is room, everybody has back what they had.
  again.client->Leave();
  ASSERT_TRUE(Until([&] { return People() == 2; }));
  // With roles given by the host, nobody is dealt one on arrival. If lena is a cook in the end, it
  // can only be because her last role was remembered and still exists in this setup.
  Change(R"({"roles":[{"id":"guide"},{"id":"cook"}],"assign":{"roles":"host"}})");
  Guest& third = Come("lena");
  Ask(third, "players.arrive");
  EXPECT_EQ(QueltPlayers::RoleOf(Net::Find(third.actor())), "cook");
}

// Lena's device decides. It gives us our role while our line is down.
TEST_F(PlayersTest, WhoseRoleComesWhileTheyAreAwayFindsItsWindowClosed) {
  // Lena has to enter first, for it is the first one in the room whose device decides. Her client
  // here is driven by hand, so the test itself sends what the desk would say.
  Guest& lena = Come("lena");
  PlaceAs(lena, "SceneMaker/TextPrefab", "11", 1.5f);
  Open(R"({"roles":[{"id":"cook"},{"id":"pilot"}],"assign":{"roles":"choose"}})");
  ASSERT_FALSE(Net::Decides());
  const int32_t me = Net::Me()->actor;
  lena.client->RaiseTo({me}, 71, RoomList{RoleDesk::SayPick, R"({"roles":true})"});
  ASSERT_TRUE(Until(&QueltRolePicker::IsOpen, 5));
  stage.Click("Role_cook");
  stage.Click("Confirm");
  const auto asked = [&] {
    return std::ranges::any_of(lena.heard, [](const RoomEvent& event) {
      const RoomList* list = event.code == 70 ? event.content.As<RoomList>() : nullptr;
      return list && (*list)[0].Or<std::string>("") == RoleDesk::AskTake;
    });
  };
  // The wish must have reached lena before the line is broken, or she would be answering something
  // that was never asked.
  ASSERT_TRUE(Until(asked));
  Multiplayer::Client().line()->Break();
  // Set while this device is offline, the role isn't seen as a change but is found among the
  // properties on coming back. The window has to close on that too, as no answer will come.
  lena.client->SetProperties(*lena.client->room()->Find(me), {{RoleDesk::Role, "cook"}});
  EXPECT_TRUE(Until([] { return Multiplayer::InRoom() && QueltPlayers::RoleOf() == "cook"; }));
  EXPECT_TRUE(Until([] { return !QueltRolePicker::IsOpen(); }, 5));
}

TEST_F(PlayersTest, TheNextSaveDropsStoredAddresses) {
  // The dash in R"-( is needed: the label ends in a bracket followed by a quote, which would
  // otherwise end the string there.
  Open(R"-({"roles":[{"id":"cook"}],
            "assign":{"preset":[{"user":"7","label":"Lena (lena@maas.org)","role":"cook"}]}})-");
  // Reading already hides the address, but the stored text keeps it until something is saved.
  EXPECT_EQ(QueltPlayers::Setup().assign.preset[0].label, "Lena");
  Draft<PlayersSetup> draft = QueltPlayers::Edit();
  // Any change will do. This one has nothing to do with people, and the address must go from the
  // stored text nevertheless.
  draft->bagSlots = 3;
  QueltPlayers::SaveSetup(draft);
  const std::string kept = RuntimeMadeObject::WithId("11")->CurrentProps();
  EXPECT_EQ(kept.find('@'), std::string::npos) << kept;
  EXPECT_EQ(QueltPlayers::Setup().bagSlots, 3);
  EXPECT_EQ(QueltPlayers::Setup().assign.preset[0].role, "cook");
}

TEST_F(PlayersTest, WhatIsChangedWhileTheFirstSaveIsOnItsWayIsKept) {
  // Open isn't used, as it would wait for roles or teams, and this scene begins with no setup at
  // all.
  Enter();
  Furnish();
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
  Draft<PlayersSetup> draft = QueltPlayers::Edit();
  draft->roles.push_back({.id = "cook"});
  QueltPlayers::SaveSetup(draft);
  // The test is worth something only while the record is still on its way. Were it there at once,
  // the second save would be an ordinary one.
  ASSERT_FALSE(QueltPlayers::Setup().HasRoles()) << "the record was there at once";
  draft->roles.push_back({.id = "pilot"});
  // The same draft is saved again before there is a record to write to. It must go into the one
  // being made, neither lost nor put into a second.
  QueltPlayers::SaveSetup(draft);
  EXPECT_TRUE(Until([] { return QueltPlayers::Setup().Role("cook") && QueltPlayers::Setup().Role("pilot"); }));
  CatchUp();
  EXPECT_EQ(QueltRecords::All(PlayersSetup::Block).size(), 1u) << "two records would compete";
}

TEST_F(PlayersTest, WithoutRolesTheBoardHasAColumnForEachTeam) {
  PlainWorld::LetHost(backend.service, "tester");
  Open(R"({"teams":[{"id":"red"},{"id":"blue"}],"assign":{"teams":"host"}})");
  Guest& lena = Come("lena");
  const std::string card = "Person_" + std::to_string(lena.actor());
  QueltHostView::Open();
  stage.Run(0.5);
  // The card starts in no team, and each drag begins where the last one ended. The column "none"
  // takes her out of blue, so its expected team is empty.
  for (const std::string team : {"blue", "none", "red"}) {
    stage.Drag(card, "Column_" + team);
    CatchUp();
    EXPECT_EQ(Who(), "lena:/" + (team == "none" ? "" : team) + " ");
    EXPECT_TRUE(Until([&] { return stage.Find("Column_" + team).Find(card); }, 5)) << team;
    stage.Run(0.5);
  }
}

TEST_F(PlayersTest, TheDotOfAPersonGivesTheNextTeam) {
  PlainWorld::LetHost(backend.service, "tester");
  Open(R"({"roles":[{"id":"cook"}],"teams":[{"id":"red"},{"id":"blue"}],"assign":{"roles":"host","teams":"host"}})");
  Guest& lena = Come("lena");
  QueltHostView::Open();
  stage.Run(0.5);
  // The dot goes through the teams in the order of the setup and then to none: red, blue, nothing.
  for (const char* team : {"red", "blue", ""}) {
    stage.Click("Person_" + std::to_string(lena.actor()) + "/Line/Team");
    CatchUp();
    EXPECT_EQ(Who(), "lena:/" + std::string(team) + " ");
    stage.Run(0.5);
  }
}

TEST_F(PlayersTest, TheBoardStaysWhereItWasScrolledTo) {
  // Eight roles make the columns wider than their view, and fourteen guests make the list of
  // people higher than its own. The asserts below check that there is something to scroll in both.
  Open(R"({"roles":[{"id":"a"},{"id":"b"},{"id":"c"},{"id":"d"},{"id":"e"},{"id":"f"},{"id":"g"},{"id":"h"}],
           "assign":{"roles":"host"}})");
  for (int i = 0; i < 14; ++i) Come(("guest" + std::to_string(i)).c_str());
  QueltHostView::Open();
  stage.Frame();
  // The views are looked up by name on each call, because Refresh replaces them and a kept pointer
  // would lead to the old ones.
  const auto view = [&](const char* name) { return stage.Find(name).Get<ScrollView>(); };
  ASSERT_GT(view("People")->Overflow().y, 50);
  ASSERT_GT(view("Columns")->Overflow().x, 50);
  view("People")->SetPosition({0, 0.4f});
  view("Columns")->SetPosition({0.5f, 0});
  stage.Frame();
  const Vector2 down = view("People")->content()->anchoredPosition(),
                across = view("Columns")->content()->anchoredPosition();
  const Ref<ScrollView> before(view("People"));
  QueltHostView::Refresh();
  for (int i = 0; i < 3; ++i) stage.Frame();
  // If the old view were still there, the positions would have stayed by themselves and the checks
  // below would show nothing.
  ASSERT_FALSE(before) << "it was filled anew";
  EXPECT_NEAR(view("People")->content()->anchoredPosition().y, down.y, 1);
  EXPECT_NEAR(view("Columns")->content()->anchoredPosition().x, across.x, 1);
}

// Blocks give roles and teams, hear of them, and count who has them.
TEST_F(PlayersTest, ScriptsGiveRolesAndHearOfThem) {
  Open(R"({"roles":[{"id":"cook"},{"id":"pilot"}],"teams":[{"id":"red"},{"id":"blue"}],
           "assign":{"roles":"host","teams":"host"}})");
  Guest& lena = Come("lena");
  TestPage page;
  const Variable &became = page.Add("became", VariableType::Int), &joined = page.Add("joined", VariableType::Int),
                 &all = page.Add("all", VariableType::Int);
  const auto count = [](const char* name) {
    return Blocks{Block("variables_change_variable", {{"variable", name}, {"amount", 1}})};
  };
  // One script sets off the others: the start gives everybody cook, getting that role puts the
  // triggering player into red, and joining red is counted in turn. A third counter waits for
  // everybody to have a role.
  page.Run({Script("trigger_player_gets_role", {{"role", "cook"}},
                   {Block("players_set_team", {{"audience", "User who triggered event"}, {"team", "red"}}),
                    count("became")[0]}),
            Script("trigger_player_joins_team", {{"team", "red"}}, count("joined")),
            Script("trigger_everyone_has_role", {}, count("all")),
            AtStart({Block("players_give_role", {{"audience", "All users connected"}, {"role", "cook"}})})});
  EXPECT_TRUE(Until([&] { return joined.Int() && all.Int(); }, 10));
  // Two people became cooks, but the script ran once, for the one who plays on this device. That
  // is also why lena has no team.
  EXPECT_EQ(became.Int(), 1);
  EXPECT_EQ(joined.Int(), 1);
  EXPECT_EQ(all.Int(), 1);
  EXPECT_EQ(Who(), "lena:cook/ ") << "the script below ran for who plays here";
  EXPECT_EQ(QueltPlayers::TeamOf(), "red");

  QueltPlayers::Assign(Net::Find(lena.actor()), "pilot", std::nullopt, false);
  CatchUp();
  // Lena is a pilot now, which leaves this device's player as the one cook. Nobody was put into
  // blue.
  EXPECT_EQ(ValueReporters::Find("reporter_players_with_role")(nullptr, "cook"), 1);
  EXPECT_EQ(ValueReporters::Find("reporter_players_in_team")(nullptr, "blue"), 0);
}

// What a script shows reaches those whom it means.
TEST_F(PlayersTest, ScriptsShowRolesAndBalanceTeams) {
  Open(R"({"roles":[{"id":"cook"},{"id":"pilot"}],"teams":[{"id":"red"},{"id":"blue"}],
           "assign":{"roles":"host","teams":"host"}})");
  Guest &lena = Come("lena"), &ben = Come("ben"), &zoe = Come("zoe");
  for (Guest* guest : guests) QueltPlayers::Assign(Net::Find(guest->actor()), "cook", "red", false);
  // Ben alone becomes a pilot and keeps his team, so the audience "role:pilot" in the cases means
  // him and nobody else.
  QueltPlayers::Assign(Net::Find(ben.actor()), "pilot", std::nullopt, false);
  CatchUp();
  const struct {
    UnifiedBlock block;
    const char* told;
  } cases[]{{Block("players_open_picker", {{"audience", "role:pilot"}}), "players.pick"},
            {Block("players_show_briefing", {{"role", "pilot"}, {"audience", "role:pilot"}}), "players.briefing pilot"},
            {Block("players_show_badge", {{"title", "Hi"}, {"audience", "role:pilot"}, {"wait", "Skip"}}),
             "players.badge Hi"}};
  for (const auto& [block, told] : cases) {
    SCOPED_TRACE(told);
    // The assignments and the case before may have left messages, and an old one would pass for
    // the answer to this block.
    for (Guest* guest : guests) guest->heard.clear();
    TestPage page;
    page.Run({AtStart({block})});
    CatchUp();
    EXPECT_TRUE(Told(ben).starts_with(told)) << Told(ben);
    EXPECT_EQ(Told(lena), "");
    EXPECT_EQ(Told(zoe), "");
  }
  TestPage page;
  page.Run({AtStart({Block("players_balance_teams")})});
  CatchUp();
  const size_t red = QueltPlayers::InTeam("red").size(), blue = QueltPlayers::InTeam("blue").size();
  // Three guests were in red and this device's player in no team. Balancing places all four, two
  // in each.
  EXPECT_EQ(red + blue, 4u);
  EXPECT_EQ(red, 2u);
}

// As a scene begins, it may ask everybody for their role: the next group, not who has chosen a moment ago.
TEST_F(PlayersTest, WhoHasJustChosenIsNotAskedAgainAsScriptsBegin) {
  Open(R"({"roles":[{"id":"cook"},{"id":"pilot"}]})");
  Guest &lena = Come("lena"), &ben = Come("ben");
  // Lena chose for herself, while ben had his role from the host, so he hasn't chosen yet and may
  // be asked.
  Ask(lena, "players.take", R"({"role":"cook"})");
  QueltPlayers::Assign(Net::Find(ben.actor()), "pilot", std::nullopt, false);
  CatchUp();
  // The same script runs twice. Ben is asked the first time and left alone the second, lena both
  // times left alone.
  for (const char* asked : {"players.pick", ""}) {  // ben once
    for (Guest* guest : guests) guest->heard.clear();
    TestPage page;
    page.Run({AtStart({Block("players_open_picker", {{"audience", "All users connected"}})})});
    CatchUp();
    EXPECT_EQ(Told(lena), "");
    // "players.pick" has 12 letters with its dot; the options after it don't matter here.
    EXPECT_EQ(Told(ben).substr(0, 12), asked);
  }
}

TEST_F(PlayersTest, AnOpeningScreenHoldsUntilItHasGone) {
  Open(R"({"roles":[{"id":"cook"}],"assign":{"roles":"auto"}})");
  EXPECT_FALSE(QueltOpeningScreen::Arrive({}));
  EXPECT_TRUE(QueltOpeningScreen::Arrive({.on = true, .seconds = 2}));
  EXPECT_TRUE((*QueltPlayers::Busy)() && QueltMoveLock::Held());
  // A frame counts 0.1 seconds. After 15 frames 1.5 of the 2 seconds are over and the screen must
  // still show; 20 more make 3.5, when both the screen and the lock on moving must be gone.
  const auto wait = [&](int frames) {
    for (int i = 0; i < frames; ++i) stage.Frame(0.1);
  };
  wait(15);
  EXPECT_TRUE(QueltOpeningScreen::Showing());
  wait(20);
  EXPECT_FALSE(QueltOpeningScreen::Showing() || QueltMoveLock::Held());
}

TEST(PlayersSetup, ReadsAddressesFromFiles) {
  // Commas and semicolons both part the fields, quotes and outer blanks go, and missing fields
  // stay empty. Lines without an address are skipped, which takes care of a heading too. The first
  // text begins with a byte order mark that mustn't end up in the address; the third isn't valid
  // UTF-8 and is read as Windows-1252, where 9C is œ and C9 is É.
  const struct {
    const char *text, *read;
  } cases[]{{"\xEF\xBB\xBFlena@m.org;cook;red\r\nben@m.org\r\n", "lena@m.org/cook/red ben@m.org// "},
            {"Email,Role\n\"lena@m.org\", cook\n", "lena@m.org/cook/ "},
            {"lena@m.org;s\x9Cur;\xC9quipe bleue\n", "lena@m.org/sœur/Équipe bleue "},
            {"nobody\n\n", ""}};
  for (const auto& [text, read] : cases) {
    std::string all;
    for (const AssignEditor::Line& line : AssignEditor::ParseCsv(text))
      all += line.address + "/" + line.role + "/" + line.team + " ";
    EXPECT_EQ(all, read) << text;
  }
}

// Things of another scene aren't here; what doesn't name any is copied.
TEST(PlayersSetup, IsCopiedWithoutTheThingsOfItsScene) {
  PlayersSetup setup;
  setup.roles.push_back({.id = "cook"});
  setup.roles[0].can.controls = {"7", "8"};
  setup.roles[0].can.gates["9"] = true;
  setup.roles[0].can.tools = {"camera"};
  // Counts what it drops: two controls and one gate make 3. A second call finds nothing left and
  // returns 0.
  EXPECT_EQ(CopyPlayers::DropLinks(setup), 3);
  EXPECT_TRUE(setup.roles[0].can.controls.empty() && setup.roles[0].can.gates.empty());
  EXPECT_EQ(setup.roles[0].can.tools.size(), 1u);
  EXPECT_EQ(CopyPlayers::DropLinks(setup), 0);
}

}  // namespace
