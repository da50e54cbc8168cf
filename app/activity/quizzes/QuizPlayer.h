#pragma once
#include "app/activity/quizzes/QuizAttempt.h"
#include "app/interface/panels/CreatorModal.h"
#include "base/Only.h"
#include "base/Task.h"
#include "engine/scene/Component.h"

namespace Quelt::Creator {

class QuizQuestionView;

// The window in which the person here takes a quiz: a question, the ranking between two questions of a live run, or how
// it went. It is built anew when the attempt goes on; numbers that others change are changed in place.
class QuizPlayer final : public Component {
 public:
  static constexpr double DoubleClick = 0.3;  // seconds
  static bool IsOpen();
  static void Show(QuizAttempt& attempt);
  static void Close();
  static void Redraw();
  // Offers the next task on the card at the end. False if that isn't shown.
  static bool ShowNextTask(const std::string& list, const std::string& task);
  static void Boot();

  // For features that take part in a question. All get the attempt; the word is the one that was just picked.
  static inline PerRun<Event<QuizAttempt&, Node&>> ToolRow;   // beside the question's number, for buttons
  static inline PerRun<Event<QuizAttempt&, Node&>> Reaction;  // a place below the question
  static inline PerRun<Event<QuizAttempt&, const Json& /*so far*/, const std::string& /*word*/>> Picking;
  static inline PerRun<Event<QuizAttempt&, const Json&>> Answering;  // just before it counts
  static inline PerRun<Event<>> QuestionLeft;
  static inline PerRun<Event<Node&>> Drawn;  // the card was built anew

  void OnCreate() override;
  void OnFrame() override;

 private:
  void Open();
  void Hold(bool on);
  float Width() const;
  void Draw();
  void AskClose();
  Task<> AskToLeave();
  void KeepFoot(bool drawn);
  void HearKeys();
  void HearCounts();
  void Leave();

  static inline Only<QuizPlayer> instance_;
  Own<CreatorModal> modal_;
  Own<QuizAttempt> attempt_;
  Own<QuizQuestionView> question_;
  std::string nextTask_, nextFrom_;
  bool isSpread_ = false;  // some question needs the whole width
  float width_ = 0;        // that the card was drawn for
  float height_ = 0;       // of the highest card so far
  float foot_ = 0;         // of the first card, below the middle of the screen; it stays there
  double endedAt_ = 0;     // real time at which the last question gave way to the result
  bool redraw_ = false, counted_ = false, seenPhone_ = false;  // counted: others have answered
};

}  // namespace Quelt::Creator
