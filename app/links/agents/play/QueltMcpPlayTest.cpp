/*
 * Plays a list of steps one at a time and gathers what came of each in a Json answer. Run begins
 * only if WhyNot has no objection, then sends each step through Try to Do, which picks the move by
 * its "do" word. The moves wait through Wait or Seconds. What they share is run_, filled by Guard
 * for as long as the steps last; WhyOver compares the present with it, so that leaving the room,
 * editing or a stop ends the run. State is added after each step and once more at the end.
 */
#include "app/links/agents/play/QueltMcpPlayTest.h"

#include "app/activity/cards/InfoCard.h"
#include "app/activity/dialogues/QueltDialogues.h"
#include "app/activity/documents/DocReader.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/QuizPlayer.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/backend/access/ScenePermissionService.h"
#include "app/blocks/language/ExecutableContext.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/network/Multiplayer.h"
#include "app/people/moving/PlayerMovement.h"
#include "base/Log.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

using namespace Quelt::Creator;

namespace Quelt::Mcp {

namespace {

std::string RoomName() {
  const JoinedRoom* room = Multiplayer::Client().room();
  // Also empty while the player's body is missing, so a room that still matches in WhyOver means
  // that PlayerMovement::Instance() is there too.
  return room && PlayerMovement::Instance() ? room->name : "";
}

Json TextOrNull(const std::string& text) { return text.empty() ? Json() : Json(text); }

}  // namespace

bool QueltMcpPlayTest::MayEdit() {
  return ScenePermissionService::Instance().canEditScene || ScenePermissionService::IsOwnerOrGlobalAdmin();
}

// ---- the steps, one after another

class QueltMcpPlayTest::Guard {
 public:
  explicit Guard(const How& how) { run_ = PlayThroughNow{.isOn = true, .room = RoomName(), .mayGoOn = how.mayGoOn}; }
  // Happens however Run is left, also by a thrown Cancelled, so a play-through can't stay marked
  // as running.
  ~Guard() { run_ = PlayThroughNow(); }
  Guard(const Guard&) = delete;
};

std::string QueltMcpPlayTest::WhyNot() {
  if (Running()) return "A play-through is already running.";
  if (RoomName().empty()) return "The scene is not open.";
  // Quizzes are played with their right answers, and the results count.
  if (!MayEdit()) return "Only someone who may edit the scene can have it played.";
  if (EditMode::IsOn())
    return "The person is editing the scene: objectives only count outside edit mode. "
           "Ask them to press Done first.";
  return "";
}

Task<Json> QueltMcpPlayTest::Run(Json steps, How how) {
  // Has to come before Guard, which makes Running() true. Nothing is awaited between the two, so
  // no second Run can begin in the gap.
  if (const std::string why = WhyNot(); !why.empty()) co_return Json{{"error", why}};
  Json answer{{"steps", Json::array()}};
  {
    const Guard running(how);
    size_t pictures = 0;
    // Steps that are no array give an empty list and the final state. Of more than 120, the rest
    // is left out.
    for (size_t i = 0; steps.is_array() && i < std::min(steps.size(), MostSteps); ++i) {
      const Json& step = steps[i];
      // Skipped without a report; i stays the index in the given list, so the reported numbers can
      // have gaps.
      if (!step.is_object()) continue;
      if (const std::string why = WhyOver(); !why.empty()) {
        answer["ended"] = why;
        break;
      }
      // Otherwise a later step that fails for another reason would carry the cause of an earlier
      // click.
      run_->cause.clear();
      const std::string kind = TextOf(step, "do");
      const Outcome outcome = co_await Try(kind, step);
      Json picture;
      const bool wanted = how.shots == "all" || (how.shots == "fail" && !outcome.ok);
      // The sum in pictures is of characters. From 1,500,000 on, steps are still played and
      // reported, only with no picture.
      if (wanted && how.picture && pictures < RoomForPictures && WhyOver().empty()) {
        picture = PartOf(co_await how.picture({{"width", 640}}), "jpg");
        pictures += picture.is_string() ? picture.get_ref<const std::string&>().size() : 0;
      }
      const std::string cause = outcome.ok ? "" : run_->cause;
      answer["steps"].push_back(
          {{"i", i},
           {"do", kind},
           {"ok", outcome.ok},
           {"note", TextOrNull(outcome.note)},
           {"cause", TextOrNull(cause)},
           {"running", cause == "not_listening" ? Json(PageExecutionRegistry::RunningIds()) : Json()},
           {"after", State()},
           {"jpg", std::move(picture)}});
    }
  }
  answer["final"] = State();
  co_return answer;
}

Task<QueltMcpPlayTest::Outcome> QueltMcpPlayTest::Try(std::string kind, Json step) {
  try {
    co_return co_await Do(std::move(kind), std::move(step));
  } catch (const Over&) {
    // Run asks WhyOver again before its next step, and that is what ends the list.
    co_return Outcome{false, WhyOver()};
  } catch (const Cancelled&) {
    // Passed on, since a cancelled run must stop: made into an outcome, it would be one failed
    // step and the next would begin.
    throw;
  } catch (const std::exception& failure) {
    LogEscaped("A step of a play-through", std::current_exception());
    co_return Outcome{false, std::string("The app failed: ") + failure.what()};
  }
}

std::string QueltMcpPlayTest::WhyOver() {
  if (RoomName() != run_->room) return "The person left the scene.";
  if (EditMode::IsOn()) return "The person has begun to edit the scene.";
  if (run_->mayGoOn && !run_->mayGoOn()) return "Somebody has stopped the agents here.";
  return "";
}

Task<bool> QueltMcpPlayTest::Wait(double seconds) {
  const double until = Clock::RealTime() + seconds;
  // The frame comes before the test of time, so 0 s still waits for one, and WhyOver is asked on
  // each frame.
  do {
    co_await NextFrame();
    // Told by a return value and not thrown, so that steps such as Read can still close what they
    // opened.
    if (!WhyOver().empty()) co_return false;
  } while (Clock::RealTime() < until);
  co_return true;
}

Task<> QueltMcpPlayTest::Seconds(double seconds) {
  if (!co_await Wait(seconds)) throw Over();
}

// Over passes through here uncaught; Try is what turns it into an outcome.
Task<QueltMcpPlayTest::Outcome> QueltMcpPlayTest::Do(std::string kind, Json step) {
  constexpr float LongestWait = 60;  // seconds
  const auto text = [&](const char* key) { return TextOf(step, key); };
  const auto number = [&](const char* key, float otherwise) { return NumberOf(step, key, otherwise); };
  if (kind == "tp") co_return co_await Teleport(step);
  if (kind == "use") co_return co_await Use(text("id"));
  if (kind == "talk") co_return co_await Talk(text("id"), IntOf(step, "pick"));
  if (kind == "click") co_return co_await Click(text("id"));
  if (kind == "take") co_return co_await Take(text("id"));
  if (kind == "put") co_return co_await Put(text("spot"), text("item"));
  if (kind == "quiz") co_return co_await Quiz(number("wait", 15));
  if (kind == "dialogue") co_return co_await Dialogue(IntOf(step, "pick"));
  if (kind == "read") co_return co_await Read(text("doc"), number("secs", 6));
  if (kind == "info") co_return co_await Info(text("id"));
  if (kind == "examine") co_return co_await Examine(text("id"));
  if (kind == "wait") {
    co_await Seconds(std::clamp(number("secs", 1), 0.0f, LongestWait));
    co_return Outcome();
  }
  // Does nothing itself: the agent gets the state, and with shots set to "all" a picture, from
  // Run.
  if (kind == "look") co_return Outcome();
  co_return Outcome{false, "Unknown step \"" + kind +
                               "\". Steps: tp, use, talk, click, take, put, quiz, dialogue, read, info, examine, "
                               "wait, look."};
}

// ---- how the person stands

Json QueltMcpPlayTest::State() {
  Json lists = Json::array();
  for (const QueltObjectives* list : QueltObjectives::Present()) {
    const ObjectiveProgress& progress = list->Progress();
    if (!progress.Started()) continue;
    const auto tasks = [](const ObjectiveProgress::Times& times) {
      Json ids = Json::array();
      for (const auto& [id, time] : times) ids.push_back(id);
      return ids;
    };
    lists.push_back({{"id", list->Id()},
                     {"name", list->Name()},
                     {"done", tasks(progress.done)},
                     {"missed", tasks(progress.missed)},
                     {"finished", progress.finished > 0}});
  }

  Json open{{"dialogue", nullptr},
            {"quiz", nullptr},
            {"info", InfoCard::IsOpen()},
            {"document", DocReader::IsOpen()},
            {"frozen", QueltMoveLock::Held()}};
  const DialogueRun* talk = QueltDialogues::Current();
  if (talk && talk->State() != DialogueRun::Phase::Ended) open["dialogue"] = talk->Def->Name();
  if (const QuizAttempt* quiz = QueltQuizzes::Playing(); quiz && QuizPlayer::IsOpen()) {
    // In the order of QuizAttempt::Step, whose value is the index; a further value in that enum
    // needs its name here, or at() throws.
    constexpr std::array Steps{"Asking", "TryAgain", "Revealed", "Waiting", "Finished"};
    open["quiz"] = quiz->def->Name() + " " + Steps.at(static_cast<size_t>(quiz->Now()));
  }

  Json me;
  if (const PlayerMovement* player = PlayerMovement::Instance()) {
    // To the centimetre: 1.2345 becomes 123.45, then 123, then 1.23.
    const auto rounded = [](float metres) { return FromFloat(std::nearbyint(metres * 100) / 100); };
    const Vector3 place = player->node().position();
    me = {rounded(place.x), rounded(place.y), rounded(place.z)};
  }
  const ItemUnit* hand = QueltBag::Hand();
  return {{"lists", std::move(lists)},
          {"points", FromFloat(QueltScore::Get("points"))},
          {"hand", hand ? Json(hand->src) : Json()},
          {"open", std::move(open)},
          {"me", std::move(me)}};
}

}  // namespace Quelt::Mcp
