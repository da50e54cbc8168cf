// Every kind of task, made with what its window offers first, and done as people do it.
#include "app/Start.h"
#include "app/activity/characters/QueltCharacters.h"
#include "app/activity/conditions/TaskConditions.h"
#include "app/activity/dialogues/QueltDialogues.h"
#include "app/activity/documents/QueltDocs.h"
#include "app/activity/items/QueltItem.h"
#include "app/activity/items/QueltItems.h"
#include "app/activity/objectives/ObjectivesTab.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/InEveryLanguage.h"
#include "app/making/guidance/QueltSceneCheck.h"
#include "app/making/toolbox/TileSpawner.h"
#include "app/making/toolbox/ToolsGenerator.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "engine/interface/graphics/Label.h"
#include "engine/render/Camera.h"
#include "tests/support/app/ActivityPlayer.h"
#include "tests/support/app/OrderedDevice.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/Talks.h"

using namespace Quelt::Creator;

namespace {

struct SpaceForTasks {
  OwnSpace space{OwnSpace::Texts(1)};
};

struct AllTasks : SpaceForTasks, ActivityPlayer {
  Stage& stage = space.stage;
  Ref<QueltObjectives> list;

  AllTasks() : ActivityPlayer(space) {}
  bool Until(const std::function<bool()>& holds, double seconds = 30) { return space.Until(holds, seconds); }
  using ActivityPlayer::Wait;
  template <class T>
  T Wait(Task<T> task) {
    EXPECT_TRUE(Until([&] { return task.Done(); }));
    return task.Result();
  }
  std::string Put(std::shared_ptr<IQueltRecord> record) {
    const Ref<RuntimeMadeObject> made = Wait(SceneMaker::Instance->PlaceNew(std::move(record)));
    EXPECT_TRUE(made && Until([&] { return !made->objectApiID.empty(); }));
    return made ? made->objectApiID : "";
  }
  // A box of 40 cm that is something.
  std::string Box(const char* name, Vector3 place, const std::string& blocks) {
    const auto tile = std::ranges::find(ToolsGenerator::Instance->ObjectsInSpawnlist, "Cube", &ToolBoxBTN::name);
    auto record = TileSpawner::NewRecord(*tile, {place, {}, One * 0.4f}, blocks);
    if (auto* file = dynamic_cast<TPDocument*>(record.get())) file->Titre = name;
    if (auto* model = dynamic_cast<ElementsEnvironnement*>(record.get())) model->Nom = name;
    return Put(std::move(record));
  }
  std::string Marker(const char* kind, const char* name, Vector3 place, const std::string& block) {
    return Put(QueltRecords::New(kind, *ReadJson(block), name, place, {}));
  }

  void Furnish() {
    space.service.Stock();
    ASSERT_TRUE(space.Enter());
    ASSERT_TRUE(Until([] { return PlayerMovement::Instance(); }));
    Talk talk("");
    talk.Line("hi", "Hello!", "ask").Choice("ask", {{"a", "Yes", "end"}}).End("end", "done");
    talk.def.speakers.front().kind = DialogueSpeaker::Character;
    const std::string dialogue = Wait(QueltDialogues::Library().Create(talk.def)).document->id;
    CharacterDef ada;
    ada.name = LocText("Ada");
    ada.behaviour.dialogue = dialogue;
    const std::string character = Wait(QueltCharacters::Library().Create(ada)).document->id;
    ItemDef apple;
    apple.name.Set("en", "Apple");
    const std::string item = Wait(QueltItems::Library().Create(apple)).document->id;
    QuizDef quiz = QuizLibrary::Blank("Planets", QuizDef::Graded, "en");
    quiz.items[0].text.Set("en", "Which one?");
    QuestionTypes::SetWords(quiz.items[0].data, "choices",
                            {QuestionTypes::Word("a", "en", "Jupiter", true), QuestionTypes::Word("b", "en", "Mars")});
    Wait(QueltQuizzes::Create(std::move(quiz)));
    DocDef sheet;
    sheet.title = LocText("Rules");
    SheetBlock line;
    line.id = "b1";
    line.text = LocText("Never feed the keeper.");
    sheet.blocks = {line};
    const std::string rules = DocRef::OfSheet(Wait(QueltDocs::Library().Create(sheet)).document->id);

    Marker("zone", "Area", {0, 0, -4}, R"({"shape":{"size":[2,3,2]}})");
    Marker("character", "Ada", {3, 0, 0}, R"({"libraryId":")" + character + "\"}");
    Box("Switch", {2, 1, 2}, R"({"control":{"kind":"button"}})");
    Box("Letter", {0, 1, 3},
        R"({"info":{"title":{"en":"A letter"},"text":{"en":"Read me"},"open":"prompt","clue":{"id":"letter","title":{"en":"The letter"}}}})");
    const std::string fruit = Box("Apple", {-2, 1, 2}, R"({"item":{"type":")" + item + R"("}})");
    Box("Second apple", {-3, 1, 1.5f}, R"({"item":{"type":")" + item + R"("}})");
    Box("Shelf", {-3, 1, 0}, R"({"dropSpot":{}})");
    Box("Board", {-2, 1, -2}, R"({"docboard":{"doc":")" + rules + R"("}})");
    Marker("hunt", "Hunt", {5, 0, 5}, R"({"find":[{"placed":")" + fruit + R"("}]})");
    Marker("objectives", "Tasks", {5, 0, 4}, "{}");
    ASSERT_TRUE(Until([] { return QueltObjectives::Present().size() == 1 && QueltCharacter::Present().size() == 1; }));
    list = *QueltObjectives::Present().front();
  }
  // Adds a task of this kind; what isn't chosen yet becomes the first that is offered.
  void Make(size_t place) {
    ObjectivesTab::AddTask(*list);
    stage.Run(0.6);
    if (place) stage.Click(*stage.Shown("Conditions").Find("Choice" + std::to_string(place)));
    stage.Run(0.6);
    stage.Click("common.done");
    stage.Run(0.5);
  }

  // On phones, with a thumb on the stick.
  void WalkTo(Vector3 to, float near = 0.5f) {
    if (!DeviceManager::IsMobile()) return (void)Walk(to, near);
    CloseAll();
    const Vector2 stick = stage.Reach(stage.Shown("JoystickCanvas/Move"));
    stage.Touch(stick);
    stage.Touch(stick + Vector2{0, 200});
    EXPECT_TRUE(Until(
        [&] {
          const Vector3 way = to - Feet();
          CameraOrbit::Current()->xDeg = std::atan2(way.x, way.z) * ToDegrees;
          return std::hypot(way.x, way.z) < near || !PlayerMovement::MayWalk();
        },
        15));
    stage.LiftFinger();
    Wait(0.5);
  }
  // There, one taps the words beside the thing.
  void Press(const char* name) {
    if (!DeviceManager::IsMobile()) return Use(name);
    const Node& thing = Thing(name).node();
    int offeredFor = 0;
    const auto isOffered = [&] {
      const Vector3 way = thing.position() - Feet();
      const Vector3 sight = thing.position() - QueltViewer::Camera()->node().position();
      CameraOrbit::Current()->xDeg = std::atan2(way.x, way.z) * ToDegrees;
      CameraOrbit::Current()->yDeg = std::atan2(-sight.y, std::hypot(sight.x, sight.z)) * ToDegrees;
      const QueltInteractable* offered = QueltInteractable::Focused();
      offeredFor = offered && offered->Target().IsBelow(thing) ? offeredFor + 1 : 0;
      return offeredFor > 30;
    };
    const bool there = Until(isOffered, 15);
    const QueltInteractable* offered = QueltInteractable::Focused();
    EXPECT_TRUE(there) << name << " isn't offered, but " << (offered ? offered->Target().name : "nothing");
    if (!offered) return;
    const Vector3 at = QueltViewer::Camera()->ToScreen(offered->PromptTransform()->position());
    stage.Tap({at.x, at.y});
  }
  const TaskDef* Now() { return list->View().Current(); }
  bool Shows(std::string_view name) { return stage.Has(name) && stage.Find(name).shown(); }
  // Walks there and presses E.
  void Go(const char* thing) {
    WalkTo(Thing(thing).node().position(), 1.3f);
    Press(thing);
    Wait(0.6);
  }
  void Answer() {
    EXPECT_TRUE(Until([&] { return QueltQuizzes::Playing() && Shows("Answer_0"); }, 10)) << "its task opens it";
    Wait(1);
    Choose("Jupiter");
    Wait(2);
    if (QueltQuizzes::Playing() && !QueltQuizzes::Playing()->Over())
      stage.Click(*stage.Shown("QueltQuizCard").Find("Next"));
    Wait(1);
  }
  // With the tool that the task brings along.
  void Catch(const std::string& subject) {
    const Node& thing = RuntimeMadeObject::WithId(subject.substr(subject.find(':') + 1))->node();
    WalkTo(thing.position(), 1.8f);
    ASSERT_TRUE(Until([&] { return Shows("Open"); }, 15));
    stage.Click("Open");
    CameraOrbit::Current()->xDeg += 25;  // people stand in the middle of their own view
    Wait(1);
    const Vector3 at = QueltViewer::Camera()->ToScreen(thing.position());
    stage.MoveMouse({at.x, at.y});
    Wait(0.5);
    if (DeviceManager::IsMobile() && Shows("Shutter"))
      stage.Tap("Shutter");
    else if (DeviceManager::IsMobile())
      stage.Tap({at.x, at.y});
    else
      stage.ClickAt({at.x, at.y});
    Wait(1);
  }
  // What people do for the task that is open now.
  void Do(const TaskCondition& done) {
    const std::map<std::string, Action<>> deeds{{"reach", [&] { WalkTo({0, 0, -4}); }},
                                                {"talk",
                                                 [&] {
                                                   Go("Ada");
                                                   Choose("Yes");
                                                 }},
                                                {"use", [&] { Go("Switch"); }},
                                                {"look", [&] { Go("Letter"); }},
                                                {"put",
                                                 [&] {
                                                   Go("Apple");
                                                   Go("Shelf");
                                                 }},
                                                {"carry", [&] { Go("Second apple"); }},
                                                {"quiz", [&] { Answer(); }},
                                                {"read",
                                                 [&] {
                                                   Go("Board");
                                                   Wait(20);
                                                 }},
                                                {"photo", [&] { Catch(std::string(done.Target())); }},
                                                {"scan", [&] { Catch(std::string(done.Target())); }}};
    const auto deed = deeds.find(done.kind);
    if (deed == deeds.end()) return;  // it was done along with another one
    deed->second();
    CloseAll();
  }
};

// "Other tasks" and "A script says so" need a choice, or a script: the check says so.
struct TaskKinds : testing::TestWithParam<DeviceManager::device> {};

TEST_P(TaskKinds, CanBeDoneAsTheyAreOffered) {
  const OrderedDevice device(GetParam());
  AllTasks all;
  all.Furnish();
  if (testing::Test::HasFatalFailure()) return;
  const std::vector<const ITaskCondition*> kinds = TaskConditions::All();
  for (size_t i = 0; i < kinds.size(); ++i) all.Make(i);
  std::set<std::string> faults;
  for (const QueltSceneCheck::Problem& problem : QueltSceneCheck::Find()) faults.insert(problem.lineKey);
  EXPECT_EQ(faults, (std::set<std::string>{TaskConditions::Gone, "check.task.noScript"}));

  QueltSceneCheck::Try();
  ASSERT_TRUE(all.Until([] { return !EditMode::IsOn(); }));
  all.Wait(2);
  for (const TaskDef& task : std::vector(all.list->block().tasks)) {
    if (task.done.kind == "scan") break;  // the tests of the kit use the scanner
    SCOPED_TRACE(task.done.kind);
    if (all.Now() && all.Now()->id == task.id) all.Do(task.done);
    EXPECT_TRUE(all.Until([&] { return all.list->Progress().done.contains(task.id); }, 8)) << ActivityPlayer::Words();
    if (testing::Test::HasFailure()) return;
  }
  EXPECT_EQ(all.wrong, "");
}
INSTANTIATE_TEST_SUITE_P(Devices, TaskKinds, testing::Values(DeviceManager::PC, DeviceManager::MOBILE),
                         [](const auto& one) { return one.param == DeviceManager::PC ? "Desktop" : "Phone"; });

// Whoever writes in one language writes for all, until they write in another one, too.
TEST(TaskWords, WhatIsWrittenReplacesTheProgramsWordsInAllLanguages) {
  const Stage stage(StartQuelt);
  const auto written = [](LocText text, std::string_view language, const char* typed) {
    Quelt::UI::WriteForAll(text, language, typed);
    return text.In("en") + "|" + text.In("fr");
  };
  EXPECT_EQ(written(Quelt::UI::InEveryLanguage("objectives.defaultName", {2}), "en", "Break in"), "Break in|");
  EXPECT_EQ(written(Quelt::UI::InEveryLanguage("players.example.teamBlue"), "fr", "Lions"), "|Lions");
  LocText both;
  both.Set("en", "Break in");
  both.Set("fr", "Le cambriolage");
  EXPECT_EQ(written(both, "en", "Break out"), "Break out|Le cambriolage");
}

}  // namespace
