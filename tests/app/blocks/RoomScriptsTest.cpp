// Several programs in one room: each does what the others do, whoever dies, comes or comes back.
#include "app/activity/controls/QueltControl.h"
#include "app/activity/dialogues/DialogueMemory.h"
#include "app/activity/documents/DocPages.h"
#include "app/activity/documents/QueltDocs.h"
#include "app/activity/quizzes/results/QuizMemory.h"
#include "app/backend/session/TPSaver.h"
#include "app/blocks/language/MessagesManager.h"
#include "app/blocks/pages/AutoSaveManager.h"
#include "app/network/FixedViews.h"
#include "app/network/Multiplayer.h"
#include "base/data/GZip.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/ScriptsTest.h"
#include "tests/support/app/SpaceScripts.h"

namespace {

// The tests compare two views of one page: the variables in this program, and the answers of other
// programs that are asked in words. A value counts as shared when both give the same.
struct RoomScripts : ScriptsTest {
  // A set-up that happens once, and something that goes on for ever.
  static UnifiedPageDocument Clockwork() {
    UnifiedPageDocument page;
    page.PageId = page.PageName = "Clockwork";
    page.SceneId = std::to_string(TheScene);
    page.Version = 2;
    // One counter for each question: setups above 1 means that the script began anew, ticks that
    // stand still mean that it has stopped, and clicks are changed by the tests alone.
    page.Variables = {{"setups", "int", "0"}, {"ticks", "int", "0"}, {"clicks", "int", "0"}};
    // The loop never ends, so whatever follows it would not be reached. The set-up is therefore
    // counted before it.
    page.Roots = {
        AtStart({CountUp("setups"), Block("control_forever", {},
                                          {{Block("control_wait_seconds", {{"seconds", 0.1}}), CountUp("ticks")}})})};
    return page;
  }
  // Page and variable are dereferenced unchecked, so the page must have been loaded here. The
  // reference is to the variable itself, and Add or Set on it is a real change.
  Variable& Here(const char* key) {
    return *PageManager::Instance->GetPage("Clockwork")->VariablesManager->GetVariableByKey(key);
  }
  // Until both have the same, and it is that.
  void Agree(OtherDevice& other, const char* key, int value) {
    // Both sides are read in the same try, so a moment at which only one of them has the value
    // isn't enough. The other device answers in text, hence the conversion.
    EXPECT_TRUE(Until([&] {
      return Here(key).Int() == value && There(other, std::string("value ") + key) == std::to_string(value);
    })) << key
        << " is " << Here(key).Int() << " here and " << There(other, std::string("value ") + key) << " there";
  }
  void GoesOn() {
    // At least four more ticks are asked for, from 10 to 14 for example, so that a single late one
    // isn't taken for a script that goes on.
    int ticks = Here("ticks").Int();
    EXPECT_TRUE(Until([&] { return Here("ticks").Int() > ticks + 3; })) << ticks;
  }
};

TEST_F(RoomScripts, GoOnWhenTheMasterIsKilled) {
  Keep(Clockwork());
  OtherDevice jonas(backend.service, "jonas", SceneNumber), nora(backend.service, "nora", SceneNumber);
  // Whoever enters first is the master, so jonas has to come before this program does. The check
  // after GoesOn makes sure of it.
  There(jonas, "enter");
  EnterScripts();
  There(nora, "enter");
  GoesOn();
  EXPECT_FALSE(Multiplayer::Client().IsMaster());
  // What is done at that very moment counts, and counts once.
  for (int i = 0; i < 60; ++i) {
    Here("clicks").Add(1);
    // The 31st click has been added but no frame has run since, so the master dies with a change
    // still on its way.
    if (i == 30) jonas.Kill();
    stage.Frame();
    usleep(300);
    // Checked after each frame, as a value that fell back for a moment and recovered would not
    // show at the end.
    EXPECT_EQ(Here("clicks").Int(), i + 1) << "older values of the master undo nothing";
  }
  // Either of the two who are left may become the master, so both are asked.
  ASSERT_TRUE(Until([&] { return Multiplayer::Client().IsMaster() || There(nora, "master") == "yes"; }));
  Agree(nora, "clicks", 60);
  // The new master has to carry on with the running script. Had it started the page again, this
  // would be 2.
  Agree(nora, "setups", 1);
  GoesOn();
}

// The master's line is dead, and he doesn't know it yet. Somebody else is the master when he is back.
TEST_F(RoomScripts, KeepWhatTheMasterChangedOnADeadLine) {
  // Two variables are added so that each side can have the last word once: jonas on page, this
  // device on seat.
  UnifiedPageDocument page = Clockwork();
  page.Variables.push_back({"page", "int", "0"});
  page.Variables.push_back({"seat", "int", "0"});
  Keep(page);
  // This time the program here enters first and is the master whose line dies.
  EnterScripts();
  OtherDevice jonas(backend.service, "jonas", SceneNumber);
  There(jonas, "enter");
  Here("clicks").Add(1);
  // Both must stand at 1 before the line is frozen, as the sum at the end builds on it.
  Agree(jonas, "clicks", 1);
  RoomLine& line = *Multiplayer::Client().line();
  line.Freeze(true);
  // These six are sent while the line is frozen, and the program still believes that it is in the
  // room.
  for (int i = 0; i < 6; ++i) {
    Here("clicks").Add(1);
    stage.Frame();
  }
  line.Break();
  ASSERT_TRUE(Until([] { return !Multiplayer::InRoom(); }));
  // Of what both set, the last word counts.
  Here("page").Set(5);
  stage.Frame();
  // Jonas must be the master before he changes anything, so that his values are those of the room.
  ASSERT_TRUE(jonas.Says("yes", "master"));
  jonas.Ask("add page");
  jonas.Ask("add seat");
  jonas.Ask("value seat");  // a frame later: it is told by then
  usleep(50000);            // the clocks of two devices differ by less
  Here("seat").Set(5);
  stage.Frame();
  ASSERT_TRUE(Until([] { return Multiplayer::InRoom(); }));
  EXPECT_FALSE(Multiplayer::Client().IsMaster());
  // The 1 that both had and the 6 from the dead line make 7. A plain return to the values of the
  // room would give 1.
  Agree(jonas, "clicks", 7);
  Agree(jonas, "page", 1);
  Agree(jonas, "seat", 5);
  Agree(jonas, "setups", 1);
  GoesOn();
}

// Every device sees that the lamp is full; its script runs once in the room, whoever dies when.
TEST_F(RoomScripts, RunOnceForTheRoomAlsoIfTheMasterDiesBefore) {
  UnifiedPageDocument page = Clockwork();
  const UnifiedBlock full = Block("operators_greater_than", {{"left", VariableBlock("clicks")}, {"right", 0}});
  // The script of the clockwork is replaced, so nothing but this condition raises setups, and
  // GoesOn can't be used in this test.
  page.Roots = {Script("events_when_condition", {{"condition", full}}, {CountUp("setups")})};
  Keep(page);
  OtherDevice jonas(backend.service, "jonas", SceneNumber);
  There(jonas, "enter");
  EnterScripts();
  Here("clicks").Add(1);
  Agree(jonas, "setups", 1);
  // The condition has to become false before it can become true a second time, and jonas has to
  // have seen that before he is frozen.
  Here("clicks").Add(-1);
  Agree(jonas, "clicks", 0);
  jonas.Freeze(true);
  Here("clicks").Add(1);
  // The condition is true here during these frames, but the master hasn't been declared gone, so
  // this device may not run the script by itself.
  for (int i = 0; i < 10; ++i) stage.Frame();
  EXPECT_EQ(Here("setups").Int(), 1);
  jonas.Kill();
  ASSERT_TRUE(Until([] { return Multiplayer::Client().IsMaster(); }));
  // There is no waiting here: the script has run by the time this device is the master. Running
  // the first rise again would give 3, and losing the second would leave 1.
  EXPECT_EQ(Here("setups").Int(), 2) << "the first is no longer open, the second was still to come";
}

// What happens in the last seconds of a master who says nothing any more isn't lost with him.
TEST_F(RoomScripts, HearWhoCameAndLeftAndWhatChangedWhileTheMasterDied) {
  UnifiedPageDocument page = Clockwork();
  for (const char* count : {"came", "left", "changed"}) page.Variables.push_back({count, "int", "0"});
  // These scripts take the place of the clockwork, and each has a counter of its own, so the three
  // kinds of event can be told apart.
  page.Roots = {Script("events_player_joins_leaves", {{"action", "joins"}}, {CountUp("came")}),
                Script("events_player_joins_leaves", {{"action", "leaves"}}, {CountUp("left")}),
                Script("events_when_variable_changes", {{"variable", "clicks"}}, {CountUp("changed")})};
  Keep(page);
  OtherDevice jonas(backend.service, "jonas", SceneNumber), nora(backend.service, "nora", SceneNumber),
      olaf(backend.service, "olaf", SceneNumber);
  There(jonas, "enter");
  EnterScripts();
  There(nora, "enter");
  // Jonas, this device and nora make three arrivals. They are waited for so that the later ones
  // can be counted from a known number.
  ASSERT_TRUE(Until([&] { return Here("came").Int() == 3; })) << Here("came").Int();
  // From here until the kill the master is still in the room but handles nothing, and all three
  // kinds of event fall into that time.
  jonas.Freeze(true);
  There(nora, "leave");
  Here("clicks").Add(1);
  // Tell doesn't wait for an answer, so the test can kill the master while olaf is still coming
  // in.
  olaf.Tell("enter");
  // Nora has left and olaf has come, and the frozen jonas still counts, which makes three again.
  ASSERT_TRUE(Until([&] { return People() == 3; }));
  jonas.Kill();
  ASSERT_TRUE(Until([] { return Multiplayer::Client().IsMaster(); }));
  // Olaf is the fourth arrival. For those who left only more than 0 is asked, as nora has surely
  // gone but jonas may or may not be counted by then.
  EXPECT_TRUE(Until([&] { return Here("came").Int() == 4 && Here("left").Int() > 0 && Here("changed").Int() == 1; }))
      << Here("came").Int() << " " << Here("left").Int() << " " << Here("changed").Int();
  ASSERT_TRUE(Until([&] { return olaf.Answered(); }, 60));
  // Counted again once olaf is fully in, since his entering must not be taken for a second
  // arrival.
  EXPECT_EQ(Here("came").Int(), 4);
  EXPECT_EQ(Here("changed").Int(), 1);
}

// "When I am here" is true for each of them, whoever decides.
TEST_F(RoomScripts, WatchWhatIsAboutAPersonOnEachDevice) {
  UnifiedPageDocument page = Clockwork();
  // Everyone who stands in the space is above -1000, so this is true for each person from the
  // start.
  const UnifiedBlock here =
      Block("operators_greater_than", {{"left", Block("reporter_player_position_y")}, {"right", -1000}});
  page.Roots = {Script("events_when_condition", {{"condition", here}}, {CountUp("setups")})};
  Keep(page);
  OtherDevice jonas(backend.service, "jonas", SceneNumber);
  There(jonas, "enter");
  EnterScripts();
  // One for jonas and one for the person here. A condition about the room as a whole would have
  // given 1.
  Agree(jonas, "setups", 2);
}

// A lever that is up starts its script once, however many see it, and not again for who comes later.
TEST(SharedConditions, StartAScriptOnceInTheRoom) {
  TP level = ElementsTest::Level();
  // The element gets two states and begins Down, so the condition is false until the test moves
  // it.
  level.Documents[0].properties = R"({"control":{"kind":"switch","states":[{"name":"Down"},{"name":"Up"}]}})";
  OwnSpace space(level);
  ASSERT_TRUE(SpaceScripts::Keep(
      space, {"ups"},
      {Script("events_when_condition", {{"condition", Block("reporter_control_is", {{"target", "13|Up"}})}},
              {CountUp("ups")})}));
  OtherDevice other{space.service.address(), space.scene};
  ASSERT_EQ(other.Ask("enter", space), "there");
  ASSERT_TRUE(space.Enter());
  using Quelt::Creator::QueltControl;
  const auto ups = [] { return SpaceScripts::Count("ups"); };
  // The counter has to be there and at 0 before the lever moves, so that the script is seen to
  // start because of the change.
  ASSERT_TRUE(space.Until([&] { return QueltControl::Find("13") && ups() == 0; }));
  QueltControl::Find("13")->SetState("Up");
  EXPECT_TRUE(space.Until([&] { return ups() == 1; }));
  // This device has never seen the lever down. For it the condition is true from the first moment,
  // and that must not count as a change.
  OtherDevice late{space.service.address(), space.scene};
  ASSERT_EQ(late.Ask("enter", space), "there");
  // Lets time pass so that a second start by the newcomer would show.
  space.Until([] { return false; }, 2);
  EXPECT_EQ(ups(), 1);
}

// The room outlives them for half a minute. Its scripts go on as all else there does, and greet them again.
TEST(SharedConditions, GoOnForWhoSoonComesBackAlone) {
  OwnSpace space(ElementsTest::Level());
  const UnifiedBlock here =
      Block("operators_greater_than", {{"left", Block("reporter_player_position_y")}, {"right", -1000}});
  // The 12 seconds outlast the first visit, so over can only be reached if the script goes on
  // across the break, and begun shows whether it was started anew.
  ASSERT_TRUE(SpaceScripts::Keep(
      space, {"begun", "over", "met", "greeted"},
      {AtStart({CountUp("begun"), Block("control_wait_seconds", {{"seconds", 12}}), CountUp("over")}),
       Script("events_when_condition", {{"condition", here}}, {CountUp("met")}),
       Script("events_player_joins_leaves", {{"action", "joins"}}, {CountUp("greeted")})}));
  const auto count = [](const char* name) { return SpaceScripts::Count(name); };
  for (const int visit : {1, 2}) {
    ASSERT_TRUE(space.Enter());
    // On the second visit greeted is 2, because somebody joined again, but met stays 1, because
    // that condition had already started its script.
    EXPECT_TRUE(space.Until([&] { return count("greeted") == visit && count("met") == 1; }, 10))
        << visit << ": " << count("greeted") << " " << count("met");
    space.Until([] { return false; }, 0.5);  // and the room knows it
    // Only the first visit ends. On the second they stay, so that the end of the long script can
    // be seen.
    if (visit == 1) ASSERT_TRUE(space.GoHome());
  }
  EXPECT_TRUE(space.Until([&] { return count("over") == 1; }, 20));
  EXPECT_EQ(count("begun"), 1);
}

// What a learner has done starts a script for them, though another device decides, whose person has done nothing.
TEST(SharedConditions, StartAScriptForTheLearnerWhoHasDoneIt) {
  using namespace Quelt::Creator;
  OwnSpace space(ElementsTest::Level());
  // The document has a single section, so reading that one is enough to pass the 50 asked for
  // below.
  const DocView plan{.reference = "sheet:doc_plan", .sections = {{.id = "s1", .words = 20, .page = 1}}};
  // Each case has the name of its counter, the condition that is watched, and what makes it true.
  // The functions run later, and the last one refers to plan, which therefore has to outlive the
  // list.
  const struct {
    const char* name;
    UnifiedBlock condition;
    std::function<void()> happens;
  } cases[]{{"passed", Block("reporter_quiz_passed", {{"target", "quiz_1"}}),
             [] { QuizMemory::Add({.quiz = "quiz_1", .passed = true}, ""); }},
            {"right", Block("reporter_quiz_right", {{"target", "quiz_2/q1"}}),
             [] { QuizMemory::Add({.quiz = "quiz_2", .answers = {{.q = "q1", .right = true}}}, ""); }},
            {"talked", Block("reporter_dialogue_finished", {{"target", "dialogue_1"}}),
             [] { DialogueMemory::End("dialogue_1", "", 0); }},
            {"read",
             Block("operators_greater_than",
                   {{"left", Block("reporter_doc_share", {{"target", plan.reference}})}, {"right", 50}}),
             [&] {
               // One map is handed to all the calls of Tick, so that what was seen in one is still
               // known in the next.
               std::map<std::string, float> seen;
               QueltDocs::RaiseOpened(plan);
               for (int i = 0; i < 8; ++i) QueltDocs::Tick(plan, 1, 0.5f, seen);
             }}};
  std::vector<std::string> counts;
  Blocks scripts;
  for (const auto& one : cases) {
    counts.emplace_back(one.name);
    scripts.push_back(Script("events_when_condition", {{"condition", one.condition}}, {CountUp(one.name)}));
  }
  ASSERT_TRUE(SpaceScripts::Keep(space, counts, std::move(scripts)));
  OtherDevice other{space.service.address(), space.scene};
  // The other device enters first and decides, while the deeds below happen only here. The check
  // for the master further down depends on this order.
  ASSERT_EQ(other.Ask("enter", space), "there");
  ASSERT_TRUE(space.Enter());
  const auto count = [](const char* name) { return SpaceScripts::Count(name); };
  ASSERT_TRUE(space.Until([&] { return count("read") == 0; }));
  space.Until([] { return false; }, 1);
  ASSERT_FALSE(Multiplayer::Client().IsMaster());
  for (const auto& one : cases) {
    // Still 0 before its own turn, so no earlier case has started this script too.
    EXPECT_EQ(count(one.name), 0) << one.name;
    one.happens();
    EXPECT_TRUE(space.Until([&] { return count(one.name) == 1; }, 10)) << one.name;
  }
  // Time for a second start, by the other device for example, which would make one of the counts
  // 2.
  space.Until([] { return false; }, 1);
  for (const auto& one : cases) EXPECT_EQ(count(one.name), 1) << one.name;
}

// Nobody is left to take over here: every device loses the room at once, and the scripts have to
// be the same after it is back.
TEST_F(RoomScripts, GoOnWhenTheServiceIsRestarted) {
  Keep(Clockwork());
  OtherDevice jonas(backend.service, "jonas", SceneNumber);
  There(jonas, "enter");
  EnterScripts();
  GoesOn();
  backend.service.Kill();
  // The clicks must be made outside the room, so the loss has to be noticed first.
  ASSERT_TRUE(Until([] { return !Multiplayer::InRoom(); }));
  for (int i = 0; i < 5; ++i) {
    Here("clicks").Add(1);
    stage.Frame();
  }
  // Taken while the service is still away, to show later that the ticks haven't fallen back to an
  // older value.
  int ticks = Here("ticks").Int();
  backend.service.Start();
  // Jonas has to be asked too, as each device finds its own way back and the page must be running
  // on both.
  ASSERT_TRUE(Until([&] { return Multiplayer::InRoom() && There(jonas, "running") == "1"; }, 60));
  ASSERT_TRUE(Until([&] { return People() == 2; }, 60));
  // The five clicks were made while there was no line, so they reach jonas only if they are
  // brought along on return.
  Agree(jonas, "clicks", 5);
  Agree(jonas, "setups", 1);
  EXPECT_GE(Here("ticks").Int(), ticks);
  GoesOn();
}

// The hard moment is when a newcomer has entered but hasn't been told everything yet, and the one
// who could tell it dies.
TEST_F(RoomScripts, AreInStepForWhoComesAsTheMasterDies) {
  Keep(Clockwork());
  OtherDevice jonas(backend.service, "jonas", SceneNumber), nora(backend.service, "nora", SceneNumber);
  There(jonas, "enter");
  EnterScripts();
  // The value is no longer the one in the saved page, so nora can have 7 only from a running copy
  // and not from the store.
  Here("clicks").Add(7);
  nora.Tell("enter");
  // As soon as nora is counted the master is killed, without waiting for her answer.
  ASSERT_TRUE(Until([&] { return People() == 3; }));
  jonas.Kill();
  EXPECT_TRUE(Until([&] { return nora.Answered(); }, 90));
  EXPECT_NE(nora.Answer(), "out of step");
  Agree(nora, "clicks", 7);
  Agree(nora, "setups", 1);
  GoesOn();
}

// A master whose program hangs for a while comes back to a room that went on without it.
TEST_F(RoomScripts, TakeNothingFromAMasterWhoSlept) {
  Keep(Clockwork());
  UnifiedPageDocument bell = Clockwork();
  // A second page with the same script, there only to be stopped while the master sleeps. Its
  // variables are taken away, and the counts below are those of the clockwork.
  bell.PageId = bell.PageName = "Bell";
  bell.Variables.clear();
  Keep(bell);
  OtherDevice jonas(backend.service, "jonas", SceneNumber);
  There(jonas, "enter");
  EnterScripts();
  jonas.Freeze(true);
  // Nothing is changed until this device is the master, so what follows belongs to the room that
  // went on.
  ASSERT_TRUE(Until([] { return Multiplayer::Client().IsMaster(); }, 60));
  Here("clicks").Add(5);
  GoesOn();
  int ticks = Here("ticks").Int();
  // Jonas still has both pages running when he wakes. He has to learn of the stop and end with the
  // clockwork alone.
  PageManager::Instance->StopPage(*PageManager::Instance->GetPage("Bell"));
  jonas.Freeze(false);
  // His old value is 0. If he still spoke as the master, it would undo the 5.
  Agree(jonas, "clicks", 5);
  Agree(jonas, "setups", 1);
  EXPECT_EQ(There(jonas, "master"), "no");
  EXPECT_EQ(There(jonas, "running"), "1") << "what was stopped meanwhile";
  EXPECT_GE(Here("ticks").Int(), ticks);
  GoesOn();
}

// Pages that others make, name, run, stop and delete.
TEST_F(RoomScripts, AreListedAlikeForAll) {
  PlainWorld::LetWrite(backend.service, TheScene, "tester");
  Keep(Clockwork());
  EnterScripts();
  PageManager& pages = *PageManager::Instance;
  // This page is in no store, so whoever comes later can get it only from a device that has it.
  PageData& loose = pages.CreatePage("Never saved");
  // The document is copied, given blocks and handed back with Take, so that the page has something
  // to run.
  UnifiedPageDocument document = *pages.Document(loose.Id);
  document.Roots = Clockwork().Roots;
  pages.Take(document);
  pages.ExecutePage(loose);
  ASSERT_TRUE(Until([&] { return loose.IsExecuting; }));
  OtherDevice nora(backend.service, "nora", SceneNumber);
  There(nora, "enter");
  // The saved page and the one that was never saved both run for the newcomer.
  EXPECT_EQ(There(nora, "running"), "2");
  EXPECT_EQ(There(nora, "reads"), "0") << "the list had the one, and we the other";
  pages.DeletePage(loose);
  PageData& page = pages.CreatePage("Second");
  pages.RenamePage(page, "Clockwork");  // taken
  EXPECT_TRUE(Until([&] { return There(nora, "pages") == "Clockwork, Clockwork (2)"; })) << There(nora, "pages");
  // The loose page is deleted and the second was never started, so with this one stopped nothing
  // runs.
  pages.StopPage(*pages.GetPage("Clockwork"));
  EXPECT_TRUE(Until([&] { return There(nora, "running") == "0"; }));
  pages.DeletePage(page);
  EXPECT_TRUE(Until([&] { return There(nora, "pages") == "Clockwork"; }));
  // A newer copy is fetched before it runs, once.
  UnifiedPageDocument newer = Clockwork();
  // Clockwork has version 2. The number has to be higher for the other device to see that its copy
  // is old.
  newer.Version = 3;
  newer.Variables.push_back({"new", "int", "5"});
  // It is kept in the store and taken here before the start, so that nora finds it there when she
  // hears of the run.
  Keep(newer);
  pages.Take(newer);
  pages.ExecutePage(*pages.GetPage("Clockwork"));
  EXPECT_TRUE(Until([&] { return There(nora, "value new") == "5" && There(nora, "running") == "1"; }));
  // The reads were 0 until now, so 1 means that the start led to a single fetch.
  EXPECT_EQ(There(nora, "reads"), "1");
}

// Whoever may only play can't change what others run and save, whatever his program sends.
TEST_F(RoomScripts, AreWrittenByTheirAuthorsAlone) {
  PlainWorld::LetOnlyPlay(backend.service);
  Keep(Clockwork());
  EnterScripts();
  Guest& eve = Come("eve");
  // With the fixed number of the scripts' view, what eve calls arrives at the scripts of this
  // program.
  auto view = Make<RoomView>(*eve.client);
  view->SetId(FixedViews::Scripts);
  UnifiedPageDocument forged = Clockwork();
  forged.PageId = forged.PageName = "Forged";
  const std::string page = Record::Write(forged), packed = GZip::Pack(page);
  const Bytes bytes(packed.begin(), packed.end());
  // The same calls are sent twice in this test, first without and then with the right to write, so
  // only that right can explain the different results.
  auto send = [&] {
    eve.client->Raise(EditEvents::EvVariableCrud,
                      Record::Write(VariableCrudPayload{.PageId = "Clockwork", .Op = "create", .Key = "planted"}));
    view->Call(CallTo::Others, "RPC_MessageCrud", Record::Write(MessageCrudPayload{.Op = "create", .Name = "planted"}));
    view->Call(CallTo::Others, "play:RPC_PageCrud", Record::Write(PageCrudPayload{"rename", "Clockwork", "Hers"}));
    view->Call(CallTo::Others, "RPC_ApplyPageReload", forged.PageId, page);
    view->Call(CallTo::Others, "RPC_ApplyPageReloadCompressed", forged.PageId, bytes);
    // What only he says whom a newcomer asked.
    view->Call(CallTo::Others, "RPC_ApplyUnsavedPage", bytes);
    view->Call(CallTo::Others, "RPC_VersionManifestResponse", std::string(R"({"ready":true,"pages":[]})"));
    // What was sent must have been handled before anybody looks, or an unchanged page would prove
    // nothing.
    CatchUp();
  };
  // The four answers stand for the variable, the message, the new name and the new page. The page
  // is found by its id, which renaming leaves alone.
  auto changed = [&] {
    PageManager& pages = *PageManager::Instance;
    return std::vector<bool>{pages.GetPage("Clockwork")->VariablesManager->GetVariableByKey("planted") != nullptr,
                             MessagesManager::Instance().GetByName("planted") != nullptr,
                             pages.GetPage("Clockwork")->Name == "Hers", pages.GetPage("Forged") != nullptr};
  };
  send();
  EXPECT_EQ(changed(), std::vector<bool>(4, false));
  // Nor does he start or stop any: no script here does so.
  PhotonCobblenewSync& sync = *PhotonCobblenewSync::Instance;
  // None of these names belongs to a page, so what is tested is how many starts for unknown pages
  // are remembered.
  auto startMany = [&] {
    for (int i = 0; i < 1200; ++i) {
      view->Call(CallTo::Others, "RPC_StartScript", "none " + std::to_string(i), std::numeric_limits<int32_t>::max(),
                 int32_t{0});
    }
    CatchUp();
  };
  startMany();
  EXPECT_FALSE(sync.IsPageRunning("none 0"));
  sync.BroadcastStopPage("Clockwork");
  // The page is started from here, so that there is something running which eve could stop.
  PageManager::Instance->ExecutePage(*PageManager::Instance->GetPage("Clockwork"));
  EXPECT_TRUE(Until([] { return PageManager::Instance->GetPage("Clockwork")->IsExecuting; }));
  view->Call(CallTo::Others, "RPC_StopAll");
  CatchUp();
  EXPECT_TRUE(PageManager::Instance->GetPage("Clockwork")->IsExecuting);
  sync.BroadcastStop();
  PlainWorld::LetWrite(backend.service, TheScene, "eve");
  // The start is sent before the page itself and has to be remembered until send() brings it.
  view->Call(CallTo::Others, "RPC_StartScript", forged.PageId, int32_t{1}, int32_t{0});
  send();
  EXPECT_EQ(changed(), std::vector<bool>(4, true)) << "an author's changes arrive";
  EXPECT_TRUE(PageManager::Instance->GetPage("Forged")->IsExecuting) << "it was started before it came";
  // Not even an author makes newcomers hear of pages without end.
  startMany();
  // Of the 1200 names the 900th is still known and the 1100th isn't, so the list ends somewhere
  // between them.
  EXPECT_TRUE(sync.IsPageRunning("none 900") && !sync.IsPageRunning("none 1100"));
}

}  // namespace
