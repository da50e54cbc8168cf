// Lab objects: three layers of values, deeds that all count, and who may use what.
#include "app/activity/results/NewSession.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/lab/core/LabClaims.h"
#include "app/lab/core/LabDeeds.h"
#include "app/lab/core/LabEvents.h"
#include "app/lab/core/LabNet.h"
#include "app/lab/core/LabParts.h"
#include "app/lab/core/LabRunner.h"
#include "app/lab/core/LabScene.h"
#include "app/lab/core/LabState.h"
#include "app/lab/core/LabTurn.h"
#include "app/lab/studio/LabSnap.h"
#include "app/making/catalogue/PrefabPhotonSpawnManager.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/space/elements/ElementTemplates.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/physics/Collider.h"
#include "tests/support/app/LearnersTest.h"
#include "tests/support/app/PutLab.h"

using namespace Quelt::Interactables;
using Net = Quelt::Creator::QueltCreatorNet;

namespace {

// Kinds, movement, snapping and turning are checked first on plain stages; the LabTest cases then
// play a whole room. A deed travels as a wish to whoever decides, who runs it and writes the new
// values and an answer into the room's properties, from where the other devices learn of it.
// Whoever is in the room first decides: a test that calls Open before its guests come decides
// here, and one that lets a guest come first only asks. Gauge shows which changes have reached the
// parts of the object.
TEST(LabKinds, EachKindCanBeShownAndSetUp) {
  // The count is exact, so whoever adds or removes a kind has to change it here too.
  EXPECT_EQ(LabKinds::All().size(), 25u);
  // Ids are compared with their case, so "Laser" is as unknown as an empty id.
  EXPECT_FALSE(LabKinds::Get("Laser") || LabKinds::Get(""));
  for (const KindDef& kind : LabKinds::All()) {
    EXPECT_FALSE(kind.prefab.empty()) << kind.id;
    // A default that its own parameter refuses could not be set again by hand.
    for (const ParamDef& one : kind.parameters) EXPECT_TRUE(one.Accepts(one.def)) << kind.id << " " << one.key;
  }
  const ParamDef& power = *LabKinds::Get("laser")->Param("power");
  // 9 is refused as a number, and "3" because it is text, although the number 3 is what this
  // parameter starts with.
  EXPECT_FALSE(power.Accepts(9) || power.Accepts("3"));
}

// Who has set a mirror so that learners only turn it wants it to stay where it is.
TEST(LabObject, WhatOnlyTurnsStaysInItsPlace) {
  Stage stage{StartQuelt};
  // What the block leaves empty the kind decides: a mirror may be picked up, a heater not. Rotate
  // or Fixed alone keeps a mirror in place, but an explicit pickUp wins over the movement.
  const struct {
    const char* kind;
    std::optional<std::string> movement;
    std::optional<bool> pickUp;
    bool taken;
  } cases[]{{"mirror", {}, {}, true},
            {"mirror", std::string(Movements::Rotate), {}, false},
            {"mirror", std::string(Movements::Fixed), {}, false},
            {"mirror", std::string(Movements::Rotate), true, true},
            {"heater", {}, {}, false}};
  for (const auto& [kind, movement, pickUp, taken] : cases) {
    LabObject& lab = PutLab(kind, {});
    LabBlock block;
    block.movement = movement;
    block.pickUp = pickUp;
    lab.Adopt(block);
    EXPECT_EQ(lab.PickUp(), taken) << kind << " " << movement.value_or("");
  }
}

// Takes the place of the editor's move, so that LabSnap can set a thing down without a room.
// Returning true tells it that the move has worked.
Task<bool> PutThere(Ref<RuntimeMadeObject> thing, Vector3 place, Quaternion turn) {
  thing->node().SetPosition(place);
  thing->node().SetRotation(turn);
  co_return true;
}

// However askew it was: neither floating nor sunk in.
TEST(LabSnap, SetsAThingDownUpright) {
  Stage stage{StartQuelt};
  // The box is 1 high around y = -0.5, so its top lies at y = 0, where the beaker has to end up.
  stage.Add("Floor").Add<Collider>([](Collider& made) { made.SetBox({0, -0.5f, 0}, {4, 1, 4}); });
  LabObject& beaker = PutLab("beaker", {0, 1, 0});
  beaker.node().SetRotation(Quaternion::Around(Right, 50));
  stage.Run(0.1);
  *Quelt::Creator::CreatorEdit::move = &PutThere;
  LabSnap::ToSurface(beaker);
  EXPECT_NEAR(LabParts::BoundsOf(beaker.node()).min.y, 0, 0.002f);
  // Compares only the upward directions, so a turn around the vertical would be allowed, but not a
  // tilt.
  EXPECT_NEAR(Dot(beaker.node().rotation() * Up, Up), 1, 1e-4f);
}

// With a step, halves go to the even multiple: 7.5 / 5 = 1.5 gives 2 steps and 12.5 / 5 = 2.5 also
// gives 2, so both become 10. Without one, the angle is kept to tenths. Angles wrap into the range
// from -180 up to but not including 180, so 190 becomes -170 and 180 becomes -180.
TEST(LabTurn, TurnsInSteps) {
  const struct {
    float step, angle, taken;
  } cases[]{{5, 7.5f, 10},  {5, 12.5f, 10},     {5, -7.5f, -10},   {0, 190, -170},
            {0, 180, -180}, {0, 33.25f, 33.2f}, {0, 33.26f, 33.3f}};
  for (const auto& [step, angle, taken] : cases) EXPECT_FLOAT_EQ(LabTurn::Snap(step, angle), taken) << angle;
}

// Shows the state "n".
class Gauge final : public Component, public ILabPart {
 public:
  // -1 until the first change of "n" arrives, so that "never told" differs from a real 0.
  int shown = -1;
  void OnLab(LabObject& lab, const LabChange& change) override {
    // Changes of other values are passed over, and the number is read from the live values, where
    // states carry the prefix "s.".
    if (change.Has("s.n")) shown = IntOf(lab.LiveValues(), "s.n");
  }
};

// Adds "by" to the state "n" and answers with the sum. Above 100 it returns null, which counts as
// a refusal, and it does so before SetState, so a refused deed leaves nothing behind. It runs on
// the device that decides, and also at once on the one that asks.
Json AddTo(LabDeed& deed) {
  // The sum starts from the value of this moment and not from one the asker sent, so deeds asked
  // at the same time add up. A missing "s.n" counts as 0.
  const int now = IntOf(deed.lab().LiveValues(), "s.n") + IntOf(deed.with, "by");
  if (now > 100) return {};
  deed.lab().SetState("n", now);
  return now;
}

struct LabTest : AmongLearnersTest {
  Ref<LabObject> lab;
  void Open() {
    ElementTemplates::AddAt("LabThing", [](Node& root) {
      root.Add<Gauge>();
      root.Add<LabObject>([](LabObject& made) { made.kind = "laser"; });
    });
    // The deed has to be known by this name on this device, whether it decides about a wish or
    // shows its own at once.
    LabDeeds::Add("test.add", &AddTo);
    TP level = Level();
    // The tests that write rules or read the kept state use this same scene number.
    level.Id = "42";
    Enter();
    Furnish(std::move(level));
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
    auto made = PrefabPhotonSpawnManager::Place("LabThing", "Laser", {{0, 0, 2}, {}, One});
    ASSERT_TRUE(Until([&] { return made.Done(); }));
    CatchUp();
    ASSERT_TRUE(made.Result());
    lab = Ref<LabObject>(made.Result()->node().Get<LabObject>());
    ASSERT_TRUE(lab && !lab->Id().empty());
    EXPECT_EQ(LabObject::Find(lab->Id()), lab.Get());
  }
  // Asks the Gauge and not the live values, so it also proves that the change was told to the
  // parts.
  int Shown() const { return lab->node().Get<Gauge>()->shown; }
  // Numbers are counted for each sender on his own, and the answer repeats the number, which is
  // how the two are matched.
  std::string Wish(int number, const char* name, const Json& with) const {
    return WriteJson({{"number", number}, {"name", name}, {"things", {lab->Id()}}, {"with", with}});
  }
  void AskAs(Guest& guest, const std::string& wish) {
    // Sent to the master alone, since only one device may decide; the others see the outcome in
    // the room's properties.
    guest.client->Raise(70, RoomList{"lab.do", wish}, RoomClient::To::Master);
  }
  // What the room has told the guest about his last deed.
  static std::string AnswerTo(const Guest& guest) {
    const RoomValue* answer =
        guest.client->room()->properties.Find(std::string_view("ld." + std::to_string(guest.actor())));
    // Empty as long as nothing has been answered, which the tests use to wait for a first answer.
    return answer ? answer->Or<std::string>({}) : std::string();
  }
};

TEST_F(LabTest, TwentyAtOnceAreTwenty) {
  Open();
  Guest& lena = Come("lena");
  Guest& ben = Come("ben");
  // Both guests number their wishes from 1 to 10, and the wishes alternate. If equal numbers from
  // different people were taken for repeats, fewer than twenty would count.
  for (int i = 1; i <= 10; ++i) {
    AskAs(lena, Wish(i, "test.add", {{"by", 1}}));
    AskAs(ben, Wish(i, "test.add", {{"by", 1}}));
  }
  ASSERT_TRUE(Until([&] { return Shown() == 20; }));
  // The answer comes with the value.
  const std::string key = LabNet::LivePrefix + lab->Id();
  ASSERT_TRUE(Until([&] { return AnswerTo(ben).find("\"number\":10") != std::string::npos; }));
  const RoomValue* live = ben.client->room()->properties.Find(std::string_view(key));
  ASSERT_TRUE(live);
  // The whole property is compared, so nothing but the state itself may have been written.
  EXPECT_EQ(*live, RoomValue(R"({"s.n":20})"));

  // 20 + 1000 is above 100, so the deed returns null and the value has to stay at 20.
  AskAs(ben, Wish(11, "test.add", {{"by", 1000}}));
  ASSERT_TRUE(Until([&] { return AnswerTo(ben) == R"({"number":11,"result":null})"; }));
  EXPECT_EQ(Shown(), 20);
}

TEST_F(LabTest, OnesOwnDeedIsSeenAtOnceAndCountsOnce) {
  // She comes before this device, so she decides and this device has to ask. Her client doesn't
  // answer by itself; the test writes her answers.
  Guest& lena = Come("lena");
  Open();
  ASSERT_FALSE(Net::Decides());
  const std::string answer = "ld." + std::to_string(LabNet::MyActor()), live = LabNet::LivePrefix + lab->Id();
  std::vector<Json> results;
  lena.heard.clear();
  for (int i = 0; i < 2; ++i)
    LabDeeds::Ask(*lab, "test.add", {{"by", 1}}, [&](const Json& result) { results.push_back(result); });
  // Both deeds are shown before anything was answered: 0 + 1 + 1.
  EXPECT_EQ(Shown(), 2);
  std::vector<int64_t> numbers;
  ASSERT_TRUE(Until([&] {
    // Emptied on each round, because the list of what she heard is gone through from the start
    // every time.
    numbers.clear();
    for (const RoomEvent& event : lena.heard) {
      const RoomList* list = event.code == 70 ? event.content.As<RoomList>() : nullptr;
      if (list && (*list)[0] == RoomValue("lab.do"))
        numbers.push_back((*ReadJson((*list)[1].Or<std::string>({})))["number"].get<int64_t>());
    }
    return numbers.size() == 2;
  }));
  // Others were quicker: she had 9 when the first one came.
  lena.client->SetRoomProperties(
      {{live, R"({"s.n":10})"}, {answer, R"({"number":)" + std::to_string(numbers[0]) + R"(,"result":10})"}});
  ASSERT_TRUE(Until([&] { return !results.empty(); }));
  // The room now has 10 with the first deed in it. The second is still open and is laid on top,
  // which makes 11; adding the first one again would show 12.
  EXPECT_EQ(Shown(), 11);
  lena.client->SetRoomProperties({{answer, R"({"number":)" + std::to_string(numbers[1]) + R"(,"result":null})"}});
  ASSERT_TRUE(Until([&] { return results.size() == 2; }));
  EXPECT_EQ(Shown(), 10) << "the second was refused";
  // The callbacks get what the room answered, 10, and not the 1 that was worked out here
  // beforehand.
  EXPECT_EQ(results, (std::vector<Json>{10, nullptr}));

  // She goes; what is asked now, this device decides from what the room has.
  lena.client->Leave();
  ASSERT_TRUE(Until([] { return Net::Decides(); }));
  LabDeeds::Ask(*lab, "test.add", {{"by", 5}});
  // 10 from the room plus 5, without waiting, since nobody else has to be asked.
  EXPECT_EQ(Shown(), 15);
}

// A script waits for each of them: "when it is past pH 7".
TEST_F(LabTest, EachAnswerArrivesThoughTheLineDiesMeanwhile) {
  Guest& lena = Come("lena");
  Open();
  ASSERT_FALSE(Net::Decides());
  std::vector<Json> results;
  std::vector<int64_t> numbers;
  for (int i = 0; i < 2; ++i)
    LabDeeds::Ask(*lab, "test.add", {{"by", 1}}, [&](const Json& result) { results.push_back(result); });
  ASSERT_TRUE(Until([&] {
    numbers.clear();
    for (const RoomEvent& event : lena.heard) {
      const RoomList* list = event.code == 70 ? event.content.As<RoomList>() : nullptr;
      if (list && (*list)[0] == RoomValue("lab.do"))
        numbers.push_back((*ReadJson((*list)[1].Or<std::string>({})))["number"].get<int64_t>());
    }
    return numbers.size() == 2;
  }));
  // Both wishes have reached her, but neither is answered, so the callbacks must outlive the lost
  // line.
  Multiplayer::Client().line()->Break();
  ASSERT_TRUE(Until([] { return !Multiplayer::InRoom(); }));
  // The property holds one answer per person, so a later one would overwrite an earlier one that
  // wasn't read. That is why the newest carries the older ones under "before".
  const Json answer{{"number", numbers[1]}, {"result", 2}, {"before", {{{"number", numbers[0]}, {"result", 1}}}}};
  lena.client->SetRoomProperties({{"ld." + std::to_string(LabNet::MyActor()), WriteJson(answer)}});
  ASSERT_TRUE(Until([&] { return results.size() == 2; }));
  // The older answer is handed out first, so the callbacks come in the order in which the deeds
  // were asked.
  EXPECT_EQ(results, (std::vector<Json>{1, 2}));

  // Where this device decides, it keeps answers until they have come.
  lena.client->Leave();
  ASSERT_TRUE(Until([] { return Net::Decides(); }));
  Guest& ben = Come("ben");
  // "heard" tells the deciding device up to which number the answers have arrived.
  const auto wish = [&](int number, int heard) {
    Json one = *ReadJson(Wish(number, "test.add", {{"by", 1}}));
    one["heard"] = heard;
    AskAs(ben, WriteJson(one));
  };
  // With heard at 0 for both, the answer to 1 may not have arrived yet and has to travel along
  // with the answer to 2.
  wish(1, 0);
  wish(2, 0);
  EXPECT_TRUE(Until([&] { return AnswerTo(ben).find(R"("before":[{"number":1,)") != std::string::npos; }));
  // He has heard up to 2, so nothing older needs to be repeated, and "before" is gone.
  wish(3, 2);
  EXPECT_TRUE(Until([&] { return AnswerTo(ben).starts_with(R"({"number":3,)"); }));
  EXPECT_EQ(AnswerTo(ben).find("before"), std::string::npos);
}

TEST_F(LabTest, WhatPlayHasChangedGivesWayToANewSetUp) {
  Open();
  std::vector<std::string> changed;
  LabEvents::ParamChanged->Listen([&](LabObject&, const std::string& key, auto) { changed.push_back(key); });
  EXPECT_EQ(lab->Number("power"), 3) << "as its kind has it";
  EXPECT_TRUE(lab->Set("power", 5));
  EXPECT_FALSE(lab->Set("range", 30)) << "its maker keeps that";
  EXPECT_EQ(lab->Number("power"), 5);
  // The refused change of "range" must not be told either, so there is one entry and not two.
  EXPECT_EQ(changed, std::vector<std::string>{"power"});
  lab->Allow("range", true);
  EXPECT_TRUE(lab->Set("range", 30));
  EXPECT_TRUE(lab->Block().access.empty()) << "play leaves the record alone";

  // A new set-up of one parameter drops what play has changed in the others too: "range" falls
  // back from 30 to 20.
  lab->SetSetup("power", 2);
  CatchUp();
  EXPECT_EQ(lab->Number("power"), 2);
  EXPECT_EQ(lab->Number("range"), 20);
  EXPECT_TRUE(lab->MayChange("range")) << "what a script allows holds for the session";
  // 3 is what the kind has anyway, so the entry is taken out of the record instead of being
  // written.
  lab->SetSetup("power", 3);
  CatchUp();
  EXPECT_TRUE(lab->Block().values.empty()) << "what the kind has isn't stored";
}

TEST_F(LabTest, APersonalThingBelongsToAnAccount) {
  Open();
  LabBlock block = lab->Block();
  // Ownership is part of the record, so it has to be saved and settled before anyone can claim the
  // thing.
  block.ownership = LabBlock::Personal;
  lab->Save(block);
  CatchUp();
  Guest& lena = Come("lena");
  AskAs(lena, Wish(1, "claim", {}));
  ASSERT_TRUE(Until([&] { return !LabClaims::ClaimOf(lab->Id()).empty(); }));
  const RoomPlayer* her = Net::Find(lena.actor());
  // The claim names the account and not the number in the room, because that number changes when
  // she comes back.
  EXPECT_EQ(LabClaims::ClaimOf(lab->Id()), "a:" + her->userId);
  EXPECT_TRUE(lab->MayUse(her));
  EXPECT_EQ(LabClaims::ActorOf(lab->Id()), lena.actor());

  Guest& ben = Come("ben");
  AskAs(ben, Wish(1, "test.add", {{"by", 1}}));
  // Waits for the answer first; looking at the value too early would prove nothing.
  ASSERT_TRUE(Until([&] { return !AnswerTo(ben).empty(); }));
  EXPECT_EQ(LabNet::Read(lab->Id()), Json::object()) << "it isn't his";

  // She leaves and returns under another number.
  lena.client->Leave();
  ASSERT_TRUE(Until([&] { return People() == 2; }));
  // The claim stays while she is away, but it belongs to no number that is in the room.
  EXPECT_EQ(LabClaims::ActorOf(lab->Id()), 0);
  Guest& again = Come("lena");
  EXPECT_TRUE(lab->MayUse(Net::Find(again.actor())));
  LabClaims::Free(lab->Id());
  // Once it is free, Ben may use what was refused to him before.
  EXPECT_TRUE(lab->MayUse(Net::Find(ben.actor())));
}

TEST_F(LabTest, OnePersonAtATime) {
  Open();
  OnlyPlay();
  Guest& lena = Come("lena");
  Guest& ben = Come("ben");
  AskAs(lena, Wish(1, "take", {}));
  ASSERT_TRUE(Until([&] { return LabNet::Holder(*lab) == lena.actor(); }));
  AskAs(ben, Wish(1, "take", {}));
  // His wish is answered, so it has been dealt with, and still the holder is the one who came
  // first.
  ASSERT_TRUE(Until([&] { return !AnswerTo(ben).empty(); }));
  EXPECT_EQ(LabNet::Holder(*lab), lena.actor());
  EXPECT_TRUE(LabNet::TakenByOther(*lab));
  lena.client->Leave();
  ASSERT_TRUE(Until([&] { return People() == 2; }));
  EXPECT_FALSE(LabNet::TakenByOther(*lab)) << "who isn't here holds nothing";
  // The old holder has left without letting go, and that must not block the next person.
  EXPECT_TRUE(LabNet::TryTake(*lab));
  EXPECT_EQ(LabNet::Holder(*lab), LabNet::MyActor());
  LabNet::Release(*lab);
  EXPECT_EQ(LabNet::Holder(*lab), 0);
}

TEST_F(LabTest, WhoLetsGoAtOnceKeepsNobodyAway) {
  Guest& lena = Come("lena");
  Open();
  OnlyPlay();
  ASSERT_FALSE(Net::Decides());
  lena.heard.clear();
  // Succeeds at once although she decides and has not answered, so that one can begin without a
  // delay.
  ASSERT_TRUE(LabNet::TryTake(*lab));
  LabNet::Release(*lab);  // before she has answered
  std::vector<std::string> asked;
  ASSERT_TRUE(Until([&] {
    asked.clear();
    for (const RoomEvent& event : lena.heard) {
      const RoomList* list = event.code == 70 ? event.content.As<RoomList>() : nullptr;
      if (list && (*list)[0] == RoomValue("lab.do"))
        asked.push_back(TextOf(*ReadJson((*list)[1].Or<std::string>({})), "name"));
    }
    return asked.size() == 2;
  }));
  // The release has to be sent even though the taking isn't confirmed, and after it. Left out or
  // sent first, the thing would stay held by somebody who has already let go.
  EXPECT_EQ(asked, (std::vector<std::string>{"take", "release"}));
}

TEST_F(LabTest, AbsurdWishesChangeNothing) {
  Open();
  Guest& ben = Come("ben");
  // The first angle is a valid number, but far beyond any turn. The second wish names the same
  // thing twice, so one deed would be applied to it two times.
  const std::string wishes[]{
      Wish(1, "turn", {{"angle", 1e300}}),
      WriteJson({{"number", 2}, {"name", "test.add"}, {"things", {lab->Id(), lab->Id()}}, {"with", {{"by", 1}}}})};
  for (int i = 0; i < 2; ++i) {
    AskAs(ben, wishes[i]);
    const std::string refused = R"({"number":)" + std::to_string(i + 1) + R"(,"result":null})";
    // Waits for the number alone and compares the whole answer afterwards, so a wrongly granted
    // wish shows its result instead of running out of time.
    ASSERT_TRUE(Until([&] { return AnswerTo(ben).starts_with(R"({"number":)" + std::to_string(i + 1)); }));
    EXPECT_EQ(AnswerTo(ben), refused);
  }
  EXPECT_TRUE(lab->LiveValues().empty());
  lab->Force("angle", 1e300);  // as a script may say
  // Force doesn't ask whether the value may be changed, but the absurd angle still must not come
  // through.
  EXPECT_EQ(lab->Number("angle"), 0);
}

TEST_F(LabTest, EachSceneHasItsOwnRules) {
  PlainWorld::LetWrite(backend.service, 42, "tester");  // rules are for makers to set
  Open();
  LabSceneSettings settings = LabScene::Settings();
  settings.goggles = false;
  settings.substances = {"water"};
  LabScene::Save(settings);
  ASSERT_TRUE(Until([] { return QueltRecords::OfScene(LabSceneSettings::Block) && !LabScene::Settings().goggles; }));
  int changes = 0;
  // Listens only after the first save has settled, so that just the removal below is counted.
  LabScene::Changed->Listen([&] { ++changes; });
  // Writing null takes the block out of the record, and the settings fall back to goggles on and
  // no list of substances.
  QueltRecords::Write(*QueltRecords::OfScene(LabSceneSettings::Block), LabSceneSettings::Block, nullptr);
  ASSERT_TRUE(Until([&] { return changes == 1; }));
  EXPECT_TRUE(LabScene::Settings().goggles && LabScene::Settings().substances.empty());
}

// A hot plate goes on telling how hot it is until the room has answered that all is over.
TEST_F(LabTest, WhatRunsAsASessionEndsDoesNotRunInTheNext) {
  Open();
  ASSERT_TRUE(lab->Set("on", true));
  CatchUp();
  // Writes a new state with each tick as long as "on" holds, so there is nearly always a write
  // under way when the session ends.
  LabRunner::Ticks->Listen(Action<>(lab.Get(), [this] {
    if (lab->Bool("on")) lab->SetState("n", Shown() + 1);
  }));
  stage.Run(0.3);
  ASSERT_GT(Shown(), 1);
  Quelt::Creator::NewSession::ForAll();
  CatchUp();
  stage.Run(0.5);
  CatchUp();
  EXPECT_FALSE(lab->Bool("on"));
  // A tick that came too late would have put "s.n" back into the room, so the live values have to
  // be quite empty.
  EXPECT_EQ(LabNet::Read(lab->Id()), Json::object());
}

// A new room begins without anything: then the lab is as it was left. Times go on from where they were.
TEST_F(LabTest, TheNextRoomFindsTheLabAsItWasLeft) {
  PlainWorld::LetWrite(backend.service, 42, "tester");  // rules are for makers to set
  Open();
  // Names "since" as a time and tells how to shift it. Without this it would be kept as a plain
  // number that means nothing by another room's clock.
  LabState::HasTimes("since", [](Json& value, double by) { value = value.get<double>() + by; });
  LabSceneSettings settings = LabScene::Settings();
  settings.keepState = true;
  LabScene::Save(settings);
  ASSERT_TRUE(Until([] { return LabScene::Settings().keepState && !Net::RoomInfo("lab.kept").empty(); }));
  // The thing began 12 seconds ago, by the clock of this room.
  lab->SetStates({{"n", 7}, {"since", LabNet::Clock() - 12}});
  auto& pose = *lab->node().Get<QueltNetworkTransform>();
  const Vector3 home = lab->node().position(), table = home + Vector3{1, 0.9f, 0};
  // Marks the pose as moved from its set-up place, so that the new position belongs to what is
  // kept.
  pose.MarkDisplaced();
  lab->node().SetPosition(table);
  const std::string claim = LabNet::ClaimPrefix + lab->Id();
  Net::SetRoomInfo(claim, "a:lena");
  Json kept;
  // Asks the backend anew on each call and leaves the entry of this object in "kept", where the
  // lines below look for more.
  const auto isKept = [&] {
    auto asked = Quelt::Creator::QueltCreatorApi::Get("Labs/state/42");
    Until([&] { return asked.Done(); });
    kept = PartOf(PartOf(PartOf(asked.Result().data, "state"), "objects"), lab->Id());
    return IntOf(kept, "s.n") == 7;
  };
  stage.Run(LabState::KeepEvery);
  ASSERT_TRUE(Until(isKept));
  EXPECT_LE(NumberOf(kept, "s.since"), -12) << "seconds ago: the next room has another clock";

  // So does the next group in this one, but for what scripts allowed.
  lab->Allow("range", true);
  // What a script allows lies among the live values too, under the prefix "a.", so it has to be
  // sorted out from the states that stay.
  const auto isAllowed = [&] { return lab->LiveValues().contains("a.range"); };
  ASSERT_TRUE(Until(isAllowed));
  Quelt::Creator::NewSession::ForAll();
  // The vanished permission shows that the new session has come through; only then does it mean
  // something that "n" is still 7.
  ASSERT_TRUE(Until([&] { return !isAllowed(); }));
  CatchUp();
  EXPECT_EQ(Shown(), 7);
  stage.Run(LabState::KeepEvery);
  EXPECT_TRUE(isKept());

  // Another room of the scene keeps something else.
  Json theirs{{"objects", {{"another", {{"s.n", 3}}}}}};
  auto keeping = Quelt::Creator::QueltCreatorApi::Post("Labs/state/42",
                                                       {{"before", {{"objects", Json::object()}}}, {"state", theirs}});
  ASSERT_TRUE(Until([&] { return keeping.Done(); }));
  // A fresh change gives this room a reason to keep its state again, after the other one has
  // written.
  lab->SetStates({{"extra", 1}});
  stage.Run(LabState::KeepEvery);
  ASSERT_TRUE(Until([&] { return isKept() && kept.contains("s.extra"); }));
  auto all = Quelt::Creator::QueltCreatorApi::Get("Labs/state/42");
  ASSERT_TRUE(Until([&] { return all.Done(); }));
  // Keeping must merge by object: writing the whole state over the old one would have lost this 3.
  EXPECT_EQ(IntOf(PartOf(PartOf(PartOf(all.Result().data, "state"), "objects"), "another"), "s.n"), 3);

  CatchUp();
  EXPECT_LT(Distance(lab->node().position(), table), 0.001f) << "a new session leaves it there";
  EXPECT_EQ(Net::RoomInfo(claim), "a:lena");
  // Told together: otherwise the lab would be kept as emptied.
  pose.GoHome();
  // Null removes a property. Without live values, claim and the mark "lab.kept", the room looks
  // like one that has just begun, so the state is fetched from the backend.
  Net::SetRoomInfo({{LabNet::LivePrefix + lab->Id(), nullptr}, {claim, nullptr}, {"lab.kept", nullptr}});
  CatchUp();  // the stage's clock runs ahead of the room's answer
  stage.Run(LabState::KeepEvery);
  ASSERT_TRUE(Until([&] { return Shown() == 7; }));
  const double ago = LabNet::Clock() - lab->State("since").get<double>();
  // The time went out as seconds ago and came back on this room's clock, so at least the 12
  // seconds are still there. The wide upper limit catches a value that was not shifted back.
  EXPECT_GE(ago, 12);
  EXPECT_LT(ago, 600);
  EXPECT_TRUE(Until([&] { return Distance(lab->node().position(), table) < 0.001f; }));
  EXPECT_TRUE(pose.IsDisplaced()) << "its makers still have it elsewhere";
  EXPECT_TRUE(Until([&] { return Net::RoomInfo(claim) == "a:lena"; }));
}

}  // namespace
