// What somebody with a headset sees, takes and reads in a room, from the front door on.
#include <gtest/gtest.h>

#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/controls/QueltControl.h"
#include "app/activity/dialogues/DialogueHud.h"
#include "app/activity/documents/DocReader.h"
#include "app/activity/hands/TakeableThings.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/kit/KitScanner.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/present/CutscenePlayer.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/QuizPlayer.h"
#include "app/activity/quizzes/QuizTaking.h"
#include "app/activity/results/ScoreResults.h"
#include "app/activity/roles/QueltOpeningScreen.h"
#include "app/activity/roles/QueltRolePicker.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/activity/stage/HeadsetCinema.h"
#include "app/classroom/props/QueltSceneProp.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/lab/card/LabCard.h"
#include "app/lab/optics/LabTarget.h"
#include "app/order/AdminstrateRoom.h"
#include "app/people/headset/QueltFirstPersonHead.h"
#include "app/people/headset/QueltVirtualKeyboard.h"
#include "app/people/headset/QueltVirtualScreen.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/CreatorHoldRing.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/room/PlayerNotificationManager.h"
#include "app/room/wrist/QueltWristMenu.h"
#include "app/space/pictures/ViewImageOnClick.h"
#include "app/space/pictures/ViewImageOnClickManager.h"
#include "app/space/surroundings/DayNightManager.h"
#include "app/together/QueltPeopleHub.h"
#include "app/together/bot/ChatBotManager.h"
#include "app/together/bot/ChatBotWindow.h"
#include "engine/interface/controls/TextField.h"
#include "engine/interface/graphics/SpriteRenderer.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Application.h"
#include "tests/support/app/OnPanel.h"
#include "tests/support/app/PlanetsLesson.h"
#include "tests/support/app/RuntimeHeadset.h"
#include "tests/support/app/Wearer.h"

using namespace Quelt::Creator;

namespace {

// Holds one wearer and the moves the tests share. They act through the simulated head, hands and
// rig, and let time run after each change so that the program can notice it. With make, a test can
// put another device in front of the simulated headset.
struct WearerTest : testing::Test {
  Wearer mila;
  explicit WearerTest(std::unique_ptr<HeadsetDevice> (*make)(SimulatedHeadset&) = nullptr) : mila("mila", make) {}
  void PlayTheFirstLesson();
  // A failed ASSERT leaves this function but not the test that called it, which is why callers ask
  // HasFatalFailure before they go on.
  void Enter(std::string_view scene) {
    mila.Row(mila.FindScene(scene)).startOfflineDirectly();  // that of a moment ago may still be there, with her role
    ASSERT_TRUE(mila.Arrive());
    ASSERT_TRUE(mila.Appear());
  }
  // The place is taken down to the floor, so callers may pass the position of a thing at any
  // height.
  void Stand(Vector3 place, Vector3 looksAt) {
    place.y = 0;
    const Vector3 way = looksAt - place;
    // Yaw is measured from the z axis towards x: a way of (0, 0, 1) gives 0 degrees, and (1, 0, 0)
    // gives 90. The height in the way plays no part.
    mila.Rig().TeleportTo(place, std::atan2(way.x, way.z) * ToDegrees);
    mila.Run(0.5);
  }
  // From a step away, as one bends over a table. From some sides other things are nearer.
  bool Focus(const Node& thing) {
    // The position is read anew for each side, so that something that walks is followed. A side
    // that fails costs about 1.6 s.
    for (const float side : {0.0f, 90.0f, 180.0f, 270.0f}) {
      const Vector3 place = thing.position();
      Stand(place + Quaternion::Around(Up, side) * Forward * 0.8f, place);
      const Vector3 way = place - mila.Rig().Head()->node().position();
      // The angle from the level down to the thing. If it lies 0.6 below the eye and 0.6 away,
      // that is 45 degrees.
      const float down = std::atan2(-way.y, std::hypot(way.x, way.z)) * ToDegrees;
      // The bend is added to the turn the head already has, so the head is levelled before the
      // next side is tried. After a success it stays bent, and callers who need a level view must
      // reset it themselves.
      mila.headset.now.head.rotation = mila.headset.now.head.rotation * Quaternion::Euler({down, 0, 0});
      mila.Run(1);
      const QueltInteractable* focused = QueltInteractable::Focused();
      // It is not enough that something has the focus: it must belong to this thing, and may sit
      // on a node below it.
      const bool found = focused && focused->node().IsBelow(thing);
      if (found) return true;
      mila.headset.now.head.rotation = {};
      mila.Run(0.1);
    }
    return false;
  }
  // Takes the button as a pointer to a member, so the same steps serve each bool button of the
  // controller. It is down for 0.2 s and then released, so that the next call starts from a button
  // that is up.
  void Hold(bool Controller::* button) {
    for (const bool held : {true, false}) {
      mila.headset.hand(Hand::Right).*button = held;
      mila.Run(0.2);
    }
  }
  // For windows shown on the virtual screen: OnPanel finds where the node lies on it. What hangs
  // in the room or on the wrist goes to Press with its own position.
  void PressOnPanel(const std::string& name) { Press(OnPanel(mila.stage.Shown(name))); }
  // What one can say, the last of it, or how one goes on.
  const Node* Offered() {
    // Replies come before lines: the second panel counts only if the first is missing or has no
    // button left. Null means that nothing can be pressed at the moment, and the caller tries
    // again later.
    for (const char* panel : {"QueltDialogueReplies", "QueltDialogueLines"}) {
      if (!mila.stage.Has(panel)) continue;
      std::vector<Button*> buttons = mila.stage.Find(panel).AllBelow<Button>(false);
      // Buttons under Tools are left out, as they do not carry the talk on and the last one found
      // would be pressed.
      std::erase_if(buttons, [](const Button* one) {
        return !one->Usable() || !one->node().shown() || one->node().parent()->name == "Tools";
      });
      if (!buttons.empty()) return &buttons.back()->node();
    }
    return nullptr;
  }
  void TalkToTheEnd() {
    // The limit counts rounds, also those in which no button was there yet, so a talk that never
    // ends fails the check below after sixty of them instead of running on.
    for (int presses = 0; DialogueHud::IsOpen() && presses < 60; ++presses) {
      mila.Run(0.5);
      if (const Node* button = Offered()) {
        const Node& eye = mila.Rig().Head()->node();
        const Vector3 way = button->position() - eye.position();
        // A product of 0.6 is an angle of about 53 degrees from where the head looks. Without this
        // check the hand would reach a button that the wearer cannot see.
        EXPECT_GT(Dot(way.Unit(), eye.forward()), 0.6f) << button->name << " hangs out of sight";
        Press(button->position());
      }
    }
    EXPECT_FALSE(DialogueHud::IsOpen());
  }
  // With the right hand, from where it is.
  void Press(Vector3 place, float Controller::* button = &Controller::trigger) {
    Controller& hand = mila.headset.hand(Hand::Right);
    // The hand's own position is passed as its starting point, so just its direction changes. The
    // ray then gets 0.3 s to settle before the button goes down, and the program 0.3 s after the
    // release to answer.
    mila.Reach(Hand::Right, mila.Rig().RightHand()->position(), place);
    mila.Run(0.3);
    hand.*button = 1;
    mila.Run(0.2);
    hand.*button = 0;
    mila.Run(0.3);
  }
};

TEST_F(WearerTest, AsksTheBotAndWalksOn) {
  Enter("Sunstroke");
  if (HasFatalFailure()) return;
  ASSERT_TRUE(mila.Until([] { return ChatBotManager::Instance && ChatBotManager::Instance->avatar(); }));
  // Whatever the scene shows on arrival must be gone first, or the check further down would take
  // that for the bot's window.
  ASSERT_TRUE(mila.Until([] { return !QueltVirtualScreen::Instance->IsShowing(); }, 30));
  ChatBotManager::Instance->onClickUiBtn();
  mila.Run(1);
  ASSERT_TRUE(QueltVirtualScreen::Instance->IsShowing()) << "its window holds whoever opened it";
  PressOnPanel("ChatBot/Card/Head/Close");
  EXPECT_EQ(ChatBotManager::Instance->window().shown(), ChatBotWindow::Shown::Nothing);
  // The window and the hold on walking must end at once with the press, while the panel itself
  // gets a second to disappear.
  EXPECT_FALSE(QueltMoveLock::Held());
  mila.Run(1);
  EXPECT_FALSE(QueltVirtualScreen::Instance->IsShowing());
}

TEST_F(WearerTest, PressesAPictureAndSeesItLarge) {
  Enter("Sunstroke");
  if (HasFatalFailure()) return;
  const Vector3 eye = mila.Rig().Head()->node().position();
  // Built from the yaw alone, so the picture hangs level with the eye even if the head is tilted.
  const Vector3 ahead = Quaternion::Euler({0, mila.Rig().Yaw(), 0}) * Forward;
  Node& frame = mila.stage.Add("Picture");
  frame.SetPosition(eye + ahead * 1.5f);
  // The box gives the hand's ray something to meet, as the node is put together here from nothing.
  frame.Add<Collider>([](Collider& shape) { shape.SetBox({}, {1, 1, 0.1f}); });
  frame.Add<SpriteRenderer>().SetSprite(Make<Sprite>(Make<Texture>(64, 64)));
  frame.Add<ViewImageOnClick>();
  mila.Run(0.6);
  Press(frame.position());
  EXPECT_TRUE(ViewImageOnClickManager::IsOpen());
  mila.Run(1);
  EXPECT_TRUE(QueltVirtualScreen::Instance->IsShowing());
}

TEST_F(WearerTest, AnswersThoughTheHandMovesALittle) {
  Enter("Sunstroke");
  ASSERT_TRUE(mila.Until([] { return !QueltVirtualScreen::Instance->IsShowing(); }, 30));
  QuizDef quiz = QuizLibrary::Blank("Neptune", QuizDef::Graded, "en");
  quiz.items[0].text.Set("en", "Which is farther away?");
  quiz.items[0].data = Json::parse(R"({"choices":[{"id":"a","text":{"en":"Neptune"},"right":true},
                                                  {"id":"b","text":{"en":"Mars"}}]})");
  QueltQuizzes::Preview(quiz, "", "en");
  ASSERT_TRUE(mila.Until(&QuizPlayer::IsOpen, 10));
  mila.Run(1);
  constexpr float Degrees = 0.8f;
  constexpr int Steps = 8;
  const Vector3 answer = OnPanel(mila.stage.Shown("Answer_0")), hand = mila.Rig().RightHand()->position();
  // How far 0.8 degrees carry the ray at the distance of the answer: 2 away, that is 2 *
  // tan(0.8°), about 0.028.
  const Vector3 drift = Up * (Distance(answer, hand) * std::tan(Degrees * ToRadians));
  for (int i = 0; i <= Steps; ++i) {
    // The aim sinks from the answer itself at i = 0 to the full drift at i = 8, an eighth at a
    // time, while the hand stays in its place.
    mila.Reach(Hand::Right, hand, answer - drift * (static_cast<float>(i) / Steps));
    mila.Run(i ? 0.02 : 0.3);
    // Set after the move, so the trigger goes down once the ray has rested on the answer for 0.3
    // s, stays down through all eight steps, and is released at the lowest point.
    mila.headset.hand(Hand::Right).trigger = i < Steps ? 1 : 0;
  }
  // The attempt must have left the asking step, so the small drift counted as a press and not as a
  // drag.
  EXPECT_TRUE(mila.Until([] { return QuizTaking::Now()->Now() != QuizAttempt::Step::Asking; }, 3));
}

TEST_F(WearerTest, AnswersAQuestionWithANumber) {
  Enter("Sunstroke");
  if (HasFatalFailure()) return;
  ASSERT_TRUE(mila.Until([] { return !QueltVirtualScreen::Instance->IsShowing(); }, 30));
  QuizDef quiz = QuizLibrary::Blank("Neptune", QuizDef::Graded, "en");
  quiz.items[0].type = "number";
  quiz.items[0].text.Set("en", "How many steps is it to Neptune?");
  quiz.items[0].data = {{"value", 30}, {"margin", 3}};
  QueltQuizzes::Preview(quiz, "", "en");
  ASSERT_TRUE(mila.Until(&QuizPlayer::IsOpen, 10));
  mila.Run(1);
  TextField& field = *mila.stage.Find("QueltQuizCard").Below<TextField>();
  Press(OnPanel(field.node()));
  const Node& keys = QueltVirtualKeyboard::Instance->node();
  for (const char* key : {"Pages", "Key_0"}) Press(keys.Find(key)->position());
  // The 0 is already there and the caret goes before it, so that the 3 makes 30. If the keyboard
  // ignored the caret, the field would read 03, far outside 30 with a margin of 3.
  field.SetCaret(0);
  Press(keys.Find("Key_3")->position());
  const std::string line = keys.Find("Preview")->Below<Label>()->text();
  EXPECT_EQ(line.front(), '3');
  EXPECT_EQ(line.back(), '0') << "the caret stands where one writes, between them";
  Press(keys.Find("Return")->position());
  ASSERT_TRUE(mila.Until([] { return QuizTaking::Now()->Now() != QuizAttempt::Step::Asking; }, 5));
  EXPECT_TRUE(QuizTaking::Now()->LastAnswer()->right);
}

// With nothing but hands: a role, the bell, Ada's question, and two planets back to their stands.
void WearerTest::PlayTheFirstLesson() {
  // One walk through the lesson in which each stage builds on the one before. ASSERT stands where
  // the rest could not go on, EXPECT where it still tells something.
  Enter("The eight planets");
  if (HasFatalFailure()) return;
  ASSERT_TRUE(mila.Until(&QueltRolePicker::IsOpen));
  mila.Run(1);
  PressOnPanel("Role_" + QueltPlayers::Setup().roles.front().id);
  PressOnPanel("QueltRolePicker/Card/Footer/Confirm");
  EXPECT_TRUE(mila.Until([] { return !QueltRolePicker::IsOpen(); }, 5));
  ASSERT_TRUE(mila.Until([&] { return mila.stage.Has("players.briefing.start"); }, 20));
  mila.Run(1);
  PressOnPanel("players.briefing.start");
  ASSERT_TRUE(mila.Until([] { return QueltCharacter::Get("Ada") && QueltCharacter::Get("Ada")->Body(); }, 20));
  Node& me = *PlayerNetworkSetup::Instance->model();
  // The parts that hang on the head bone must be on the layer of QueltFirstPersonHead. The list is
  // checked for being empty first, since a loop over nothing would pass.
  std::vector<Renderer*> hat = QueltFirstPersonHead::FindHeadBone(me)->AllBelow<Renderer>();
  EXPECT_FALSE(hat.empty());
  for (const Renderer* part : hat) EXPECT_EQ(part->node().layer, QueltFirstPersonHead::Layer()) << "over one's eyes";
  // Its own button closes the scanner, and scans nothing.
  KitScanner::Open();
  mila.Run(1);
  PressOnPanel("QueltKitScanner/Close");
  EXPECT_FALSE(KitFinder::AnyOpen());
  ASSERT_TRUE(Focus(QueltControl::Get("Bell")->node()));
  Hold(&Controller::primary);
  ASSERT_TRUE(mila.Until(&DialogueHud::IsOpen, 30)) << "after the film, wherever one stands";
  TalkToTheEnd();

  // Whatever she gave to read is put away.
  mila.Run(4);  // it opens after her last words
  if (DocReader::IsOpen()) PressOnPanel("QueltDocReader/Card/Head/Close");
  // While one is on, nobody takes anything. The lesson waits meanwhile.
  const auto skipFilm = [&] {
    // The clock is put back to 0 at each check, so that the lesson gains no time while the film is
    // being skipped.
    const auto isOver = [] {
      PlanetsLesson::Value("clock")->Set(0);
      return CutscenePlayer::Watching().empty();
    };
    // The trigger stays down for as long as something is being watched, 90 s at most. It is
    // released in either case, since a later press needs it to be up.
    mila.headset.hand(Hand::Right).trigger = 1;
    const bool ends = mila.Until(isOver, 90);
    mila.headset.hand(Hand::Right).trigger = 0;
    mila.Run(0.5);
    return ends;
  };
  ASSERT_TRUE(skipFilm());
  // Some hold it over its stand, others let go as soon as they stand before that.
  const auto bringHome = [&](std::string_view ball, std::string_view home, bool over) {
    const auto item =
        std::ranges::find_if(QueltItem::Present(), [&](const QueltItem* one) { return one->element().myName == ball; });
    ASSERT_NE(item, QueltItem::Present().end());
    const Vector3 place = Takeable{.node = (*item)->node()}.Area().center();
    // Stands 1.5 from the ball on the side towards the origin. For a ball at x = 3, z = 4 the
    // direction is (-0.6, 0, -0.8), which gives x = 2.1, z = 2.8. This needs a place that is not
    // straight above the origin, where there would be no direction.
    Stand(place + Vector3{-place.x, 0, -place.z}.Unit() * 1.5f, place);
    Controller& hand = mila.headset.hand(Hand::Right);
    mila.Reach(Hand::Right, mila.Rig().RightHand()->position(), place);
    EXPECT_TRUE(mila.Until([&] { return mila.Rig().RightHand()->Child("Ray")->active(); }, 10))
        << "one sees what one would take";
    // The grip stays closed while the wearer is moved below, or the ball would be dropped on the
    // way.
    hand.grip = 1;
    ASSERT_TRUE(mila.Until([] { return QueltBag::Hand() != nullptr; }, 5)) << ball << ", from where one stands";
    const auto stand = std::ranges::find_if(QueltDropSpot::Present(), [&](auto* spot) { return spot->Name() == home; });
    ASSERT_NE(stand, QueltDropSpot::Present().end());
    const Vector3 there = (*stand)->Own().center();
    Stand(there + Vector3{-there.x, 0, -there.z}.Unit() * (over ? 0.7f : 1.2f), there);
    // In the first case the hand itself goes to 0.15 above the stand and points at it. In the
    // other it is turned back to straight ahead from 1.2 away, and letting go must still bring the
    // ball to the stand.
    if (over)
      mila.Reach(Hand::Right, there + Up * 0.15f, there);
    else
      hand.rotation = {};
    mila.Run(0.5);
    hand.grip = 0;
    EXPECT_TRUE(mila.Until([&] { return !(*stand)->Items().empty(); }, 5)) << ball;
  };
  bringHome("Dark red ball", "Mars", false);
  PlanetsLesson lesson{mila};
  ASSERT_TRUE(lesson.GoTo(3));
  PlanetsLesson::Value("found")->Set(2);  // Neptune shines once Jupiter is home, too
  ASSERT_TRUE(mila.Until([] { return PlanetsLesson::Value("lit")->Int() == 1; }, 20));
  bringHome("Blue ball", "Neptune", true);  // it lies beside a bench

  // Each visitor asks whoever talks to them, once no film is on. She skips those.
  ASSERT_TRUE(lesson.GoTo(10));
  ASSERT_TRUE(skipFilm());
  ASSERT_TRUE(lesson.WaitUntil(14));
  for (const char* name : {"Emil", "Noor", "Rosa"}) {
    const Node& visitor = QueltCharacter::Get(name)->node();
    bool found = false;
    // A Focus that fails takes four sides of 1.6 s, so six tries give a visitor about 38 s to
    // arrive.
    for (int tries = 0; tries < 6 && !found; ++tries) found = Focus(visitor);  // they may still be on their way
    ASSERT_TRUE(found) << name;
    Hold(&Controller::primary);
    ASSERT_TRUE(mila.Until(&DialogueHud::IsOpen, 10)) << name;
    mila.headset.now.head.rotation = {};  // one looks up to who speaks
    TalkToTheEnd();
  }
  ASSERT_TRUE(lesson.Reaches(11));

  // The lever brings the night, and after the last film one reads what came of it all.
  ASSERT_TRUE(mila.Until([] { return QueltControl::Get("Lever")->node().shown(); }, 10));
  ASSERT_TRUE(Focus(QueltControl::Get("Lever")->node()));
  Hold(&Controller::primary);
  EXPECT_TRUE(lesson.Reaches(12, 5));
  EXPECT_TRUE(mila.Until(&HeadsetCinema::On, 5));
  EXPECT_TRUE(mila.Until(&DayNightManager::IsNight, 10));
  ASSERT_TRUE(lesson.GoTo(13));
  // The clock is moved ahead instead of waited for, and the results must then come up on the
  // panel.
  PlanetsLesson::Value("clock")->Set(1000);
  EXPECT_TRUE(mila.Until([] { return ScoreResults::IsOpen() && QueltVirtualScreen::Instance->IsShowing(); }, 20));
  QueltScore::EndSession(false);  // the next one finds it at its beginning
  EXPECT_TRUE(mila.Until([] { return PlanetsLesson::Part() == 0; }, 20));
}

TEST_F(WearerTest, PlaysTheFirstLesson) { PlayTheFirstLesson(); }

// With a real headset, as far as the program can tell.
struct RealWearerTest : WearerTest {
  // The lambda captures nothing, as it has to turn into the plain function pointer that WearerTest
  // takes. Head and hands are still moved through the same simulated headset, now handed on to a
  // RuntimeHeadset.
  RealWearerTest()
      : WearerTest([](SimulatedHeadset& moves) -> std::unique_ptr<HeadsetDevice> {
          return std::make_unique<RuntimeHeadset>(moves);
        }) {}
};

TEST_F(RealWearerTest, PlaysTheFirstLesson) { PlayTheFirstLesson(); }

// The mirrors of the maze, turned on the card that hangs beside each of them.
TEST_F(WearerTest, SendsTheLaserThroughTheMaze) {
  using namespace Quelt::Interactables;
  Enter("Light and reactions");
  if (HasFatalFailure()) return;
  const auto all = [](const char* kind) {
    std::vector<LabObject*> found;
    LabObject::OfKind(kind, found);
    return found;
  };
  // The size is asked first, so front is not called on an empty list. The station must be set as
  // well, since the mirrors are chosen by it below.
  ASSERT_TRUE(mila.Until([&] { return all("target").size() == 1 && all("target").front()->Station; }));
  const LabObject& target = *all("target").front();
  // Kept now, because Focus moves the wearer from mirror to mirror.
  const Vector3 entrance = mila.Rig().Head()->node().position();
  std::vector<LabObject*> mirrors = all("mirror");
  std::erase_if(mirrors, [&](const LabObject* mirror) { return mirror->Station != target.Station; });
  // Sorts the mirrors by where they stand as seen from the target, so that they match the order of
  // Angles. An offset of x = 2, z = 0 gives 1, x = 2, z = -2 gives 2, and x = 0, z = -2 gives 3.
  std::ranges::sort(mirrors, {}, [&](const LabObject* mirror) {
    const Vector3 place = mirror->node().position() - target.node().position();
    return place.x < 0.1f ? 3 : place.z > -0.1f ? 1 : 2;
  });
  // Also keeps the index into Angles in range in the loop that follows.
  ASSERT_EQ(mirrors.size(), 3u);
  constexpr float Angles[] = {45, 45, -45};
  for (size_t i = 0; i < mirrors.size(); ++i) {
    LabObject& mirror = *mirrors[i];
    ASSERT_TRUE(Focus(mirror.node())) << i;
    Hold(&Controller::primary);
    ASSERT_EQ(LabCard::Showing(), &mirror);
    mila.Run(1);
    const Box& slider = *mila.stage.Shown("QueltLabCardVR/Card/Body/Viewport/Content/Params/angle/Slider").Get<Box>();
    const Rect area = slider.rect();
    // The slider spans -180 to 180 degrees: 45 lies at (45 + 180) / 360 = 0.625 of its width, and
    // -45 at 0.375. The point is in the slider's own space and has to be taken into the world
    // before the hand can aim at it.
    Press(slider.node().world().Point({area.x + area.width * (Angles[i] + 180) / 360, area.center().y, 0}));
    // The slider gets near, and the two buttons do the rest, one press at a time, until the angle
    // is within half a degree. After 40 presses the loop gives up and the check below reports it.
    for (int step = 0; std::abs(mirror.Number("angle") - Angles[i]) > 0.5f && step < 40; ++step) {
      const bool more = mirror.Number("angle") < Angles[i];
      Press(
          mila.stage
              .Shown(std::string("QueltLabCardVR/Card/Body/Viewport/Content/Params/angle/") + (more ? "More" : "Less"))
              .position());
    }
    EXPECT_NEAR(mirror.Number("angle"), Angles[i], 0.5f);
    Press(mila.stage.Shown("QueltLabCardVR/Card/Top/Head/Close").position());
    mila.headset.now.head.rotation = {};
  }
  Stand(entrance, target.node().position());  // out of the light
  EXPECT_TRUE(mila.Until([&] { return target.node().Get<LabTarget>()->Hits() == 1; }, 10));
}

TEST_F(WearerTest, FindsTheMenuOfThePracticalAgain) {
  ASSERT_TRUE(mila.EnterReadyMade("Practical"));
  ASSERT_TRUE(
      mila.Until([&] { return mila.stage.Has("Menu_Principal") && QueltVirtualScreen::Instance->IsShowing(); }));
  mila.Run(1);
  PressOnPanel("Menu_Principal/Card/Head/Close");
  ASSERT_TRUE(mila.Until([] { return !QueltVirtualScreen::Instance->IsShowing(); }, 5));
  QueltWristMenu::Instance->Show(QueltWristMenu::Shown::Front);
  mila.Run(0.5);
  const Node* tile = QueltWristMenu::Instance->node().Find("Practical");
  ASSERT_TRUE(tile && tile->shown());
  // The tile is on the wrist and is pressed where it is, while the window it brings back has to
  // appear on the panel.
  Press(tile->Child("Button")->position());
  mila.Run(1);
  EXPECT_TRUE(mila.stage.Shown("Menu_Principal").shown() && QueltVirtualScreen::Instance->IsShowing());
}

// Nothing lies over another there, and a window that comes to it is as high as on a screen.
TEST_F(WearerTest, HasRoomOnTheWrist) {
  Enter("Sunstroke");
  if (HasFatalFailure()) return;
  const QueltWristMenu& menu = *QueltWristMenu::Instance;
  const auto press = [&](const char* tile) { Press(menu.node().Find(tile)->Child("Button")->position()); };
  QueltWristMenu::Instance->Show(QueltWristMenu::Shown::Front);
  mila.Run(0.5);
  press("Friends");
  mila.Run(1);
  const auto* people = Quelt::Social::QueltPeopleHub::Modal();
  // The window must have become part of the wrist menu and not have gone to the panel.
  ASSERT_TRUE(people && people->card->node().IsBelow(menu.node()));
  EXPECT_GT(people->card->height(), 500);
  // What is asked there comes before it.
  const Task<Quelt::UI::Answer> asked = Quelt::UI::QueltPopup::Ask({.title = "Send Jonas out?", .confirm = "Yes"});
  // The page on the wrist has to fade out while the question is on the panel, and be back in full
  // once it is answered. The panel alone would not tell whether the wrist made way.
  const auto seen = [&] { return Group::Of(*menu.node().Find("Page")).alpha; };
  ASSERT_TRUE(mila.Until([&] { return QueltVirtualScreen::Instance->IsShowing() && seen() == 0; }, 10));
  PressOnPanel("QueltPopup/Blocker/Panel/Buttons/ConfirmButton");
  EXPECT_TRUE(mila.Until([&] { return asked.Done() && seen() == 1; }, 10));
  Quelt::Social::QueltPeopleHub::Close();
  mila.Run(1);

  QueltWristMenu::Instance->Show(QueltWristMenu::Shown::Front);
  mila.Run(0.5);
  press("leading");
  mila.Run(0.5);
  const Node& lines = *menu.node().Find("Leading");
  EXPECT_TRUE(lines.shown());
  // Lines stand in pairs, so each must be narrower than half the menu.
  for (const Node* line : lines.children())
    EXPECT_LT(line->Get<Box>()->width(), QueltWristMenu::UnitsWide / 2) << line->name << " lies over the one beside it";
  AdminstrateRoom::Toggle();
  mila.Run(1);
  // Compares the width the words would like with the width of their box. A heading that wants more
  // would run into the next column.
  for (const Label* head : mila.stage.Find("QueltRoomPeople").Find("Heads")->AllBelow<Label>(false))
    EXPECT_LE(head->Preferred().x, head->box().width()) << head->text() << " lies over the one beside it";
}

TEST_F(WearerTest, SeesHowLongToHoldAndWhatWasDone) {
  Enter("Sunstroke");
  if (HasFatalFailure()) return;
  ASSERT_TRUE(mila.Until([] { return !QueltVirtualScreen::Instance->IsShowing(); }, 30));
  Node& lever = mila.stage.Add("Lever");
  // A bare node 1.5 ahead of the eye is enough here, as the ring just needs something to belong
  // to.
  lever.SetPosition(mila.Rig().Head()->node().position() + mila.Rig().Head()->node().forward() * 1.5f);
  CreatorHoldRing::Show(&lever, 0.5f);
  mila.Run(0.2);
  const Node& ring = mila.stage.Find("CreatorHoldRing");
  // A canvas in the world has a place in the room, so the ring can stand by the lever; its
  // distance is checked next.
  EXPECT_EQ(ring.Get<Canvas>()->kind(), Canvas::Kind::World);
  EXPECT_LT(Distance(ring.position(), lever.position()), 0.5f);
  QUELT::Notifications::PlayerNotificationManager::Instance->ShowLocal(
      "Hugo may change it now", QUELT::Notifications::PlayerNotificationManager::Severity::Success);
  mila.Run(1);
  const Node& toasts = mila.stage.Find("QueltToasts");
  EXPECT_EQ(toasts.Get<Canvas>()->kind(), Canvas::Kind::World);
  const std::vector<Label*> words = toasts.AllBelow<Label>(false);
  EXPECT_TRUE(std::ranges::any_of(words, [](const Label* one) { return one->text() == "Hugo may change it now"; }));
}

// Nothing flat stays before the eyes longer than it is needed, and nothing holds its wearer unseen.
TEST_F(WearerTest, StaysOrSeesTheOpeningScreen) {
  Enter("Sunstroke");
  if (HasFatalFailure()) return;
  const auto away = [] { return !QueltVirtualScreen::Instance->IsShowing(); };
  ASSERT_TRUE(mila.Until(away, 30));
  QueltWristMenu::Instance->Show(QueltWristMenu::Shown::Front);
  mila.Run(0.5);
  Press(QueltWristMenu::Instance->node().Find("leave")->Child("Button")->position());
  mila.Run(1);
  PressOnPanel("QueltPopup/Blocker/Panel/Buttons/CancelButton");
  // Cancelling must undo all that the question brought: the panel, the hold on walking and the
  // open wrist menu.
  EXPECT_TRUE(mila.Until(away, 3));
  EXPECT_FALSE(QueltMoveLock::Held() || QueltWristMenu::IsOpen());

  ASSERT_TRUE(QueltOpeningScreen::Arrive({.on = true, .seconds = 3}));
  // Half of the three seconds are over: the screen must be up and hold its wearer. Both must then
  // end without a press.
  mila.Run(1.5);
  EXPECT_TRUE(QueltMoveLock::Held() && !away());
  EXPECT_TRUE(mila.Until([&] { return away() && !QueltMoveLock::Held(); }, 10));
}

// The sign stands beside their picture, and a ray trembles.
TEST_F(WearerTest, IsAskedBeforeTheProgramEnds) {
  Application& program = Application::Now();
  // Cancel comes first, since the round that confirms leaves the program quitting.
  for (const char* answer : {"CancelButton", "ConfirmButton"}) {
    mila.Run(1);
    PressOnPanel("TopBar/Quit");
    mila.Run(1);
    ASSERT_TRUE(Quelt::UI::QueltPopup::IsOpen() && !program.quitting);
    PressOnPanel(std::string("QueltPopup/Blocker/Panel/Buttons/") + answer);
    const bool ends = mila.Until([&] { return program.quitting; }, 3);
    // The answer is made a std::string so that the text is compared and not two pointers. After a
    // cancel, the wait before this runs its full 3 s to show that nothing follows.
    EXPECT_EQ(ends, answer == std::string("ConfirmButton"));
  }
  // Put back, so that whatever still runs on this program does not find it ending.
  program.quitting = false;
}

TEST_F(WearerTest, PushesABallByWalkingAgainstIt) {
  ASSERT_TRUE(mila.EnterReadyMade("Studio"));
  ASSERT_TRUE(mila.Appear());
  ASSERT_TRUE(mila.Until([] { return !QueltVirtualScreen::Instance->IsShowing(); }, 30));
  QueltSceneProp* ball = nullptr;
  for (QueltSceneProp* prop : Scenes::Active().top().AllBelow<QueltSceneProp>()) {
    if (prop->pushable) ball = prop;
  }
  ASSERT_TRUE(ball);
  constexpr Vector3 feet{2.2f, 0, 0.5f};  // people arrive at several places: here, the floor is free
  mila.Rig().PutAt(feet, 0);
  // The room may still say where it lay before.
  for (int tries = 0; tries < 5 && Distance(ball->node().position(), feet) > 1.5f; ++tries) {
    ball->PutAt(feet + Forward * 1.2f + Up * 0.2f, {});
    mila.Run(1);
  }
  // Taken once the ball has come to rest, so that the distance counts what the walking did and not
  // the placing.
  const Vector3 before = ball->node().position();
  // The rig was put down with a yaw of 0, so pushing the stick forward leads straight to the ball.
  // The stick stays pushed during the whole wait.
  mila.headset.hand(Hand::Left).stick = {0, 1};
  EXPECT_TRUE(mila.Until([&] { return Distance(ball->node().position(), before) > 0.5f; }, 10));
}

}  // namespace
