// Every kind of task, made with what its window offers first, and done as people do it.
#include "app/Start.h"
#include "app/activity/characters/QueltCharacters.h"
#include "app/activity/conditions/TaskConditions.h"
#include "app/activity/dialogues/QueltDialogues.h"
#include "app/activity/documents/QueltDocs.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/items/QueltItem.h"
#include "app/activity/items/QueltItems.h"
#include "app/activity/objectives/ObjectivesTab.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/spots/QueltDropSpot.h"
#include "app/activity/spots/TakenItem.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/InEveryLanguage.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/guidance/QueltSceneCheck.h"
#include "app/making/toolbox/TileSpawner.h"
#include "app/making/toolbox/ToolsGenerator.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/room/wrist/QueltWristMenu.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "engine/interface/graphics/Label.h"
#include "engine/render/Camera.h"
#include "tests/support/app/ActivityPlayer.h"
#include "tests/support/app/OnPanel.h"
#include "tests/support/app/OrderedDevice.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/Talks.h"
#include "tests/support/app/Wearer.h"

using namespace Quelt::Creator;

namespace {

// The service of a school where Lena has an empty scene.
struct SchoolForTasks {
  MoodyService service;
  Json scene;
  SchoolForTasks() {
    service.AddPerson("lena");
    scene = service.AddSpace("The studio", "Morning", 0);
    service.Stock();
  }
};

// Lena, who makes the tasks, or a learner who does them with a mouse or a finger.
struct AllTasks : ActivityPlayer {
  SpaceVisit& space;
  Stage& stage = space.stage;
  Ref<QueltObjectives> list;

  explicit AllTasks(SpaceVisit& visit) : ActivityPlayer(visit), space(visit) {
    Scenes::Kept().Add("Device").Add<DeviceManager>();
  }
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
    Box("Second apple", {2, 1, -2}, R"({"item":{"type":")" + item + R"("}})");
    Box("Shelf", {-3, 1, 0}, R"({"dropSpot":{}})");
    Box("Board", {-2, 1, -2}, R"({"docboard":{"doc":")" + rules + R"("}})");
    Marker("hunt", "Hunt", {5, 0, 5}, R"({"find":[{"placed":")" + fruit + R"("}]})");
    Marker("objectives", "Tasks", {5, 0, 4}, "{}");
    ASSERT_TRUE(Until([] { return QueltObjectives::Present().size() == 1 && QueltCharacter::Present().size() == 1; }));
    list = *QueltObjectives::Present().front();
  }
  // Nothing but an apple, which all of them are about.
  void PutApple() {
    ASSERT_TRUE(space.Enter());
    ASSERT_TRUE(Until([] { return PlayerMovement::Instance(); }));
    ItemDef apple;
    apple.name.Set("en", "Apple");
    const std::string item = Wait(QueltItems::Library().Create(apple)).document->id;
    Box("Apple", {-2, 1, 2}, R"({"item":{"type":")" + item + R"("}})");
    Marker("objectives", "Tasks", {5, 0, 4}, "{}");
    ASSERT_TRUE(Until([] { return QueltObjectives::Present().size() == 1 && QueltItem::Present().size() == 1; }));
    list = *QueltObjectives::Present().front();
  }
  // Adds a task of this kind; what isn't chosen yet becomes the first that is offered.
  static size_t PlaceOf(const char* kind) {
    const auto kinds = TaskConditions::All();
    return static_cast<size_t>(std::ranges::find(kinds, kind, &ITaskCondition::Id) - kinds.begin());
  }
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
  // From where people arrive.
  void Enter() {
    ASSERT_TRUE(space.Enter());
    ASSERT_TRUE(Until([] { return QueltObjectives::Present().size() == 1 && PlayerMovement::Instance(); }));
    list = *QueltObjectives::Present().front();
    QueltEditPresenter::Ensure().Session().SetEditing(false);
    ASSERT_TRUE(Until([&] { return Now(); }));
    Wait(3);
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
      PressOn(*stage.Shown("QueltQuizCard").Find("Next"));
    Wait(1);
  }
  // Its card has the tool, also where that is a line.
  void TakeOutTool() {
    const char* button = "";
    EXPECT_TRUE(Until(
        [&] {
          button = Shows("Objectives/Short/Open") ? "Objectives/Short/Open" : "Objectives/Body/Task/Open";
          return Shows(button);
        },
        5));
    if (Shows(button)) PressOn(stage.Find(button));
  }
  void Catch(const std::string& subject) {
    Catch(RuntimeMadeObject::WithId(subject.substr(subject.find(':') + 1))->node());
  }
  void Catch(const Node& thing) {
    WalkTo(thing.position(), 1.8f);
    TakeOutTool();
    CameraOrbit::Current()->xDeg += 25;  // people stand in the middle of their own view
    const Vector3 way = thing.position() - QueltViewer::Camera()->node().position();
    CameraOrbit::Current()->yDeg = std::atan2(-way.y, std::hypot(way.x, way.z)) * ToDegrees;  // it may lie on the floor
    Wait(1);
    const auto seen = [&] {
      const Vector3 at = QueltViewer::Camera()->ToScreen(thing.position());
      return Vector2{at.x, at.y};
    };
    if (!DeviceManager::IsMobile()) stage.MoveMouse(seen());
    Wait(0.5);
    if (!DeviceManager::IsMobile())
      stage.ClickAt(seen());
    else
      stage.Tap(Shows("Shutter") ? stage.Reach("Shutter") : seen());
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
                                                {"hunt",  // it lies on the shelf already, which takes what one holds
                                                 [&] {
                                                   stage.Press(Key::Q);
                                                   Wait(0.6);
                                                   Go("Apple");
                                                 }},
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

// Noor, who comes a day later and wears a headset.
struct TasksByHand {
  struct AtSchool {
    explicit AtSchool(const MoodyService& service) { Visitor::Elsewhere = Online::Place{service.address()}; }
    ~AtSchool() { Visitor::Elsewhere.reset(); }
  } place;
  Wearer noor{"noor"};

  explicit TasksByHand(const MoodyService& service) : place(service) {}
  bool Until(const std::function<bool()>& holds, double seconds = 15) { return noor.Until(holds, seconds); }
  static Vector3 PlaceOf(const char* thing) { return ActivityPlayer::Thing(thing).node().position(); }

  // With the right hand before the chest, which points there too.
  void LookAt(Vector3 place) {
    const Matrix4 back = noor.Rig().Origin()->offset->world().Inverse();
    const Vector3 way = back.Direction(place - noor.Rig().Head()->node().position());
    const Vector3 ahead = Vector3{way.x, 0, way.z}.Unit();
    noor.headset.now.head.rotation = Quaternion::Looking(way);
    Controller& hand = noor.headset.hand(Hand::Right);
    hand.position = noor.headset.now.head.position + ahead * 0.35f + Cross(Up, ahead) * 0.2f - Up * 0.35f;
    hand.rotation = Quaternion::Looking(back.Point(place) - hand.position);
    noor.Run(0.5);
  }
  void WalkTo(Vector3 to, float near) {
    const auto away = [&] { return std::hypot(to.x - noor.Rig().Feet().x, to.z - noor.Rig().Feet().z); };
    LookAt({to.x, noor.Rig().Head()->node().position().y, to.z});
    Vector2& stick = noor.headset.hand(Hand::Left).stick;
    stick = {0, 1};
    EXPECT_TRUE(Until([&] { return away() < near || !PlayerMovement::MayWalk(); })) << away() << " m are left";
    stick = {};
    noor.Run(0.3);
  }
  template <class T>
  void Hold(T Controller::* button) {
    for (const int held : {1, 0}) {
      noor.headset.hand(Hand::Right).*button = static_cast<T>(held);
      noor.Run(0.3);
    }
  }
  void Go(const char* name) {
    const Node& thing = ActivityPlayer::Thing(name).node();
    WalkTo(thing.position(), 1.2f);
    LookAt(thing.position());
    EXPECT_TRUE(Until([&] {
      const QueltInteractable* offered = QueltInteractable::Focused();
      return offered && offered->Target().IsBelow(thing);
    })) << name;
    noor.Run(0.5);
    Hold(&Controller::primary);
  }
  // It hangs in the room, or on the panel before them.
  void Press(const Node& button) {
    const bool inRoom = Canvas::Of(button)->Root().kind() == Canvas::Kind::World;
    noor.Reach(Hand::Right, noor.Rig().RightHand()->position(), inRoom ? button.position() : OnPanel(button));
    noor.Run(0.3);
    Hold(&Controller::trigger);
    noor.Run(0.5);
  }
  void Choose(std::string_view words) {
    const Button* found = nullptr;
    const auto find = [&] {
      for (Scene* scene : {&Scenes::Active(), &Scenes::Kept()}) {
        for (const Label* label : scene->top().AllBelow<Label>(false)) {
          const Button* button = label->node().Above<Button>();
          if (button && label->text().find(words) != std::string::npos) found = button;
        }
      }
      return found;
    };
    ASSERT_TRUE(Until(find)) << words;
    noor.Run(1);
    if (find()) Press(found->node());
  }
  void Close(const std::string& window) {
    ASSERT_TRUE(Until([&] { return noor.stage.Has(window); })) << window;
    noor.Run(1);
    Press(noor.stage.Shown(window + "/Card/Head/Close"));
  }
  void Take(const char* thing) {
    WalkTo(PlaceOf(thing), 1.2f);
    LookAt(PlaceOf(thing));
    noor.headset.hand(Hand::Right).grip = 1;
    EXPECT_TRUE(Until([] { return QueltBag::Hand(); })) << thing;
  }
  void PutOn(const char* thing) {
    const Vector3 place = PlaceOf(thing);
    WalkTo(place, 0.7f);
    noor.Reach(Hand::Right, place + Up * 0.35f, place);
    noor.Run(0.5);
    noor.headset.hand(Hand::Right).grip = 0;
    noor.Run(1);
  }
  // With the tool that the task brings along: its tile is on the wrist.
  void Catch(std::string_view subject) {
    const Vector3 place = RuntimeMadeObject::WithId(subject.substr(subject.find(':') + 1))->node().position();
    WalkTo(place, 1.8f);
    for (const bool held : {true, false}) {
      noor.headset.hand(Hand::Left).menu = held;
      noor.Run(0.2);
    }
    const auto tile = [] { return QueltWristMenu::Instance->node().Find("TaskOpens"); };
    ASSERT_TRUE(Until([&] { return tile() && tile()->shown(); }));
    noor.Run(0.7);
    Press(*tile()->Child("Button"));
    LookAt(place);
    noor.Run(1);
    Hold(&Controller::trigger);
  }
  void Do(const TaskCondition& done) {
    const std::map<std::string, Action<>> deeds{{"reach", [&] { WalkTo({0, 0, -4}, 0.5f); }},
                                                {"talk",
                                                 [&] {
                                                   Go("Ada");
                                                   Choose("Yes");
                                                 }},
                                                {"use", [&] { Go("Switch"); }},
                                                {"look",
                                                 [&] {
                                                   Go("Letter");
                                                   Close("QueltInfoCard");
                                                 }},
                                                {"put",
                                                 [&] {
                                                   Take("Apple");
                                                   PutOn("Shelf");
                                                 }},
                                                {"carry", [&] { Take("Second apple"); }},
                                                {"quiz",
                                                 [&] {
                                                   Choose("Jupiter");
                                                   Choose("Finish");
                                                   Choose("Continue");
                                                 }},
                                                {"read",
                                                 [&] {
                                                   Go("Board");
                                                   noor.Run(20);
                                                   Close("QueltDocReader");
                                                 }},
                                                {"photo", [&] { Catch(done.Target()); }},
                                                {"scan", [&] { Catch(done.Target()); }}};
    if (const auto deed = deeds.find(done.kind); deed != deeds.end()) deed->second();
  }
};

// At a desktop. She is told what is still to be chosen: "Other tasks" and "A script says so" need that.
void MakeAllTasks(SchoolForTasks& school) {
  SpaceVisit lena(school.scene);
  AllTasks all(lena);
  all.Furnish();
  if (testing::Test::HasFatalFailure()) return;
  for (size_t i = 0; i < TaskConditions::All().size(); ++i) all.Make(i);
  std::set<std::string> faults;
  for (const QueltSceneCheck::Problem& problem : QueltSceneCheck::Find()) faults.insert(problem.lineKey);
  EXPECT_EQ(faults, (std::set<std::string>{TaskConditions::Gone, "check.task.noScript"}));
  EXPECT_TRUE(lena.KeepAll());
  school.service.letsOnlyPlay = true;  // whoever comes from now on
}

template <class Until, class Do>
void DoAll(const QueltObjectives& list, const Until& until, const Do& deed) {
  for (const TaskDef& task : std::vector(list.block().tasks)) {
    if (task.done.kind == "tasks") break;  // nothing was chosen there
    SCOPED_TRACE(task.done.kind);
    const TaskDef* now = list.View().Current();
    if (now && now->id == task.id) deed(task.done);
    EXPECT_TRUE(until([&] { return list.Progress().done.contains(task.id); })) << ActivityPlayer::Words();
    if (testing::Test::HasFailure()) return;
  }
}

// Ben plays with whatever device is ordered.
void LetBenPlay(SchoolForTasks& school) {
  school.service.AddPerson("ben");
  SpaceVisit ben(school.scene, "ben");
  AllTasks all(ben);
  all.Enter();
  if (testing::Test::HasFailure()) return;
  DoAll(*all.list, [&](const auto& holds) { return all.Until(holds, 8); }, [&](const auto& done) { all.Do(done); });
  EXPECT_EQ(all.wrong, "");
}

TEST(TaskKinds, CanBeDoneOnAPhone) {
  SchoolForTasks school;
  MakeAllTasks(school);
  if (HasFailure()) return;
  const OrderedDevice phone(DeviceManager::MOBILE);
  LetBenPlay(school);
}

// What Noor does takes nothing from Ben, who comes into the same room once she has finished.
TEST(TaskKinds, CanBeDoneInAHeadsetAndThenByWhoComesLate) {
  SchoolForTasks school;
  MakeAllTasks(school);
  if (HasFailure()) return;
  {
    TasksByHand hands(school.service);
    Wearer& noor = hands.noor;
    noor.Row(*Record::Read<TPScene>(school.scene.dump())).startOnlineDirectly();
    ASSERT_TRUE(noor.Arrive() && noor.Appear());
    ASSERT_TRUE(noor.Until([] { return QueltObjectives::Present().size() == 1; }));
    const QueltObjectives& list = *QueltObjectives::Present().front();
    ASSERT_TRUE(noor.Until([&] { return list.View().Current(); }));
    noor.Run(2);
    DoAll(list, [&](const auto& holds) { return hands.Until(holds, 8); }, [&](const auto& done) { hands.Do(done); });
    if (HasFailure()) return;
  }
  LetBenPlay(school);
}

// One gets the apple first. It is with them then, and has to be put down for a picture.
TEST(TaskKinds, CanBeDoneWithWhatOneHasTaken) {
  SchoolForTasks school;
  {
    SpaceVisit lena(school.scene);
    AllTasks all(lena);
    all.PutApple();
    if (HasFailure()) return;
    for (const char* kind : {"carry", "reach", "photo", "scan"}) all.Make(AllTasks::PlaceOf(kind));
    EXPECT_TRUE(QueltSceneCheck::Find().empty()) << QueltSceneCheck::Find()[0].lineKey;
    QueltRecords::Rename(ActivityPlayer::Thing("Apple"), "Red apple");
    const auto title = [&] { return all.list->block().tasks[2].title.In("en"); };
    EXPECT_TRUE(all.Until([&] { return title() == "Take a photo of Red apple"; }, 5)) << title();
    EXPECT_TRUE(lena.KeepAll());
    school.service.letsOnlyPlay = true;
  }
  school.service.AddPerson("ben");
  SpaceVisit ben(school.scene, "ben");
  AllTasks all(ben);
  all.Enter();
  if (HasFailure()) return;
  const auto isDone = [&](size_t count) {
    EXPECT_TRUE(all.Until([&] { return all.list->Progress().done.size() == count; }, 8)) << ActivityPlayer::Words();
    return !HasFailure();
  };
  all.Go("Red apple");
  if (!isDone(2)) return;
  ben.stage.Press(Key::E);
  all.Wait(1);
  for (const size_t count : {3u, 4u}) {
    all.Catch(*TakenItem::Seen(QueltItem::Present().front()->node()));
    all.CloseAll();
    if (!isDone(count)) return;
  }
}

// What others put there would take their room, and do their task.
TEST(TaskKinds, WhereEachShallPutSomethingEachHasRoom) {
  SchoolForTasks school;
  SpaceVisit lena(school.scene);
  AllTasks all(lena);
  all.PutApple();
  if (HasFailure()) return;
  const std::string table = all.Box("Table", {-3, 1, 0}, "{}");
  ObjectivesTab::AddTask(*all.list);
  all.stage.Run(0.6);
  all.stage.Click(*all.stage.Shown("Conditions").Find("Choice" + std::to_string(AllTasks::PlaceOf("put"))));
  all.stage.Run(0.6);
  EXPECT_TRUE(QueltDropSpot::Present().empty()) << "nothing becomes a place for items unasked";
  all.stage.Click(*all.stage.Shown("Fields").Find("PickField"));
  all.stage.Run(0.6);
  all.stage.Click("CreatorPick/Panel/Options/Viewport/Content/Option");
  all.stage.Run(0.6);
  ASSERT_EQ(QueltDropSpot::Present().size(), 1u);
  const QueltDropSpot& spot = *QueltDropSpot::Present()[0];
  EXPECT_EQ(spot.Id(), table);
  EXPECT_EQ(all.list->block().tasks[0].done.Target(), table);
  EXPECT_TRUE(spot.block().IsPersonal());
  EXPECT_LT(spot.block().holds, 1) << "its maker has chosen no number";
  EXPECT_TRUE(QueltItem::Present()[0]->block().IsPersonal()) << "the only thing that there is to put there";
  EXPECT_TRUE(QueltSceneCheck::Find().empty()) << QueltSceneCheck::Find()[0].lineKey;
}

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
