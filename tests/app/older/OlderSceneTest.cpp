// A stored scene from before the scripts: opened, played and saved by real programs.
#include "app/activity/animations/AnimationSystem.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/blocks/world/triggers/WorldPointerListener.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/network/Multiplayer.h"
#include "app/older/editor/QueltEventsScenariosUiManager.h"
#include "app/older/events/LegacyEvents.h"
#include "app/older/events/QueltEventsScenarios.h"
#include "app/older/events/QueltTriggerEventManager.h"
#include "app/older/events/StoredEvents.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/space/media/AudioAndVideoPlayer.h"
#include "app/space/media/QueltElementTraits.h"
#include "engine/interface/graphics/Label.h"
#include "engine/scene/Clock.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OtherDevice.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Creator;
using Manager = QueltTriggerEventManager;
using Tasks = QueltEventsScenarios;

namespace {

// Who clicks the lamp hides the picture; who comes near the words does that too, until the lamp has moved.
struct OlderScene : testing::Test {
  OwnSpace space{Level()};

  // The words stand at x = 12, away from where people arrive, so that nobody sets off "wake" by
  // entering. The lamp's animation has three steps, which leaves time for a device to die in the
  // middle of it.
  static TP Level() {
    TP level = ElementsTest::Level();
    level.Textes[0].PositionX = "12";
    level.Lumieres[0].properties =
        R"({"keyframes":{"animations":[{"animationName":"Wake","steps":[{"stepName":"1"},{"stepName":"2"},{"stepName":"3"}]}]}})";
    return level;
  }
  // Asks the service directly, past the program being tested, to put records there or to see what
  // it really holds. The record is a copy, so adding the scene's id leaves the caller's as it was.
  Json Post(const std::string& route, Json record) {
    record["sceneId"] = space.scene["Id"];
    auto asking = QueltCreatorApi::Post<Json>(route, record);
    EXPECT_TRUE(space.Until([&] { return asking.Done(); }) && asking.Result()) << route;
    return *asking.Result();
  }
  // Writes the empty fields too, because a test compares the saved records with these as a whole.
  static Json Event(const char* id, const char* trigger, const char* main, const Json& steps) {
    Json event{{"id", id},           {"eventName", id},      {"groupName", ""},        {"description", "Do it"},
               {"trigger", trigger}, {"mainObjectId", main}, {"targetObjects", steps}, {"isEvent", Json::array()}};
    // One flag for each step, matched by position; true marks an action, not a condition.
    for (size_t i = 0; i < steps.size(); ++i) event["isEvent"].push_back(true);
    event.update({{"deleteOnTrigger", true}, {"hideOnStart", false}, {"isStarted", true}});
    return event;
  }
  static Json Step(const char* what, const char* target, const char* name = "") {
    return {{"targetEvent", what}, {"targetId", target}, {"AdditionalTarget", ""}, {"AdditionalTargetName", name}};
  }
  // Four records, of which three can be read. "lost" hangs on an element that isn't there, and
  // "odd" has a list for a name; both have to survive saving.
  Json Events() {
    return {Event("ring", "ClickObject", "12", Json::array({Step("HideObject", "13")})),
            Event("wake", "EnterCollideWithPlayer", "11",
                  {Step("HideObject", "13"), Step("StartAnimation", "12", "Wake"), Step("ShowObject", "13")}),
            Event("lost", "ClickObject", "gone", Json::array()),
            {{"id", "odd"}, {"eventName", {"no", "name"}}}};
  }
  void Store(const Json& events) { Post("/unityevents/save", {{"events", events}}); }
  bool Enter() {
    if (!space.Enter()) return false;
    QueltEditPresenter::Ensure().Session().SetEditing(false);
    return true;
  }
  // 13 is the picture. "ring" hides it and leaves it so; "wake" hides it and shows it again after
  // the lamp's animation, so seeing it again means that "wake" came to its last step.
  static bool Seen() { return RuntimeMadeObject::WithId("13")->node().active(); }
  std::string There(OtherDevice& other, const std::string& command) { return other.Ask(command, space); }
};

TEST_F(OlderScene, OpensAlthoughAnAnswerIsLostAndIsSavedWhole) {
  Store(Events());
  Post("/unitytasks/save", {{"tasks", {{{"eventid", "ring"}, {"order", 0}, {"duration", 60}}}}});
  // Only the first answer is broken, so entering works if the program asks again.
  space.service.When("/unityevents/get", MoodyService::Broken, 1);
  ASSERT_TRUE(Enter());
  EXPECT_TRUE(LegacyEvents::Enabled() && LegacyEvents::Ready());
  EXPECT_FALSE(LegacyEvents::Unsaved());
  ASSERT_EQ(Manager::queltEventsList().size(), 3u);
  ASSERT_EQ(Tasks::All().size(), 1u);

  QueltEventTrigger changed = *Manager::Find("wake");
  changed.eventName = "Woken";
  Manager::Update(changed);
  EXPECT_TRUE(LegacyEvents::Unsaved());
  const auto save = [&] {
    auto saving = LegacyEvents::Save();
    EXPECT_TRUE(space.Until([&] { return saving.Done(); }));
    return saving.Result();
  };
  space.service.When("/unityevents/save", MoodyService::Broken, 1);
  // Save gives an empty text when it has worked. After a failure the change must still count as
  // unsaved, so that the next attempt sends it.
  EXPECT_NE(save(), "");
  EXPECT_TRUE(LegacyEvents::Unsaved());
  EXPECT_EQ(save(), "");
  EXPECT_FALSE(LegacyEvents::Unsaved());
  Json events = Events();
  events[1]["eventName"] = "Woken";
  EXPECT_EQ(Post("/unityevents/get", {{"page", "0"}})["events"], events);
  EXPECT_EQ(Post("/unitytasks/get", {})["tasks"][0]["duration"], 60);

  // Another room has changed the bell since, and this one changes the lamp again.
  events[0]["eventName"] = "Bell";
  // This room still knows "ring" by its old name. Saving has to leave alone what wasn't changed
  // here, or it would turn "Bell" back.
  Store(events);
  changed.eventName = "Up";
  Manager::Update(changed);
  EXPECT_EQ(save(), "");
  events[1]["eventName"] = "Up";
  EXPECT_EQ(Post("/unityevents/get", {{"page", "0"}})["events"], events);
}

TEST_F(OlderScene, WhoClosesTheWindowOfTheEventsHasThemSaved) {
  Store(Events());
  ASSERT_TRUE(Enter());
  auto& window = QueltEventsScenariosUiManager::Ensure();
  window.Open();
  QueltEventTrigger changed = *Manager::Find("wake");
  changed.eventName = "Woken";
  Manager::Update(changed);
  // Nothing here calls Save: closing the window has to begin it.
  window.Close();
  EXPECT_TRUE(space.Until([] { return !LegacyEvents::Unsaved(); }, 10));
  EXPECT_EQ(Post("/unityevents/get", {{"page", "0"}})["events"][1]["eventName"], "Woken");
}

TEST_F(OlderScene, HasNoneOfThisWithoutStoredEvents) {
  ASSERT_TRUE(Enter());
  EXPECT_FALSE(LegacyEvents::Enabled());
  EXPECT_EQ(space.service.Asked("/unityevents/get"), 0);
}

TEST_F(OlderScene, SendsPeopleHomeWhenNobodyAnswersForHalfAMinute) {
  Store(Events());
  // Without a count the answers stay broken. Entering has to fail, but only after more than 25
  // seconds of patience, and then lead back to the home scene.
  space.service.When("/unityevents/get", MoodyService::Broken);
  const double begun = Clock::RealTime();
  EXPECT_FALSE(space.Enter());
  EXPECT_TRUE(space.Until([] { return Scenes::Active().name == "HomeScene"; }, 40));
  EXPECT_GT(Clock::RealTime() - begun, 25);
}

// The device that decides dies while the lamp wakes. The next one finishes that, and people who come later play on.
TEST_F(OlderScene, GoesOnWhenTheDeviceThatDecidesDies) {
  Store(Events());
  // The other program enters first, so it decides and asks the service for the events. This one
  // gets them from the room, which is why a single request is counted below.
  OtherDevice first(space.service.address(), space.scene);
  ASSERT_EQ(There(first, "enter"), "there");
  ASSERT_TRUE(Enter());
  ASSERT_FALSE(Multiplayer::Client().IsMaster());
  EXPECT_EQ(Manager::queltEventsList().size(), 3u);
  EXPECT_EQ(space.service.Asked("/unityevents/get"), 1) << "the room has them";
  ASSERT_TRUE(Seen());
  PlayerMovement::Instance()->changeMyPosition({12, 0, 1});
  // The picture is hidden and "wake" still runs, so the step that shows it again is yet to come
  // when the device dies.
  ASSERT_TRUE(space.Until([] { return !Seen() && Manager::IsRunning("wake"); }, 5));
  first.Kill();
  // A killed device can't say goodbye, and the room needs a while to notice that it is gone; hence
  // up to 40 seconds. Then this device decides and carries "wake" to its end.
  ASSERT_TRUE(space.Until([] { return Seen(); }, 40));
  EXPECT_TRUE(Multiplayer::Client().IsMaster());
  EXPECT_FALSE(Manager::IsRunning("wake"));

  OtherDevice later(space.service.address(), space.scene);
  ASSERT_EQ(There(later, "enter"), "there");
  Tasks::Add("wake", 60);
  Tasks::StartEvents();
  // Whoever came later hears of a task started after they entered, and their click on the lamp is
  // decided here.
  EXPECT_TRUE(space.Until([&] { return There(later, "task").starts_with("wake "); }, 5));
  There(later, "click 12");
  EXPECT_TRUE(space.Until([] { return !Seen(); }, 5));
  OtherDevice last(space.service.address(), space.scene);
  EXPECT_EQ(There(last, "enter"), "there") << "what is hidden keeps nobody waiting";
  EXPECT_EQ(There(last, "seen 13"), "no");
}

// The one that comes with the program.
TEST(OldReception, RingsAndWakes) {
  Visitor jonas("jonas");
  jonas.Row(jonas.FindScene("The old reception")).startOnlineDirectly();
  ASSERT_TRUE(jonas.Arrive() && jonas.Appear());
  // Finds elements by name; the first match counts. Without one it throws, which fails the test
  // with a message instead of going on with nothing.
  const auto named = [](const std::string& name) -> Node& {
    for (RuntimeMadeObject* element : *RuntimeMadeObject::All) {
      if (element->myName == name) return element->node();
    }
    throw std::runtime_error("There is no " + name);
  };
  const auto& sound = *named("Ringing").Get<QueltElementTraits>();
  WorldPointerListener* bell = nullptr;
  ASSERT_TRUE(jonas.Until([&] { return (bell = named("Bell").Get<WorldPointerListener>()); }, 5));
  bell->Clicked();
  // Past 0.5 seconds, so that a position under 0.4 after the second click can only mean a new
  // beginning.
  ASSERT_TRUE(jonas.Until([&] { return sound.Running() && sound.Position() > 0.5; }, 10));
  auto& speaker = *named("Ringing").Below<AudioAndVideoPlayer>();
  AudioAndVideoPlayer::Sound repeats = speaker.HowItSounds();
  repeats.loop = true;  // somebody has chosen that at the speaker
  speaker.SetSound(repeats);
  ASSERT_TRUE(jonas.Until([&] { return speaker.HowItSounds().loop; }, 2));
  bell->Clicked();
  EXPECT_TRUE(jonas.Until([&] { return sound.Running() && sound.Position() < 0.4; }, 2)) << "from its beginning";
  EXPECT_TRUE(jonas.Until([&] { return !speaker.HowItSounds().loop; }, 2)) << "and once";

  const Node& light = named("Lantern light");
  // The light follows the person: off while they are away, on at the lantern, off again when they
  // go.
  EXPECT_TRUE(jonas.Until([&] { return !light.active(); }, 10));
  PlayerMovement::Instance()->changeMyPosition({3.4f, 0, 3.6f});
  EXPECT_TRUE(jonas.Until([&] { return light.active(); }, 5));
  PlayerMovement::Instance()->changeMyPosition({0, 0, 0});
  EXPECT_TRUE(jonas.Until([&] { return !light.active(); }, 5));

  // Set before the task's panel appears, whose title must then be in French.
  Quelt::UI::QueltLoc::SetLanguage("fr");
  Tasks::StartEvents();
  ASSERT_TRUE(jonas.Until([&] { return jonas.stage.Has("OlderTask"); }, 5));
  EXPECT_EQ(jonas.stage.Find("OlderTask").Find("Title")->Get<Label>()->text(), "Allez à la lanterne");
}

}  // namespace
