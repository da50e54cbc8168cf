// Events and tasks of scenes from before the scripts, in a room: decided once, for everybody.
#include "app/activity/animations/AnimationSystem.h"
#include "app/activity/counters/CounterVariable.h"
#include "app/activity/results/NewSession.h"
#include "app/blocks/language/values/VariablesManager.h"
#include "app/blocks/pages/PageManager.h"
#include "app/blocks/world/triggers/WorldPointerListener.h"
#include "app/interface/cover/RoomOpening.h"
#include "app/interface/focus/EditMode.h"
#include "app/making/catalogue/PrefabPhotonSpawnManager.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/HubRoom.h"
#include "app/older/events/EventRunner.h"
#include "app/older/events/EventSteps.h"
#include "app/older/events/LegacyEvents.h"
#include "app/older/events/OlderRoom.h"
#include "app/older/events/QueltEventsScenarios.h"
#include "app/older/events/QueltTriggerEventManager.h"
#include "app/older/events/StoredEvents.h"
#include "app/space/nodes/ApiObjectGrabbable.h"
#include "tests/support/app/ElementsTest.h"

using namespace Quelt::Creator;
using Manager = QueltTriggerEventManager;
using Tasks = QueltEventsScenarios;

namespace {

// Four records go in, two events come out. "a" and the nameless one are read, and the latter gets
// a new id. "b" has a list for a name and is kept as it came. The second "a" is dropped, since an
// id counts once. Writing therefore gives three records, with "b" after the events.
TEST(StoredEvents, KeepWhatTheyCantRead) {
  const char* records = R"([
      {"id":"a","eventName":"Ring","trigger":"clickobject","mainObjectId":"11","isEvent":[true],"isStarted":true,
       "targetObjects":[{"targetEvent":"hideobject","targetId":"12","AdditionalTarget":"-1","AdditionalTargetName":null},
                        {"targetEvent":"IsObjectHidden","targetId":"gone"}]},
      {"id":"b","eventName":["no","name"]},
      {"id":"","eventName":"Nameless"},
      {"id":"a","eventName":"Twice"}])";
  StoredEvents stored;
  stored.AddEvents(ReadJson(records)->get<std::vector<Json>>());
  ASSERT_EQ(stored.events.size(), 2u);
  const QueltEventTrigger& ring = stored.events[0];
  EXPECT_EQ(ring.queltTrigger(), QueltTriggersType::ClickObject);
  EXPECT_EQ(ring.Group(), "Ungrouped");
  EXPECT_EQ(ring.targetObjects[0].Effect(), QueltEventsType::HideObject);
  EXPECT_EQ(ring.targetObjects[0].AdditionalTarget, "");
  EXPECT_EQ(ring.targetObjects[1].Condition(), QueltConditionType::IsObjectHidden) << "beyond the end of isEvent";
  EXPECT_EQ(stored.events[1].id.size(), 43u);

  // Tasks are sorted by their order, not by their place in the list: "a" has 0 and comes before
  // "b" with 1. The third has no number there, so it becomes no task but stays among the records.
  stored.AddTasks(
      ReadJson(R"([{"eventid":"b","order":1,"duration":9},{"eventid":"a","order":0,"duration":60},{"order":"?"}])")
          ->get<std::vector<Json>>());
  ASSERT_EQ(stored.tasks.size(), 2u);
  EXPECT_EQ(stored.tasks[0].event, "a");
  const std::vector<Json> events = stored.EventRecords(), tasks = stored.TaskRecords();
  ASSERT_EQ(events.size(), 3u);
  EXPECT_EQ(events[0]["targetObjects"][1]["targetId"], "gone") << "undo may bring it back";
  // One flag was stored for two steps. Both are written back, the missing one as false, just as it
  // was read.
  EXPECT_EQ(events[0]["isEvent"], Json({true, false}));
  EXPECT_EQ(events[2], Json({{"id", "b"}, {"eventName", {"no", "name"}}}));
  EXPECT_EQ(tasks[0], Json({{"eventid", "a"}, {"order", 0}, {"duration", 60}}));
  EXPECT_EQ(tasks[2]["order"], "?");
}

// A furnished scene with one counter, on which the tests read what events have done. Steps add
// different amounts, such as 1, 10 and 100, so the sum tells which of them ran and how often.
struct OlderEvents : ElementsTest {
  Ref<RuntimeMadeObject> counter;
  Ref<Variable> points;

  // Has to run before Count, which needs the counter's id. The counter is placed once the scene is
  // loaded and linked once it exists. It returns nothing because ASSERT_TRUE can't stand in a
  // function with a result.
  void Open() {
    Enter();
    Furnish();
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
    QueltCreatorNet::SetRoomInfo({{OlderRoom::ReadKey, "1"}});
    auto made = PrefabPhotonSpawnManager::Place("CounterVariable", "Score", {{0, 0, 2}, {}, One});
    ASSERT_TRUE(Until([&] { return made.Done(); }));
    counter = made.Result();
    points = SceneVariablesManager::Instance().AddVariable("points", VariableType::Int, "0");
    counter->node().Get<CounterVariable>()->LinkToVariable("points",
                                                           std::string(SceneVariablesManager::ReservedPageId));
    CatchUp();
  }
  void Pass(double seconds) {  // of the room's clock
    const double until = OlderRoom::Now() + seconds;
    Until([&] { return OlderRoom::Now() >= until; });
  }
  DoubleTarget Count(int by) const { return {true, "AddToCounter", counter->objectApiID, "", std::to_string(by)}; }
  static DoubleTarget Show(bool show, const std::string& element) {
    return {true, show ? "ShowObject" : "HideObject", element};
  }
  // Makes an event that a click on main sets off. With start false it exists but sleeps, as the
  // tasks further down need it.
  static std::string Add(const std::string& main, std::vector<DoubleTarget> steps, bool start = true) {
    QueltEventTrigger event{.eventName = "Event", .description = "", .trigger = "ClickObject", .mainObject = main};
    event.targetObjects = std::move(steps);
    const std::string id = Manager::Create(std::move(event));
    if (start) Manager::Start(id);
    return id;
  }
  // Clicks as the person at this device. The element must have its listener by then, so tests wait
  // for Listens or call CatchUp first.
  static void Click(const std::string& element) {
    RuntimeMadeObject::WithId(element)->node().Get<WorldPointerListener>()->Clicked();
  }
  static bool Listens(const std::string& element) {
    const auto* listener = RuntimeMadeObject::WithId(element)->node().Get<WorldPointerListener>();
    return listener && listener->HasClick();
  }
  // What another person's device would send. It goes to the master alone, who decides, and no
  // answer is given here, so tests look at the outcome.
  static void Ask(Guest& guest, const char* what, const std::string& text) {
    guest.client->post.Raise(HubRoom::RequestCode, RoomList{what, text}, Protocol::To::Master);
  }
  static bool Seen(const std::string& element) { return RuntimeMadeObject::WithId(element)->node().active(); }
};

// Nine guests ask three times each and the person here clicks once: 9 × 3 + 1 = 28. The sleeping
// event would add 100, so a single run of it would show.
TEST_F(OlderEvents, EachClickOfTenPeopleCountsOnce) {
  Open();
  const std::string ring = Add("11", {Count(1)}), sleeps = Add("11", {Count(100)}, false);
  for (int i = 0; i < 9; ++i) Meet("learner" + std::to_string(i));
  ASSERT_TRUE(Until([&] { return People() == 10 && Listens("11"); }));
  for (auto& guest : others) {
    for (int i = 0; i < 3; ++i) Ask(*guest, OlderRoom::AskFire, ring);
    Ask(*guest, OlderRoom::AskFire, sleeps);
    Ask(*guest, OlderRoom::AskDelete, ring);
    // Guests may fire events but not change them. Were one of these requests granted, the next
    // guest would show it: a deleted ring adds nothing more, and a woken event adds 100.
    Ask(*guest, OlderRoom::AskArm, R"({"ids":[")" + sleeps + R"("],"on":true})");
  }
  Click("11");
  Until([&] { return points->Int() >= 28; });
  // Reaching 28 isn't enough: this leaves time for a surplus request to spoil the sum.
  CatchUp();
  EXPECT_EQ(points->Int(), 28);
  EXPECT_TRUE(Manager::Find(ring)) << "only those who may edit scenarios change them";
  EXPECT_FALSE(Manager::Find(sleeps)->isStarted);
}

// Each case puts one step before Count(1), with the counter at 6: 7 means the event went on, 6
// that it ended there. A condition ends it when it is false or can't be judged, because its target
// is gone, is no counter or the number is none. Unknown conditions and actions that can't be done
// are passed over.
TEST_F(OlderEvents, StepsEndAtAConditionThatDoesNotHoldAndPassOverWhatIsGone) {
  Open();
  points->Set(6);
  const std::string score = counter->objectApiID;
  const struct {
    DoubleTarget step;
    bool goesOn;
  } cases[]{{{false, "IsCounterBigger", score, "", "5"}, true},
            {{false, "IsCounterBigger", score, "", "6"}, false},
            {{false, "IsCounterEqual", score, "", "6"}, true},
            {{false, "IsCounterSmaller", score, "", "6"}, false},
            {{false, "IsCounterSmaller", score, "", "many"}, false},
            {{false, "IsCounterEqual", "12", "", "0"}, false},
            {{false, "IsObjectVisible", "12"}, true},
            {{false, "IsObjectHidden", "12"}, false},
            {{false, "IsObjectHidden", "gone"}, false},
            {{false, "IsRaining", "12"}, true},
            {{true, "HideObject", "gone"}, true},
            {{true, "Sing", "12"}, true},
            {{true, "AddToCounter", "12", "", "1"}, true},
            {{true, "StartAnimation", "12", "", "Gone"}, true},
            {{true, "ResumeAnimation", "12"}, true},
            {{true, "RollDice", "12"}, true},
            {{true, "PlayAudio", "12"}, true}};
  for (const auto& [step, goesOn] : cases) {
    const std::string id = Add("11", {step, Count(1)});
    // The counter can be read right afterwards, as this device decides and none of these steps has
    // anything to wait for.
    EventRunner::PlayEvents(id);
    EXPECT_EQ(points->Int(), goesOn ? 7 : 6) << step.kind << " " << step.target;
    EXPECT_FALSE(Manager::IsRunning(id));
    points->Set(6);
    Manager::Delete(id);
  }
  // What a step has just changed counts in the next one.
  EventRunner::PlayEvents(Add("11", {Show(false, "12"), {false, "IsObjectHidden", "12"}, Count(2)}));
  // 6 + 2 = 8, so the condition already saw 12 as hidden.
  EXPECT_EQ(points->Int(), 8);
  CatchUp();
  EXPECT_FALSE(Seen("12"));
  EXPECT_TRUE(RuntimeMadeObject::WithId("12")->objectData->isActive) << "what play hides is never saved";
}

// Two events share the clicks on 11, adding 1 and 10. One click gives 11; it would be 12 if the
// second Start had doubled the first event. After one is stopped the other still listens, 11 + 10
// = 21, and the element is fixed until that one goes too.
TEST_F(OlderEvents, TwoOnOneThingDontEndEachOther) {
  Open();
  auto& hands = RuntimeMadeObject::WithId("11")->node().Need<ApiObjectGrabbable>();
  const auto fixed = [&] { return (*ApiObjectGrabbable::Fixed)(hands.node()); };
  const std::string one = Add("11", {Count(1)}), ten = Add("11", {Count(10)});
  Manager::Start(one);  // again
  ASSERT_TRUE(Until([&] { return Listens("11"); }));
  Click("11");
  EXPECT_EQ(points->Int(), 11);
  Manager::Stop(one);
  stage.Run(0.5);
  Click("11");
  EXPECT_EQ(points->Int(), 21);
  EXPECT_TRUE(fixed());
  Manager::Delete(ten);
  ASSERT_TRUE(Until([&] { return !Listens("11"); }));
  EXPECT_FALSE(fixed());
}

// Three requests reach an event whose first step hides or deletes the very thing clicked. The
// first takes it and the others find nothing to click, so the counter grows by one for each thing:
// 1 after 11, 2 after 13.
TEST_F(OlderEvents, OnlyOneOfTwoPeopleTakesWhatBothClick) {
  Open();
  Guest &lena = Meet("lena"), &ben = Come("ben");
  int taken = 0;
  for (const auto& [thing, way] : {std::pair{"11", "HideObject"}, {"13", "DeleteObject"}}) {
    const std::string id = Add(thing, {{true, way, thing}, Count(1)});
    for (Guest* one : {&lena, &ben, &lena}) Ask(*one, OlderRoom::AskFire, id);
    CatchUp();
    EXPECT_EQ(points->Int(), ++taken) << way;
  }
}

// A ball in a goal. The deciding person builds something else meanwhile, then another device decides for a while.
TEST_F(OlderEvents, ThingsMeetOnceWhoeverDecides) {
  Open();
  Node &goal = RuntimeMadeObject::WithId("13")->node(), &ball = RuntimeMadeObject::WithId("12")->node();
  const auto roll = [&](bool in) {
    ball.SetPosition(goal.position() + (in ? Vector3() : Vector3{20, 0, 0}));
    stage.Run(1.2);
  };
  // The event itself names only the goal. The ball is named by the first step, which shows it.
  QueltEventTrigger event{.eventName = "Goal", .trigger = "EnterCollideWithTarget", .mainObject = "13"};
  event.targetObjects = {Show(true, "12"), Count(1)};
  roll(false);
  Manager::Start(Manager::Create(event));
  stage.Run(0.5);
  EXPECT_EQ(points->Int(), 0);
  // From here on somebody counts as editing at this device, which mustn't keep it from deciding
  // for the room.
  EditMode::editors->Add([] { return true; });
  roll(true);
  EXPECT_EQ(points->Int(), 1);

  Guest& lena = Come("lena");
  // Breaking this device's line makes lena the one who decides. It comes back as an ordinary
  // member, and the ball goes out and in while she counts nothing. Once she leaves, the meeting is
  // counted here, and only once: 1 + 1 = 2.
  Multiplayer::Client().line()->Break();
  ASSERT_TRUE(Until([&] { return lena.client->IsMaster(); }));
  ASSERT_TRUE(Until([] { return Multiplayer::InRoom(); }));
  roll(false);
  roll(true);
  lena.client->Leave();
  ASSERT_TRUE(Until([] { return Multiplayer::Client().IsMaster(); }));
  stage.Run(1.2);
  EXPECT_EQ(points->Int(), 2) << "who decided has left without counting it";

  // While the ball is hidden, going out and in adds nothing. Showing it where it lies, in the
  // goal, counts as a meeting: 3.
  EventSteps::Show("12", false);
  ASSERT_TRUE(Until([&] { return !ball.active(); }));
  roll(false);
  roll(true);
  EXPECT_EQ(points->Int(), 2) << "it is hidden";
  EventSteps::Show("12", true);
  ASSERT_TRUE(Until([&] { return ball.active(); }));
  stage.Run(0.5);
  EXPECT_EQ(points->Int(), 3);
}

// Count stands behind StartAnimation and waits for its end. The animation first ends by itself,
// then is taken away while it runs, and both times the event goes on. Stopping the event is what
// keeps the count from coming.
TEST_F(OlderEvents, WaitForAnAnimationAndGoOnWhenItIsGone) {
  Open();
  auto& lamp = RuntimeMadeObject::WithId("12")->node().Need<AnimationSystem>();
  CustomAnimation door{.animationName = "Open"};
  door.steps.resize(1);
  lamp.Use({door});
  const std::string id = Add("11", {{true, "StartAnimation", "12", "", "Open"}, Count(1)});
  EventRunner::PlayEvents(id);
  Pass(0.5);
  EventRunner::PlayEvents(id);
  EXPECT_TRUE(Manager::IsRunning(id));
  EXPECT_EQ(points->Int(), 0);
  Pass(1);
  EXPECT_EQ(points->Int(), 1) << "a second click while it runs is nothing";

  EventRunner::PlayEvents(id);
  Pass(0.3);
  // With its animation gone the event goes on within 0.1 seconds; at 0.5 it was still waiting in
  // the run before.
  lamp.Use({});
  Pass(0.1);
  EXPECT_EQ(points->Int(), 2);

  lamp.Use({door});
  EventRunner::PlayEvents(id);
  Manager::Stop(id);
  Pass(1.5);
  EXPECT_EQ(points->Int(), 2) << "what was stopped doesn't go on";
}

// The guest is in the room first but never brings the events. Opening still waits for them after 5
// seconds, yet must be possible within another 60, or one such device would shut everybody out.
TEST_F(OlderEvents, AFirstDeviceThatBringsNoneKeepsNobodyOut) {
  Come("first");
  Enter();
  OpenWorld();
  stage.Add("Events").Add<LegacyEvents>();
  TP level = Level();
  level.OlderEvents = true;
  maker->UseDetails(std::move(level));
  ASSERT_TRUE(Until([] { return RoomOpening::Missing().find("the events") != std::string::npos; }));
  stage.Run(5);
  EXPECT_FALSE(RoomOpening::Ready());
  EXPECT_TRUE(Until([] { return RoomOpening::Ready(); }, 60)) << RoomOpening::Missing();
}

struct OlderTasks : OlderEvents {
  std::string first, second;
  // The first task adds 1 and the second 10, so 11 means that both were done. Their events aren't
  // started here, since having its turn is enough for a task's event to play. The time is in
  // seconds and limits the first alone.
  void OpenTasks(int time = 0) {
    Open();
    first = Add("11", {Count(1)}, false);
    second = Add("12", {Count(10)}, false);
    Tasks::Add(first, time);
    Tasks::Add(second, 0);
  }
};

TEST_F(OlderTasks, TakeTheirTurnsAndAreAllThereAgainAfterwards) {
  OpenTasks();
  Manager::Start(second);
  EventRunner::PlayEvents(second);
  EXPECT_EQ(points->Int(), 0) << "it isn't its turn";
  Tasks::StartEvents();
  EXPECT_EQ(Tasks::Current(), first);
  EventRunner::PlayEvents(first);
  EXPECT_EQ(Tasks::tasksDone(), 1);
  EXPECT_EQ(Tasks::totaltasks(), 2);
  EXPECT_EQ(Tasks::queltOrderedEventsList().size(), 1u);
  // A task that is done can't be played again in the short pause before the next turn. After 1.2
  // seconds the second has its turn, and 1 + 10 = 11.
  EventRunner::PlayEvents(first);
  EXPECT_EQ(points->Int(), 1);
  Pass(1.2);
  EXPECT_EQ(Tasks::Current(), second);
  EventRunner::PlayEvents(second);
  EXPECT_EQ(points->Int(), 11);
  Pass(1.2);
  EXPECT_FALSE(Tasks::started());
  EXPECT_EQ(Tasks::queltOrderedEventsList().size(), 2u) << "what was played is no edit";
}

TEST_F(OlderTasks, BeginAnewWithTheNextSession) {
  OpenTasks();
  maker->node().Need<PageManager>();
  QueltEventTrigger surprise{.eventName = "Surprise", .trigger = "ClickObject", .mainObject = "12"};
  surprise.targetObjects = {Show(true, "13")};
  // Hides 13, which the event is to show, from the beginning. The new session has to hide it again
  // after it was shown.
  surprise.hideOnStart = true;
  Manager::Start(Manager::Create(std::move(surprise)));
  const std::string takes = Add("12", {Show(false, "11")});
  CatchUp();
  ASSERT_FALSE(Seen("13"));
  Tasks::StartEvents();
  EventRunner::PlayEvents(first);
  Click("12");
  ASSERT_TRUE(Until([] { return Seen("13") && !Seen("11"); }));
  NewSession::ForAll();
  EXPECT_TRUE(Until([] { return !Seen("13") && Seen("11"); }));
  EXPECT_FALSE(Tasks::started());
  EXPECT_EQ(Tasks::queltOrderedEventsList().size(), 2u);
}

TEST_F(OlderTasks, StopWhenTimeRunsOutAndNotAfterwards) {
  OpenTasks(2);
  Tasks::StartEvents();
  Pass(1.2);
  // 2 − 1.2 leaves 0.8 seconds, given as 1.
  EXPECT_EQ(Tasks::remainingTime(), 1);
  // 1.2 + 1 is more than the limit of 2, but the list was stopped in between. Starting again gives
  // the full 2 seconds, and only then do 2.2 exceed them.
  Tasks::StopEvents();
  Pass(1);
  EXPECT_FALSE(Tasks::failed()) << "the clock of a stopped list has ended";
  Tasks::StartEvents();
  Pass(2.2);
  EXPECT_TRUE(Tasks::failed());
  EXPECT_FALSE(Tasks::started());
  EXPECT_EQ(Tasks::queltOrderedEventsList().size(), 2u);
  EventRunner::PlayEvents(first);
  EXPECT_EQ(points->Int(), 0);
}

// What is done is out of the list. When nothing else is left, nobody could start it again.
TEST_F(OlderTasks, AreBackWhenTheListStopsWithAllOfThemDone) {
  OpenTasks();
  Tasks::StartEvents();
  EventRunner::PlayEvents(first);
  Tasks::StopEvents();
  ASSERT_EQ(Tasks::queltOrderedEventsList().size(), 1u);
  // With the second task removed, only the finished first one is left, so that one returns. The
  // size is 1 as before, but it is another task.
  Tasks::Remove(Tasks::queltOrderedEventsList()[0].id);
  EXPECT_EQ(Tasks::queltOrderedEventsList().size(), 1u) << "its last one is removed";
  Tasks::StartEvents();
  // Done again, now as the only task, and stopped in the pause before the list would end by
  // itself. It must be back just the same.
  EventRunner::PlayEvents(first);
  Tasks::StopEvents();
  EXPECT_EQ(Tasks::queltOrderedEventsList().size(), 1u) << "stopped before the clock has ended it";
}

TEST_F(OlderTasks, GoOnWhenWhatTheyNeedIsDeleted) {
  OpenTasks();
  Tasks::StartEvents();
  // Deleting an event takes its task along, and the turn passes on although nothing was done.
  Manager::Delete(first);
  Pass(0.1);
  EXPECT_EQ(Tasks::Current(), second);
  Tasks::ChangeOrder(Tasks::All()[0].id, true);  // there is nothing above it
  Tasks::Remove("unknown");
  EXPECT_EQ(Tasks::All().size(), 1u);
  Tasks::Remove(Tasks::All()[0].id);
  Pass(0.1);
  EXPECT_FALSE(Tasks::started());
  Tasks::StartEvents();
  EXPECT_FALSE(Tasks::started()) << "there are none";
}

}  // namespace
