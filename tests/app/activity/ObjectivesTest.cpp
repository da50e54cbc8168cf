// Lists of tasks: who keeps them, who may change them, and what people see of it.
#include "app/activity/conditions/TaskMemory.h"
#include "app/activity/controls/QueltControl.h"
#include "app/activity/guides/GuideTargets.h"
#include "app/activity/guides/QueltGuide.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/items/QueltItem.h"
#include "app/activity/objectives/ObjectivesHud.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/objectives/TaskWindow.h"
#include "app/interface/focus/ScreenBusy.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltNotices.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/moving/InTheWay.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/space/elements/QueltRecords.h"
#include "base/Text.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/interface/controls/Control.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/AsPhone.h"
#include "tests/support/app/Editing.h"
#include "tests/support/app/LearnersTest.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;
using Op = ObjectiveProgress::Op;
using State = ObjectiveView::State;

namespace {

// Follows lists of tasks from their stored text to what a user reads of them. The first tests work
// on plain values: a block is read, operations are applied to a progress, and a view is made of
// the two. The others furnish a room where object 11 carries the list; they complete tasks, move
// the user's body or send wishes as a guest, let time pass, and compare the news they heard with a
// short text such as ">a +a@1 ". The last ones look at the card, the banner and the windows of its
// makers. Text given to this helper has to be valid, as its result is used without a look.
ObjectiveBlock ReadBlock(const char* text) { return *Record::Read<ObjectiveBlock>(text, Record::Blocks); }

TEST(ObjectiveBlock, ReadsWhatIsStored) {
  // A null counts like a field that isn't there, so the defaults apply: one task at a time, for
  // each person alone, closed by a script.
  const ObjectiveBlock plain = ReadBlock(R"({"show":null,"tasks":[{"id":"t1","done":{"tasks":null}}]})");
  EXPECT_TRUE(plain.IsOneAtATime());
  EXPECT_FALSE(plain.IsShared());
  EXPECT_EQ(plain.tasks[0].done.kind, "script");
  EXPECT_TRUE(plain.tasks[0].guide.ByCondition());
  const ObjectiveBlock steps = ReadBlock(R"({"tasks":[{"id":"a","steps":[{"id":"b"},{"id":"c"}]},{"id":"d"}]})");
  // Steps count beside their tasks: a, b, c and d.
  EXPECT_EQ(steps.All().size(), 4u);
  EXPECT_EQ(steps.ParentOf("c")->id, "a");
  EXPECT_EQ(steps.ParentOf("a"), nullptr);
  EXPECT_NE(ObjectiveBlock::NewTaskId(), ObjectiveBlock::NewTaskId());
}

TEST(ObjectiveProgress, ATaskIsClosedOnce) {
  ObjectiveProgress progress;
  // Has to outlive the steps below, which only point to it.
  const TaskDef more{.id = "more"};
  // Applied in this order to one and the same progress, so each row depends on those above it. The
  // flag says whether the operation changed anything; a second Done, or a Missed after a Done,
  // must not, or news of it would go out twice.
  const struct {
    Op op;
    bool counts;
  } steps[]{{{.op = Op::Done, .task = "a", .at = 5}, true},
            {{.op = Op::Done, .task = "a", .at = 9}, false},
            {{.op = Op::Missed, .task = "a"}, false},
            {{.op = Op::Skip, .task = "b"}, true},
            {{.op = Op::Done, .task = "b"}, false},
            {{.op = Op::Done, .task = ""}, false},
            {{.op = Op::Since, .task = "c", .at = 3}, true},
            {{.op = Op::Since, .task = "c", .at = 4}, false},
            {{.op = Op::Finish, .at = 7}, true},
            {{.op = Op::Finish, .at = 8}, false},
            {{.op = Op::Add, .added = &more}, true},
            {{.op = Op::Add, .added = &more}, false},
            {{.op = Op::Add}, false},
            {{.op = "burn", .task = "d"}, false}};
  for (const auto& [op, counts] : steps) EXPECT_EQ(progress.Apply(op), counts) << op.op << " " << op.task;
  EXPECT_EQ(progress.finished, 0) << "an added task opens the list again";
  // Written and read again, as it is when it travels as the text of a player or a room.
  const ObjectiveProgress read = ObjectiveProgress::Read(progress.Write());
  EXPECT_EQ(read.done, progress.done);
  EXPECT_EQ(read.added.size(), 1u);
  // Damaged text gives a progress that hasn't begun, not an error.
  EXPECT_FALSE(ObjectiveProgress::Read("{broken").Started());
}

TEST(ObjectiveView, CountsStepsInPlaceOfTheirTask) {
  const ObjectiveBlock block =
      ReadBlock(R"({"tasks":[{"id":"a","steps":[{"id":"b"},{"id":"c"}]},{"id":"d"},{"id":"e","optional":true}]})");
  ObjectiveProgress progress;
  EXPECT_EQ(ObjectiveView(block, progress).Current(), nullptr) << "it hasn't started";
  // Set by hand, since no operation applied here starts the list, and without a start there is no
  // current task.
  progress.started = 1;
  const auto after = [&](const Op& op) {
    // Operations are applied to steps only, never to the task "a": its state has to follow from b
    // and c.
    progress.Apply(op);
    return ObjectiveView(block, progress);
  };
  ObjectiveView view = after({.op = Op::Done, .task = "b"});
  EXPECT_EQ(view.Current()->id, "c");
  EXPECT_EQ(view.StateOf(block.tasks[0]), State::Going);
  EXPECT_EQ(view.ShownNumber(), 1);
  view = after({.op = Op::Missed, .task = "c"});
  // With one step done and the other missed, the task as a whole is missed. It counts as closed,
  // so the number moves on to 2 while nothing counts as done.
  EXPECT_EQ(view.StateOf(block.tasks[0]), State::Missed);
  EXPECT_EQ(view.DoneCount(), 0);
  EXPECT_EQ(view.ShownNumber(), 2) << "the second one, though none is done";
  view = after({.op = Op::Done, .task = "d"});
  EXPECT_EQ(view.Current()->id, "e");
  // The optional task is the only one left, and it is still offered before the list ends.
  EXPECT_FALSE(view.AllDone()) << "one by one, people do or skip what is optional";
  EXPECT_TRUE(after({.op = Op::Skip, .task = "e"}).AllDone());
}

TEST(ObjectiveView, StepsShareTheTimeOfTheirTask) {
  const ObjectiveBlock block = ReadBlock(
      R"({"tasks":[{"id":"a","time":{"limit":60},"steps":[{"id":"b"},{"id":"c"},{"id":"d","time":{"limit":5}}]}]})");
  const ObjectiveProgress progress =
      ObjectiveProgress::Read(R"({"s":1,"d":{"b":20000},"c":{"b":10000,"c":20000,"d":30000}})");
  const ObjectiveView view(block, progress);
  // Step c has no limit, so that of its task applies, counted from when b began: 10000 + 60 * 1000
  // = 70000. Counted from its own beginning it would be 80000.
  EXPECT_EQ(view.EndOf(view.Timed(*view.Find("c"))), 70000) << "it runs from the first step on";
  // Step d began at 30000 and has 5 seconds of its own: 35000, well before the end of its task.
  EXPECT_EQ(view.EndOf(view.Timed(*view.Find("d"))), 35000) << "one may have its own";
}

// ---- in a room. The words "11" carry the list; this device decides, until somebody else does.

struct ObjectivesTest : LearnersTest {
  Ref<Node> me;
  std::string told;  // what counts, in order
  Object listener;   // ends before the room does
  Editing editing;

  // Listens before the list is given, or the news of its first task would be lost. That news is
  // already in told when this returns, so a first After brings ">a " for a list that goes one by
  // one. A failed assertion leaves only this method, not the test that called it.
  void Open(const std::string& block) {
    Enter();
    Furnish();
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
    // Each piece of news becomes a sign, the task's id, the actor if there is one, and a space:
    // "+a@1 " says that actor 1 did a, and "-c " that the time of c ran out by itself.
    const auto hear = [this](auto& event, const char* what) {
      event->Listen(&listener, [this, what](const QueltObjectives::News& news) {
        told += what + (news.task ? news.task->id : "") + (news.by ? "@" + std::to_string(news.by) : "") + " ";
      });
    };
    hear(QueltObjectives::TaskStarted, ">");
    hear(QueltObjectives::TaskDone, "+");
    hear(QueltObjectives::TaskMissed, "-");
    hear(QueltObjectives::ListDone, "end");
    hear(QueltObjectives::HintShown, "?");
    Give("11", R"({"objectives":)" + block + "}");
    ASSERT_EQ(QueltObjectives::Present().size(), 1u);
    stage.Run(0.5);
    CatchUp();
  }
  static void Give(const char* id, const std::string& blocks) { RuntimeMadeObject::WithId(id)->SetElementBlob(blocks); }
  // Gives this user a body in the room. Tests of tasks that are reached, or of metres that are
  // shown, need it; the others do without.
  void Appear(Vector3 place) {
    me = stage.Add("Me");
    me->SetPosition(place);
    me->Add<PlayerNetworkSetup>([](PlayerNetworkSetup& setup) { setup.mine = true; });
  }
  // Sends the wish as a guest's own device would, with nothing checked on the way, so the deciding
  // device alone says what is let through. The key names the progress that is meant: "ob.11" is
  // the room's, "ob.11.red" that of a team.
  void Ask(Guest& guest, const char* key, const char* op, const char* task) {
    const std::string wish = R"({"l":"11","k":")" + std::string(key) + R"(","op":")" + op + R"(","t":")" + task + "\"}";
    guest.client->post.Raise(70, RoomList{"objectives.op", wish}, Protocol::To::Master);
    CatchUp();
  }
  // Lets time pass, then hands over the news since the last call and empties the text. Each
  // comparison therefore sees only what is new, and a call whose result is dropped clears what
  // came before.
  std::string After(double seconds) {
    stage.Run(seconds);
    CatchUp();
    return std::exchange(told, "");
  }
  // Needs at least one list in the room, so it is of use only after Open.
  static QueltObjectives& List() { return *QueltObjectives::Present()[0]; }
  static std::string Me() { return "@" + std::to_string(Net::Me()->actor); }
};

TEST_F(ObjectivesTest, TheWayThatAHostShowsEndsWithItsTask) {
  Open(R"({"tasks":[{"id":"a","done":{"kind":"script"}},{"id":"b","done":{"kind":"script"}}]})");
  const auto shown = [] {
    return std::ranges::count_if(QueltGuide::Active(),
                                 [](const Ref<GuideHandle>& one) { return one && one->key == QueltGuide::Script; });
  };
  // The last argument ties this guide to task a of list 11. The next one has none, so completing
  // the task must leave it alone.
  QueltGuide::ShowFor("object:12", {QueltGuide::Beacon}, {Net::Me()}, "11/a");
  QueltGuide::ShowFor("object:13", {QueltGuide::Beacon}, {Net::Me()});
  After(0.5);
  EXPECT_EQ(shown(), 2);
  List().Complete("a");
  After(0.5);
  EXPECT_EQ(shown(), 1) << "that of a script stays";
}

// Order matters here, since each task begins only when the one before it is closed: first a place
// is reached, then somebody is talked to, then a time runs out.
TEST_F(ObjectivesTest, WhatOneDoesTicksOffOnesTasks) {
  Open(R"({"tasks":[
    {"id":"a","done":{"kind":"reach","target":"object:12","radius":5}},
    {"id":"b","done":{"kind":"talk","target":"7"}},
    {"id":"c","time":{"limit":0.5},"done":{"kind":"reach","target":"object:13"}}]})");
  EXPECT_EQ(After(0.1), ">a ");
  const Vector3 lamp = RuntimeMadeObject::WithId("12")->node().position();
  // Eight away from a place with a radius of five, so standing there does nothing.
  Appear(lamp + Right * -8);
  EXPECT_EQ(After(0.6), "");
  // Only three away, which is within the radius, but straight down.
  me->SetPosition(lamp + Up * -3);
  EXPECT_EQ(After(0.6), "") << "right below it is another floor";
  // Back to the start, and long enough to be seen there. Otherwise the next move would begin below
  // the lamp, and its path wouldn't be the one that is meant.
  me->SetPosition(lamp + Right * -8);
  After(0.6);
  // Neither end lies within five of the lamp, but the line between them passes right through it.
  me->SetPosition(lamp + Right * 8);
  EXPECT_EQ(After(0.6), "+a" + Me() + " >b ") << "somebody who runs passes it between two looks";
  TaskMemory::Note("talk", "7");
  EXPECT_TRUE(Until([&] { return told.ends_with("end "); })) << "the room's clock ticks by itself";
  // Task b carries who did it; c and the end of the list carry nobody, as only the clock closed
  // them.
  EXPECT_EQ(std::exchange(told, ""), "+b" + Me() + " >c -c end ");
  EXPECT_TRUE(List().Showing());
  EXPECT_FALSE(Net::Info(Net::Me(), "ob.11").empty()) << "it is theirs, and comes back with them";

  // Somebody adds a task in the editor: quick learners get it too.
  QueltRecords::Change(List(), [](ObjectiveBlock& block) { block.tasks.push_back({.id = "d"}); });
  // The list had ended, and the new task opens it again without a second round through a, b and c.
  EXPECT_EQ(After(0.6), ">d ");
  ASSERT_TRUE(List().View().Current());
  EXPECT_EQ(List().View().Current()->id, "d");
}

// Both tasks are fulfilled from the same spot, as the user stands at the centre of 3 and of 4.
// Only the card, opened by the first one, keeps the second from counting at once.
TEST_F(ObjectivesTest, WhoReadsWhatOpensAtOnePlaceDoesNotReachTheNextMeanwhile) {
  Open(R"({"show":"checklist","tasks":[{"id":"a","done":{"kind":"reach","target":"object:12","radius":3}},
    {"id":"b","done":{"kind":"reach","target":"object:12","radius":4}}]})");
  const Own<CreatorModal> card = CreatorUI::MakeModal("Card", {}, 400, 0);
  card->InPlay();
  QueltObjectives::TaskDone->Listen(Action<const QueltObjectives::News&>([&](auto&) { card->Show(true); }));
  Appear(RuntimeMadeObject::WithId("12")->node().position());
  EXPECT_TRUE(Until([&] { return told.find("+a") != told.npos; }));
  // Far longer than the looks at a place are apart, so b would have counted by now if the card
  // didn't hold it back.
  After(3);
  EXPECT_TRUE(List().View().Current()) << "the other one is still open";
  card->Show(false);
  EXPECT_TRUE(Until([&] { return told.find("+b") != told.npos; }));
}

TEST_F(ObjectivesTest, ControlsAreUsedWithWhatATaskNames) {
  Open(R"({"tasks":[{"id":"a","done":{"kind":"use","target":"12"}},
    {"id":"b","done":{"kind":"use","target":"12","item":"item_key"}},
    {"id":"c","done":{"kind":"use","target":"12","extra":"on"}}]})");
  // Gives object 12 a new control, makes sure that this alone counts for nothing, presses it and
  // returns the news that follows.
  const auto use = [&](const char* control) {
    Give("12", control);
    EXPECT_EQ(After(0.3), "");
    QueltControl::Present()[0]->Pressed();
    return After(0.6);
  };
  EXPECT_EQ(After(0.1), ">a ");
  EXPECT_EQ(use(R"({"control":{}})"), "+a" + Me() + " >b ");
  ItemUnit key;
  key.type = "item_key";
  ASSERT_TRUE(QueltBag::Hold(key));
  // The key is in the hand by now, but the task counts only a control that takes it.
  EXPECT_EQ(use(R"({"control":{}})"), "") << "it didn't ask for the key";
  EXPECT_EQ(use(R"({"control":{"use":{"item":"item_key"}}})"), "+b" + Me() + " >c ");
  // The switch begins at its first state, so one press turns it from Off to On, the state that the
  // task waits for.
  EXPECT_EQ(use(R"({"control":{"kind":"switch","states":[{"name":"Off"},{"name":"On"}]}})"), "+c" + Me() + " end ");
}

// Some things can only be taken while somebody is asked for them.
TEST_F(ObjectivesTest, ATaskAsksForWhatItsPlaceOrItsLockTakes) {
  Open(R"({"tasks":[{"id":"a","done":{"kind":"use","target":"12"}},{"id":"b","done":{"kind":"put","target":"12"}},
                    {"id":"c","done":{"kind":"reach","target":"object:12"}}]})");
  ItemUnit key;
  key.type = "item_key";
  // The same object both uses up the key and takes it as a thing put down, so the answer below can
  // change only with the task.
  Give("12", R"({"control":{"use":{"item":"item_key"}},"dropSpot":{"accepts":{"types":["item_key"]}}})");
  // During a and b the key is wanted, by the lock and then by the place. Task c only has to be
  // reached, so it isn't, though the object still accepts it.
  for (const auto& [task, isAsked] : {std::pair("a", true), std::pair("b", true), std::pair("c", false)}) {
    After(0.6);
    EXPECT_EQ((*QueltItem::Asked)(key), isAsked) << task;
    List().Complete(task);
  }
}

TEST_F(ObjectivesTest, TheThingOfATaskStaysInTheViewBeforeAnythingLeadsThere) {
  Open(R"({"tasks":[{"id":"a","done":{"kind":"use","target":"12"}},{"id":"b"}]})");
  // Collects what everybody who listens adds to the list, so an empty one means that nothing has
  // to be kept in view.
  const auto feet = [] {
    std::vector<Vector3> all;
    (*InTheWay::FeetAsked)(all);
    return all;
  };
  ASSERT_EQ(feet().size(), 1u);
  EXPECT_LT(Distance(feet()[0], GuideTargets::Resolve("object:12")->position), 0.01f);
  // The next task names no thing, so the place must be gone and not stay with the last one.
  List().Complete("a");
  After(0.5);
  EXPECT_TRUE(feet().empty());
}

TEST_F(ObjectivesTest, ATaskIsDoneWithItsSteps) {
  Open(R"({"tasks":[{"id":"a","steps":[{"id":"b"},{"id":"c"}]},
    {"id":"d","done":{"kind":"tasks","tasks":["11/a","11/deleted"]}},{"id":"e","steps":[{"id":"f"},{"id":"g"}]}]})");
  EXPECT_EQ(After(0.1), ">b ");
  List().Complete("b");
  EXPECT_EQ(After(0.6), "+b" + Me() + " >c ");
  List().Complete("c");
  // All in one go: the last step closes a, which is what d waits for. The other task that d names
  // was deleted, and it must not wait for that forever.
  EXPECT_EQ(After(1), "+c" + Me() + " +a" + Me() + " >d +d" + Me() + " >f ") << "another task waited for it";
  // Completing the task closes its open steps first, f and then g, and only then e. No ">g" comes
  // in between, as nobody gets to do it.
  QueltObjectives::CompleteFor("11/e", std::nullopt);  // as a script does
  EXPECT_EQ(After(1), "+f" + Me() + " +g" + Me() + " +e" + Me() + " end ");
}

TEST_F(ObjectivesTest, ATaskWithoutAnIdHoldsNobodyUp) {
  // The first task can't be noted as done or missed, since progress is kept by id. It is passed
  // over without any news, and b runs out as usual.
  Open(R"({"show":"checklist","tasks":[{"time":{"limit":0.01}},{"id":"b","time":{"limit":0.01}}]})");
  EXPECT_TRUE(Until([&] { return told == "-b "; })) << told;
}

TEST_F(ObjectivesTest, OnlyWhoBelongsToItChangesASharedList) {
  // A checklist has all its tasks open at once, so none of them is announced with ">".
  Open(R"({"scope":"room","show":"checklist","tasks":[{"id":"a"},{"id":"b"},{"id":"c","optional":true}]})");
  Guest& lena = Come("lena");
  const std::string her = "@" + std::to_string(lena.actor());
  EXPECT_EQ(After(0.1), "");
  // Refused one by one: to end the list, to do a task that isn't in it, to skip one that isn't
  // optional, to write for a team in a list of the room, and to use a key that isn't one of a
  // list.
  Ask(lena, "ob.11", "finish", "");
  Ask(lena, "ob.11", "done", "moon");
  Ask(lena, "ob.11", "skip", "a");
  Ask(lena, "ob.11.red", "done", "a");
  Ask(lena, "zo.11", "done", "a");
  EXPECT_EQ(std::exchange(told, ""), "") << "these aren't hers to ask";
  Ask(lena, "ob.11", "done", "a");
  // The same wish again, as when a guest presses twice; the news below has it once.
  Ask(lena, "ob.11", "done", "a");
  // Allowed, because c is optional. None of the events that are heard tells of it, but it does
  // count towards the end of the list.
  Ask(lena, "ob.11", "skip", "c");
  EXPECT_EQ(std::exchange(told, ""), "+a" + her + " ");
  List().Complete("b");
  EXPECT_EQ(After(0.1), "+b" + Me() + " end" + Me() + " ") << "whoever did the last one ended it";
  EXPECT_EQ(List().Progress().who.at("a"), lena.actor());
}

TEST_F(ObjectivesTest, TheDecidingDeviceKeepsTheTimeOfAllTeamsWhileItsUserEdits) {
  // This device belongs to no team yet, so the time of the red team is nothing that its own list
  // would show.
  Open(R"({"scope":"team","tasks":[{"id":"a","time":{"limit":0.5}},{"id":"b"}]})");
  Give("13", R"({"players":{"teams":[{"id":"red"}]}})");
  Guest& lena = Come("lena");
  After(0.1);
  Net::SetInfo(Net::Find(lena.actor()), "tm", "red");
  CatchUp();
  // While somebody edits, the list doesn't play for them; the clock of the others has to go on.
  editing = true;
  Ask(lena, "ob.11.red", "start", "");
  // Read straight from the room: List().Progress() is that of this user's own team, not of the red
  // one.
  const auto reds = [] { return ObjectiveProgress::Read(Net::RoomInfo("ob.11.red")); };
  // After half a second a is missed and b begins, without anybody's device but this one deciding
  // it.
  EXPECT_TRUE(Until([&] { return reds().since.contains("b"); }));
  EXPECT_TRUE(reds().missed.contains("a"));
  editing = false;
  After(0.5);

  // Who changes to that team isn't told what it has done.
  Net::SetInfo(Net::Me(), "tm", "red");
  EXPECT_EQ(After(0.5), "");
  EXPECT_TRUE(List().Progress().missed.contains("a"));
}

// Whoever has to pay for it pays once, however many see it and however often they come back.
TEST_F(ObjectivesTest, AHintIsGivenOnce) {
  const std::string tasks = R"("tasks":[{"id":"a","hint":{"after":0.3,"text":{"en":"Look up"}}},{"id":"b"}])";
  // Shared, and started by a script, so the hint can't come before both people are there and the
  // listener below is set.
  Open(R"({"scope":"room","starts":"script",)" + tasks + "}");
  Guest& lena = Come("lena");
  std::vector<int32_t> whose;
  // Notes each person that the hint is for, so somebody who gets it twice stands in the list
  // twice.
  QueltObjectives::HintShown->Listen(Action<const QueltObjectives::News&>([&whose](const QueltObjectives::News& news) {
    for (const RoomPlayer* player : news.people) whose.push_back(player->actor);
  }));
  QueltObjectives::StartFor("11", std::nullopt);
  EXPECT_TRUE(Until([&] { return !whose.empty(); }));
  // More than three times the hint's delay, so that a second one would have come by now.
  After(1);
  EXPECT_EQ(whose, (std::vector<int32_t>{Net::Me()->actor, lena.actor()}));
  EXPECT_TRUE(List().HintSeen(*List().View().Find("a")));

  // Somebody who comes back with a list of their own.
  Give("11", R"({"objectives":{)" + tasks + "}}");
  EXPECT_TRUE(Until([&] { return told.find("?a") != std::string::npos; })) << told;
  // Takes the list away from the object. When it is given back, the progress that was kept with
  // the person is found again, and the hint counts as seen without being told.
  Give("11", "{}");
  After(0.5);
  Give("11", R"({"objectives":{)" + tasks + "}}");
  EXPECT_EQ(After(1), "");
  EXPECT_TRUE(List().HintSeen(*List().View().Find("a")));
}

TEST_F(ObjectivesTest, EachSessionHearsThatATaskTakesLong) {
  using Quelt::UI::QueltToasts;
  *QueltNotices::WantsAll = [] { return true; };
  // A limit that is only noted: the task stays open when it is over, and a notice says so.
  Open(R"({"tasks":[{"id":"a","title":{"en":"Hurry"},"time":{"limit":0.3,"then":"noted"}}]})");
  // Looks at the words on the screen, not at the news, and hides the fixture's text of the same
  // name.
  const auto told = [&] {
    return stage.Has("QueltToasts") &&
           std::ranges::any_of(stage.Find("QueltToasts").AllBelow<Label>(false),
                               [](const Label* label) { return label->text().find("Hurry") != std::string::npos; });
  };
  ASSERT_TRUE(Until(told));
  QueltToasts::DismissAll();
  // The first notice has to be gone, or the wait below would find it and end at once.
  ASSERT_TRUE(Until([&] { return !told(); }));
  Net::SetInfo(Net::Me(), "ob.11", {});  // as the next session begins
  EXPECT_TRUE(Until(told));
}

TEST_F(ObjectivesTest, AListForEverybodyAlsoStartsForWhoComesLater) {
  // Nothing begins by itself here, which the empty news after a second shows.
  Open(R"({"starts":"script","tasks":[{"id":"a"}]})");
  EXPECT_EQ(After(1), "");
  QueltObjectives::StartFor("11", std::nullopt);
  // The start is kept with the room and not only with those present, so that somebody who comes
  // later finds it.
  EXPECT_EQ(Net::RoomInfo("os.11"), "1");
  EXPECT_EQ(After(0.5), ">a ");
  Net::SetInfo(Net::Me(), "ob.11", {});  // as somebody new has it
  // With the progress cleared, only the room's mark is left to start the list again, and it does.
  EXPECT_EQ(After(4), ">a ");
}

TEST_F(ObjectivesTest, AStatueThatCarriesAListStaysInPlay) {
  Open(R"({"tasks":[{"id":"a"}]})");
  // Object 11 is words that do nothing but carry the list; a thing such as 12, which people see
  // for itself, must not vanish because it carries one as well.
  EXPECT_EQ(Presence::Of(List().node()), Presence::Away) << "words of its own are for its makers";
  Give("12", R"({"objectives":{"tasks":[{"id":"a"}]}})");
  stage.Run(0.5);
  EXPECT_EQ(Presence::Of(RuntimeMadeObject::WithId("12")->node()), Presence::Here);
}

TEST_F(ObjectivesTest, OneWhoWalksCanPressSkip) {
  Open(R"({"tasks":[{"id":"a","optional":true,"done":{"kind":"reach","target":"object:12"}},{"id":"b"}]})");
  Appear({-20, 0, 0});
  // Clears the news of the first task too, so that only what follows the skip is left to compare.
  After(20);  // until a line is left of it
  stage.Click(Quelt::UI::ScreenPlaces::Task()->node());
  After(1);
  // Held as a Ref, so that it turns empty if the card is built again. Had the button been replaced
  // while the user walks, a press begun on it would be lost.
  const Ref<Node> skip(stage.Find("Skip"));
  ASSERT_TRUE(skip);
  const Label& away = *stage.Find("Away").Below<Label>();
  const std::string far = away.text();
  me->SetPosition({-10, 0, 0});
  After(1);
  // The distance changes within the same card: half the way in x is gone.
  EXPECT_NE(away.text(), far);
  ASSERT_TRUE(skip) << "the card isn't built anew with every step";
  skip->Get<Button>()->Press();
  // No "+a" comes, since a skipped task isn't a done one; the next simply begins.
  EXPECT_EQ(After(0.5), ">b ");
}

// Some places are reached only on the spot: until then, one reads how far it is. The thing to which its makers led
// people was deleted.
TEST_F(ObjectivesTest, MetresAreReadUntilTheTaskIsDone) {
  // The guide's target can't be found, so the distance has to come from the place that the task
  // itself names.
  Open(R"({"tasks":[{"id":"a","done":{"kind":"reach","target":"object:12","radius":0.7},
                     "guide":{"target":"object:deleted"}},{"id":"b"}]})");
  const Vector3 lamp = RuntimeMadeObject::WithId("12")->node().position();
  // Outside the radius of 0.7, so the task is still open, yet close enough that a guide might
  // count it as reached.
  Appear(lamp + Right * -1.2f);
  After(8);
  EXPECT_EQ(stage.Shown("Away").Below<Label>()->text(), "1 m");
}

// The news of it wait for a free screen; the card doesn't, or it would ask for what is done already.
TEST_F(ObjectivesTest, TheCardSaysWhatToDoNowWhileATalkHasTheScreen) {
  Open(R"({"tasks":[{"id":"a","title":{"en":"First"}},{"id":"b","title":{"en":"Second"}}]})");
  // A second list, which waits for a script. Until it is started, the card belongs to the first
  // one.
  Give("12", R"({"objectives":{"starts":"script","tasks":[{"id":"c","title":{"en":"Third"}}]}})");
  // Long enough for the banner of the first task to be over and for the card to stand.
  After(8);
  const auto card = [&] { return stage.Find("TaskHead/Title").Get<Label>()->text(); };
  ASSERT_EQ(card(), "First");
  // From now on the screen counts as taken, and nothing in this test frees it again. Whatever the
  // card says after this, it says without a banner before it.
  ScreenBusy::With->Add([] { return true; });
  List().Complete("a");
  After(1);
  EXPECT_EQ(card(), "Second");
  List().Complete("b");
  // The first list has ended, so the card has to pass to the task of the other one, again while
  // the screen is taken.
  QueltObjectives::StartFor("12", {});
  After(1);
  EXPECT_EQ(card(), "Third");
}

TEST_F(ObjectivesTest, TheBannerBringsANewTaskToTheCard) {
  Open(R"({"tasks":[{"id":"a","title":{"en":"First"}},{"id":"b","title":{"en":"Second"}}]})");
  After(8);
  // The body can stand in the tree and still be off the stage, so this is asked besides whether a
  // title is there.
  const auto isAway = [&] { return stage.Find("Objectives/Body").Get<Box>()->offstage(); };
  EXPECT_FALSE(isAway());
  List().Complete("a");
  stage.Run(1);
  EXPECT_FALSE(stage.Has("TaskHead/Title")) << "nobody reads it twice";
  EXPECT_TRUE(isAway()) << "without its task, the card says nothing";
  // By then the banner is over, and the card comes back with the task that it brought.
  After(4);
  EXPECT_FALSE(isAway());
  EXPECT_EQ(stage.Find("TaskHead/Title").Get<Label>()->text(), "Second");
}

TEST_F(ObjectivesTest, ABannerThatWouldHideASignLeavesTheNewTaskToTheCard) {
  Open(R"({"tasks":[{"id":"a","title":{"en":"First"}},{"id":"b","title":{"en":"Second"}}]})");
  After(8);
  const Vector2 screen = Screen::Size();
  // Low and a little right of the middle, where the banner would lie over it. Placed by the size
  // of the screen, so it is in the way on any of them.
  const Rect sign{screen.x / 2 + 60, screen.y * 0.8f, 200, 50};
  Quelt::UI::WordsInRoom::Asked->Listen(
      Action<std::vector<Rect>&>([&](std::vector<Rect>& words) { words.push_back(sign); }));
  // Time for the sign to be noticed before the news comes.
  stage.Run(0.5);
  List().Complete("a");
  stage.Run(1);
  EXPECT_FALSE(stage.Has("News/News"));
  EXPECT_EQ(stage.Find("TaskHead/Title").Get<Label>()->text(), "Second");
}

TEST_F(ObjectivesTest, WhileSomebodyTalksTheCardNamesTheNewTaskAtOnce) {
  Open(R"({"tasks":[{"id":"a","title":{"en":"First"}},{"id":"b","title":{"en":"Second"}}]})");
  After(8);
  Quelt::UI::ScreenPlaces::Add(Quelt::UI::ScreenPlace::Conversation, "Line");
  stage.Run(0.5);
  List().Complete("a");
  // Much too short for a banner to come and go: the short line has to change by itself, without
  // waiting for one.
  stage.Run(0.2);
  EXPECT_FALSE(stage.Find("Objectives/Short").Get<Box>()->offstage()) << "its banner waits for the end of the talk";
  EXPECT_EQ(stage.Shown("Short/Words").Get<Label>()->text(), "Second");
}

TEST_F(ObjectivesTest, WithTheEndOfASessionComesNoBanner) {
  Open(R"({"tasks":[{"id":"a","title":{"en":"First"}},{"id":"b"}]})");
  After(8);
  List().Complete("a");
  After(8);
  // Clearing the progress makes the first task current again, which looks like a new task but is
  // only a fresh start.
  Net::SetInfo(Net::Me(), "ob.11", {});  // as the next session begins
  bool banner = false;
  EXPECT_TRUE(Until([&] {
    // Looked for at each turn of the wait and remembered, since a banner could have come and gone
    // before the card has its title.
    banner = banner || stage.Has("News/News");
    return stage.Has("TaskHead/Title") && stage.Find("TaskHead/Title").Get<Label>()->text() == "First";
  }));
  EXPECT_FALSE(banner) << "the card says it";
}

// The banner and the card stand side by side.
TEST_F(ObjectivesTest, ANewTaskIsNeverReadTwiceAtOnce) {
  Open(R"({"tasks":[{"id":"a"},{"id":"b","title":{"en":"Second"}},{"id":"c","title":{"en":"Third"}}]})");
  After(8);
  bool busy = false;
  ScreenBusy::With->Add([&] { return busy; });
  const auto told = [&](const char* task) {
    // Counts the words wherever they stand among the places of the screen, so banner and card
    // together make two.
    return std::ranges::count_if(stage.Find("ScreenPlaces").AllBelow<Label>(false),
                                 [&](const Label* words) { return words->text() == task; });
  };
  // Follows six seconds frame by frame. The task may be nowhere for fewer than 50 frames in a row,
  // as one place hands it to the other, and must not stand in two at once. Returns whether a
  // banner came.
  const auto watch = [&](const char* task) {
    bool comes = false;
    for (int frame = 0, missing = 0; frame < 360; ++frame) {
      stage.Frame();
      missing = told(task) ? 0 : missing + 1;
      EXPECT_LT(missing, 50) << task << " after " << frame << " frames";
      EXPECT_LE(told(task), 1) << task << " after " << frame << " frames";
      comes = comes || told("NEW TASK");
    }
    EXPECT_EQ(told(task), 1);
    return comes;
  };
  // While this lasts, all that belongs to play is hidden, the card as well, so nobody can have
  // read the second task when it ends.
  std::optional<Quiet> film(Quelt::UI::ScreenPlaces::AllOfPlay);
  busy = true;
  List().Complete("a");
  After(3);
  film.reset();
  busy = false;
  EXPECT_TRUE(watch("Second"));

  // The same wait without the film: the card stayed visible and showed the third task, so a banner
  // would only repeat it.
  busy = true;  // with a talk, which leaves the card in sight
  List().Complete("b");
  After(3);
  busy = false;
  EXPECT_FALSE(watch("Third")) << "one has read it";
}

TEST_F(ObjectivesTest, AHintThatTheCardShowsIsNoNoticeAsWell) {
  Open(R"({"tasks":[{"id":"a","hint":{"after":0.3,"text":{"en":"Look up"}}}]})");
  // Waits for the hint wherever it appears first. If only the card were waited for, a notice in
  // its place would end in a timeout that doesn't say why.
  EXPECT_TRUE(Until([&] { return stage.Has("Task/Hint") || stage.Has("QueltToasts/Stack/Toast"); }));
  EXPECT_FALSE(stage.Has("QueltToasts/Stack/Toast"));
}

TEST_F(ObjectivesTest, OfATaskThatHasBeenReadALineIsLeftUntilOnePressesItOrTheNextComes) {
  Open(R"({"tasks":[{"id":"a","title":{"en":"Stand on the lie"},"detail":{"en":"Hugo says three things."}},
                    {"id":"b"}]})");
  const auto card = [] { return Quelt::UI::ScreenPlaces::Task(); };
  const auto isOpen = [&] { return card() && !card()->IsShort(); };
  After(8);
  EXPECT_TRUE(isOpen());
  // With the eight seconds before, the card has been open long enough to be read, and folds to one
  // line.
  After(15);
  ASSERT_FALSE(isOpen());
  EXPECT_EQ(stage.Shown("Short/Figure").Get<Label>()->text(), "Task 1 / 2");
  stage.Click(card()->node());
  // More than the time after which it folded by itself: a card that somebody opened stays until
  // they press it again.
  After(40);
  EXPECT_TRUE(isOpen()) << "some read it again, or to others";
  stage.Click(card()->node());
  After(1);
  EXPECT_FALSE(isOpen());
  List().Complete("a");
  // A new task opens it even though the user had just closed it.
  EXPECT_TRUE(Until(isOpen));
}

// It has no room for the whole card.
TEST_F(ObjectivesTest, OnAPhoneTheCardOpensForWhatIsNewAndWheneverOnePressesIt) {
  AsPhone(stage);
  Open(R"({"tasks":[{"id":"a","detail":{"en":"It lies on a white plate."}},{"id":"b","title":{"en":"Second"}}]})");
  const auto card = [] { return Quelt::UI::ScreenPlaces::Task(); };
  const auto isOpen = [&] { return card() && !card()->IsShort(); };
  // The foot leads to the whole list. It is left out when the card opens by itself and is there
  // when somebody opens it.
  const auto leadsToAll = [&] { return card()->body().Child("Foot")->active(); };
  EXPECT_TRUE(Until(isOpen));
  EXPECT_FALSE(leadsToAll()) << "it is low, and hides fewer heads";
  EXPECT_TRUE(Until([&] { return !isOpen(); })) << "it has been read";
  stage.Click(card()->node());
  // Again longer than it stays by itself, so it is the press that keeps it open.
  After(20);
  EXPECT_TRUE(isOpen()) << "some read it again, or to others";
  EXPECT_TRUE(leadsToAll());
  stage.Click(card()->node());
  After(1);
  EXPECT_FALSE(isOpen());
  List().Complete("a");
  EXPECT_TRUE(Until(isOpen));
  EXPECT_FALSE(stage.Has("News/News")) << "the card says it";
}

TEST_F(ObjectivesTest, OnAPhoneTheCardOpensWithAllThatItSays) {
  AsPhone(stage);
  Open(R"({"tasks":[{"id":"a","detail":{"en":"Stand below it.\n\nVera waits."}}]})");
  EXPECT_TRUE(Until([] { return !Quelt::UI::ScreenPlaces::Task()->IsShort(); }));
  std::string words;
  const Node* detail = Quelt::UI::ScreenPlaces::Task()->body().Child("Task/Detail");
  // Each paragraph has its own label. One that is there but switched off adds nothing, so a
  // paragraph that is still hidden would be missing from the text.
  for (const Label* one : detail->AllBelow<Label>()) words += one->node().active() ? "[" + one->text() + "]" : "";
  EXPECT_EQ(words, "[Stand below it.][Vera waits.]");
}

TEST_F(ObjectivesTest, ItsMakersSeeAChangeAtOnceInTheSameRow) {
  Open(R"({"tasks":[{"id":"a","title":{"en":"First"}},{"id":"b"}]})");
  editing = true;
  QueltInspectorTabs::chosen = [] { return RuntimeMadeObject::WithId("11"); };
  stage.Run(0.5);
  QueltInspectorTabs::Open(QueltObjectives::Kind);
  stage.Run(0.5);
  // A Ref to the row itself: it would be empty after the change if the whole list were built anew,
  // and makers would lose their place in it.
  const Ref<Node> row(stage.Find("Task_a"));
  const auto title = [&] { return row->Child("Lines")->Below<Label>()->text(); };
  ASSERT_EQ(title(), "First");
  // Changes the record, not the field in the window, as when the change comes from elsewhere.
  QueltRecords::Change(List(), [](ObjectiveBlock& block) { block.tasks[0].title.Set("Now this"); });
  CatchUp();
  ASSERT_TRUE(row);
  EXPECT_EQ(title(), "Now this");
}

TEST_F(ObjectivesTest, ItsMakersChooseWhatATaskWaitsFor) {
  Open(R"({"tasks":[{"id":"a","done":{"kind":"use","item":"tag:metal"}}]})");
  // The only object with a control, so it is the first thing offered in the list below.
  Give("12", R"({"control":{}})");
  editing = true;
  TaskWindow::Open(List(), "a");
  stage.Run(0.5);
  // Reads the block afresh with each call and returns a copy, since a change in the window would
  // leave an older one behind.
  const auto task = [] { return List().block().tasks[0]; };
  stage.Click(*stage.Shown("Fields").Find("PickField"));
  stage.Run(0.3);
  stage.Click("CreatorPick/Panel/Options/Viewport/Content/Option");
  stage.Run(0.3);
  EXPECT_EQ(task().done.Target(), "12");
  // Nobody typed a title, so it is made from what was chosen, in each language and not only in
  // that of the maker.
  EXPECT_EQ(task().title.In("en").substr(0, 4), "Use ") << task().title.In("en");
  EXPECT_EQ(task().title.In("fr").substr(0, 9), "Utiliser ") << "learners may read it in another language";
  // The title that is typed and the button that is pressed next both count.
  auto* title = stage.Shown("QueltObjectiveTask/Card").Find("Page")->Below<TextField>();
  stage.Click(*title->viewport()->node().parent());
  // Typing then takes the place of the title that was made, instead of being added to it.
  title->SelectAll();
  stage.Type("Ring the bell");
  // A click at a point of the screen, with the field still being typed into. Leaving the field
  // saves the title; if the window were built anew for that, the button would be gone before its
  // press counted.
  stage.ClickAt(Stage::Aim(*stage.Shown("Conditions").Find("Choice0")));
  stage.Run(0.3);
  EXPECT_EQ(task().title.Get("en"), "Ring the bell");
  EXPECT_NE(task().done.kind, "use");
  // The item belonged to the kind before. Had it stayed, the task would wait for something that no
  // field of the window shows.
  EXPECT_EQ(task().done.Item(), "") << "nobody has asked for metal there";
}

// Some need more fields than others.
TEST_F(ObjectivesTest, TheKindsOfATaskStayBelowThePointer) {
  Open(R"({"tasks":[{"id":"a"}]})");
  editing = true;
  TaskWindow::Open(List(), "a");
  stage.Run(0.5);
  // Each press changes how many fields there are. Choice4 comes twice, after different kinds,
  // since the room that the fields need depends on what was there before.
  for (const char* kind : {"Choice4", "Choice7", "Choice2", "Choice4", "Choice0"}) {
    // Corner 1 is the upper left one. Only its height matters: if the window grew about its
    // middle, the button would slip from under the pointer.
    const auto top = [&] { return stage.Shown("Conditions").Find(kind)->Get<Box>()->Corners()[1].y; };
    const float before = top();
    stage.ClickAt(Stage::Aim(*stage.Shown("Conditions").Find(kind)));
    stage.Run(0.3);
    EXPECT_NEAR(top(), before, 1) << kind;
  }
}

TEST_F(ObjectivesTest, OnASmallScreenOneSeesWhatIsToBeChosenNextForATask) {
  // Set before the window opens, so that it is laid out for the small height from the start.
  Screen::Set({1280, 480});
  Open(R"({"tasks":[{"id":"a"}]})");
  editing = true;
  TaskWindow::Open(List(), "a");
  stage.Run(0.5);
  stage.Click(*stage.Shown("Conditions").Find("Choice2"));
  stage.Run(0.3);
  const Box& fields = *stage.Shown("Fields").Get<Box>();
  // Heights count upwards, so at least 40 of the fields must show above the top of the footer
  // after a kind is chosen.
  EXPECT_GE(fields.Corners()[1].y - 40, stage.Shown("QueltObjectiveTask/Card/Footer").Get<Box>()->Corners()[1].y);
}

// A task with steps is done with them: it has no condition or hint of its own.
TEST_F(ObjectivesTest, ItsMakersSetWhatCounts) {
  Open(R"({"tasks":[{"id":"a","steps":[{"id":"b"}]}]})");
  editing = true;
  for (const char* id : {"a", "b"}) {
    TaskWindow::Open(List(), id);
    stage.Run(0.5);
    std::string all;
    // One label to a line, so that a heading can be looked for as a whole line and isn't found
    // inside a longer text.
    for (const Label* label : stage.Shown("QueltObjectiveTask/Card").AllBelow<Label>()) all += label->text() + "\n";
    for (const char* key : {"objectives.window.done", "objectives.window.hint", "objectives.window.time"}) {
      const std::string heading = Text::Upper(Quelt::UI::QueltLoc::Get(key));
      // The step has all three headings. Its task has only that of the time, because a limit may
      // be shared by all its steps.
      const bool has = id[0] == 'b' || std::string_view(key).ends_with("time");
      EXPECT_EQ(all.find("\n" + heading + "\n") != std::string::npos, has) << id << " " << heading << all;
    }
  }
}

TEST_F(ObjectivesTest, ATasksTimeEndsItsSteps) {
  Open(R"({"tasks":[{"id":"a","time":{"limit":0.01},"steps":[{"id":"b"},{"id":"c"}]}]})");
  EXPECT_TRUE(Until([&] { return told.ends_with("end "); }));
  // Only the task has a limit, and each step falls to it in turn: b begins and is missed, then c,
  // then the task itself, and with it the list.
  EXPECT_EQ(told, ">b -b >c -c -a end ");
}

TEST(ObjectivesHud, SaysHowLongItTook) {
  // Parts of a second are cut off, not rounded: 75.999 seconds are 1:15. Hours appear only when
  // there are any, and a negative time, as from clocks that differ, counts as none.
  EXPECT_EQ(ObjectivesHud::Duration(75'999), "1:15");
  EXPECT_EQ(ObjectivesHud::Duration(3'723'000), "1:02:03");
  EXPECT_EQ(ObjectivesHud::Duration(-5), "0:00");
}

}  // namespace
