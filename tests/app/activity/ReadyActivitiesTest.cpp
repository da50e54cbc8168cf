// The nine ready-made activities as they stand: each comes into a small room, is played to its end, counts rightly, and
// begins from the start for the next person.
#include <set>

#include "app/activity/cards/InfoCard.h"
#include "app/activity/controls/QueltControl.h"
#include "app/activity/dialogues/QueltDialogues.h"
#include "app/activity/ideas/ActivityPlan.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/present/CutscenePlayer.h"
#include "app/activity/present/studio/PresentPanel.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/results/PastSessions.h"
#include "app/activity/results/ScoreHud.h"
#include "app/activity/results/ScoreResults.h"
#include "app/activity/results/SessionExport.h"
#include "app/activity/roles/QueltBriefingCard.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/activity/zones/GateState.h"
#include "app/backend/session/UserData.h"
#include "app/blocks/pages/PageManager.h"
#include "app/interface/focus/EditMode.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/guidance/QueltSceneCheck.h"
#include "app/making/templates/ActivityFloor.h"
#include "app/making/templates/QueltRecipes.h"
#include "app/making/toolbox/TileSpawner.h"
#include "app/making/toolbox/ToolsGenerator.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/QueltSessions.h"
#include "app/people/arriving/SpawnManager.h"
#include "app/people/arriving/Stroller.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/FreeFloor.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/interface/graphics/Label.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/Meanwhile.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/SavedTable.h"

using namespace Quelt::Creator;

namespace {

struct Player {
  OwnSpace space;
  Stage& stage = space.stage;

  explicit Player(const TP& level = OwnSpace::Texts(1)) : space(level) {}

  bool Until(const std::function<bool()>& holds, double seconds = 30) { return space.Until(holds, seconds); }

  void EnterOpen() {  // with the trainer in the middle
    space.service.Stock();
    UserData::Instance->tutorialPc = 1;  // nobody shows them around
    ASSERT_TRUE(space.Enter());
    ASSERT_TRUE(Until([] { return PlayerMovement::Instance(); }));
    PlayerMovement::Instance()->changeMyPosition({0, 0, 0});
  }
  // An empty room of eight by six metres, in whose middle the trainer stands.
  void Enter() {
    EnterOpen();
    constexpr float Long = 8, Wide = 6, High = 3, Thick = 0.2f;
    PutWall({0, High / 2, (Wide + Thick) / 2}, {Long, High, Thick});
    PutWall({0, High / 2, -(Wide + Thick) / 2}, {Long, High, Thick});
    PutWall({(Long + Thick) / 2, High / 2, 0}, {Thick, High, Wide});
    PutWall({-(Long + Thick) / 2, High / 2, 0}, {Thick, High, Wide});
    ASSERT_TRUE(Until([] {
      return !FreeFloor::OpenBetween({}, {9, 0, 0}) && !FreeFloor::OpenBetween({}, {-9, 0, 0}) &&
             !FreeFloor::OpenBetween({}, {0, 0, 9}) && !FreeFloor::OpenBetween({}, {0, 0, -9});
    }));
    PlayerMovement::Instance()->changeMyPosition({0, 0, 0});
    SpawnManager::Instance->spawnPosition.position = {2, 0, 2};  // others come in there
    stage.Run(0.5);
  }
  void PutWall(Vector3 place, Vector3 size) {
    const auto tile = std::ranges::find(ToolsGenerator::Instance->ObjectsInSpawnlist, "Cube", &ToolBoxBTN::name);
    auto record = TileSpawner::NewRecord(*tile, {place, {}, size});
    record->isTrigger = false;
    auto placing = SceneMaker::Instance->PlaceNew(std::move(record));
    ASSERT_TRUE(Until([&] { return placing.Done(); }));
  }

  void Make(const std::string& id) {
    leads = ActivityPlan::Read(id).contains("brief");
    QueltRecipes::Open();
    stage.Run(0.4);
    stage.Click("Idea_" + id);
    Node& window = stage.Find("QueltRecipesUI");
    ASSERT_TRUE(Until([&] { return window.Find("common.done"); }, 60));
    ASSERT_TRUE(window.Find("check.go")) << "it failed";
    EXPECT_EQ(Words().find("tight"), std::string::npos) << "there is room for all of it";
    QueltRecipes::Close();
    stage.Run(1);
  }

  std::string Words() {  // all that one reads now
    std::string all;
    for (const Label* label : Labels()) all += label->text() + " | ";
    return all;
  }
  std::vector<Label*> Labels() {
    std::vector<Label*> all;
    std::vector<Scene*> scenes = Scenes::All();
    scenes.push_back(&Scenes::Kept());
    for (Scene* scene : scenes) {
      for (Label* label : scene->top().AllBelow<Label>(false)) {
        if (label->enabled() && !label->text().empty()) all.push_back(label);
      }
    }
    return all;
  }

  // ---- what a player does
  bool sawFilm = false, leads = false, lost = false;
  void Try() {
    QueltViewer::Camera()->node().SetRotation(Quaternion::Euler({50, 0, 0}));  // who edits looks down at their work
    QueltSceneCheck::Try();
    EXPECT_TRUE(Until([] { return !EditMode::IsOn(); }));
    EXPECT_LT(std::abs(CameraOrbit::Current()->yDeg), 20) << "people who come look ahead";
    sawFilm = false;
    const auto watch = [&] {
      sawFilm |= !CutscenePlayer::Watching().empty();
      return false;
    };
    Until(watch, 3);
    if (!std::exchange(leads, false)) {  // who does is told how, once
      EXPECT_FALSE(QueltBriefingCard::IsOpen());
      return;
    }
    EXPECT_TRUE(Until([&] { return !watch() && QueltBriefingCard::IsOpen(); }, 30));
    stage.Run(0.5);
    stage.Click("players.briefing.start");
    stage.Run(0.5);
  }
  static RuntimeMadeObject& Thing(std::string_view name) {
    for (RuntimeMadeObject* thing : *RuntimeMadeObject::All) {
      if (thing->myName == name) return *thing;
    }
    Expect(false, "There is no " + std::string(name));
    return *RuntimeMadeObject::All->front();
  }
  static Vector3 Feet() { return PlayerMovement::Instance()->node().position(); }
  // Straight on, with the key held, and around what stands in the way.
  bool Walk(Vector3 to, float near = 0.5f) {
    const auto away = [&] { return std::hypot(to.x - Feet().x, to.z - Feet().z); };
    Vector3 last = Feet();
    float turn = 0;
    stage.Hold(Key::W);
    int frames = 0;
    const bool there = Until(
        [&] {
          if (++frames % 40 == 0) {
            turn = Distance(Feet(), last) < 0.3f ? (frames % 80 ? 70.0f : -70.0f) : 0;
            last = Feet();
          }
          if (CameraOrbit* view = CameraOrbit::Current())
            view->xDeg = std::atan2(to.x - Feet().x, to.z - Feet().z) * ToDegrees + turn;
          return away() < near;
        },
        8);
    stage.Hold(Key::W, false);
    stage.Run(0.5);
    if (there || !PlayerMovement::MayWalk()) return true;  // what opens there holds them
    // Somebody would find the way around what stands there.
    lost = true;
    if (const auto beside = FreeFloor::Near(to)) PlayerMovement::Instance()->changeMyPosition(*beside);
    stage.Run(1);
    return away() < near + 0.3f;
  }
  bool Walk(std::string_view name, float near = 0.5f) { return Walk(Thing(name).node().position(), near); }
  void Choose(std::string_view words) {
    const auto find = [&]() -> Label* {
      for (Label* label : Labels()) {
        if (label->text().find(words) != std::string::npos && label->node().Above<Button>()) return label;
      }
      return nullptr;
    };
    ASSERT_TRUE(Until(find, 20)) << words << " isn't among: " << Words();
    stage.Run(0.3);
    stage.Click(find()->node().Above<Button>()->node());
    stage.Run(0.3);
  }
  // Cards that came by themselves, the upper one first.
  void CloseAll() {
    stage.Run(0.7);
    const auto plays = [] { return QueltQuizzes::Playing() && !QueltQuizzes::Playing()->Over(); };
    for (int i = 0; i < 6 && !PlayerMovement::MayWalk() && !plays(); ++i) {
      stage.Press(Key::Escape);
      stage.Run(0.7);
    }
  }
  void AnswerQuiz(const std::string& activity) {
    Answer(activity, true);
    CloseAll();
  }
  void Answer(const std::string& activity, bool rightly) {
    std::set<std::string> right;
    const Json plan = ActivityPlan::Read(activity);
    for (const Json& item : plan["quizzes"]["x_quiz"]["items"]) {
      for (const Json& choice : item["data"]["choices"]) {
        if (FlagOf(choice, "right")) right.insert(choice["text"]["en"]);
      }
    }
    const auto playing = [] { return QueltQuizzes::Playing() && !QueltQuizzes::Playing()->Over(); };
    ASSERT_TRUE(Until(playing)) << Words();
    for (int asked = 0; playing() && asked < 10; ++asked) {
      stage.Run(0.5);
      for (int i = 0; i < 4; ++i) {
        const std::string name = "Answer_" + std::to_string(i);
        const Node* answer = stage.Has(name) ? &stage.Shown(name) : nullptr;
        if (!answer) break;
        const auto labels = answer->AllBelow<Label>(false);
        if (std::ranges::any_of(labels, [&](const Label* label) { return right.contains(label->text()); }) != rightly)
          continue;
        stage.Click(name);
        break;
      }
      stage.Run(0.5);
      stage.Press(Key::Enter);
      stage.Run(0.5);
    }
  }
};

// What is played, and what it brings. The activity's own plan says which answers are right.
struct ReadyActivity {
  const char* id;
  void (*play)(Player& player);
  const char* score = "points";  // none: people see no points
  float start = 0, end = 0;
};

void EnterField(Player& player) {
  const RuntimeMadeObject& field = *QueltRecords::All("zone").front();
  player.Walk(field.node().position());  // what opens there may hold them at its edge
}

int Times(const std::string& words, std::string_view what) {
  int times = 0;
  for (size_t at = words.find(what); at != words.npos; at = words.find(what, at + 1)) ++times;
  return times;
}

// What the trainer saves of this session, once all of it has arrived. Tries of one activity are one session.
std::string TableWith(Player& player, SessionExport::Kind kind, std::string_view what, int times) {
  const std::string session = QueltSessions::Current();
  std::string table;
  for (int tries = 0; tries < 20 && Times(table, what) < times; ++tries) {
    player.stage.Run(1);
    const auto written = SessionExport::Table({.id = session, .setup = QueltScore::Setup()}, kind);
    EXPECT_TRUE(player.Until([&] { return written.Done(); }));
    table = written.Result().text();
  }
  return table;
}

void QuizInArea(Player& player) {
  EnterField(player);
  player.AnswerQuiz("quizZone");
  const std::string answers = TableWith(player, SessionExport::Answers, "\n", 6),
                    events = TableWith(player, SessionExport::Events, "score,change", 5);
  const size_t given = SavedTable(answers).rows.size() - 1;
  EXPECT_GE(given, 5u);
  for (const std::string& table : {answers, events})
    EXPECT_EQ(SavedTable(table).Sum("Points"), static_cast<double>(given) * 10) << "ten points an answer\n" << table;
  const int finished = QueltQuizzes::TimesFinished((*QueltQuizzes::Mine().begin()).id);
  player.Walk(PlayerMovement::Instance()->node().position() + Vector3{0, 0, -2});
  EnterField(player);
  player.stage.Run(3);
  EXPECT_FALSE(QueltQuizzes::Playing()) << "what somebody has passed doesn't open again";
  EXPECT_EQ(QueltQuizzes::TimesFinished((*QueltQuizzes::Mine().begin()).id), finished);
}

// Whatever card opens by itself is read and closed.
void Go(Player& player, std::string_view to, std::string_view reads = {}, float near = 1) {
  const auto open = [&] { return player.Words().find(reads) != std::string::npos; };
  if (reads.empty()) {
    EXPECT_TRUE(player.Walk(to, near)) << to;
    return;
  }
  player.Walk(to, 0.9f);  // the card may open before, and hold them
  EXPECT_TRUE(player.Until(open, 15)) << reads << " isn't among: " << player.Words();
  player.stage.Run(2);
  EXPECT_TRUE(InfoCard::IsOpen()) << "there is time to read: " << reads;
  player.CloseAll();
}

void Visit(Player& player) {
  Go(player, "First-aid box", "Plasters, bandages");
  Go(player, "Meeting point", "Here everybody is counted");
}

void WatchFilm(Player& player) {
  EXPECT_TRUE(player.sawFilm);
  EXPECT_TRUE(player.Until([] { return CutscenePlayer::Watching().empty(); }));
}

void Story(Player& player) {
  WatchFilm(player);
  Go(player, "A sheet of paper");
  player.stage.Press(Key::E);
  EXPECT_TRUE(player.Until([&] { return player.Words().find("Forty-two") != std::string::npos; }, 15))
      << player.Words();
  player.stage.Press(Key::Escape);
}

void Lesson(Player& player) {
  const Vector3 button = Player::Thing("Start the quiz").node().position();
  const Vector3 board = Player::Thing("Whiteboard on wheels").node().position();
  player.Walk(button + (board - button).Unit() * 0.9f, 0.4f);
  Go(player, "Start the quiz", {}, 0.7f);
  EXPECT_TRUE(player.Until([&] { return QueltInteractable::Focused(); }, 10));
  player.stage.Run(0.5);
  player.stage.Press(Key::E);
  player.AnswerQuiz("classroom");
  EXPECT_TRUE(player.Until([&] { return player.Words().find("Tell the person") != std::string::npos; }, 15))
      << player.Words();
}

void Tour(Player& player) {
  WatchFilm(player);
  Go(player, "Begin at the globe");
  Go(player, "Walk on to today", "The last big dinosaurs");
}

void Teams(Player& player) {
  for (const char* place : {"Find the abacus", "Find the dice", "Find the water molecule"}) Go(player, place);
  EXPECT_FALSE(player.lost) << "no sign stands in the way";
  EnterField(player);
  player.AnswerQuiz("teams");
}

void Escape(Player& player) {
  EnterField(player);
  player.stage.Run(2);
  EXPECT_FALSE(QueltQuizzes::Playing()) << "first comes the letter";
  Go(player, "Yellow chest");
  player.stage.Press(Key::E);
  player.stage.Run(1);
  const QueltControl* chest = QueltControl::Get("Yellow chest");
  EXPECT_EQ(chest->State(), "Closed") << "only the riddle opens it, also for a trainer";
  player.Walk("Letter", 0.9f);
  EXPECT_TRUE(player.Until(&InfoCard::IsOpen, 15));
  player.stage.Press(Key::E);  // whoever wanted to open it themselves
  player.stage.Run(1);
  EXPECT_NE(player.Words().find("Only one of them is true"), std::string::npos);
  player.CloseAll();
  EnterField(player);
  player.AnswerQuiz("escape");
  player.stage.Run(2);
  EXPECT_EQ(QueltQuizzes::TimesFinished((*QueltQuizzes::Mine().begin()).id), 1) << "the riddle comes once";
  EXPECT_TRUE(player.Until([&] { return chest->State() == "Open"; }, 10));
  Go(player, "Get out", {}, 0.6f);
}

void Safety(Player& player) {
  Go(player, "A cable across the way", "Trips and slips");
  Go(player, "A blocked extinguisher", "A fire is small");
  Go(player, "A wet floor", "Stay there");
  EnterField(player);
  player.Answer("safety", false);
  player.Choose("Try again");  // the last attempt counts
  player.AnswerQuiz("safety");
}

void FillShelf(Player& player) {
  Go(player, "Go to the shelf");
  for (const char* goods : {"Torch", "Batteries", "Apple"}) {
    Go(player, goods);
    player.stage.Press(Key::E);
    player.stage.Run(1);
    Go(player, "Shelf");
    player.stage.Press(Key::E);
    player.stage.Run(1);
  }
}

void Shop(Player& player) {
  FillShelf(player);
  EnterField(player);
  for (const char* reply : {"Apples keep", "What do you want", "Then a torch, and", "Ten euros"}) player.Choose(reply);
}

class ReadyActivities : public testing::TestWithParam<ReadyActivity> {};

TEST_P(ReadyActivities, ArePlayedToTheirEndAsTheyStand) {
  const ReadyActivity& activity = GetParam();
  Player player;
  player.Enter();
  player.Make(activity.id);
  if (HasFatalFailure()) return;
  for (const char* time : {"the first time", "the second time"}) {
    SCOPED_TRACE(time);
    player.Try();
    EXPECT_LT(Distance(Player::Feet(), QueltSceneCheck::Start()->place), 0.5f) << "before it, not at the entrance";
    const auto score = [&] {
      const std::vector<ScoreDef>& scores = QueltScore::Setup().scores;
      const auto team = std::ranges::find(scores, "team", &ScoreDef::scope);
      return !activity.score ? 0 : QueltScore::Get(team == scores.end() ? activity.score : team->id);
    };
    EXPECT_TRUE(player.Until([&] { return score() == activity.start; }, 10)) << score();
    if (!activity.score) EXPECT_TRUE(!ScoreHud::Live() && QueltScore::Setup().scores.empty());
    for (const QueltObjectives* list : QueltObjectives::Present())
      EXPECT_TRUE(player.Until([&] { return list->Progress().Started() && !list->Progress().finished; }));
    activity.play(player);
    for (const QueltObjectives* list : QueltObjectives::Present())
      EXPECT_TRUE(player.Until([&] { return list->Progress().finished > 0; })) << player.Words();
    EXPECT_TRUE(player.Until([&] { return score() == activity.end; })) << score();
    QueltSceneCheck::BackToEditing();
    player.stage.Run(3);
    if (HasFailure()) return;
  }
}

// A session ends while the customer still speaks. That talk is over, and the next group has a customer of its own.
TEST(ReadyShop, HasACustomerForEachGroup) {
  Player player;
  player.Enter();
  player.Make("shop");
  player.Try();
  FillShelf(player);
  EnterField(player);
  player.Choose("What do you want");
  QueltSceneCheck::BackToEditing();
  player.stage.Run(1);
  player.Try();
  Shop(player);
  EXPECT_TRUE(player.Until([] { return QueltObjectives::Present().front()->Progress().finished > 0; }));
  EXPECT_TRUE(player.Until([] { return QueltScore::Get(QueltScore::Setup().scores.back().id) == 110; }))
      << "the talk that was broken off has sold nothing: " << QueltScore::Get(QueltScore::Setup().scores.back().id);
}

// Somebody who comes to a trainer's activity.
struct Learner {
  Player& player;
  Own<Stroller> noa = Make<Stroller>("Noa", 1);

  explicit Learner(Player& trainer) : player(trainer) {
    player.space.service.letsOnlyPlay = true;
    noa->Follow(Multiplayer::Client());
    EXPECT_TRUE(Until([] {
      const auto people = QueltCreatorNet::EveryoneNow();
      return QueltPlayers::IsHost() && people.size() == 2 && std::ranges::count_if(people, &QueltPlayers::IsHost) == 1;
    }));
  }
  bool Until(const std::function<bool()>& holds, double seconds = 30) {
    return Meanwhile(player, [&] { noa->Pump(); }, holds, seconds);
  }
};

// Whoever leads a class stays where they are when the next session begins. Here a barrier would close before them.
TEST(ReadyEscape, ShutsNoTrainerIn) {
  Player player;
  player.Enter();
  player.Make("escape");
  player.Try();
  Learner learner(player);
  PlayerMovement::Instance()->changeMyPosition(Player::Thing("Get out").node().position());
  QueltScore::EndSession(true);
  EXPECT_TRUE(learner.Until([] { return Distance(Player::Feet(), QueltSceneCheck::Start()->place) < 0.5f; }));
}

// What they stand beside is no find: they have gone nowhere yet.
TEST(ReadySafety, LetsNobodyFindWhatTheyStoodBesideBefore) {
  Player player;
  player.Enter();
  player.Make("safety");
  player.Try();
  Learner learner(player);
  const QueltObjectives& list = *QueltObjectives::Present().front();
  const auto toFind = [&] { return list.Progress().Started() ? list.View().open.size() : 0; };
  const Vector3 hazard = Player::Thing("A wet floor").node().position();
  PlayerMovement::Instance()->changeMyPosition(hazard);
  ASSERT_TRUE(learner.Until([&] { return toFind() == 3; }));
  QueltScore::EndSession(true);
  ASSERT_TRUE(learner.Until([&] { return toFind() == 4; }));
  EXPECT_FALSE(learner.Until([&] { return toFind() != 4; }, 3));
  player.CloseAll();
  PlayerMovement::Instance()->changeMyPosition(QueltSceneCheck::Start()->place);
  learner.Until([] { return false; }, 1);
  PlayerMovement::Instance()->changeMyPosition(hazard);
  EXPECT_TRUE(learner.Until([&] { return toFind() == 3; }));
}

TEST(ReadyEscape, KeepsItsRiddleForWhoeverComesLate) {
  Player player;
  player.Enter();
  player.Make("escape");
  player.Try();
  Escape(player);
  const QueltControl* chest = QueltControl::Get("Yellow chest");
  player.Walk("Yellow chest", 1.2f);
  const auto offered = [&] {
    const QueltInteractable* nearest = QueltInteractable::Focused();
    return nearest && &nearest->node() == &chest->node();
  };
  EXPECT_FALSE(player.Until(offered, 1)) << "it is open";
  Learner learner(player);
  for (const RoomPlayer* one : QueltCreatorNet::EveryoneNow())
    EXPECT_EQ(chest->StateFor(one), one == QueltCreatorNet::Me() ? "Open" : "Closed");
  const std::string& barrier = QueltRecords::All("gate").front()->objectApiID;
  EXPECT_TRUE(GateState::IsOpenFor(barrier, QueltCreatorNet::Me(), false));
  EXPECT_FALSE(GateState::IsOpenForAll(barrier, false)) << "it goes with the chest";
}

// Others may have come meanwhile, to play with its maker.
TEST(ReadyEscape, BeginsOnceItsMakerStopsEditing) {
  Player player;
  player.Enter();
  player.Make("escape");
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  player.stage.Run(2);
  Escape(player);
}

// Its way out would have led into the water.
TEST(ReadyEscape, StandsBesideAPond) {
  Player player;
  player.EnterOpen();
  constexpr Vector3 Pond{0, -0.46f, 9}, Size{12, 1, 7};
  player.PutWall(Pond, Size);
  RuntimeMadeObject& pond = *RuntimeMadeObject::All->back();
  pond.SetElementProps(R"({"surfaced":true,"surface":"water"})");
  const auto isThere = [&] {  // its shape comes after it
    const std::optional<Vector3> surface = FreeFloor::At({Pond.x, 0, Pond.z});
    return pond.Props().surfaced && surface && surface->y > 0.02f;
  };
  ASSERT_TRUE(player.Until(isThere));
  player.Make("escape");
  for (const RuntimeMadeObject* thing : *RuntimeMadeObject::All) {
    const Vector3 from = thing->node().position() - Pond;
    if (thing != &pond) EXPECT_FALSE(std::abs(from.x) < Size.x / 2 && std::abs(from.z) < Size.z / 2) << thing->myName;
  }
}

// In here it would be cramped. Out there is room enough to get in.
TEST(ReadyEscape, HasRoomBehindItsBarrierThoughItStandsBesideASmallRoom) {
  Player player;
  player.EnterOpen();
  constexpr float Long = 5, Wide = 4, High = 3, Thick = 0.2f;
  for (const float side : {-0.5f, 0.5f}) {
    player.PutWall({0, High / 2, side * (Wide + Thick)}, {Long, High, Thick});
    player.PutWall({side * (Long + Thick), High / 2, 0}, {Thick, High, Wide});
  }
  player.PutWall({0, High + Thick / 2, 0}, {Long, Thick, Wide});
  ASSERT_TRUE(player.Until([] { return FreeFloor::UnderRoof({}) && !FreeFloor::OpenBetween({}, {9, 0, 0}); }));
  player.Make("escape");
  const Vector3 barrier = QueltRecords::All("gate").front()->node().position();
  EXPECT_GT(Distance(Player::Thing("Get out").node().position(), barrier), 1.4f);
}

// There is a lawn outside, but whoever furnishes a room wants it there.
TEST(ReadyEscape, StaysInAFurnishedRoom) {
  Player player;
  player.Enter();
  constexpr float Long = 8, Wide = 6;
  player.PutWall({0, 3.1f, 0}, {Long, 0.2f, Wide});
  for (const Vector3 table : {Vector3{-3.3f, 0.4f, -2.4f}, {3.3f, 0.4f, 2.4f}}) player.PutWall(table, {1, 0.8f, 0.8f});
  ASSERT_TRUE(player.Until([] { return FreeFloor::UnderRoof({}); }));
  player.Make("escape");
  for (const RuntimeMadeObject* thing : *RuntimeMadeObject::All) {
    const Vector3 place = thing->node().position();
    if (place.y > -100)
      EXPECT_TRUE(std::abs(place.x) < Long / 2 + 0.2f && std::abs(place.z) < Wide / 2 + 0.2f) << thing->myName;
  }
}

// Each time, people come in at another of its places, picked by chance.
struct ReadyEscapeInTheStudio : testing::TestWithParam<size_t> {};

TEST_P(ReadyEscapeInTheStudio, StaysInsideAndShutsInNobodyWhoComesIn) {
  TP studio;
  studio.environnementUnity.identifier = "studio";
  studio.environnementUnity.scaleX = studio.environnementUnity.scaleY = studio.environnementUnity.scaleZ = "1";
  Player player(studio);
  player.space.service.Stock();
  UserData::Instance->tutorialPc = 1;
  ASSERT_TRUE(player.space.Enter());
  ASSERT_TRUE(player.Until([] { return PlayerMovement::Instance() && SpawnManager::Instance.Get(); }));
  SpawnManager& entrance = *SpawnManager::Instance;
  ASSERT_GT(entrance.spawnPositions.size(), GetParam());
  entrance.spawnPosition = entrance.spawnPositions[GetParam()];
  PlayerMovement::Stand(entrance.spawnPosition.position, entrance.spawnPosition.heading);
  player.stage.Run(0.5);
  player.Make("escape");
  for (const RuntimeMadeObject* thing : *RuntimeMadeObject::All) {
    const Vector3 at = thing->node().position();
    if (at.y > -100) EXPECT_TRUE(std::abs(at.x) < 6 && std::abs(at.z) < 4.6f) << thing->myName << " is outside";
  }
  player.Try();
  player.stage.Run(1);
  const Vector3 start = QueltSceneCheck::Start()->place;
  for (const SpawnManager::Place& place : entrance.spawnPositions) {
    EXPECT_TRUE(FreeFloor::At(place.position))
        << "something stands at " << place.position.x << ", " << place.position.z;
    EXPECT_TRUE(RoomFloor(place.position).Reaches({&start, 1}))
        << "shut in at " << place.position.x << ", " << place.position.z;
  }
}

INSTANTIATE_TEST_SUITE_P(From, ReadyEscapeInTheStudio, testing::Values(0, 4));

TEST(ReadyStory, BeginsAnewOnceOneHasReadHowTheLastSessionWent) {
  Player player;
  player.Enter();
  player.Make("story");
  player.Try();
  WatchFilm(player);
  QueltScore::EndSession(true);
  ASSERT_TRUE(player.Until(&ScoreResults::IsOpen));
  player.stage.Run(5);
  EXPECT_TRUE(ScoreResults::IsOpen() && CutscenePlayer::Watching().empty());
  player.stage.Click("QueltResults/Card/Footer/score.results.back");
  EXPECT_TRUE(player.Until([] { return !CutscenePlayer::Watching().empty(); }));
}

// Its maker has tried it, and edits on. Then somebody comes, and both play.
TEST(ReadyStory, BeginsWithItsFilmAlsoWhenSomebodyElseIsThere) {
  Player player;
  player.Enter();
  player.Make("story");
  player.Try();
  QueltSceneCheck::BackToEditing();
  player.stage.Run(4);
  const auto greets = [] { return PageManager::Instance->GetPageByName("A sheet of paper")->IsExecuting; };
  ASSERT_FALSE(greets());
  Learner learner(player);
  EXPECT_TRUE(learner.Until(greets, 10)) << "whoever comes sees it, too";
  QueltSceneCheck::Try();
  EXPECT_TRUE(learner.Until([] { return !CutscenePlayer::Watching().empty(); }, 10));
}

// People who come in see what belongs to the one beside the other, not behind it.
TEST(ReadyLesson, StandsBesideAnEarlierActivity) {
  Player player;
  player.EnterOpen();
  const auto signs = [] {
    std::vector<Vector3> places;
    for (const char* kind : {"screen", "control"}) {
      for (const RuntimeMadeObject* sign : QueltRecords::All(kind)) {
        const Vector3 place = sign->node().position();
        places.push_back({place.x, 0, place.z});
      }
    }
    return places;
  };
  player.Make("quizZone");
  const std::vector<Vector3> earlier = signs();
  ASSERT_EQ(earlier.size(), 2u);
  player.Make("classroom");
  const Vector3 entrance = SpawnManager::Instance->spawnPosition.position, door{entrance.x, 0, entrance.z};
  const auto hides = [&](Vector3 sign, Vector3 other) {
    const Vector3 way = other - door;
    const float share = Dot(sign - door, way) / Dot(way, way);
    return share > 0 && share < 1 && Distance(door + way * share, sign) < 0.5f;
  };
  for (const Vector3 place : signs()) {
    if (std::ranges::count(earlier, place)) continue;
    for (const Vector3 sign : earlier)
      EXPECT_FALSE(hides(sign, place) || hides(place, sign)) << place.x << ", " << place.z;
  }
}

TEST(ReadyLesson, IsAsItWasMadeForWhoeverEditsItAgain) {
  Player player;
  player.Enter();
  player.Make("classroom");
  player.Try();
  Lesson(player);
  QueltEditPresenter::Ensure().Session().SetEditing(true);
  EXPECT_TRUE(player.Until([&] { return player.Words().find("Five questions") != std::string::npos; }));
  EXPECT_EQ(player.Words().find("Tell the person"), std::string::npos);
}

// The words of its narrator are no thing in the space: there, one would find nothing.
TEST(ReadyStory, LeadsFromTheCheckToItsWords) {
  Player player;
  player.Enter();
  player.Make("story");
  QueltSceneCheck::Open();
  player.stage.Run(0.5);
  player.stage.Click("Problem/check.go");
  EXPECT_TRUE(player.Until(&PresentPanel::IsShown));
  EXPECT_GT(QueltViewer::Camera()->node().position().y, 0);
}

// Whoever came into the middle of it would have found something before looking for it.
TEST(ReadySafety, StandsClearOfWherePeopleComeIn) {
  OwnSpace space{OwnSpace::Texts(1)};
  ASSERT_TRUE(space.Enter());
  ASSERT_TRUE(space.Until([] { return SpawnManager::Instance.Get() && PlayerMovement::Instance(); }));
  const Vector3 door = SpawnManager::Instance->spawnPosition.position;
  const ActivityFloor::Spot thing{.at = {0, 5}, .room = {1, 1}};
  const ActivityFloor floor({.place = door - Forward * 5, .heading = 0}, {&thing, 1});
  EXPECT_GT(Distance(floor.PlaceOf(thing), door), 1.5f);
}

// A maker has tried it, leaves the editing, and goes the way with those who came.
TEST(ReadyTour, GoesOnWhenItsMakerStopsEditing) {
  Player player;
  player.Enter();
  player.Make("tour");
  player.Try();
  QueltSceneCheck::BackToEditing();
  player.stage.Run(4);
  EXPECT_TRUE(CutscenePlayer::Watching().empty()) << "nobody wants to see the film who edits alone";
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  player.stage.Run(1);
  player.CloseAll();
  Go(player, "Begin at the globe");
  Go(player, "Walk on to today", "The last big dinosaurs");
}

INSTANTIATE_TEST_SUITE_P(
    Each, ReadyActivities,
    testing::Values(ReadyActivity{"quizZone", &QuizInArea, "points", 0, 50}, ReadyActivity{"visit", &Visit, nullptr},
                    ReadyActivity{"story", &Story, nullptr}, ReadyActivity{"classroom", &Lesson, "points", 0, 50},
                    ReadyActivity{"tour", &Tour, nullptr}, ReadyActivity{"teams", &Teams, "team", 0, 100},
                    ReadyActivity{"escape", &Escape, nullptr}, ReadyActivity{"safety", &Safety, "points", 0, 100},
                    ReadyActivity{"shop", &Shop, "money", 100, 110}),
    [](const auto& one) { return std::string(one.param.id); });

}  // namespace
