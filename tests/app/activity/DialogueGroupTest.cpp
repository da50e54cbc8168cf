// Dialogues that several people have in one room, whatever becomes of their lines and of who drives them.
#include "app/activity/conditions/TaskMemory.h"
#include "app/activity/dialogues/DialogueMemory.h"
#include "app/activity/dialogues/SharedRuns.h"
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/values/VariablesManager.h"
#include "app/interface/focus/ScreenBusy.h"
#include "app/network/Multiplayer.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "tests/support/app/RoomsTest.h"
#include "tests/support/app/ScriptsTest.h"
#include "tests/support/app/Talks.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;
using Phase = DialogueRun::Phase;

namespace {

// This device came first, and decides in the room.
struct DialogueGroupTest : RoomsTest {
  // Outcomes of the dialogues that ended on this device, in their order.
  std::vector<std::string> ends;
  DialogueGroupTest() {
    PlainWorld::LetOnlyPlay(backend.service, "");
    // Entering here, before a test lets guests come, is what makes this device the first. The
    // listener is set before any dialogue can begin, so no ending is missed.
    Enter();
    QueltDialogues::Ended->Listen(Action<const std::string&, const std::string&, bool>(
        [this](const std::string&, const std::string& outcome, bool) { ends.push_back(outcome); }));
  }
  // Lines are short, and so is what replies sound like.
  static Talk Short(Talk talk) {
    // The talk came by value, so the caller's own keeps its lengths.
    for (DialogueNode& node : talk.def.nodes) {
      node.seconds["en"] = 0.05f;
      for (DialogueReply& reply : node.replies) reply.seconds["en"] = 0.05f;
    }
    return talk;
  }
  // Reply a leads back to the line and is offered only once, so a second round has just b and c,
  // which both end with "done".
  static Talk Question() {
    Talk talk("d1");
    talk.Line("hi", "Hello", "ask")
        .Choice("ask", {{"a", "Yes", "hi", 2, DialogueReply::FirstTime}, {"b", "No", "end"}, {"c", "Who knows", "end"}})
        .End("end", "done");
    return Short(talk);
  }
  // The result is used without a check, so this is for runs that must begin. Tests of a refusal
  // call SharedRuns::Start themselves.
  SharedRun& Start(const Talk& talk, const char* mode, std::vector<int32_t> people) {
    return *SharedRuns::Start({.dialogue = talk.Done(), .mode = mode, .people = std::move(people)});
  }
  bool In(const SharedRun& run, const char* phase) {
    return Until([&] { return run.State().phase == phase; });
  }
  // A vote is a property of the guest's own player, made of run, step and reply, such as "r1|4|b".
  // The step ties it to the choice that is open now, so it must be read when picking.
  void Pick(Guest& guest, const SharedRun& run, const char* reply) {
    const std::string pick = run.RunId + "|" + std::to_string(run.State().step) + "|" + reply;
    guest.client->SetProperties(guest.client->me(), {{SharedRun::PickKey, pick}});
  }
  // Reads the run's entry as this guest's client has it. Empty means that the entry is gone from
  // the room.
  std::string Said(const Guest& guest, const std::string& run) {
    const RoomValue* value = guest.client->room()->properties.Find(std::string_view(SharedRun::Prefix + run));
    return value ? value->Or<std::string>("") : "";
  }
};

TEST_F(DialogueGroupTest, VotesWithoutThoseWhoseLineIsDown) {
  Guest &ben = Come("ben"), &zoe = Come("zoe");
  SharedRun& run = Start(Question(), DialogueModes::Vote, {SharedRun::Me(), ben.actor(), zoe.actor()});
  ASSERT_TRUE(In(run, SharedState::Choose));
  DialogueRun& mine = *QueltDialogues::Current();
  EXPECT_EQ(mine.State(), Phase::Choosing);
  // One vote of three is not enough, so the run stays in its choice while Zoe's line goes down.
  Pick(ben, run, "b");
  zoe.patience = 100;  // for so long she doesn't come back
  zoe.client->line()->Break();
  ASSERT_TRUE(Until([&] { return Net::IsAway(Net::Find(zoe.actor())); }));
  // Losing Zoe alone decides nothing, because this device is here and hasn't voted yet.
  EXPECT_EQ(run.State().phase, SharedState::Choose);
  const int offers = mine.Offers();
  // With this vote both people who are present have chosen. Picked must follow although Zoe, who
  // is still on the list, said nothing.
  mine.Pick("b");
  ASSERT_TRUE(In(run, SharedState::Picked));
  EXPECT_EQ(mine.Offers(), offers) << "votes build nothing anew";
  ASSERT_TRUE(In(run, SharedState::End));
  EXPECT_EQ(ends, std::vector<std::string>{"done"});
  EXPECT_EQ(mine.State(), Phase::Ended);
  EXPECT_EQ(DialogueMemory::LastOutcome("d1"), "done");

  // Who is away will still learn how it ended; once nobody is, nothing is left.
  const std::string id = run.RunId;
  // The run is looked up first because the reference is good only while it exists. The id was
  // copied for the same reason.
  ASSERT_TRUE(Until([&] { return SharedRuns::Find(id) && SharedDriver::SecondsSince(run.State().since) > 6.5f; }));
  EXPECT_NE(Said(ben, id), "");
  // Zoe was the only one away, so her return lets the entry go.
  zoe.client->ReconnectAndRejoin();
  EXPECT_TRUE(Until([&] { return Said(ben, id).empty(); }));
}

TEST_F(DialogueGroupTest, GoesOnWhereADriverWasLost) {
  // Counts how often the step between reply b and the end is carried out. In the end it must be 1,
  // although the driver changes on the way.
  auto& taken = SceneVariablesManager::Instance().AddVariable("taken", VariableType::Int, "0");
  Talk talk = Question();
  talk.Set("count", "taken", "add", "1", "end");
  // The new step has to be put into the way of b by hand: b, then count, then end.
  for (DialogueLink& link : talk.def.links) {
    if (link.port == "b") link.to = "count";
  }
  // A state carries only the id and version of its dialogue, so the document must be in the
  // library for this device to find it.
  const auto made = QueltDialogues::Library().Create(talk.def);
  ASSERT_TRUE(Until([&] { return made.Done(); }));
  ASSERT_TRUE(made.Result().document);

  // Ben's device drives, and has offered the choice once.
  Guest &ben = Come("ben"), &zoe = Come("zoe");
  // Written by hand as if Ben's device had led the talk up to here. Number 77 stands on the list
  // but belongs to nobody in the room.
  SharedState state{.dialogue = made.Result().document->id,
                    .version = made.Result().document->version,
                    .mode = DialogueModes::Vote,
                    .runner = ben.actor(),
                    .starter = ben.actor(),
                    .people = {ben.actor(), SharedRun::Me(), 77},
                    .step = 4,
                    .node = "hi",
                    .phase = SharedState::Line,
                    .since = SharedDriver::Now(),
                    .length = 0.3f};
  // The choice was offered once and a was taken, which must survive the change of driver.
  state.choices["ask"] = {1, "a"};
  ben.client->SetRoomProperties({{"dl.r1", Record::Write(state)}});
  // The entry in the room is all this device gets. From it alone it must open the run and show the
  // line.
  ASSERT_TRUE(Until([&] { return QueltDialogues::Current() && SharedRuns::Find("r1"); }));
  EXPECT_EQ(QueltDialogues::Current()->Showing()->words, "Hello");

  // Nobody but the last writer and the master may change it.
  zoe.client->SetRoomProperties({{"dl.r1", "{}"}});
  CatchUp();
  const SharedRun& run = *SharedRuns::Find("r1");
  // Zoe neither wrote the entry last nor is the master, so her empty state is ignored and the old
  // one stays.
  EXPECT_EQ(run.State().dialogue, state.dialogue);

  ben.patience = 100;
  ben.client->line()->Break();
  // Nobody drives while Ben is gone, so the step from the line to the choice shows that this
  // device has taken over.
  ASSERT_TRUE(In(run, SharedState::Choose));
  EXPECT_EQ(run.State().runner, SharedRun::Me());
  // Ben is only away and keeps his place. Number 77 is not in the room at all and is dropped.
  EXPECT_EQ(run.State().people, (std::vector{ben.actor(), SharedRun::Me()})) << "without who left long ago";
  EXPECT_EQ(run.State().offered, (std::vector<std::string>{"b", "c"})) << "one was for the first time alone";
  // Ben can't vote while he is away, so this one vote is enough.
  QueltDialogues::Current()->Pick("b");
  ASSERT_TRUE(In(run, SharedState::End));
  EXPECT_EQ(taken.Int(), 1);
}

// Two groups talk, each with a vote. Whoever comes back with a new program is in their own talk, and their vote counts;
// so is who left for good and comes once more. Newcomers have the talk that is for them.
TEST_F(DialogueGroupTest, PeopleComeBackToTheirOwn) {
  // Sets up the two teams. Without them "team:red" and "team:blue" below would have nothing to
  // refer to.
  RuntimeMadeObject& teams = stage.Add("Teams").Add<RuntimeMadeObject>();
  teams.objectApiID = "14";
  teams.SetElementBlob(R"({"players":{"teams":[{"id":"red"},{"id":"blue"}],"assign":{"teams":"host"}}})");
  Come("ben");
  Come("eve");
  Guest &zoe = Come("zoe"), &nora = Come("nora");
  // Guests are counted in the order they came: 0 is Ben and 1 is Eve.
  const auto number = [this](size_t who) { return others.all[who]->actor(); };
  // Gives each talk an id of its own. The list names who takes part now, while whom also says
  // which newcomers belong to it.
  const auto begin = [&](const char* id, const char* whom, std::vector<int32_t> people) -> SharedRun& {
    Talk talk = Question();
    talk.def.id = id;
    return *SharedRuns::Start(
        {.dialogue = talk.Done(), .mode = DialogueModes::Agree, .people = std::move(people), .whom = whom});
  };
  SharedRun& red = begin("red", "team:red", {number(0), number(1), zoe.actor()});
  SharedRun& blue = begin("blue", "team:blue", {nora.actor(), SharedRun::Me()});
  ASSERT_TRUE(In(blue, SharedState::Choose) && In(red, SharedState::Choose));
  // Her guest is destroyed below, so the number has to be kept before that.
  const int32_t wasNora = nora.actor();
  // The vote must reach the room before she crashes, else there would be nothing to keep.
  Pick(nora, blue, "b");
  CatchUp();
  others.all.pop_back();  // as a crash
  ASSERT_TRUE(Until([&] { return Net::IsAway(Net::Find(wasNora)); }));
  Guest& again = Come("nora");
  // She has a new number as a new client. Once the old one is gone from the room, the two are
  // known to be one person.
  ASSERT_TRUE(Until([&] { return !Net::Find(wasNora); }));
  EXPECT_NE(again.actor(), wasNora);
  // The list goes on naming her by the number she began with, so the number alone doesn't tell who
  // is meant.
  EXPECT_EQ(blue.State().people, (std::vector{wasNora, SharedRun::Me()}));
  EXPECT_FALSE(red.State().Has(wasNora));
  EXPECT_EQ(blue.Picks().size(), 1u) << "her vote stands";

  again.client->Leave();
  // Leaving is unlike a crash: she is taken off the list, and it has to be seen that she is off
  // before she comes again.
  ASSERT_TRUE(Until([&] { return !blue.State().Has(wasNora); }));
  others.all.pop_back();
  Come("nora");
  EXPECT_TRUE(Until([&] { return blue.State().Has(wasNora); }));

  // Fred has no team yet, so neither talk takes him in. He joins blue only when the next step puts
  // him in that team.
  const Guest& fred = Come("fred");
  CatchUp();
  EXPECT_FALSE(SharedRuns::IsBusy(fred.actor()));
  Net::SetInfo(Net::Find(fred.actor()), "tm", "blue");
  EXPECT_TRUE(Until([&] { return blue.State().Has(fred.actor()); }));
  EXPECT_FALSE(red.State().Has(fred.actor()));
}

// Whoever has left the talk chooses nothing, though they are still in the room, and though its driver died before it
// could take them off its list.
TEST_F(DialogueGroupTest, WaitsForNobodyWhoHasLeftTheTalk) {
  Guest &ben = Come("ben"), &zoe = Come("zoe");
  SharedRun& run = Start(Question(), DialogueModes::Turns, {ben.actor(), SharedRun::Me()});
  ASSERT_TRUE(In(run, SharedState::Choose));
  // In turns the first on the list begins, so Ben has to choose, and the run would stand still
  // without him.
  ASSERT_EQ(run.State().chooser, ben.actor());
  // Leaving a talk is a property of the player that names the run. This device drives, reads it
  // and hands the turn to the next one.
  ben.client->SetProperties(ben.client->me(), {{SharedRun::LeftKey, run.RunId}});
  EXPECT_TRUE(Until([&] { return run.State().chooser == SharedRun::Me(); }));

  // A copy of the running state becomes a second run that Zoe drives, with Ben as its starter and
  // chooser.
  SharedState state = run.State();
  state.runner = zoe.actor();
  state.starter = state.chooser = ben.actor();
  state.people = {ben.actor(), zoe.actor(), SharedRun::Me()};
  // Ben's leaving is set before the run appears, so no change comes later that could tell a new
  // driver. It has to look at what is already there.
  ben.client->SetProperties(ben.client->me(), {{SharedRun::LeftKey, std::string("r2")}});
  zoe.client->SetRoomProperties({{"dl.r2", Record::Write(state)}});
  ASSERT_TRUE(Until([] { return SharedRuns::Find("r2"); }));
  zoe.patience = 100;
  zoe.client->line()->Break();
  const SharedRun& orphan = *SharedRuns::Find("r2");
  // With Zoe's line down this device takes over, finds that Ben had left and takes him off.
  EXPECT_TRUE(Until([&] { return !orphan.State().Has(ben.actor()); }));
}

TEST_F(DialogueGroupTest, RestsWhileNobodyIsHere) {
  Guest& ben = Come("ben");
  // Ben is the only one who takes part, although this device starts and drives the run.
  SharedRun& run = Start(Question(), DialogueModes::OneForAll, {ben.actor()});
  ASSERT_TRUE(In(run, SharedState::Line));
  EXPECT_FALSE(QueltDialogues::Current()) << "who starts it for others has no window";
  // His patience keeps him from coming back by himself, so he returns exactly when the test says
  // so.
  ben.patience = 1000;
  ben.client->line()->Break();
  ASSERT_TRUE(Until([&] { return Net::IsAway(Net::Find(ben.actor())); }));
  const int32_t step = run.State().step;
  // A condition that never holds just lets 0.8 seconds pass. A line of 0.05 seconds would be long
  // over by then if the run went on.
  Until([] { return false; }, 0.8);
  EXPECT_EQ(run.State().step, step);
  ben.client->ReconnectAndRejoin();
  ASSERT_TRUE(Until([&] { return ben.In(); }));
  ASSERT_TRUE(In(run, SharedState::Choose));
  EXPECT_EQ(run.State().chooser, ben.actor());
  // Nobody is left to choose, so the run ends by itself, with an outcome that is none of the
  // document's own.
  ben.client->SetProperties(ben.client->me(), {{SharedRun::LeftKey, run.RunId}});
  ASSERT_TRUE(In(run, SharedState::End));
  EXPECT_EQ(run.State().outcome, "left") << "the last one has left";
}

// Else its character would be busy for good, and a script would wait for ever.
TEST_F(DialogueGroupTest, DoesNotBeginForNobody) {
  const int32_t gone = 77;
  for (const char* mode : {DialogueModes::Vote, DialogueModes::Host}) {
    // An empty list and a list with only someone who isn't in the room are refused alike.
    EXPECT_FALSE(SharedRuns::Start({.dialogue = Question().Done(), .mode = mode})) << mode;
    EXPECT_FALSE(SharedRuns::Start({.dialogue = Question().Done(), .mode = mode, .people = {gone}})) << mode;
  }
  // With one person present the run does begin, and whoever isn't there is dropped from the list
  // at once.
  EXPECT_EQ(Start(Question(), DialogueModes::Vote, {gone, SharedRun::Me()}).State().people,
            std::vector{SharedRun::Me()});
}

// It is for hosts and for who began it.
TEST_F(DialogueGroupTest, ALearnerWhoTakesPartCannotStopItForAll) {
  Guest& ben = Come("ben");
  SharedRun& run = Start(Question(), DialogueModes::Vote, {SharedRun::Me(), ben.actor()});
  // This second run was begun by Ben, so the same request from him must work here and fail for the
  // other one.
  SharedState begun{.dialogue = "d2", .mode = DialogueModes::Vote, .runner = ben.actor(), .starter = ben.actor()};
  begun.people = {ben.actor()};
  ben.client->SetRoomProperties({{"dl.bens", Record::Write(begun)}});
  ASSERT_TRUE(Until([] { return SharedRuns::Find("bens"); }));
  // The request that must fail is sent first. When the second has taken effect, the first has had
  // its turn as well, so the last check doesn't pass merely by being early.
  for (const std::string& id : {run.RunId, std::string("bens")})
    ben.client->post.Raise(70, RoomList{"dialogue.stop", id}, Protocol::To::Master);
  EXPECT_TRUE(In(*SharedRuns::Find("bens"), SharedState::End));
  EXPECT_FALSE(run.State().HasEnded());
}

TEST_F(DialogueGroupTest, ACharacterTalksWithOneGroup) {
  // The character ada takes the part voice here and is busy for as long as this run lasts.
  SharedRun& run = *SharedRuns::Start(
      {.dialogue = Question().Done(), .cast = {{"voice", "ada"}}, .mode = "vote", .people = {SharedRun::Me()}});
  EXPECT_FALSE(SharedRuns::Start({.dialogue = Question().Done(), .cast = {{"voice", "ada"}}, .mode = "vote"}));
  // Somebody began at the same moment, and didn't know yet.
  Guest& ben = Come("ben");
  const std::string mine = run.RunId;
  // Writes a run straight into the room, as a device would that hadn't heard of the first one. It
  // has the same character, so only one of the two can stay.
  const auto begin = [&](const std::string& id) {
    SharedState state{.dialogue = "d1", .mode = "vote", .runner = ben.actor(), .starter = ben.actor()};
    state.people = {ben.actor()};
    state.cast["voice"] = "ada";
    ben.client->SetRoomProperties({{SharedRun::Prefix + id, Record::Write(state)}});
  };
  // Of two such runs the one whose id sorts first stays. So "zzz" leaves the run of this device
  // alone, while "000" makes it give way.
  begin("zzz");
  CatchUp();
  EXPECT_TRUE(SharedRuns::Find(mine));
  begin("000");
  EXPECT_TRUE(Until([&] { return !SharedRuns::Find(mine); }));
  // A run that gives way is taken down without telling anyone of an ending, so no script or task
  // counts it.
  EXPECT_TRUE(ends.empty()) << "it never was";
}

TEST_F(DialogueGroupTest, CountsForTheTasksOfWhoTakesPart) {
  const Guest& ben = Come("ben");
  const Talk talk = Short(Talk("d1").Line("hi", "Hello", "end").End("end", "done"));
  QueltDialogues::Start(talk.Done(), {})->Stop();  // he had it for himself, and left
  // The round without this device has to come first. What is remembered isn't cleared between the
  // rounds, so the other order would let the first ending hide a wrong second one.
  for (const bool takesPart : {false, true}) {
    SharedRun& run = Start(talk, DialogueModes::Vote, {takesPart ? SharedRun::Me() : ben.actor()});
    ASSERT_TRUE(In(run, SharedState::End));
    // The talk he had alone ended as "left", so it can't be what counts as "done" here. Driving a
    // run for others doesn't count either.
    EXPECT_EQ(TaskMemory::Has("end", "d1", "done"), takesPart);
  }
}

// Scripts ask who has had it.
TEST_F(DialogueGroupTest, OnlyThoseWhoTakePartHaveHadIt) {
  const Guest& ben = Come("ben");
  const Talk talk = Short(Talk("d1").Line("hi", "Hello", "end").End("end", "done"));
  // The reporter is called directly, as a script would do it, and needs no block for its answer.
  const BoolReporter had = BoolReporters::Find("reporter_dialogue_finished");
  // Again the round for Ben alone goes first, since having had a dialogue is not forgotten.
  for (const bool takesPart : {false, true}) {
    SharedRun& run = Start(talk, DialogueModes::Vote, {takesPart ? SharedRun::Me() : ben.actor()});
    ASSERT_TRUE(In(run, SharedState::End));
    EXPECT_EQ(had(nullptr, "d1"), takesPart);
  }
}

// Each alone on their own device: whoever waits learns of all, also of those who can't begin.
TEST_F(DialogueGroupTest, TellsHowItEndedForEach) {
  Guest& ben = Come("ben");
  const auto made = QueltDialogues::Library().Create(Question().def);
  ASSERT_TRUE(Until([&] { return made.Done(); }));
  const std::string id = made.Result().document->id;
  // Each device runs its own copy, and the key joins their reports to the handle that waits here.
  const auto started = QueltDialogues::Start(
      id, {.people = std::vector{SharedRun::Me(), ben.actor()}, .mode = DialogueModes::EachOwn, .key = "k"});
  ASSERT_TRUE(Until([&] { return started.Done(); }));
  const Own<DialogueHandle> handle = started.Result();
  ASSERT_TRUE(Until([&] { return QueltDialogues::Current(); }));
  QueltDialogues::Current()->Stop();
  ASSERT_TRUE(Until([&] { return handle->OutcomeOf().has_value(); }));
  EXPECT_EQ(*handle->OutcomeOf(), "left");
  // The own outcome is known, but Ben hasn't reported yet, so the handle is not over.
  EXPECT_FALSE(handle->Over());
  // Sends from Ben's client a report for any number, also one that isn't his.
  const auto say = [&](int32_t actor) {
    ben.client->Raise(71, RoomList{"dialogue.done", WriteJson(Json::array({"k", std::to_string(actor), "won"}))},
                      RoomClient::To::All);
    CatchUp();
  };
  // Were the sender not compared with the number, "left" would turn into "won" here.
  say(SharedRun::Me());
  EXPECT_EQ(*handle->OutcomeOf(), "left") << "nobody speaks for others";
  // The same report under Ben's own number is accepted, and with it the last one awaited is in.
  say(ben.actor());
  EXPECT_TRUE(handle->Over());
}

// Who decides runs the script and knows nothing of what is on another's screen.
TEST_F(DialogueGroupTest, WaitsUntilAQuizIsOver) {
  const Guest& ben = Come("ben");
  const auto made = QueltDialogues::Library().Create(Question().def);
  ASSERT_TRUE(Until([&] { return made.Done(); }));
  // The check stays with ScreenBusy and may outlive this test, so it shares the flag instead of
  // pointing to a local one.
  const auto quiz = std::make_shared<bool>(true);
  ScreenBusy::With->Add([quiz] { return *quiz; });
  const auto started = QueltDialogues::Start(
      made.Result().document->id,
      {.people = std::vector{SharedRun::Me(), ben.actor()}, .mode = DialogueModes::EachOwn, .key = "k"});
  // Starting is done as soon as the devices have been asked. It doesn't mean that a window is
  // open, which the next lines make sure of.
  ASSERT_TRUE(Until([&] { return started.Done(); }));
  CatchUp();
  // A whole second passes with the quiz open, so the dialogue is really held back and not just
  // slow. Clearing the flag is all it takes to let it begin.
  stage.Run(1);
  EXPECT_FALSE(QueltDialogues::Current());
  *quiz = false;
  EXPECT_TRUE(Until([] { return QueltDialogues::Current() != nullptr; }));
}

// Whole programs: one drives and crashes, one goes on, one comes late.
struct DialogueProgramsTest : ScriptsTest {};

TEST_F(DialogueProgramsTest, AClassKeepsTalkingWhenItsDriverCrashes) {
  EnterScripts();
  Talk talk("d1");
  talk.Line("hi", "Hello", "ask")
      .Choice("ask", {{"a", "Yes", "long"}, {"b", "No", "long"}})
      .Line("long", "A long line", "end")
      .End("end", "done");
  talk.def.nodes[0].seconds["en"] = 0.2f;
  // Node 2 is the long line, after hi and ask. It stays until someone goes on, which leaves time
  // for the crash and for Mila to arrive.
  talk.def.nodes[2].advance = DialogueSettings::OnContinue;
  const auto made = QueltDialogues::Library().Create(talk.def);
  ASSERT_TRUE(Until([&] { return made.Done(); }));
  const std::string id = made.Result().document->id;

  OtherDevice jonas(backend.service, "jonas", SceneNumber);
  There(jonas, "enter");
  // Jonas starts the talk, so his program is the one that drives it.
  ASSERT_EQ(There(jonas, "talk start " + id + " vote"), "started");
  ASSERT_TRUE(Until([] { return QueltDialogues::Current() && QueltDialogues::Current()->State() == Phase::Choosing; }));
  DialogueRun& run = *QueltDialogues::Current();
  // Both have to vote, since either vote alone would leave the choice open.
  run.Pick("a");
  There(jonas, "talk pick a");
  ASSERT_TRUE(Until([&] { return run.Showing() && run.Showing()->words == "A long line"; }));
  // The program ends without a goodbye while the line is showing. From here on the run must be
  // kept up by this device.
  jonas.Kill();

  OtherDevice mila(backend.service, "mila", SceneNumber);
  There(mila, "enter");
  // Asked again and again, because her program has to enter and load the dialogue before it can
  // show the line.
  EXPECT_TRUE(Until([&] { return There(mila, "talk says") == "A long line"; })) << "who comes late takes part";
  ASSERT_TRUE(Until([&] { return run.CanContinue(); }));
  // Her program may not have heard yet that one can go on.
  EXPECT_TRUE(Until([&] {
    // Nobody goes on at this device, so the end can only come from Mila. The check keeps her from
    // being asked once the talk is over.
    if (run.State() != Phase::Ended) There(mila, "talk next");
    return run.State() == Phase::Ended;
  }));
  // The talk reaches the end its document gives it, not one that stands for a lost driver.
  EXPECT_EQ(run.Outcome(), "done");
}

}  // namespace
