/*
 * Plays whole activities as a person would, with keys, pointer and the words on screen, and
 * gathers what goes wrong as text instead of stopping. Begin reads the plan, clears away the cards
 * at the start and waits for calm; Play then runs the method for that activity and waits until the
 * tasks are finished. The steps build on Walk, which steers the view along the route, and on Until
 * and Wait, which let frames pass and note films. The plan gives the right answers and the French
 * words, and `played_` tells one session from the next.
 */
#include "tests/support/app/ActivityPlayer.h"

#include <set>

#include "app/activity/cards/InfoCard.h"
#include "app/activity/characters/QueltNavMesh.h"
#include "app/activity/controls/QueltControl.h"
#include "app/activity/ideas/ActivityPlan.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/present/CutscenePlayer.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/QuizHost.h"
#include "app/activity/results/ScoreResults.h"
#include "app/activity/roles/QueltBriefingCard.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/activity/scoring/ScoreDesk.h"
#include "app/activity/zones/QueltZonePresence.h"
#include "app/interface/focus/ScreenBusy.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/panels/CreatorModal.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/FreeFloor.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/interface/graphics/Label.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"

using namespace Quelt::Creator;

namespace {

// Gathers the labels of all scenes and of the kept one, leaving out those that are disabled or
// empty. The pointers belong to the scenes, so ask again once frames have passed.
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

// Play stores this when an activity has been played, and Begin waits until it differs.
std::string SessionNow() { return std::string(QueltCreatorNet::Info(QueltCreatorNet::Me(), ScoreDesk::StartKey)); }

bool IsAlone() { return QueltCreatorNet::EveryoneNow().size() < 2; }

// The French words that a plan has for these English ones.
std::string FrenchIn(const Json& plan, std::string_view english) {
  // Part of the English is enough, and the whole French text beside it comes back. Where that is
  // empty, the search goes on through the parts, depth first.
  if (TextOf(plan, "en").find(english) != std::string::npos) return TextOf(plan, "fr");
  for (const Json& part : plan.is_structured() ? plan : Json::array()) {
    if (std::string found = FrenchIn(part, english); !found.empty()) return found;
  }
  return {};
}

// An attempt that is over counts as none, even while QueltQuizzes still hands it out. Waiting for
// `!Quiz()` therefore means waiting for the end of the quiz.
const QuizAttempt* Quiz() {
  const QuizAttempt* playing = QueltQuizzes::Playing();
  return playing && !playing->Over() ? playing : nullptr;
}

}  // namespace

// The play goes on after a mistake, so one run can report several, each with the line of the
// caller that `at` holds.
void ActivityPlayer::Check(bool holds, const std::string& words, std::source_location at) {
  if (!holds) wrong += "line " + std::to_string(at.line()) + ": " + words + "\n";
}

// Words that the plan doesn't have come back as they are, so callers can also pass text that is
// already in the language on screen.
std::string ActivityPlayer::Mine(std::string_view english) const {
  const std::string french = Quelt::UI::QueltLoc::Language() == "fr" ? FrenchIn(plan_, english) : "";
  return french.empty() ? std::string(english) : french;
}

std::string ActivityPlayer::Words() {
  std::string all;
  for (const Label* label : Labels()) all += label->text() + " | ";
  return all;
}

// ---- steps

RuntimeMadeObject& ActivityPlayer::Thing(std::string_view name) {
  for (RuntimeMadeObject* thing : *RuntimeMadeObject::All) {
    if (thing->myName == name) return *thing;
  }
  // A reference has to name something, so the mistake is noted and the first thing stands in.
  // There must be at least one.
  Expect(false, "There is no " + std::string(name));
  return *RuntimeMadeObject::All->front();
}

Vector3 ActivityPlayer::Feet() { return PlayerMovement::Instance()->node().position(); }

// Others play meanwhile, and decide what opens here. A film may be over soon.
void ActivityPlayer::Wait(double seconds) {
  for (const double end = Clock::RealTime() + seconds; Clock::RealTime() < end;) {
    stage.LiveFrame();
    // Only ever set here, not taken back: a film that begins and ends within one wait still counts
    // as seen. Begin resets it.
    sawFilm |= !CutscenePlayer::Watching().empty();
  }
}

bool ActivityPlayer::Until(const std::function<bool()>& holds, double seconds) {
  return visit_.Until(
      [&] {
        // Noted before the condition is asked, since Begin's condition reads `sawFilm` in the same
        // turn.
        sawFilm |= !CutscenePlayer::Watching().empty();
        return holds();
      },
      seconds);
}

// On the way there: where they have to go first.
Vector3 ActivityPlayer::NextStep(Vector3 to) {
  constexpr float Passed = 0.3f;  // metres
  // The exchange lets each player add its request for the mesh once, at the first walk.
  if (!std::exchange(knowsWays_, true)) QueltNavMesh::AskedFor->Add([] { return true; });
  const std::vector<Vector3> way = QueltNavMesh::Route(Feet(), to);
  // Bends within 0.3 m, measured flat, count as passed. With bends 0.2 m and 1.5 m away, the
  // second is next; with none left, or no route at all, it is the goal itself.
  const auto next =
      std::ranges::find_if(way, [](Vector3 bend) { return std::hypot(bend.x - Feet().x, bend.z - Feet().z) > Passed; });
  return next == way.end() ? to : *next;
}

// With the key held, until one is there or something opens.
bool ActivityPlayer::Walk(Vector3 to, float near) {
  constexpr double Longest = 15;  // seconds, for some metres
  const auto away = [&] { return std::hypot(to.x - Feet().x, to.z - Feet().z); };
  // Being held counts as an end too, because walking on is impossible then. What follows the loop
  // tells the two apart.
  const auto isThere = [&] { return away() < near || !PlayerMovement::MayWalk(); };
  if (!Until(&PlayerMovement::MayWalk, 5)) CloseAll();
  Vector3 last = Feet(), next = NextStep(to);
  float turn = 0;
  stage.Hold(Key::W);
  int frames = 0;
  const double end = Clock::RealTime() + Longest;
  Until([&] {
    if (++frames % 40 == 0) {
      // Every 40 frames, less than 0.3 m of progress means being stuck. The view then turns aside
      // by 70 degrees, to one side at frame 40 and to the other at 80, and straight again once 40
      // frames have brought them further.
      turn = Distance(Feet(), last) < 0.3f ? (frames % 80 ? 70.0f : -70.0f) : 0;
      last = Feet();
    }
    if (frames % 5 == 0) next = NextStep(to);
    // W walks where the view looks, so steering means turning the view. An angle of 0 looks along
    // z: a next step straight along x gives 90 degrees.
    if (CameraOrbit* view = CameraOrbit::Current())
      view->xDeg = std::atan2(next.x - Feet().x, next.z - Feet().z) * ToDegrees + turn;
    return isThere() || Clock::RealTime() > end;
  });
  // Taken before the key is released and time passes, as both may change by then. Held means
  // stopped by something while still further away than `near`.
  const bool there = isThere(), isHeld = away() >= near && there;
  stage.Hold(Key::W, false);
  Wait(0.5);
  // Some things hold people a moment before one sees them, or only for that moment.
  const auto shows = [] { return (*ScreenBusy::With)() || CreatorModal::AnyInPlay() || InfoCard::IsOpen(); };
  if (isHeld) Until([&] { return PlayerMovement::MayWalk() || shows(); }, 10);
  // Starts over, with a new time limit, after leaving another activity's quiz, or when they were
  // held for a moment and are free again without having arrived.
  if (LeaveOthersQuiz() || (isHeld && PlayerMovement::MayWalk())) return Walk(to, near);
  // Something that opened on the way and still holds them also gives true; callers check what it
  // is.
  if (there || !PlayerMovement::MayWalk()) return true;
  // Somebody would find the way around what stands there.
  lost = true;
  // `lost` keeps the fact that walking failed, even though they are then put on free floor near
  // the goal. That spot may lie beside it, hence the 0.3 m more below: with `near` at 0.9,
  // anything under 1.2 m will do.
  if (const auto beside = FreeFloor::Near(to)) PlayerMovement::Instance()->changeMyPosition(*beside);
  Wait(1);
  return away() < near + 0.3f;
}

// An earlier activity's field may lie in the way: its quiz opens for whoever crosses it.
bool ActivityPlayer::LeaveOthersQuiz() {
  // The title tells the quizzes apart, in the language on screen. No quiz, or the plan's own, is
  // nothing to leave.
  if (!Quiz() || Quiz()->def->title.Get() == Mine(TextOf(plan_["quizzes"]["x_quiz"]["title"], "en"))) return false;
  stage.Press(Key::Escape);
  Wait(0.5);
  // Escape alone doesn't end a quiz; it asks first.
  stage.Click("QueltPopup/Blocker/Panel/Buttons/ConfirmButton");
  const bool left = Until([] { return !Quiz(); }, 10);
  Check(left, "no way out of another quiz: " + Words());
  // False if it stayed open, so that Walk doesn't start over because of it.
  return left;
}

void ActivityPlayer::Go(std::string_view to, std::string_view reads, float near) {
  // Without words to read, arriving is all that counts. With them, the result of the walk is
  // ignored and the card decides.
  if (reads.empty()) return Check(Walk(to, near), "no way to " + std::string(to));
  Walk(to, 0.9f);  // the card may open before, and hold them
  const auto away = [&] { return std::to_string(Distance(Feet(), Thing(to).node().position())); };
  const auto isOpen = [&] { return InfoCard::IsOpen() && Reads(reads); };  // closed cards keep their words
  Check(Until(isOpen, 15), away() + " m: " + Mine(reads) + " isn't among: " + Words());
  Wait(2);
  // A card that closes by itself within two seconds would leave nobody time to read it.
  Check(InfoCard::IsOpen(), "no time to read: " + std::string(reads) + ", now: " + Words());
  CloseAll();
}

// In any order: on the way to one, they may pass another.
void ActivityPlayer::GoToAll(std::map<std::string_view, std::string_view> left) {
  while (!left.empty()) {
    const std::string to(left.begin()->first);
    Walk(to, 0.9f);
    Check(Until(&InfoCard::IsOpen, 15), "no card at " + to + ": " + Words());
    // Whichever card is open gets struck off, not the one they set out for. If the card of the wet
    // floor opens on the way to the extinguisher, the wet floor is done and the next turn heads
    // for the extinguisher again.
    const auto read = std::ranges::find_if(left, [&](const auto& one) { return Reads(one.second); });
    // Ends here, since nothing would be struck off and the loop might go on without end.
    if (read == left.end()) return Check(false, "another card at " + to + ": " + Words());
    Wait(2);
    Check(InfoCard::IsOpen(), "no time to read: " + std::string(read->second));
    CloseAll();
    left.erase(read);
  }
}

// Looks and points at it until its prompt is there and stays, and presses E.
void ActivityPlayer::Use(std::string_view name) {
  constexpr int Stays = 20;  // frames: while the view still turns, the pointer passes over other things
  const Node& thing = Thing(name).node();
  int offeredFor = 0;
  const auto isOffered = [&] {
    // The heading is measured from the feet, the tilt from the camera, which stands elsewhere.
    // Positive tilt looks down: a thing 1 m below the camera and 1 m away gives 45 degrees.
    const Vector3 way = thing.position() - Feet();
    const Vector3 sight = thing.position() - QueltViewer::Camera()->node().position();
    if (CameraOrbit* view = CameraOrbit::Current()) {
      view->xDeg = std::atan2(way.x, way.z) * ToDegrees;
      view->yDeg = std::atan2(-sight.y, std::hypot(sight.x, sight.z)) * ToDegrees;
    }
    const Vector3 seen = QueltViewer::Camera()->ToScreen(thing.position());
    // What lies behind the camera has no useful place on the screen, so the pointer waits until
    // the view has turned.
    if (seen.z > 0) stage.MoveMouse({seen.x, seen.y});
    const QueltInteractable* offered = QueltInteractable::Focused();
    // The prompt may belong to a part below the thing. One frame with another prompt, or none,
    // starts the count again; 21 in a row are needed.
    offeredFor = offered && offered->Target().IsBelow(thing) ? offeredFor + 1 : 0;
    return offeredFor > Stays;
  };
  const bool isThere = Until(isOffered);
  const QueltInteractable* offered = QueltInteractable::Focused();
  Check(isThere, std::string(name) + " isn't offered, but " + (offered ? offered->Target().name : "nothing"));
  stage.Press(Key::E);
}

// The newest one.
void ActivityPlayer::EnterField() {
  const auto& fields = QueltRecords::All("zone");
  // The newest is the one with the greatest name, compared as text. There must be a zone, as the
  // result is dereferenced at once.
  const RuntimeMadeObject* field = *std::ranges::max_element(fields, {}, &RuntimeMadeObject::myName);
  const Vector3 middle = field->node().position();
  if (QueltZonePresence::AmIn(QueltZone::Get(field->objectApiID))) {  // whoever stands there has to come in
    // More than 2 m from the middle, so that the walk afterwards crosses the edge again.
    if (const auto outside = FreeFloor::Near(middle, [&](Vector3 feet) { return Distance(feet, middle) > 2; }))
      Walk(*outside);
  }
  Walk(middle);  // what opens there may hold them at its edge
}

void ActivityPlayer::PressOn(Node& button) {
  DeviceManager::IsMobile() ? stage.Tap(stage.Reach(button)) : stage.Click(button);
}

void ActivityPlayer::Choose(std::string_view words) {
  const std::string mine = Mine(words);
  const auto find = [&]() -> Label* {
    for (Label* label : Labels()) {
      // The words alone aren't enough: the same text may stand on a card, where pressing does
      // nothing. Only a label with a button above it is taken.
      if (label->text().find(mine) != std::string::npos && label->node().Above<Button>()) return label;
    }
    return nullptr;
  };
  if (!Until(find, 20)) return Check(false, mine + " isn't among: " + Words());
  Wait(0.3);
  PressOn(find()->node().Above<Button>()->node());
  Wait(0.3);
}

// Cards that came by themselves, the upper one first.
void ActivityPlayer::CloseAll() {
  Wait(0.7);
  // Stops as soon as they may walk, and also at a quiz, where Escape would begin to leave it. Six
  // turns bound it if something refuses to close.
  for (int i = 0; i < 6 && !PlayerMovement::MayWalk() && !Quiz(); ++i) {
    stage.Press(Key::Escape);
    Wait(0.7);
  }
}

// The activity's own plan says which answers are right.
void ActivityPlayer::AnswerQuiz(bool rightly) {
  std::set<std::string> right;
  for (const Json& item : plan_["quizzes"]["x_quiz"]["items"]) {
    for (const Json& choice : item["data"]["choices"]) {
      // Both languages go in, so the labels can be compared whichever one is shown.
      if (FlagOf(choice, "right")) right.insert({TextOf(choice["text"], "en"), TextOf(choice["text"], "fr")});
    }
  }
  if (!Until(&Quiz, 120)) return Check(false, "no quiz begins: " + Words());  // somebody else may start it
  // In a live quiz others set the pace, so wait until it is asking. One that isn't live can be
  // answered at once, and one that has ended must not keep the loop waiting.
  const auto isMyTurn = [] { return !Quiz() || !Quiz()->Live() || Quiz()->Now() == QuizAttempt::Step::Asking; };
  for (int asked = 0; Until(isMyTurn, 60) && Quiz() && asked < 10; ++asked) {
    Wait(0.5);
    for (int i = 0; i < 4; ++i) {
      const std::string name = "Answer_" + std::to_string(i);
      const Node* answer = stage.Has(name) ? &stage.Shown(name) : nullptr;
      if (!answer) break;
      const auto labels = answer->AllBelow<Label>(false);
      // Skips answers that aren't of the wanted kind: with `rightly` false, a right one is passed
      // over and the first wrong one gets clicked.
      if (std::ranges::any_of(labels, [&](const Label* label) { return right.contains(label->text()); }) != rightly)
        continue;
      stage.Click(name);
      break;
    }
    Wait(0.5);
    stage.Press(Key::Enter);
    Wait(0.5);
  }
  Check(!Quiz(), "the quiz doesn't end");
  // After wrong answers the result stays open, because Safety goes on from there to try again.
  if (rightly) CloseAll();
}

// ---- from its beginning to its end

void ActivityPlayer::Begin(const std::string& activity) {
  plan_ = ActivityPlan::Read(activity);
  sawFilm = lost = false;
  // Searched for in the plan written out as text, so it is found however deep it stands.
  const bool hasFilm = WriteJson(plan_).find("present_cutscene") != std::string::npos;
  // Where people come in, nobody has found anything yet.
  const auto isNew = [](const QueltObjectives* list) {
    // Lists that aren't for this player don't hold up the beginning. The others must have started,
    // with nothing done yet.
    return !HasTasks(*list) || (list->Progress().Started() && list->Progress().done.empty());
  };
  // The first time, whoever hosts gets a briefing if the plan has one. Until it has opened, calm
  // doesn't count, or the play would begin and the card would come in between.
  bool isToldHow = !played_ && plan_.contains("brief") && QueltPlayers::IsHost();  // some seconds after the film
  int calm = 0;                                                                    // frames
  // True at once if nothing has been played. Otherwise the old session may still be running here,
  // and its finished tasks would be mistaken for the new one's.
  Check(Until([&] { return !played_ || SessionNow() != *played_; }), "no new session");
  bool isToldAgain = false;
  const auto begins = [&] {
    const bool reads = ScoreResults::IsOpen() || QueltBriefingCard::IsOpen();
    isToldAgain |= played_ && QueltBriefingCard::IsOpen();
    isToldHow &= !QueltBriefingCard::IsOpen();
    // Counts the frames in a row without card, film or old progress; a single one that isn't calm
    // sets it back to 0.
    calm = !reads && !isToldHow && CutscenePlayer::Watching().empty() &&
                   std::ranges::all_of(QueltObjectives::Present(), isNew) && (sawFilm || !hasFilm)
               ? calm + 1
               : 0;
    return reads || calm > 90;
  };
  // Ending with calm at 0 means that a card is open: it is clicked away and the wait begins anew,
  // for five cards at most.
  for (int cards = 0; cards < 5 && Until(begins, 40) && calm == 0; ++cards) {
    Wait(0.5);
    stage.Click(ScoreResults::IsOpen() ? "score.results.back" : "players.briefing.start");
    Wait(0.5);
  }
  Check(!isToldAgain, "what one's role does is told in each session");
  Check(calm > 0, "it doesn't begin; film seen: " + std::to_string(sawFilm) + ", " + Words());
}

void ActivityPlayer::Play(const std::string& activity) {
  plan_ = ActivityPlan::Read(activity);
  // The names are those of the activities; `at` throws for one that isn't here.
  static const std::map<std::string, void (ActivityPlayer::*)(), std::less<>> all{
      {"quizZone", &ActivityPlayer::QuizInArea}, {"visit", &ActivityPlayer::Visit},   {"story", &ActivityPlayer::Story},
      {"classroom", &ActivityPlayer::Lesson},    {"tour", &ActivityPlayer::Tour},     {"teams", &ActivityPlayer::Teams},
      {"escape", &ActivityPlayer::Escape},       {"safety", &ActivityPlayer::Safety}, {"shop", &ActivityPlayer::Shop}};
  (this->*all.at(activity))();
  const auto isDone = [](const QueltObjectives* list) { return !HasTasks(*list) || list->Progress().finished > 0; };
  // Noted before the last wait, so that Begin compares with the session that was played.
  played_ = SessionNow();
  Check(Until([&] { return std::ranges::all_of(QueltObjectives::Present(), isDone); }), "tasks are left: " + Words());
}

void ActivityPlayer::QuizInArea() {
  EnterField();
  AnswerQuiz();
  // They still stand in the field, so this leads them out and in again.
  EnterField();
  Wait(3);
  Check(!Quiz(), "what somebody has passed opens again");
}

void ActivityPlayer::Visit() {
  Go("First-aid box", "Plasters, bandages");
  Go("Meeting point", "Here everybody is counted");
}

void ActivityPlayer::Story() {
  Check(Until([] { return CutscenePlayer::Watching().empty(); }), "its film doesn't end");
  Go("A sheet of paper");
  Use("A sheet of paper");  // a chair stands close to it
  Check(Until([&] { return Reads("Each fold doubles it"); }, 15), "no card: " + Words());
  stage.Press(Key::Escape);
}

// Whoever teaches starts it from the board's side and leads it. Alone, they take it themselves.
void ActivityPlayer::Lesson() {
  const bool leads = QueltPlayers::IsHost();
  if (leads) {
    const Vector3 button = Thing("Start the quiz").node().position();
    const Vector3 board = Thing("Whiteboard on wheels").node().position();
    // A point 0.9 m from the button towards the board. With the button at 0 and the board 3 m
    // along x, it is x = 0.9, so the button is then reached from that side.
    Walk(button + (board - button).Unit() * 0.9f, 0.4f);
    Go("Start the quiz", {}, 0.7f);
    Use("Start the quiz");
  }
  // Alone, whoever hosts has nobody to lead and answers like a pupil.
  leads && !IsAlone() ? Lead() : AnswerQuiz();
  Check(Until([&] { return Reads("Tell the person"); }, 15), "no sign at the end: " + Words());
}

// Shows each answer once everybody has given theirs, and goes on.
void ActivityPlayer::Lead() {
  Check(Until(&QuizHost::IsOpen), "whoever leads has no buttons");
  // Empty once there is no run, which is how the loop and the last check notice the end.
  const auto phase = [] { return QueltQuizzes::Runs().empty() ? std::string() : QueltQuizzes::Runs().front().phase; };
  for (int step = 0; !phase().empty() && step < 20; ++step) {
    // Holds when the run has ended, has moved on from its question, or counts at least one answer.
    const auto isAnswered = [&] {
      const auto runs = QueltQuizzes::Runs();
      return runs.empty() || runs.front().phase != QuizRunState::Question ||
             IntOf(QuizRuns::CountsOf(runs.front().run, runs.front().Item()), "_n") > 0;
    };
    Check(Until(isAnswered, 120), "nobody answers");
    Wait(1);
    if (phase().empty()) break;
    const bool open = phase() == QuizRunState::Question;
    const Json& items = plan_["quizzes"]["x_quiz"]["items"];
    const auto isRead = [&](const Json& item) { return Reads(TextOf(item["feedback"]["right"], "en")); };
    // Once a question is closed, the feedback of one of the plan's items must be on screen for
    // whoever leads.
    Check(open || std::ranges::any_of(items, isRead), "no reason to read aloud: " + Words());
    for (const char* button : {"quiz.host.reveal", "quiz.host.board", "quiz.host.next", "quiz.host.finish"}) {
      // While a question is open, only its reveal button will do. Afterwards that one is left out,
      // and the first of the others that is shown gets clicked.
      if ((button == std::string("quiz.host.reveal")) != open || !stage.Has(button)) continue;
      stage.Click(button);
      break;
    }
    Wait(1);
  }
  Check(phase().empty(), "the quiz doesn't end for who leads it");
  CloseAll();
}

void ActivityPlayer::Tour() {
  Check(Until([] { return CutscenePlayer::Watching().empty(); }), "its film doesn't end");
  Go("Begin at the globe");
  Go("Walk on to today", "The last big dinosaurs");
}

// Whoever leads teams is in none.
bool ActivityPlayer::HasTasks(const QueltObjectives& list) {
  // False in one case only: a team's list, for the host, while others are there. Begin and Play
  // pass over such lists, as they would wait in vain for progress.
  return list.block().scope != ObjectiveBlock::Team || IsAlone() || !QueltPlayers::IsHost();
}

void ActivityPlayer::Teams() {
  if (!HasTasks(*QueltObjectives::Present().front())) return;
  for (const char* place : {"Find the abacus", "Find the dice", "Find the water molecule"}) Go(place);
  EnterField();
  AnswerQuiz();
}

void ActivityPlayer::Escape() {
  EnterField();
  Wait(2);
  // The order is part of the riddle: crossing the field before the letter has been read must open
  // nothing.
  Check(!Quiz(), "the riddle comes before the letter");
  Go("Yellow chest");
  stage.Press(Key::E);
  Wait(1);
  const QueltControl* chest = QueltControl::Get("Yellow chest");
  // Checked only when alone, as others playing along may have opened it by now.
  Check(!IsAlone() || chest->State() == "Closed", "only the riddle opens it, also for a trainer");
  Walk("Letter", 0.9f);
  Check(Until(&InfoCard::IsOpen, 15), "the letter doesn't open");
  stage.Press(Key::E);  // whoever wanted to open it themselves
  Wait(1);
  // Pressing E on a letter that opened by itself must not close it or bring up something else.
  Check(Reads("Only one of them is true"), "not the letter: " + Words());
  CloseAll();
  EnterField();
  AnswerQuiz();
  Wait(2);
  // They still stand where they answered, and what is solved must stay solved.
  Check(!Quiz(), "the riddle comes twice");
  Check(Until([&] { return chest->State() == "Open"; }, 10), "the chest stays closed");
  Go("Get out", {}, 0.6f);
}

void ActivityPlayer::Safety() {
  GoToAll({{"A cable across the way", "Trips and slips"},
           {"A blocked extinguisher", "A fire is small"},
           {"A wet floor", "Stay there"}});
  EnterField();
  // Fails on purpose, to reach the button for another attempt. The tasks can then only be finished
  // through the second one.
  AnswerQuiz(false);
  Choose(Quelt::UI::QueltLoc::Get("quiz.end.tryAgain"));  // the last attempt counts
  AnswerQuiz();
}

void ActivityPlayer::FillShelf() {
  Go("Go to the shelf");
  for (const char* goods : {"Torch", "Batteries", "Apple"}) {
    Go(goods);
    Use(goods);
    // One thing at a time: the hand must be full before going to the shelf and empty before the
    // next goods, or a later step would carry the wrong thing.
    Check(Until([] { return QueltBag::Hand(); }, 10), std::string(goods) + " isn't in the hand");
    Go("Shelf");
    Use("Shelf");
    Check(Until([] { return !QueltBag::Hand(); }, 10), std::string(goods) + " isn't on the shelf");
  }
}

void ActivityPlayer::Shop() {
  FillShelf();
  EnterField();
  // The replies follow the talk in order, since each one is offered only after the one before.
  // Choose waits for it to appear.
  for (const char* reply : {"Apples keep", "What do you want", "Then a torch, and", "Ten euros"}) Choose(reply);
}

float ActivityPlayer::Points(std::string_view score) {
  const std::vector<ScoreDef>& scores = QueltScore::Setup().scores;
  // The word may be a scope or an id. If a score has it as its scope, the first such score's id is
  // used; otherwise the word itself is taken as the id.
  const auto ofTeam = std::ranges::find(scores, score, &ScoreDef::scope);
  return QueltScore::Get(ofTeam == scores.end() ? score : ofTeam->id);
}
