#pragma once
#include <set>

#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/results/QueltQuizReview.h"
#include "app/interface/panels/CreatorUI.h"
#include "base/Only.h"

namespace Quelt::Creator {

// The host's desk for the quizzes of the room: what runs, answers to read, how everybody does, and the buttons of a
// live run. A quiz that people take at their own pace stands there once, however many runs it has. It is built anew
// when something comes or goes; numbers change in place, so that no click is lost.
class QuizHost final : public Component {
 public:
  static void Open();
  static bool IsOpen();
  static void Watch(const std::string& run);
  static void AskEnd(const std::string& run) { ConfirmEnd(run).Forget(); }
  static bool HasEnded(const std::string& run) { return ended_->contains(run); }           // the person here, by hand
  static QueltButton& AddNext(Node& row, const QuizRunState& run, const Action<>& press);  // named after what comes
  static Node& AddReview(Node& body, const QuizReviewEntry& entry);  // a written answer; the row for what one decides
  static void LaunchWindow(const std::string& quiz = {});
  static void Boot();

  void OnCreate() override;
  void OnFrame() override;

 private:
  struct Person {
    Ref<::Label> state, score;
    Ref<Image> icon;
  };
  static Task<> ConfirmEnd(std::string run);
  static QuizHost& Ensure();
  static void HearRun(const QuizRunState& run, const QuizRunState* before);
  static void HearGone(RoomPlayer& player);
  void Show();
  void Draw();
  void Fill();
  std::string Shape() const;  // what of the window has to be built anew when it changes
  void DrawRuns(Node& body);
  void DrawReviews(Node& body);
  void DrawReview(Node& body, const QuizReviewEntry& entry);
  void DrawLive(Node& body, const QuizRunState& run);
  void DrawControls(Node& row, const QuizRunState& run);
  static void AddEnd(Node& row, const QuizRunState& run);
  void DrawPeople(Node& body, const QuizRunState& run);
  void DrawFooter(const QuizRunState* run);
  void ShowNumbers();
  void ShowBars(const QuizRunState& run);
  void ShowPeople(const QuizRunState& run);
  std::string NameOf(const QuizRunState& run) const;

  static inline Only<QuizHost> instance_;
  static inline PerRun<std::set<std::string>> ended_;
  Own<CreatorModal> modal_;
  std::string watching_, shape_;
  double nextLook_ = 0;
  bool isOpenForQuiz_ = false;  // nobody has asked for the window
  QuizAttempt::Quiz quiz_;      // of the run that is watched
  Ref<::Label> clock_, answered_;
  Ref<Node> bars_;
  std::string counted_;  // what the bars show
  std::array<Ref<::Label>, 4> stats_;
  std::map<int32_t, Person> people_;
};

}  // namespace Quelt::Creator
