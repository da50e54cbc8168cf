#pragma once
#include "app/activity/questions/QuestionType.h"
#include "app/activity/quizzes/QuizAttempt.h"
#include "app/activity/quizzes/QuizClock.h"
#include "app/interface/kit/ProgressBar.h"

namespace Quelt::Creator {

class QueltCharacter;

// A question on the quiz card: its picture, the answers that its type draws, what came of an answer, the clock, and the
// buttons that lead on.
class QuizQuestionView final : public Object {
 public:
  QuizQuestionView(CreatorModal& modal, QuizAttempt& attempt);
  ~QuizQuestionView() override;
  void Draw();
  void Tick();                                               // in each frame: typing, the clock
  void ShowCounts();                                         // how many have answered, and what
  bool WantsRedraw();                                        // a type asks for it
  static std::string SpeakerOf(const QuizItem& item);        // the name of who asks; empty: nobody in particular
  static QueltCharacter* CharacterOf(const QuizItem& item);  // who asks, if they are in the room
  Node* Find(const std::string& answer) const;
  Node* FindBelow(const std::string& button) const;  // among those of the footer

 private:
  std::string Key() const;
  void BeginQuestion();
  void TurnTo(QueltCharacter* asks);  // they and the person here look at each other
  void FrameWhoAsks() const;
  bool HasTheWord() const;  // somebody asks, and people may answer
  void DrawHead();
  void DrawTop();
  void ClearTop();
  Label& AddSpoken(const std::string& speaker);
  void DrawQuestion();
  void DrawPicture();
  Task<> BringPicture(std::string link, Ref<Image> art, Ref<Node> card);
  void DrawAnswers();
  void BuildAnswers();
  void LockAnswers();
  void RestButtons();
  void ShowDots(int people);
  void DrawLive();
  void DrawFooter();
  void AddButtons(Node& frame);
  void RedoWrong();
  void FitHeight();
  void FitAnswers();
  bool Marking() const;
  void LoadNextPicture() const;
  void ShowTime(std::optional<double> left);

  Ref<CreatorModal> modal_;
  Ref<QuizAttempt> attempt_;
  const IQuestionType* type_ = nullptr;
  Own<QuizPlayContext> context_;
  Ref<QueltCharacter> asks_;
  std::string key_;  // of the question that is shown
  Ref<::Label> question_, clock_, answered_, hint_;
  Ref<Node> top_, place_, answers_, frame_, actions_, picture_, clockIcon_, dotRow_;
  std::vector<Ref<Image>> dots_;  // one for each person
  Vector2 scrolled_;              // where the answers stand in a long list
  uint32_t arranged_ = 0;         // when it was last looked whether they have room
  double typedFrom_ = 0;
  int seconds_ = -2;  // that the clock shows
  int frames_ = 0;    // for which the question has been shown
};

}  // namespace Quelt::Creator
