// Walking up to a character and talking with it.
#include "app/activity/characters/QueltCharacters.h"
#include "app/activity/dialogues/DialogueBubble.h"
#include "app/activity/dialogues/DialogueOwnRuns.h"
#include "app/activity/dialogues/DialogueTalk.h"
#include "app/activity/flow/PersonLists.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/quizzes/QuizScoreFloat.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/ClearOfCards.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/screen/QueltOverlay.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/people/pointing/QueltViewer.h"
#include "base/AlongGround.h"
#include "engine/interface/canvas/Group.h"
#include "engine/render/Camera.h"
#include "engine/render/SkinnedRenderer.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/Talks.h"

using namespace Quelt::Creator;
using Phase = DialogueRun::Phase;

namespace {

// Ada stands in the middle of a space, and has something to say.
struct DialogueTalkTest : testing::Test {
  OwnSpace space{TP()};

  // A false answer comes after the seconds have run out, so a condition that can't hold, as in
  // some tests below, simply lets that much time pass.
  bool Until(const std::function<bool()>& holds, double seconds = 20) { return space.Until(holds, seconds); }
  // The order matters: the character needs the id of the saved dialogue, and the level needs the
  // id of the saved character. Entering comes last, once the level that holds both is saved.
  void Enter(const char* hello = "Hello, you!") {
    Talk talk("");
    // The path is "hi", then "ask", then reply "a", then "end" with the outcome "done". Tests use
    // these ids as they stand, for example "ask/a" for the reply.
    talk.Line("hi", hello, "ask").Choice("ask", {{"a", "Yes", "end"}}).End("end", "done");
    talk.def.speakers.front().kind = DialogueSpeaker::Character;
    // Smiles() later looks for this mood on her face.
    talk.def.nodes.front().mood = DialogueLine::Happy;
    const auto said = QueltDialogues::Library().Create(talk.def);
    ASSERT_TRUE(Until([&] { return said.Done(); }) && said.Result().document);
    CharacterDef ada;
    ada.name = LocText("Ada");
    ada.behaviour.dialogue = said.Result().document->id;
    const auto made = QueltCharacters::Library().Create(ada);
    ASSERT_TRUE(Until([&] { return made.Done(); }) && made.Result().document);
    TP level = ElementsTest::Level();
    TPTexte words = level.Textes[0];
    // Ada() looks her up by this same "24", and so do the cast and the list of offered talks in
    // the tests.
    words.randomNumber = words.Id = "24";
    words.properties = R"({"character":{"libraryId":")" + made.Result().document->id + "\"}}";
    // At the origin, the number given to Stand is her distance from the player.
    words.PositionX = words.PositionY = words.PositionZ = "0";
    // A copy keeps her position. With its own id and properties, it becomes an area and not a
    // second Ada.
    TPTexte area = words;  // around her
    area.randomNumber = area.Id = "25";
    area.properties = R"({"zone":{"shape":{"size":[6,3,6]},"shown":"floor"}})";
    level.Textes = {words, area};
    space.Save(level);
    ASSERT_TRUE(space.Enter());
    QueltEditPresenter::Ensure().Session().SetEditing(false);
    // Her body is waited for as well, because Smiles() and the tests read it without a check.
    ASSERT_TRUE(Until([] { return QueltCharacter::Get("24") && Ada().Body(); }));
  }
  // Dereferences without a check, so call it after Enter has waited for her.
  static QueltCharacter& Ada() { return *QueltCharacter::Get("24"); }
  // One skinned part with the shape nearly full is enough. A mesh without it gives a negative
  // index, which must be ruled out before the weight is read. A smile still building up, say at
  // 50, doesn't count yet.
  static bool Smiles() {
    return std::ranges::any_of(Ada().Body()->AllBelow<SkinnedRenderer>(), [](const SkinnedRenderer* skin) {
      const int smile = skin->mesh()->ShapeIndex("mouthSmile");
      return smile >= 0 && skin->Weight(smile) > 90;
    });
  }
  static void Stand(float away) { PlayerMovement::Instance()->changeMyPosition({0, 0, -away}); }  // looking at her
  // The node is missing while no talk is offered, and may exist without showing, so both are
  // checked.
  static bool Prompts() {
    const Node* prompt = Ada().node().Child("TalkPrompt");
    return prompt && prompt->Get<QueltInteractable>()->IsShowing();
  }
  // Asks for the current dialogue anew at each check, so it can be called before one has begun.
  bool Reaches(Phase phase) {
    return Until([&] { return QueltDialogues::Current() && QueltDialogues::Current()->State() == phase; });
  }
};

// The replies answer what stands on the last page.
TEST_F(DialogueTalkTest, WhoeverSkipsALongTextStillReadsWhatIsAsked) {
  std::string hello = "Good morning! ";
  // Twelve times 65 characters make 780, so the question stands some 800 characters into the text,
  // far from its beginning.
  for (int i = 0; i < 12; ++i) hello += "There is a lot to say about this place and all that stands here. ";
  Enter((hello + "What do you do first?").c_str());
  Stand(1.5f);
  ASSERT_TRUE(Until(&Prompts));
  space.stage.Press(Key::E);
  ASSERT_TRUE(Until([] { return QueltDialogues::Current() && DialogueBubble::IsOver(Ada()); }));
  QueltDialogues::Current()->Stop();  // from now on, they know it
  const auto again = QueltDialogues::Resolve(Ada().Def()->behaviour.dialogue);
  ASSERT_TRUE(Until([&] { return again.Done() && again.Result(); }));
  // The setting is changed on a copy, which leaves the resolved dialogue as it was.
  auto skippable = std::make_shared<DialogueDef>(*again.Result());
  skippable->settings.skippable = true;
  // Started directly, with Ada's id cast as the speaker, because it is the altered copy that has
  // to run and not the one her prompt would begin.
  ASSERT_TRUE(QueltDialogues::Start(skippable, {{"voice", "24"}}));
  ASSERT_TRUE(Until([] { return QueltDialogues::Current()->CanSkip(); }));
  // A single call has to lead past the rest of the text to the replies.
  QueltDialogues::Current()->Continue();
  ASSERT_TRUE(Reaches(Phase::Choosing));
  std::string words;
  // Joins the text of the bubble's labels, so the question is found whichever label holds it.
  for (const Label* label : DialogueBubble::On(*Ada().Body())->node().AllBelow<Label>(false)) words += label->text();
  EXPECT_NE(words.find("What do you do first?"), words.npos) << words;
}

TEST_F(DialogueTalkTest, ALearnerWalksUpAndTalks) {
  Enter();
  std::string told;
  // Each talk adds "Ada ", so the text also counts them: two talks give "Ada Ada ".
  DialogueTalk::TalkedTo->Listen(Action<QueltCharacter&>([&](QueltCharacter& who) { told += who.Name() + " "; }));
  Stand(1.5f);
  ASSERT_TRUE(Until(&Prompts));
  space.stage.Press(Key::E);
  ASSERT_TRUE(Until([] { return QueltDialogues::Current() != nullptr; }));
  // The same run is followed through the pause to its end, which shows that coming back doesn't
  // begin a new one.
  DialogueRun& run = *QueltDialogues::Current();
  EXPECT_EQ(run.Showing()->words, "Hello, you!");
  EXPECT_EQ(run.Showing()->who, "Ada");
  EXPECT_EQ(run.Anchor(), &Ada());
  EXPECT_TRUE(Until([] { return DialogueBubble::IsOver(Ada()); }));
  EXPECT_TRUE(Ada().LookHeld());
  // A second holder takes her look and lets it go. The talk's own hold has to outlast that.
  Ada().HoldLook(QueltCharacter::LookHolder::Question, nullptr);
  Ada().ReleaseLook(QueltCharacter::LookHolder::Question);
  EXPECT_TRUE(Ada().LookHeld()) << "a quiz in which she asks ends meanwhile";
  EXPECT_TRUE(Until(&Smiles)) << "one sees how the line is meant";

  // Who walks away has a pause, and finds everything as it was.
  ASSERT_TRUE(Reaches(Phase::Choosing));
  // One can look at what one is asked about.
  const Vector3 ahead = QueltViewer::Camera()->node().forward();
  space.stage.MoveMouse({200, 300});
  space.stage.HoldMouse(true, Mouse::RightButton);
  for (float x : {250.0f, 300.0f, 350.0f}) space.stage.MoveMouse({x, 300});
  space.stage.HoldMouse(false, Mouse::RightButton);
  space.stage.Run(0.5);  // the view comes back to them
  // For directions of length one, 0.99 is the cosine of about 8 degrees, so the drag must have
  // turned the view by more than that.
  EXPECT_LT(Dot(ahead, QueltViewer::Camera()->node().forward()), 0.99f);
  Stand(7);
  ASSERT_TRUE(Reaches(Phase::Paused));
  EXPECT_FALSE(DialogueBubble::IsOver(Ada()));
  space.stage.Run(0.5);
  space.stage.Click("QueltStandingNotice/Signs/Sign");  // she waits, and it brings one back
  ASSERT_TRUE(Reaches(Phase::Choosing));
  run.Pick("a");
  ASSERT_TRUE(Reaches(Phase::Ended));
  EXPECT_EQ(run.Outcome(), "done");
  EXPECT_FALSE(Ada().LookHeld());
  EXPECT_TRUE(Until([] { return !Smiles(); }));

  // A script can take the dialogue away, and offer to talk all the same.
  DialogueTalk::Set(Ada(), "");
  // The prompt's node has to be gone, not just hidden.
  EXPECT_TRUE(Until([] { return !Ada().node().Child("TalkPrompt"); }));
  PersonLists::Set(PersonLists::OfferedTalks, "24", true, {QueltCreatorNet::Me()});
  ASSERT_TRUE(Until(&Prompts));
  space.stage.Press(Key::E);
  // This press is reported to the listener but starts no run, so the current one is still the run
  // that ended above.
  EXPECT_TRUE(Until([&] { return told == "Ada Ada "; }));
  EXPECT_EQ(QueltDialogues::Current()->State(), Phase::Ended) << "a script says what happens";
}

TEST_F(DialogueTalkTest, TheBarsMakeWayForAFaceButNotTheMicrophone) {
  Enter();
  Stand(1.5f);
  ASSERT_TRUE(Until(&Prompts));
  // Compares exactly, so a bar halfway through fading counts neither as seen at 1 nor as gone at
  // 0.
  const auto areSeen = [&](float much) {
    return std::ranges::all_of(std::array{"UpperMenu", "ToolRail", "TopBar", "Map"},
                               [&](const char* name) { return Group::Of(space.stage.Find(name)).alpha == much; });
  };
  ASSERT_TRUE(areSeen(1));
  space.stage.Press(Key::E);
  ASSERT_TRUE(Reaches(Phase::Choosing));
  EXPECT_TRUE(Until([&] { return areSeen(0); }, 5));
  // Its bar is at 0 by now, so the button's own group is read.
  EXPECT_EQ(Group::Of(space.stage.Find("TopBar/MicUnmute")).alpha, 1);
  const auto right = [&](const char* name) { return space.stage.Find(name).Get<Box>()->Corners()[2].x; };
  EXPECT_NEAR(right("TopBar/MicUnmute"), right("TopBar"), 12) << "in the corner, not where its bar began";
  space.stage.Hover("ToolRail/Tools");
  EXPECT_TRUE(Until([&] { return areSeen(1); }, 0.5));
  // Off the rail again, the pointer no longer keeps the bars in view.
  space.stage.MoveMouse({700, 300});
  EXPECT_TRUE(Until([&] { return areSeen(0); }, 5));
  QueltDialogues::Current()->Stop();
  EXPECT_TRUE(Until([&] { return areSeen(1); }, 1));
}

TEST_F(DialogueTalkTest, AClickOnSomebodyWhoStandsInAnAreaBeginsTheTalk) {
  Enter();
  const auto click = [this] {
    // Aims 1.2 above her position, at the body and not the ground. The point is worked out at each
    // click, since the view changes with every Stand.
    const Vector3 middle = QueltViewer::Camera()->ToScreen(Ada().node().position() + Up * 1.2f);
    space.stage.ClickAt({middle.x, middle.y});
  };
  Stand(6);
  // The result is ignored on purpose: this is a plain wait of one second.
  Until([] { return false; }, 1);
  click();
  const auto words = [this] {
    std::string all;
    // Without any toast the text is empty, so the search below simply goes on until one appears.
    if (!space.stage.Has("QueltToasts")) return all;
    for (const ::Label* label : space.stage.Find("QueltToasts").AllBelow<::Label>(false)) all += label->text();
    return all;
  };
  EXPECT_TRUE(Until([&] { return words().find("Come closer") != std::string::npos; }, 1)) << words();
  // Passing takes the full second, since a talk that began late would be wrong too.
  EXPECT_FALSE(Until([] { return QueltDialogues::Current() != nullptr; }, 1)) << "from afar";
  Stand(1.5f);
  ASSERT_TRUE(Until(&Prompts));
  click();
  ASSERT_TRUE(Until([] { return QueltDialogues::Current() != nullptr; }, 5));
  EXPECT_EQ(QueltDialogues::Current()->Anchor(), &Ada());
}

TEST_F(DialogueTalkTest, AScoreFloatsOverWhoStandsAhead) {
  Enter();
  Stand(4);
  space.stage.Run(0.5);
  QuizScoreFloat::Show("5 / 10", QuizScoreFloat::Tone::Plain);
  // Height is left out of the distance. The player stands 4 away, so within 0.5 of her means over
  // Ada and not over the player.
  EXPECT_LT(FlatDistance(space.stage.Find("QueltQuizScoreFloat").position(), Ada().Body()->position()), 0.5f);
}

TEST_F(DialogueTalkTest, TheLabelKeepsClearOfTheTasks) {
  using Quelt::UI::ScreenPlaces;
  Enter();
  Stand(1.5f);
  ASSERT_TRUE(Until(&Prompts));
  Until([] { return false; }, 0.5);
  // A label that has no area on the screen gives an empty rectangle, which the check of the width
  // below catches.
  const auto seen = [] {
    const Node& label = *Ada().node().Child("TalkPrompt")->Get<QueltInteractable>()->PromptTransform();
    return Quelt::UI::ClearOfCards::AreaOf(*label.Child("Pill")->Get<Box>(), *QueltViewer::Camera()).value_or(Rect());
  };
  const auto readable = [&] { return ScreenPlaces::IsFree(ScreenPlaces::AreaOfShare(seen())); };
  // The label must be visible and free beforehand, or finding it free at the end would prove
  // nothing.
  ASSERT_TRUE(seen().width > 0 && readable());
  Box& tasks = Quelt::UI::QueltUIFactory::Rect(Quelt::UI::MakeOverlay("Tasks", 100).node(), "Card");
  // The card fills the screen's full height from the left edge to the label's middle. With the
  // centre at 0.5, that is the left half. The zero size delta makes it end exactly at its anchors.
  tasks.SetAnchors({0, 0}, {seen().center().x, 1}).SetSizeDelta({});
  Quelt::UI::ScreenPieces::Add(tasks);
  // One frame lets the card take its place but is too short for the label to have moved away.
  space.stage.Frame();
  ASSERT_FALSE(readable());
  EXPECT_TRUE(Until(readable, 3));
}

TEST_F(DialogueTalkTest, WordsWhoseSpeakerACardHidesBecomeASubtitle) {
  // The line is long so that it is still being shown after the waits below, as the last check
  // requires.
  Enter("This is how it all began, a long time ago, when nobody knew yet what would become of it.");
  Stand(1.5f);
  ASSERT_TRUE(Until(&Prompts));
  space.stage.Press(Key::E);
  ASSERT_TRUE(Until([] { return DialogueBubble::IsOver(Ada()); }));
  space.stage.Run(1.5);  // the view comes to rest
  ASSERT_TRUE(DialogueBubble::IsOver(Ada()));
  const Box& name = *Ada().Body()->Child("DialogueBubble")->Find("Name")->Get<Box>();
  const Rect seen = Quelt::UI::ClearOfCards::AreaOf(name, *QueltViewer::Camera()).value_or(Rect());
  Box& tasks = Quelt::UI::QueltUIFactory::Rect(Quelt::UI::MakeOverlay("Tasks", 100).node(), "Card");
  // Spans the width of the name and reaches from its lower edge to the top of the screen, so the
  // card lies right over it.
  tasks.SetAnchors({seen.x, seen.y}, {seen.right(), 1}).SetSizeDelta({});
  Quelt::UI::ScreenPieces::Add(tasks);
  space.stage.Run(1);  // longer, and people would miss some of them
  EXPECT_FALSE(DialogueBubble::IsOver(Ada()));
  EXPECT_TRUE(space.stage.Shown("Subtitle").shown());
  EXPECT_EQ(QueltDialogues::Current()->State(), Phase::Line);
}

// Her words would take long to read.
TEST_F(DialogueTalkTest, WhoLeavesCanTalkAgainAtOnceAndUsesNothingElseMeanwhile) {
  Enter(
      "This is how it all began, a long time ago, when nobody knew yet what would become of it. Sit down and listen.");
  int used = 0;
  // The lamp hangs on Ada and can be used from 9 away, so at 1.5 both are in reach and the first
  // press still has to go to the talk.
  QueltInteractable& beside = Ada().node().AddChild("Lamp").Add<QueltInteractable>([](QueltInteractable& made) {
    made.distance = 9;
    made.comesLast = true;
  });
  beside.Interacted.Listen([&used] { ++used; });
  Stand(1.5f);
  ASSERT_TRUE(Until(&Prompts));
  space.stage.Press(Key::E);
  ASSERT_TRUE(Reaches(Phase::Line));
  space.stage.Run(0.5);
  EXPECT_FALSE(beside.IsShowing());
  space.stage.Press(Key::E);
  // Counts both presses: the one that began the talk and the one during it.
  EXPECT_EQ(used, 0);
  QueltDialogues::Current()->Stop();
  // The player hasn't moved, so the offer must return without anyone stepping away first.
  EXPECT_TRUE(Until(&Prompts, 5));

  // Somebody whose role doesn't talk is offered none.
  Draft<PlayersSetup> draft = QueltPlayers::Edit();
  draft->roles.push_back({.id = "mime", .can = {.talk = false}});
  QueltPlayers::SaveSetup(draft);
  // The role has to be in the setup before it can be assigned by its id.
  ASSERT_TRUE(Until([] { return QueltPlayers::Setup().HasRoles(); }));
  QueltPlayers::Assign(QueltCreatorNet::Me(), "mime", std::nullopt, false);
  EXPECT_TRUE(Until([] { return !Ada().node().Child("TalkPrompt"); }, 5));
}

// While they edit, the keys of the replies are not those of the tools.
TEST_F(DialogueTalkTest, ItsAuthorTriesItFromAfar) {
  Enter();
  // Well beyond the 7 at which an ordinary talk pauses in the other tests.
  Stand(12);
  auto& editing = QueltEditPresenter::Ensure().Session();
  editing.SetEditing(true);
  // Noted before the key is pressed, to compare with afterwards.
  const auto tool = editing.Tool();
  const auto read = QueltDialogues::Resolve(Ada().Def()->behaviour.dialogue);
  ASSERT_TRUE(Until([&] { return read.Done(); }) && read.Result());
  const auto run =
      QueltDialogues::Start(read.Result(), QueltDialogues::CastFor(*read.Result(), &Ada()), {.preview = true});
  ASSERT_TRUE(run);
  EXPECT_TRUE(Reaches(Phase::Choosing));
  // Gives a pause one second to appear. The state is checked on the next line, so the result isn't
  // needed here.
  Until([&] { return run->State() == Phase::Paused; }, 1);
  EXPECT_EQ(run->State(), Phase::Choosing);
  // Digit 1 picks the first reply, which leads straight to the end.
  space.stage.Press(Key::Digit1);
  EXPECT_TRUE(Reaches(Phase::Ended));
  EXPECT_EQ(editing.Tool(), tool);
}

TEST_F(DialogueTalkTest, AScriptBeginsItWaitsAndHears) {
  Enter();
  const std::string id = Ada().Def()->behaviour.dialogue;
  TestPage page;
  // Four counters, one for each place a script can reach, show what ran and how often.
  for (const char* count : {"begun", "over", "picked", "ended"}) page.Add(count);
  const auto add = [](const char* what) {
    return Block("variables_change_variable", {{"variable", what}, {"amount", 1}});
  };
  const auto is = [&](const char* what) { return page.context->PageVariables->GetVariableByKey(what)->AsNumber(); };
  // "over" comes after the waiting block, so it must stay at 0 until the talk ends. The outcome "
  // DONE" has to match "done", whatever its case and the space before it.
  page.Run({AtStart({add("begun"),
                     Block("dialogues_start", {{"dialogue", id},
                                               {"character", "ada"},
                                               {"audience", "All users connected"},
                                               {"mode", "each_own"},
                                               {"wait", "Wait"}}),
                     add("over")}),
            Script("trigger_dialogue_reply", {{"dialogue", id}, {"reply", "ask/a"}}, {add("picked")}),
            Script("trigger_dialogue_ends", {{"dialogue", id}, {"outcome", " DONE"}}, {add("ended")})});
  ASSERT_TRUE(Reaches(Phase::Choosing));
  EXPECT_EQ(is("begun"), 1);
  EXPECT_EQ(is("over"), 0);
  QueltDialogues::Current()->Pick("a");
  ASSERT_TRUE(Until([&] { return is("over") == 1 && is("ended") == 1; }));
  EXPECT_EQ(is("picked"), 1);
}

// A script of somebody else waits until each has had it. Whoever walks away may come back, but others go on.
TEST_F(DialogueTalkTest, WhoWalksAwayKeepsNobodyWaiting) {
  Enter();
  Stand(1.5f);
  const auto read = QueltDialogues::Resolve(Ada().Def()->behaviour.dialogue);
  ASSERT_TRUE(Until([&] { return read.Done(); }) && read.Result());
  const auto waits = ::Make<DialogueHandle>();
  waits->people = waits->lines = {QueltCreatorNet::Me()->actor};
  // The handle is registered under "k" before the run starts under the same key, so the run's
  // progress has something to report to.
  DialogueOwnRuns::Wait("k", waits);
  DialogueOwnRuns::Start(*read.Result(), QueltDialogues::CastFor(*read.Result(), &Ada()), waits->people, "k", false);
  ASSERT_TRUE(Reaches(Phase::Choosing));
  Stand(7);
  ASSERT_TRUE(Reaches(Phase::Paused));
  // After 15 seconds away the script still waits. Six more bring it to 21, and from then on it may
  // go on without this person.
  space.stage.Run(15);
  EXPECT_FALSE(waits->Over());
  space.stage.Run(6);
  EXPECT_TRUE(Until([&] { return waits->Over(); }));
  Stand(1.5f);
  // The wait is over but the run isn't: whoever returns finds the same question open.
  EXPECT_TRUE(Reaches(Phase::Choosing));
}

}  // namespace
