#pragma once
#include <map>

#include "app/activity/questions/QuestionType.h"
#include "app/activity/quizzes/QuizRuns.h"
#include "base/AnyOf.h"

namespace Quelt::Creator {

// Moves the quiz runs of the room, on the device that decides: it begins and ends them, keeps the time of live
// questions, counts answers, and notes when everybody has finished. All it needs stands in the room, so that the next
// device goes on without a gap.
class QuizDesk final : public Component {
 public:
  static constexpr const char *AskLaunch = "quiz.launch", *AskForTask = "quiz.task", *AskStep = "quiz.step",
                              *AskEnd = "quiz.end", *AskEndFor = "quiz.endFor", *SayAnswer = "quiz.live.answer",
                              *SayCount = "quiz.count", *StopNotice = "quiz.stop";
  static constexpr const char *Next = "next", *Number = "_n", *Nobody = "_none";  // of counts; nobody: no answer
  static constexpr double LongestEnd = 2;  // seconds for which it waits to hear how all have ended

  // The step at which somebody asked tells it from a press that came too late.
  struct Step {
    std::string run, to, phase;
    int index = 0;
    FIELDS(run, to, phase, index)
  };
  struct EndFor {
    std::string run;
    std::vector<int> people;
    FIELDS(run, people)
  };
  struct Given {  // in a live run
    std::string run, q;
    Json answer;
    int ms = 0;          // since the question began
    float points = 0;    // as the device sees it; counts only for the one that decides, when the quiz can't be had
    std::string review;  // its name for the host who reads it
    FIELDS(run, q, answer, ms, points, review)
  };
  struct Counted {
    std::string run, q;
    std::vector<std::string> keys;
    FIELDS(run, q, keys)
  };
  // Under which an answer is counted: what was picked, or which of its parts are right ("_p0").
  static std::vector<std::string> KeysOf(const QuizItem& item, const Json& answer);
  static std::vector<QuizBar> Bars(const QuizItem& item, const Json& counts, const std::string& language);
  // How many gave an answer. Whose time ran out is counted, too, but gave none.
  static int Answers(const Json& counts) { return IntOf(counts, Number) - IntOf(counts, Nobody); }

  // Whether somebody has answered the question that a live run asks now. Who came late has answered fewer than others.
  static bool HasAnswered(const QuizRunState& run, int32_t actor);

  // A host has read an answer of a live run: adds what that changes in its ranking.
  static void CountDecision(RoomTable& changes, const std::string& run, const std::string& review, bool accepted);

  // Whether somebody's task asks for this quiz: then they may start it for themselves.
  static inline PerRun<AnyOf<const RoomPlayer*, const std::string&>> TaskAsks;

  static void Boot();
  void OnCreate() override;
  void OnFrame() override;

 private:
  static void HearLaunch(RoomPlayer* by, const QuizRunState& wish);
  static Task<> LogLaunch(QuizRunState run);
  static void Begin(RoomPlayer* by, const QuizRunState& wish);
  static void Put(QuizRunState run);
  static void HearForTask(RoomPlayer* by, const QuizRunState& wish);
  static void HearStep(RoomPlayer* by, const Step& step);
  static void HearEnd(RoomPlayer* by, const std::string& run);
  static void HearEndFor(RoomPlayer* by, const EndFor& wish);
  static void HearAnswer(RoomPlayer* by, const Given& given);
  static void HearCount(RoomPlayer* by, const Counted& counted);
  static void HearForget(const RoomPlayer& player);
  static bool MayMove(RoomPlayer* by, const QuizRunState& run);
  static void Go(QuizRunState run, const std::string& to);
  static QuizRunState AsAsked(const QuizRunState& run, size_t question);
  static double SecondsOf(const QuizRunState& asked, const Given& given);

  void HearPlayer(RoomPlayer* player, const RoomTable& changes);
  void HearRun(const QuizRunState&, const QuizRunState*) { Look(); }
  void HearSomebody(RoomPlayer&) { Look(); }
  void HearArrived(RoomPlayer& player);
  void HearInRoom(bool) { Look(); }
  void Look() { look_ = true, Wake(); }
  static bool AllDone(const QuizRunState& run);
  static bool AllAnswered(const QuizRunState& run);
  bool GoOn(const QuizRunState& run);  // where nobody leads it
  bool look_ = true;
  struct Wait {  // the step that is shown, and since when nobody leads away from it
    std::string step;
    int64_t since = 0;
  };
  std::map<std::string, Wait> waits_;  // by run
};

}  // namespace Quelt::Creator
