// Somebody uses a phone for long. Their taps land beside the middle, roll by 1 to 3 mm and last up to 0.4 s. On every
// screen, each of them is for what it was meant for.
#include <gtest/gtest.h>

#include "app/activity/characters/QueltCharacters.h"
#include "app/activity/characters/studio/CharactersSection.h"
#include "app/activity/dialogues/studio/DialoguesSection.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/QuizPlayer.h"
#include "app/activity/quizzes/studio/QuizzesSection.h"
#include "app/home/lists/HomeScene.h"
#include "app/home/lists/spaces/TPSLoader.h"
#include "base/data/Assets.h"
#include "engine/interface/canvas/PointerModule.h"
#include "engine/interface/controls/TextField.h"
#include "tests/support/app/AnyHand.h"
#include "tests/support/app/OrderedDevice.h"

using namespace Quelt::Creator;

namespace {

// Holds a finger on a screen of 2400 by 1080 pixels at 400 per inch, where a millimetre is 400 /
// 25.4, about 15.7 pixels. Tap finishes its tap and so changes the screen. TapAll holds one target
// after another, asks who would get the click and drops the press, so the screen stays as it is
// for the next. The order of the fields matters: stage refers into mila, which has to be made
// before it.
struct PhoneTaps : testing::Test {
  static constexpr float Dense = 400, Millimetre = Dense / 25.4f;  // pixels
  OrderedDevice phone{DeviceManager::MOBILE};
  Visitor mila;
  Stage& stage = mila.stage;
  // The fixed seed gives the same fingers in each run. One draw more or less moves all taps after
  // it.
  Random chance{7};
  int taps = 0;

  PhoneTaps() {
    Screen::Set({2400, 1080}, Dense);
    if (!DeviceManager::Instance.Get()) Scenes::Kept().Add("Device").Add<DeviceManager>();
  }
  Vector2 Somewhere(float least, float most) {  // millimetres
    const float angle = chance.Between(0, 2 * Pi);
    return Vector2{std::cos(angle), std::sin(angle)} * (chance.Between(least, most) * Millimetre);
  }
  // Leaves the finger down; whoever calls this has to lift it. It lands up to 1 mm, about 16
  // pixels, off the point and rolls on by 16 to 47 pixels in equal steps. The loop includes both
  // ends, so 5 frames are 6 touches.
  void Hold(Vector2 at) {
    const Vector2 from = at + Somewhere(0, 1), roll = Somewhere(1, 3);
    const int frames = 5 + chance.Below(20);
    for (int i = 0; i <= frames; ++i) stage.Touch(from + roll * (static_cast<float>(i) / static_cast<float>(frames)));
    ++taps;
  }
  void Tap(std::string_view name) {
    Hold(stage.Reach(name));
    stage.LiftFinger();
    mila.Run(0.8);
  }
  void Leave() {
    for (int i = 0; i < 2; ++i) stage.Press(Key::Escape);
    Quelt::UI::QueltPopup::Close();
    mila.Run(0.6);
  }

  // What takes clicks now and can be seen.
  std::vector<Ref<Node>> Targets() {
    std::vector<Ref<Node>> all;
    // A hidden node ends the search for all that is below it. One that doesn't count itself, such
    // as a text field, is still searched further down.
    const auto look = [&](auto& look, Node& node) -> void {
      if (!node.shown()) return;
      const auto* control = node.Get<Control>();
      const bool hears = Events::Handles<ClickHandler>(node) && !node.Get<TextField>();  // those begin to type
      if (hears && node.Get<Box>() && Canvas::Of(node) && (!control || control->Usable())) all.emplace_back(node);
      for (Node* child : node.children()) look(look, *child);
    };
    for (Scene* scene : Scenes::All()) look(look, scene->top());
    look(look, Scenes::Kept().top());
    return all;
  }
  std::optional<Vector2> MiddleOf(Node& node) {
    try {
      const Vector2 at = Stage::Aim(node), size = Screen::Size();
      const bool isSeen = at.x >= 0 && at.y >= 0 && at.x < size.x && at.y < size.y;
      // The handler found for what is hit first has to be this very node. A target that is off the
      // screen or covered gives nothing, and TapAll passes over it without a failure.
      if (isSeen && Events::Find<ClickHandler>(Hits::First(at).node.Get()) == &node) return at;
    } catch (const std::exception&) {  // something lies over it
    }
    return {};
  }
  // Whoever holds a finger there and lets go would press it. They don't let go: everything stays as it is.
  void TapAll(const std::string& screen) {
    mila.Run(0.8);
    for (const Ref<Node>& one : Targets()) {
      const std::optional<Vector2> at = one ? MiddleOf(*one) : std::nullopt;
      if (!at) continue;
      // The path is taken before the hold, because the node may be gone after it. In that case the
      // check below passes.
      const std::string name = screen + ": " + AnyHand::PathOf(*one);
      Hold(*at);
      const PointerEvent* event = EventSystem::Current()->node().Below<PointerModule>()->Pointer(0);
      const Node* gets = event ? event->clickable.Get() : nullptr;
      EXPECT_TRUE(!one || gets == one.Get())
          << name << " was meant, not " << (gets ? AnyHand::PathOf(*gets) : "nothing");
      // All scenes drop the press before the finger goes up. The other way round, lifting it would
      // click the target and change the screen under the rest of the list.
      for (Scene* scene : Scenes::All()) PointerModule::LetGo(scene->top());
      PointerModule::LetGo(Scenes::Kept().top());
      stage.LiftFinger();
    }
  }
  // Waits until the library has made the document, then opens it by its id. If that fails,
  // ASSERT_TRUE leaves just this method, and the test goes on with the next studio.
  template <class Section, class Library, class Def>
  void TapStudio(Library& library, Def def) {
    const auto made = library.Create(std::move(def));
    ASSERT_TRUE(mila.Until([&] { return made.Done(); }) && made.Result().document);
    Section::OpenAny(made.Result().document->id);
    mila.Run(1.5);
    TapAll(std::string("studio of ") + std::string(Section::Current().Id()));
  }
};

TEST_F(PhoneTaps, ReachWhatTheyAreMeantForAtHomeAndInStudios) {
  Scenes::Add("HomeScene", BuildHomeScene);
  BundleLoader::Instance->LoadScene("HomeScene");
  ASSERT_TRUE(
      mila.Until([&] { return TPSLoader::Instance && !TPSLoader::Instance->alltps.empty() && mila.In("HomeScene"); }));
  mila.Run(1);
  Tap("The studio");
  EXPECT_TRUE(TPSLoader::Instance->sceneDetailsMenu->active());
  TapAll("details");
  Tap("Details/Close");
  for (const char* tab : {"Tabs/WorldsPanel", "Tabs/PortalPanel", "Tabs/SpacesPanel"}) {
    Tap(tab);
    TapAll(tab);
  }
  for (const char* button : {"TopBar/Settings", "TopBar/People", "TopBar/Profile", "TopBar/JoinCode",
                             "TopBar/QuickMusic/Music", "TopBar/home.createSpace"}) {
    Tap(button);
    TapAll(button);
    Leave();
  }
  for (const char* section : {"quizzes", "characters", "dialogues", "documents", "items", "animations"}) {
    QueltLibrary::Open(section);
    mila.Run(1);
    TapAll(section);
  }
  TapStudio<QuizzesSection>(QuizLibrary::Library(), QuizLibrary::Blank("Water", QuizDef::Graded, "en"));
  TapStudio<DialoguesSection>(DialogueLibrary::Library(), DialogueLibrary::Blank("A talk", "en"));
  CharacterDef ada;
  ada.name = LocText("Ada");
  TapStudio<CharactersSection>(QueltCharacters::Library(), ada);
  // TapAll is silent about what it passes over, so screens without targets would pass as well.
  // This count shows that there was something to hold.
  EXPECT_GT(taps, 200);
}

TEST_F(PhoneTaps, ReachWhatTheyAreMeantForInALesson) {
  ASSERT_TRUE(mila.EnterStudio() && mila.Appear());
  TapAll("room");
  for (const char* button : {"ToolRail/Tools", "ToolRail/Animations", "ToolRail/Chat", "TopBar/Friends",
                             "TopBar/Creator_tools", "TopBar/Settings", "UpperMenu/Place"}) {
    Tap(button);
    TapAll(button);
    stage.Press(Key::Escape);
    mila.Run(0.6);
  }
  for (const Own<IQuestionType>& type : QuestionTypes::All()) {
    const std::string id(type->Id());
    QuizDef quiz = QuizLibrary::Blank("Water", QuizDef::Graded, "en");
    // A missing example is read as an empty text, and what can't be read becomes a default item,
    // so each type gets its preview.
    QuizItem item = Record::Read<QuizItem>(Assets::Read("questions/" + id + ".json").value_or("")).OrDefault();
    // The item keeps the id of the blank one whose place it takes. It has to be read here, before
    // the assignment below overwrites that one.
    item.id = quiz.items[0].id;
    item.type = id;
    quiz.items[0] = std::move(item);
    QueltQuizzes::Preview(quiz, "", "en");
    mila.Run(0.5);
    TapAll("question of type " + id);
    QuizPlayer::Close();
    mila.Run(0.6);
  }
  EXPECT_GT(taps, 100);
}

}  // namespace
