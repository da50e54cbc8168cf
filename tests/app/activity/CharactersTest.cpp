// Characters in a space: everybody in the room sees the same of them, whoever decides what they do.
#include "app/activity/characters/QueltCharacterLife.h"
#include "app/activity/characters/QueltCharacterSpeech.h"
#include "app/activity/characters/QueltCharacters.h"
#include "app/activity/characters/QueltNavMesh.h"
#include "app/activity/characters/QueltSpeech.h"
#include "app/activity/characters/QueltSpeechBubble.h"
#include "app/activity/kit/QueltKit.h"
#include "app/activity/motions/CharacterMotion.h"
#include "app/activity/motions/QueltAnimations.h"
#include "app/activity/paths/QueltMoves.h"
#include "app/activity/paths/QueltPoint.h"
#include "app/activity/results/NewSession.h"
#include "app/activity/spots/QueltDropSpot.h"
#include "app/blocks/world/PutBack.h"
#include "app/blocks/world/triggers/WorldPointerListener.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/ClearOfCards.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/screen/QueltOverlay.h"
#include "app/interface/widgets/PlateTail.h"
#include "app/making/documents/QueltFlowWriter.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/panels/QueltEditRail.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/people/avatars/QueltBlobShadow.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Rects.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/interface/graphics/Label.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/render/Material.h"
#include "engine/render/Mesh.h"
#include "engine/render/Renderer.h"
#include "engine/render/SkinnedRenderer.h"
#include "engine/scene/Clock.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OtherDevice.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Creator;

namespace {

TEST(CharacterDef, IsReadAsPeersWriteIt) {
  // The record has what a reader must put up with: a gesture named twice, an empty one, and empty
  // lists where the sounds and seconds of each language belong.
  const auto read = Record::Read<CharacterDef>(R"({"name":"Ada","animations":{"gestures":["anim:wave","","anim:wave",
      "anim:nod"]},"phrases":[{"id":"Hi","variants":[{"text":{"en":"Hello","fr":"Salut"},"sound":[],"seconds":[]},
      {"text":{"en":"Hey"}}]}]})");
  ASSERT_TRUE(read) << read.why;
  // The empty gesture and the second "anim:wave" are gone, and the others keep their order.
  EXPECT_EQ(read->animations.gestures, (std::vector<std::string>{"anim:wave", "anim:nod"}));
  // The record names no such animation, so this is the default.
  EXPECT_EQ(read->animations.standing, "anim:idle_relaxed");
  // Gathered from the texts of the variants: "en" stands in both and is listed once.
  EXPECT_EQ(read->Languages(), (std::vector<std::string>{"en", "fr"}));
  // Phrases are found whatever the case of their letters. An empty id finds none.
  EXPECT_TRUE(read->Phrase("hi"));
  EXPECT_FALSE(read->Phrase(""));
  CharacterPlacement placed{.libraryId = "abc"};
  // Without a version the reference is the id alone; with version 3 it becomes "abc@3".
  EXPECT_EQ(placed.Reference(), "abc");
  placed.version = "3";
  EXPECT_EQ(placed.Reference(), "abc@3");
}

// ---- in a room: "24" is a character that strolls between the points "25" and "26" of a floor

// Long enough to be read also where the machine is busy.
constexpr const char* Greeting =
    "Hello, everybody! Come in, have a look around, and tell me when you have found what you are looking for.";

// Furnish() puts a character into the library and saves a level that refers to it, and Enter()
// goes in as somebody who plays. They must run in this order. After that Ada() is the character as
// this device has it, while There() asks another device what it sees.
struct Characters : testing::Test {
  static CharacterDef Definition() {
    CharacterDef ada;
    ada.name = LocText("Ada");
    // With no pause between the ways, a test needn't wait long for her to set out.
    ada.behaviour.idle.wander = {.on = true, .points = {"25", "26"}, .pause = {0, 0}};
    CharacterPhrase& hello = ada.phrases.emplace_back();
    hello.id = "hello";
    hello.variants.emplace_back().text = LocText(Greeting);
    return ada;
  }
  // `more` goes into the JSON as it is, right behind the id. It therefore starts with a comma to
  // add to the character, or with "}," to close it and begin another block.
  static TP Level(const std::string& libraryId, const std::string& more = "") {
    TP level = ElementsTest::Level();
    const auto add = [&](const char* id, const std::string& properties, const char* x) {
      // A copy, not a reference: push_back() below may move the list, and the first text serves as
      // the pattern for each of the three.
      TPTexte words = level.Textes[0];
      words.randomNumber = words.Id = id;
      words.properties = properties;
      words.PositionX = x;
      words.PositionY = words.PositionZ = "0";
      level.Textes.push_back(words);
    };
    add("24", R"({"character":{"libraryId":")" + libraryId + "\"" + more + "}}", "0");
    add("25", R"({"point":{"name":"Here"}})", "-4");
    add("26", R"({"point":{"name":"There"}})", "4");
    return level;
  }
  OwnSpace space{TP()};
  std::string id;

  void Furnish(CharacterDef definition, const std::string& more = "") {
    auto made = QueltCharacters::Library().Create(std::move(definition));
    ASSERT_TRUE(space.Until([&] { return made.Done(); }) && made.Result().document);
    id = made.Result().document->id;
    space.Save(Level(id, more));
  }
  void Enter() {
    ASSERT_TRUE(space.Enter());
    // She stands still for somebody who edits the space alone, so whoever wants to see her live
    // has to play.
    QueltEditPresenter::Ensure().Session().SetEditing(false);
    // The character is there before its body, and most tests need both.
    ASSERT_TRUE(space.Until([] { return QueltCharacter::Get("24") && Ada().Body(); }, 20));
  }
  // Found by her name in small letters, while Enter() finds her by the id of the element.
  static QueltCharacter& Ada() { return *QueltCharacter::Get("ada"); }
  std::string There(OtherDevice& other, const std::string& command) { return other.Ask(command, space); }
  // Speech ends by this clock, so waiting by another one could miss the moment on a busy machine.
  void Pass(double seconds) {  // of the game's clock
    const double until = Clock::Time() + seconds;
    EXPECT_TRUE(space.Until([&] { return Clock::Time() >= until; }));
  }
  static CharacterDef Quiet() {  // stays where it is
    CharacterDef quiet = Definition();
    quiet.behaviour.idle.wander.on = false;
    return quiet;
  }
};

TEST_F(Characters, EverybodySeesTheSame) {
  Furnish(Quiet());
  Enter();
  Ada().Face({10, 0, 0});
  Ada().Pose("anim:sit_listen");
  // This device comes after she was turned and seated, so it can't have seen that happen. It has
  // to learn it from what the room keeps.
  OtherDevice other(space.service.address(), space.scene);  // later
  ASSERT_EQ(There(other, "enter"), "there");
  EXPECT_TRUE(space.Until([&] { return There(other, "character 24") == "90 sits"; }, 10))
      << There(other, "character 24");
  // The phrase is called "hello", so case doesn't matter here. The answer is how many seconds she
  // speaks, and 0 for a phrase that she doesn't have.
  EXPECT_GT(Ada().Say("HELLO"), 1.5f);
  EXPECT_TRUE(space.Until([&] { return There(other, "character 24") == "90 sits " + std::string(Greeting); }, 8))
      << There(other, "character 24");
  EXPECT_EQ(Ada().Say("nothing"), 0);

  // What its makers change in the library changes wherever it stands.
  CharacterDef changed = *Ada().Def();
  changed.body.heightM = 1.2f;
  // Tells the bodies apart: a change in the library builds a new one, so another address means
  // that it has arrived.
  const Node* before = Ada().Body();
  auto saved = QueltCharacters::Library().Save(changed);
  ASSERT_TRUE(space.Until([&] { return saved.Done() && Ada().Body() != before; }, 10));
  EXPECT_NEAR(Ada().BodyHolder()->Get<Collider>()->height(), 1.2, 0.01);
  // The holder of the body has to undo the scale of the element. Else she would now be 3.6 metres
  // tall, not 1.2.
  Ada().node().SetLocalScale(One * 3);
  space.Until([] { return false; }, 0.1);
  EXPECT_NEAR(Ada().BodyHolder()->worldScale().y, 1, 0.01) << "as tall as the library says, for who comes later too";
}

TEST_F(Characters, OneGivesThingsToTheirHandsNotToTheirFeet) {
  // The text closes the character and opens a second block, which Level() then closes:
  // {"character":{"libraryId":"..."},"dropSpot":{"name":"Ada"}}.
  Furnish(Quiet(), R"(},"dropSpot":{"name":"Ada")");
  Enter();
  // A spot as high as her body takes things at her hands. One measured before the body came would
  // be flat.
  EXPECT_GT(QueltDropSpot::Find("24")->Own().size().y, 1) << "though the body came later";
  EXPECT_FALSE(space.stage.Has("SpotLabel") && space.stage.Find("SpotLabel").shown());
}

// Put down on a seat, it was sent away from there; or it was sent to one.
TEST_F(Characters, WhoComesLaterSeesWhetherItSits) {
  Furnish(Quiet(), R"(,"pose":"anim:sit_listen")");
  Enter();
  // Far away, so that nobody is in her way or draws her attention.
  PlayerMovement::Instance()->changeMyPosition({0, 0, 20});
  EXPECT_TRUE(Ada().Sits());
  auto gone = Ada().GoTo(QueltPoints::Get("26"));
  ASSERT_TRUE(space.Until([] { return QueltMover::Of(Ada().node()).Current()->done; }, 12));
  EXPECT_FALSE(Ada().Sits());
  OtherDevice other(space.service.address(), space.scene);
  ASSERT_EQ(There(other, "enter"), "there");
  // Has to wait until the other device has her. "nobody" doesn't contain "sits" either, so the
  // next check would pass too early.
  ASSERT_TRUE(space.Until([&] { return There(other, "character 24") != "nobody"; }, 10));
  EXPECT_EQ(There(other, "character 24").find("sits"), std::string::npos);
  // The pose belongs to the end of this way, so she sits on arriving although the last way made
  // her stand up.
  auto seated =
      QueltMoves::GoTo(Ada().node(), Vector3{2, 0, 0}, {.anim = "anim:sit_listen"}, Audience::Everyone, nullptr);
  ASSERT_TRUE(space.Until([] { return Ada().Sits(); }, 12));
  OtherDevice later(space.service.address(), space.scene);
  ASSERT_EQ(There(later, "enter"), "there");
  EXPECT_TRUE(space.Until([&] { return There(later, "character 24").find("sits") != std::string::npos; }, 10));
}

// Its body comes later than what the scene says of it.
TEST_F(Characters, AHiddenOneIsNotSeenNorInTheWay) {
  Furnish(Quiet());
  Enter();
  // Asks the body that is there now, so after a change in the library it answers for the new one.
  const auto seen = [] { return Ada().Body()->Below<Renderer>()->ActiveAndEnabled(); };
  ASSERT_TRUE(seen());
  Ada().element().SetMeshRenderer(false);
  EXPECT_FALSE(seen());
  CharacterDef changed = *Ada().Def();
  changed.body.heightM = 1.2f;
  const Node* before = Ada().Body();
  auto saved = QueltCharacters::Library().Save(changed);
  // The new body comes after she was hidden. It must take over that state, and so must the
  // collider and the shadow that are checked below.
  ASSERT_TRUE(space.Until([&] { return saved.Done() && Ada().Body() != before; }, 10));
  EXPECT_FALSE(seen());
  space.Until([] { return false; }, 0.1);
  EXPECT_FALSE(Ada().BodyHolder()->Get<Collider>()->ActiveAndEnabled());
  EXPECT_FALSE(Ada().BodyHolder()->Below<QueltBlobShadow>()->node().shown());
}

// The end of the first phrase doesn't end the second one.
TEST_F(Characters, TheLatestPhraseCounts) {
  Furnish(Quiet());
  Enter();
  const CharacterMotion& motion = *Ada().Motion();
  const auto words = [] { return Ada().Body()->Child("SpeechBubble")->Child("Words")->Get<Label>()->text(); };
  auto first = QueltSpeech::Say(*Ada().Body(), {.text = LocText("One"), .seconds = 1});
  EXPECT_TRUE(motion.talking);
  Pass(0.5);
  EXPECT_EQ(Ada().Body()->Child("SpeechBubble")->Child("Name")->Get<Label>()->text(), Ada().Name());
  // Begins at 0.5 and lasts until 2.5, while the first phrase would end at 1. The check at 1.5
  // lies between the two ends, where only a mistaken end of the first could have stopped her.
  auto second = QueltSpeech::Say(*Ada().Body(), {.text = LocText("Two"), .seconds = 2});
  Pass(1);
  EXPECT_TRUE(motion.talking);
  EXPECT_EQ(words(), "Two");
  EXPECT_TRUE(space.Until([&] { return !motion.talking; }, 3));
}

// The highest corner that is drawn of her, and what belongs to her, on the screen.
TEST_F(Characters, NamesAndTailsEndRightAboveTheirHair) {
  Furnish(Quiet());
  Enter();
  const Camera& eye = *Camera::Main();
  const auto hair = [] {
    Vector3 top = Up * -100;
    for (const SkinnedRenderer* part : Ada().Body()->AllBelow<SkinnedRenderer>()) {
      // The mesh as the bones bend it now. Its corners are set into the world by position and
      // rotation alone, without the scale of the node.
      const Own<Mesh> drawn = part->Bake(false);
      const Matrix4 place = Matrix4::Pose(part->node().position(), part->node().rotation());
      for (const Vector3& corner : drawn->positions) {
        const Vector3 at = place.Point(corner);
        if (at.y > top.y) top = at;
      }
    }
    return top;
  };
  const auto above = [&](Vector3 place) {  // as on a screen that is 900 pixels high
    // Turns a distance on the screen into one on a screen of 900 pixels: 9.6 pixels on a view 720
    // high count as 12. So the limits hold for any size of the stage.
    return (eye.ToScreen(place).y - eye.ToScreen(hair()).y) / eye.Area().height * 900;
  };
  for (const char* pose : {"", "anim:sit_listen"}) {
    for (const float away : {2.5f, 6.0f}) {
      Ada().Pose(pose);
      PlayerMovement::Stand({0, 0, -away}, 0);
      // The view and the pose need time to come to rest, or the hair would be measured on the
      // move.
      Pass(2);
      const Box& name = *space.stage.Find("CharacterNamePlate").Child("BG")->Get<Box>();
      const auto where = std::string(pose) + " " + std::to_string(away);
      // The lower edge of the plate is what must end 12 pixels above the hair, give or take 6.
      EXPECT_NEAR(above(name.node().world().Point(Vector3{0, name.rect().y, 0})), 12, 6) << where;
      QueltSpeech::Say(*Ada().Body(), {.text = LocText(Greeting), .seconds = 60, .above = Ada().WordsHeight()})
          .Forget();
      Pass(1);
      // The tip of the tail is given from the centre of the plate, so both are added before the
      // sum goes into the world.
      const Node& plate = *Ada().Body()->Child("SpeechBubble")->Child("Plate");
      const Vector2 tip =
          plate.Get<Box>()->rect().center() + plate.Child("Tail")->Get<Quelt::UI::PlateTail>()->shape().tip;
      EXPECT_NEAR(above(plate.world().Point(Vector3{tip.x, tip.y, 0})), 12, 6) << where;
      // The next round needs words of its own, placed for its pose and distance.
      QueltSpeech::Hush(*Ada().Body());
    }
  }
}

TEST_F(Characters, TheirWordsStandBesideWhatWouldCoverThem) {
  using Quelt::UI::ClearOfCards, Quelt::UI::ScreenPlaces;
  Furnish(Quiet());
  Enter();
  PlayerMovement::Stand({0, 0, -4}, 0);
  ScreenPlaces::Add(Quelt::UI::ScreenPlace::Left, "Task");
  Pass(0.5);
  const auto saying = QueltSpeech::Say(*Ada().Body(), {.text = LocText("Good morning, everybody!"), .seconds = 20});
  Pass(0.5);
  // Where the plate lies as a share of the screen, from 0 to 1. If it has no area there, an empty
  // one is returned.
  const auto seen = [] {
    const Node& plate = *Ada().Body()->Child("SpeechBubble")->Child("Plate");
    return ClearOfCards::AreaOf(*plate.Get<Box>(), *Camera::Main()).value_or(Rect());
  };
  const auto readable = [](const Rect& share) { return ClearOfCards::ShowsRoom(share); };
  const Rect above = seen();
  ASSERT_TRUE(above.x > 0 && above.right() < 1 && above.top() < 1 && readable(above)) << above.x << " " << above.y;
  Box& card = Quelt::UI::QueltUIFactory::Rect(Quelt::UI::MakeOverlay("Tasks", 100).node(), "Card");
  // The card reaches from the left edge to a third into the plate and from its lower edge to the
  // top. A plate from 0.3 to 0.6 would be covered up to 0.4.
  card.SetAnchors({0, above.y}, {above.x + above.width / 3, 1}).SetSizeDelta({});
  Quelt::UI::ScreenPieces::Add(card);
  space.stage.Frame();
  // The card must really get in the way, or the next check would pass without the words moving.
  ASSERT_FALSE(readable(above));
  Pass(1.5);
  EXPECT_TRUE(readable(seen()));
  // She mustn't lose her words: they may move aside by less than their own width.
  EXPECT_LT(seen().x - above.x, above.width) << "still beside her";
  Destroy(card.node());
  Pass(1.5);
  EXPECT_NEAR(seen().x, above.x, 0.02);
  // Starts 0.05 below the plate and is 0.06 high, so it reaches 0.01 into it. A small rise is
  // enough to get clear.
  const Rect sign = FromShare({above.x, above.y - 0.05f, above.width, 0.06f}, Camera::Main()->Area());
  // The listener may be asked after this line, so it holds a copy of the area.
  Quelt::UI::WordsInRoom::Asked->Listen(
      Action<std::vector<Rect>&>([sign](std::vector<Rect>& words) { words.push_back(sign); }));
  Pass(1.5);
  EXPECT_FALSE(Overlap(FromShare(seen(), Camera::Main()->Area()), sign)) << "it rises off what one reads there";
}

// The view of a film sweeps over who speaks.
TEST_F(Characters, InFilmsTheirWordsAreWholeOrNotSeen) {
  Furnish(Quiet());
  Enter();
  PlayerMovement::Stand({0, 0, -4}, 0);
  Pass(0.5);
  // The film lasts as long as this does, so it has to have a name and live until the end of the
  // test.
  const ::Quiet film(Quelt::UI::ScreenPlaces::AllOfPlay);
  QueltSpeech::Say(*Ada().Body(), {.text = LocText(Greeting), .seconds = 60}).Forget();
  const Node& bubble = *Ada().Body()->Child("SpeechBubble");
  // Turned this far away she is out of view, so the words begin hidden and have to appear during
  // the sweep.
  CameraOrbit::Current()->xDeg += 110;
  Pass(1);
  EXPECT_FALSE(bubble.Get<Canvas>()->enabled());
  int seen = 0;
  for (int frame = 0; frame < 220; ++frame) {
    // One degree a frame, so a plate that is cut off at the edge can't be jumped over. In 220
    // frames the view goes from 110 to 330 degrees off where it began.
    CameraOrbit::Current()->xDeg += 1;
    space.stage.Frame();
    if (!bubble.Get<Canvas>()->enabled()) continue;
    ++seen;
    const auto plate = Quelt::UI::ClearOfCards::AreaOf(*bubble.Child("Plate")->Get<Box>(), *Camera::Main());
    ASSERT_TRUE(plate && plate->x >= 0 && plate->right() <= 1) << "in frame " << frame;
  }
  // Without this, words that stay hidden throughout would pass as well.
  EXPECT_GT(seen, 30);
}

TEST_F(Characters, WordsThatOneCannotReadBecomeASubtitle) {
  Furnish(Quiet());
  Enter();
  PlayerMovement::Instance()->changeMyPosition({0, 0, -4});  // looking at her
  Node& screen = CreatorUI::Canvas("Room", 0, false).node();
  Box& card = Quelt::UI::QueltUIFactory::Rect(screen, "Card");
  Quelt::UI::ScreenPieces::Add(card);
  // Covers that share of the screen from the left over its whole height: 0.4 leaves room beside
  // it, 1 leaves none and 0 covers nothing.
  const auto covers = [&](float share) {
    card.SetAnchors({0, 0}, {share, 1}).SetSizeDelta({}).SetAnchoredPosition({});
  };
  covers(0.4f);
  Pass(1);
  QueltSpeech::Say(*Ada().Body(), {.text = LocText(Greeting), .seconds = 60}).Forget();
  // The words either hang at her or stand in the subtitle. Each wait below asks for one and
  // against the other, so both at once fails too.
  const auto hangs = [] { return Ada().Body()->Child("SpeechBubble")->Get<Canvas>()->enabled(); };
  const auto subtitle = [&] { return space.stage.Has("SpeechSubtitle"); };
  Pass(0.5);
  EXPECT_TRUE(hangs()) << "it lies beside the card";
  EXPECT_FALSE(subtitle());
  covers(1);
  EXPECT_TRUE(space.Until([&] { return subtitle() && !hangs(); }, 3));
  EXPECT_EQ(space.stage.Find("SpeechSubtitle").Find("Words")->Get<Label>()->text(), Greeting);
  covers(0);
  EXPECT_TRUE(space.Until([&] { return !subtitle() && hangs(); }, 3));
  CameraOrbit::Current()->xDeg += 180;
  EXPECT_TRUE(space.Until([&] { return subtitle() && !hangs(); }, 3)) << "she speaks behind one's back";
  Node& radio = Scenes::Active().Add("Radio");
  // 0.3 behind the camera it is nearer than she is and can't be seen, so it needs the subtitle as
  // well.
  radio.SetPosition(Camera::Main()->node().position() - Camera::Main()->node().forward() * 0.3f);
  // Lasts one second while her words go on for 60. So the subtitle has to go to the music and then
  // back to her.
  QueltSpeechBubble::Show(radio, {{"Music"}}, 1, 0);
  const auto shown = [&] { return space.stage.Find("SpeechSubtitle").Find("Words")->Get<Label>()->text(); };
  EXPECT_TRUE(space.Until([&] { return subtitle() && shown() == "Music"; }, 1)) << "the nearest one alone";
  EXPECT_TRUE(space.Until([&] { return subtitle() && shown() == Greeting; }, 3));
  QueltSpeech::Hush(*Ada().Body());
  EXPECT_TRUE(space.Until([&] { return !subtitle(); }, 3));
}

TEST_F(Characters, WhoHearsAPhraseHasItsClue) {
  CharacterDef ada = Quiet();
  ada.phrases[0].clue = ClueDef{.id = "door", .title = LocText("The door was open")};
  Furnish(ada);
  Enter();
  int heard = 0;
  // Tells that the phrase was said, whether or not anybody was near. Waiting for it keeps the
  // check of the clue from coming too early.
  QueltCharacterSpeech::Said->Listen(
      Action<QueltCharacter&, const CharacterPhrase&>([&](QueltCharacter&, const CharacterPhrase&) { ++heard; }));
  PlayerMovement::Instance()->changeMyPosition({0, 0, 40});
  Ada().Say("hello");
  ASSERT_TRUE(space.Until([&] { return heard == 1; }));
  EXPECT_FALSE(QueltKit::Has(nullptr, "door")) << "too far away to hear it";
  // The same phrase from 3 metres: nothing but the distance has changed.
  PlayerMovement::Instance()->changeMyPosition({0, 0, 3});
  Ada().Say("hello");
  ASSERT_TRUE(space.Until([&] { return heard == 2; }));
  EXPECT_TRUE(QueltKit::Has(nullptr, "door"));
}

// Who clicks again while she answers isn't passed over, though the block waits for the end of her words.
TEST_F(Characters, AnswerEachClick) {
  Furnish(Quiet());
  Enter();
  TestPage page;
  const Variable& clicks = page.Add("clicks", VariableType::Int);
  // The block holds its script until her words have ended, which is what could make a second click
  // get lost.
  const UnifiedBlock say = Block("characters_say", {{"character", "24"}, {"phrase", "hello"}, {"wait", "Wait"}});
  page.Run({Script("trigger_selection_on_mouse", {{"action", "Click"}, {"target", "12"}}, {CountUp("clicks"), say})});
  const Node& lamp = RuntimeMadeObject::WithId("12")->node();
  ASSERT_TRUE(space.Until([&] { return lamp.Get<WorldPointerListener>(); }));
  for (int i = 0; i < 3; ++i) {
    // Clicks the listener itself, without mouse or camera, as the aim isn't what is tested here.
    lamp.Get<WorldPointerListener>()->Clicked();
    // Three clicks in about a second, while the greeting takes much longer. The second and third
    // find her speaking.
    Pass(0.3);
    EXPECT_GT(Ada().SpeakingUntil, Clock::Time());
  }
  EXPECT_EQ(clicks.Int(), 3);
}

// All lines of the script come one after the other. Whoever clicks meanwhile is heard after the last of them, unless
// the script has found something else to wait for.
TEST_F(Characters, HearASecondClickWhileTheySpeak) {
  CharacterDef ada = Quiet();
  ada.phrases[0].variants[0].text = LocText("Well done!");
  Furnish(ada);
  Enter();
  // With the cursor free, a click lands where the mouse is put.
  QueltPointerMode::SetFreeCursor(true);
  Pass(1);  // the view comes to rest
  Node& lamp = RuntimeMadeObject::WithId("12")->node();
  Node& body = lamp.AddChild("Body");
  body.Add<MeshRenderer>([](MeshRenderer& made) {
    made.SetMesh(Mesh::Box());
    made.SetMaterial(Make<Material>(Shader::Lit()));
  });
  body.Add<Collider>().SetBox({}, One);
  body.SetLocalScale(One * 0.3f);
  // Behind the one who plays here, and above them: nothing hides it, and the camera has no reason to give way.
  const Node& eye = Camera::Main()->node();
  lamp.SetPosition(eye.position() + eye.forward() * 3.5f + Up * 0.8f);
  // Works out the place anew each time, since the view may have moved since the last click.
  const auto click = [&] {
    const Vector3 seen = Camera::Main()->ToScreen(lamp.position());
    space.stage.ClickAt({seen.x, seen.y});
  };
  std::vector<double> lines;
  QueltCharacterSpeech::Said->Listen(Action<QueltCharacter&, const CharacterPhrase&>(
      [&](QueltCharacter&, const CharacterPhrase&) { lines.push_back(Clock::Time()); }));
  const UnifiedBlock say = Block("characters_say", {{"character", "24"}, {"phrase", "hello"}, {"wait", "Wait"}});
  // The first script has nothing but words to wait for, so a click meanwhile runs it again. The
  // second waits a second of its own, so that click is dropped.
  for (const auto& [after, runs] : {std::pair{CountUp("points"), 2}, {WaitSecond("pause"), 1}}) {
    lines.clear();
    TestPage page;
    const Variable& points = page.Add("points", VariableType::Int);
    page.Run({Script("trigger_selection_on_mouse", {{"action", "Click"}, {"target", "12"}},
                     {say, after, CountUp("points"), say})});
    ASSERT_TRUE(space.Until([&] { return lamp.Get<WorldPointerListener>(); }));
    Pass(1);
    click();
    // The second click has to come during the first line, so this waits for it to begin.
    ASSERT_TRUE(space.Until([&] { return lines.size() == 1; }, 5));
    click();
    Pass(10);
    // Each run says two lines: four after two runs, two after one.
    EXPECT_EQ(lines.size(), 2u * static_cast<size_t>(runs));
    // Even the shortest words stay for 1.5 seconds. Lines closer together would have cut each
    // other off.
    for (size_t i = 1; i < lines.size(); ++i) EXPECT_GE(lines[i] - lines[i - 1], 1.5);
    // A run of the first script counts twice, so two runs make 4. In the second the pause takes
    // the place of one count, and one run makes 1.
    EXPECT_EQ(points.Int(), runs == 2 ? 4 : 1);
  }
}

// The other device was there first. It dies while the character waits for somebody in its way.
TEST_F(Characters, StrollsOnThoughWhoDecidedHasDied) {
  Furnish(Definition());
  OtherDevice other(space.service.address(), space.scene);
  ASSERT_EQ(There(other, "enter"), "there");
  There(other, "play");
  Enter();
  // Makes sure that the other device decides, or its end would change nothing for her.
  ASSERT_FALSE(Multiplayer::Client().IsMaster());
  const auto* mover = [] { return &QueltMover::Of(Ada().node()); }();
  ASSERT_TRUE(space.Until([&] { return mover->IsMoving() && mover->Current()->stroll; }, 15));
  // She keeps walking until she notices, so each try puts the player one step before where she is
  // now.
  const auto ahead = [&] {
    PlayerMovement::Instance()->changeMyPosition(Ada().node().position() + Ada().node().rotation() * Forward);
    return mover->IsPaused();
  };
  ASSERT_TRUE(space.Until(ahead, 10)) << "it waits for people";
  other.Kill();
  // Out of the way first. Otherwise she would rightly go on waiting.
  PlayerMovement::Instance()->changeMyPosition({0, 0, 15});
  // The way was known here already, so she goes on before this device has taken over. Only the
  // next stroll, asked for below, needs a new decision.
  EXPECT_TRUE(space.Until([&] { return mover->IsMoving(); }, 4)) << "nobody had to tell it";
  EXPECT_TRUE(space.Until([&] { return mover->Current()->done; }, 30));
  EXPECT_TRUE(space.Until([&] { return mover->IsMoving(); }, 30)) << "now this device decides";
}

TEST_F(Characters, LooksAtWhoIsNearAndKeepsToThem) {
  Furnish(Quiet());
  Enter();
  std::vector<bool> near;
  QueltCharacterTalk::NearChanged->Listen(&Ada(), [&](QueltCharacter&, bool now) { near.push_back(now); });
  PlayerMovement::Instance()->changeMyPosition({0, 0, 20});
  // Nothing is expected to happen, so the test has to give it a second in which it could.
  space.Until([] { return false; }, 1);
  EXPECT_EQ(QueltCreatorNet::RoomInfo("chl.24"), "");
  const Vector3 forward = Ada().node().rotation() * Forward;
  PlayerMovement::Instance()->changeMyPosition(forward * -2);  // behind it
  const std::string me = std::to_string(QueltCreatorNet::Me()->actor);
  ASSERT_TRUE(space.Until([&] { return QueltCreatorNet::RoomInfo("chl.24") == me; }, 3));
  // Two directions with a product below -0.9 are opposite to within about 26 degrees.
  ASSERT_TRUE(space.Until([&] { return Dot(Ada().BodyHolder()->rotation() * Forward, forward) < -0.9f; }, 5))
      << "it turns around";
  // The holder of the body turns and not the element, so where her makers put her isn't changed by
  // looking at people.
  EXPECT_GT(Dot(Ada().node().rotation() * Forward, forward), 0.99f) << "where its makers put it, it still is";
  PlayerMovement::Instance()->changeMyPosition(forward * 2);
  EXPECT_TRUE(space.Until([&] { return Dot(Ada().BodyHolder()->rotation() * Forward, forward) > 0.9f; }, 5))
      << "it turns back to who comes round to its front";
  EXPECT_TRUE(near.empty()) << "it has no dialogue";
}

TEST_F(Characters, FollowsAPersonAndStopsBehindThem) {
  Furnish(Quiet());
  Enter();
  PlayerMovement::Instance()->changeMyPosition({6, 0, 0});
  // The new place has to be known to the room before she is sent after the player.
  space.Until([] { return false; }, 0.5);
  Ada().Follow(QueltCreatorNet::Me(), 2);
  // How far she is from the player along the floor; heights don't count.
  const auto away = [] { return std::hypot(Ada().node().position().x - 6, Ada().node().position().z); };
  ASSERT_TRUE(space.Until([&] { return away() < 2.1f; }, 12)) << away();
  // She was still on her way when the wait ended. After a second at rest she must stand at 2
  // metres, neither nearer nor still walking.
  space.Until([] { return false; }, 1);
  EXPECT_NEAR(away(), 2, 0.15);
  const int32_t before = QueltCreatorNet::Me()->actor;
  // Leaving and coming back gives the player a new number. She has to keep to the person, or she
  // would follow nobody from here on.
  ASSERT_TRUE(space.GoHome());
  Enter();
  EXPECT_TRUE(space.Until(
      [] {
        const auto now = Ada().Follows();
        return now && now->Person() == QueltCreatorNet::Me();
      },
      5))
      << "they come back with another number";
  EXPECT_NE(QueltCreatorNet::Me()->actor, before);
  Ada().Stop();
  EXPECT_FALSE(Ada().Follows());
}

TEST_F(Characters, FollowNobodyOnceThePageThatToldThemIsStopped) {
  Furnish(Quiet());
  Enter();
  using Writer = QueltFlowWriter;
  // The page is written into what the space has already, so its pages have to be there first.
  ASSERT_TRUE(space.Until([] { return PageManager::Instance && !PageManager::Instance->Pages().empty(); }));
  ASSERT_TRUE(Writer::AddPage(
      "Try",
      {Writer::WhenPageStarts({Writer::Block("characters_follow", {{"character", "24"}, {"target", "obj:12"}})})}, true,
      false));
  // Shows that the page did set her off. Without that, nobody being followed at the end would mean
  // nothing.
  ASSERT_TRUE(space.Until([] { return Ada().Follows().has_value(); }, 10));
  PutBack::Stop(*PageManager::Instance->GetPageByName("Try"));
  EXPECT_TRUE(space.Until([] { return !Ada().Follows(); }, 10));
}

// Who stays isn't greeted again, nor is whoever comes to decide the next to forget it.
TEST_F(Characters, GreetsEverybodyOnce) {
  CharacterDef ada = Quiet();
  ada.phrases[0].set = "hello";
  ada.phrases[0].variants[0].text = LocText("Hi!");
  // No time between two greetings of her own, so she is held back by remembering whom she has
  // greeted.
  ada.behaviour.idle.barks = {.on = true, .set = "hello", .radius = 3, .cooldown = 0};
  Furnish(ada);
  Enter();
  PlayerMovement::Instance()->changeMyPosition({0, 0, 2});
  // The list has a comma on both sides of each number, so for actor 7 it is ",7,". Comparing all
  // of it also shows that nobody else is in it.
  const std::string me = "," + std::to_string(QueltCreatorNet::Me()->actor) + ",";
  ASSERT_TRUE(space.Until([&] { return QueltCreatorNet::RoomInfo("chg.24") == me; }, 20));
  int more = 0;
  Pass(0.5);
  // Listens after the first greeting, so that one isn't counted.
  Ada().OnPhraseSaid.Listen([&more](const std::string&) { ++more; });
  Pass(12);  // the shortest time between two
  EXPECT_EQ(more, 0);
  // Hidden before the new session starts, or she might greet at once and the next checks would
  // come too late.
  Ada().element().SetMeshRenderer(false);
  NewSession::For(*QueltCreatorNet::Me());
  // A new session takes the player off the list, so that from here on only being hidden keeps her
  // quiet.
  ASSERT_TRUE(space.Until([] { return QueltCreatorNet::RoomInfo("chg.24").empty(); }, 10));
  PlayerMovement::Instance()->changeMyPosition({0, 0, 2});
  Pass(3);
  EXPECT_EQ(more, 0) << "who is hidden greets nobody";
  Ada().element().SetMeshRenderer(true);
  EXPECT_TRUE(space.Until([&] { return more > 0; }, 10)) << "whoever begins anew is greeted anew";
}

// It begins at a point, until its maker puts it elsewhere.
TEST_F(Characters, StaysWhereItsMakerMovedIt) {
  Furnish(Quiet(), R"(,"start":"25")");
  Enter();
  ASSERT_TRUE(space.Until([] { return std::abs(Ada().node().position().x + 4) < 0.1f; }, 5));
  QueltEditPresenter::Ensure().Session().SetEditing(true);
  const Task<bool> moving = (*CreatorEdit::move)(Ada().element(), {1, 0, 0}, Quaternion::Around(Up, 90));
  ASSERT_TRUE(space.Until([&] { return moving.Done(); }, 5));
  // Both must hold: what the block says of the start, and where she stands. One of them may follow
  // later than the other.
  const auto begins = [&](const char* point, float x) {
    return space.Until([&] { return Ada().block().start == point && std::abs(Ada().node().position().x - x) < 0.1f; },
                       10);
  };
  ASSERT_TRUE(begins("", 1));
  // Reads her block again. If the start were still written there, she would go back to x -4.
  Ada().Reload();
  space.Until([] { return false; }, 0.5);
  EXPECT_NEAR(Ada().node().position().x, 1, 0.01);
  // Moving her took the start away and gave her a place. One undo has to bring both back, and one
  // redo takes both again.
  QueltEditPresenter::Instance->UndoOnce();
  EXPECT_TRUE(begins("25", -4));
  QueltEditPresenter::Instance->RedoOnce();
  EXPECT_TRUE(begins("", 1));
}

// A large space comes piece by piece.
TEST_F(Characters, GoesToItsStartOnceThatIsThere) {
  Furnish(Quiet(), R"(,"start":"Stage")");
  Enter();
  // Nothing called "Stage" is there yet, so she waits at the place that the level gives her.
  EXPECT_NEAR(Ada().node().position().x, 0, 0.1);
  // The start in her block is the name of this point, not its id, and that is how she finds it.
  const auto stage = QueltRecords::Create(QueltPoint::Kind, {{"name", "Stage"}}, "Stage", {3, 0, 0});
  EXPECT_TRUE(space.Until([] { return std::abs(Ada().node().position().x - 3) < 0.1f; }, 10));
}

// Somebody who makes the space alone wants it to stand still; who turns it has the last word.
TEST_F(Characters, StandsStillForItsMaker) {
  Furnish(Definition());
  Enter();
  ASSERT_TRUE(space.Until([] { return QueltMover::Of(Ada().node()).IsMoving(); }, 15));
  QueltEditPresenter::Ensure().Session().SetEditing(true);
  // She may finish the way that she is on, so this waits for its end and doesn't expect her to
  // stop at once.
  ASSERT_TRUE(space.Until([] { return QueltMover::Of(Ada().node()).Current()->done; }, 30));
  space.Until([] { return false; }, 3);
  EXPECT_TRUE(QueltMover::Of(Ada().node()).Current()->done);
  Ada().Face({100, 0, 0});
  // Face() keeps the direction in the room. As long as it is there it would win over how her maker
  // turns her, so the move below has to clear it.
  ASSERT_TRUE(space.Until([] { return !QueltCreatorNet::RoomInfo("chy.24").empty(); }, 3));
  Ada().node().Get<QueltNetworkTransform>()->MoveTo({0, 0, 0}, Quaternion::Around(Up, 200), One);
  EXPECT_TRUE(space.Until([] { return QueltCreatorNet::RoomInfo("chy.24").empty(); }, 3));
  space.Until([] { return false; }, 0.3);
  EXPECT_NEAR(Ada().node().rotation().ToEuler().y, 200, 1);
}

// A wall stands between the two points, and nobody has drawn a path around it.
TEST_F(Characters, ScriptsSendThemAroundWhatStandsThere) {
  Furnish(Quiet());
  Enter();
  Node& wall = RuntimeMadeObject::WithId("12")->node().AddChild("wall");
  wall.SetPosition({2, 1, 0});
  wall.SetRotation({});
  // The lamp may have a scale of its own. Dividing by it gives the wall a scale of one in the
  // world, so the box below is in metres.
  wall.SetLocalScale(One / wall.worldScale().x);
  // 3 deep around z 0, the wall reaches to 1.5 on both sides. A way that goes round it therefore
  // has a corner beyond 1.7, and a straight one has none.
  wall.Add<Collider>([](Collider& made) { made.SetBox({}, {0.3f, 2, 3}); });
  PlayerMovement::Instance()->changeMyPosition({0, 0, 20});
  const auto goesAround = [] {
    const std::vector<Vector3> way = QueltNavMesh::Route(Ada().node().position(), {4, 0, 0});
    return std::ranges::any_of(way, [](Vector3 corner) { return std::abs(corner.z) > 1.7f; });
  };
  ASSERT_TRUE(space.Until([&] {
    // Asks for the ways to be worked out again at each try, until they know of the wall.
    QueltNavMesh::Soon(0);
    return goesAround();
  }));
  TestPage page;
  Variable& near = page.Add("near", VariableType::Int);
  Variable& arrived = page.Add("arrived", VariableType::Int);
  Variable& after = page.Add("after", VariableType::Int);
  const auto count = [](const char* key) {
    return Block("variables_change_variable", {{"variable", key}, {"amount", 1}});
  };
  page.Run(
      {Script("trigger_character_near", {{"character", "24"}, {"distance", 2}}, {count("near")}),
       Script("trigger_character_arrives", {{"character", "24"}, {"point", "26"}}, {count("arrived")}),
       AtStart({Block("characters_go_to", {{"character", "Ada"}, {"point", "26"}, {"pace", "Run"}}), count("after")})});
  // By the way that she takes: on a busy machine, the next frame may show her behind the wall.
  float aside = 0;
  ASSERT_TRUE(space.Until(
      [&] {
        const std::optional<MoveState>& move = QueltMover::Of(Ada().node()).Current();
        // Looks at the corners of the planned way at each try and keeps the widest, because the
        // plan may be gone once she has arrived.
        for (const MoveState::Place& corner : move ? move->lead : std::vector<MoveState::Place>())
          aside = std::max(aside, std::abs(corner.at.z));
        return after.Int() == 1;
      },
      12));
  EXPECT_GT(aside, 1.7f) << "around the wall, not through it";
  EXPECT_NEAR(Ada().node().position().x, 4, 0.01);
  EXPECT_EQ(arrived.Int(), 1);
  // The player still stands 20 metres off the line between the points, so nobody has come near
  // her.
  EXPECT_EQ(near.Int(), 0);
  PlayerMovement::Instance()->changeMyPosition({4, 0, 1.5f});
  EXPECT_TRUE(space.Until([&] { return near.Int() == 1; }, 3));
  Ada().element().SetMeshRenderer(false);
  // Coming near is what counts, not being near. So the player has to go away first and then come
  // back, this time to somebody hidden.
  for (const float away : {20.0f, 1.5f}) {
    PlayerMovement::Instance()->changeMyPosition({4, 0, away});
    space.Until([] { return false; }, 1);
  }
  EXPECT_EQ(near.Int(), 1) << "nobody comes near who is hidden";
}

TEST(Speech, LastsAsLongAsItsVoiceOrItsWords) {
  IVoiced silent, voiced;
  voiced.seconds["en"] = 4.2f;
  const LocText words(std::string(56, 'a'));
  EXPECT_EQ(QueltSpeech::Length(words, silent), 5);
  // Each sentence has 100 characters with its full stop and makes a page of its own. Together they
  // take twice as long as one of them.
  const LocText pages(std::string(99, 'a') + ". " + std::string(99, 'b') + ".");
  EXPECT_FLOAT_EQ(QueltSpeech::Length(pages, silent), 2 * QueltSpeech::Reading(std::string(100, 'a')));
  // Bounds for one page: 200 letters get 8 seconds, and no letters at all still get 1.5.
  EXPECT_EQ(QueltSpeech::Reading(std::string(200, 'a')), 8);
  EXPECT_EQ(QueltSpeech::Reading(""), 1.5f);
  // The recorded length of the voice wins over the 5 seconds that the same words would take to
  // read.
  EXPECT_FLOAT_EQ(QueltSpeech::Length(words, voiced), 4.2f);
  LocText french;
  french.Set("fr", "Bonjour");
  // There are no English words, so the language that does have some is taken.
  EXPECT_EQ(QueltSpeech::LanguageFor(french, silent), "fr");
  voiced.sound["de"] = "https://example.org/hallo.wav";
  EXPECT_EQ(QueltSpeech::LanguageFor(french, voiced), "de") << "a voice counts more than words";
}

// Rosa usually sits. On a free floor she would sit on air.
TEST(NewCharacters, StandWhereNobodyCanSit) {
  Visitor mila;
  ASSERT_TRUE(mila.EnterStudio() && mila.Appear());
  mila.PressPencil();
  QueltEditRail::OpenTool("characters");
  ASSERT_TRUE(mila.Until([&] { return mila.stage.Has("characters.panel.place"); }, 10));
  mila.Run(1);
  mila.stage.Click("characters.panel.place");
  // Her definition and her pose are asked below, so waiting for the character without its body
  // would be too early.
  const auto isThere = [] { return !QueltCharacter::Present().empty() && QueltCharacter::Present()[0]->Body(); };
  ASSERT_TRUE(mila.Until(isThere, 20));
  const QueltCharacter& rosa = *QueltCharacter::Present()[0];
  // Makes sure that she is one who usually sits. If the library changed that, the last check would
  // hold without testing anything.
  EXPECT_TRUE(QueltAnimations::Sits(rosa.Def()->animations.standing));
  EXPECT_FALSE(rosa.Sits());
}

}  // namespace
