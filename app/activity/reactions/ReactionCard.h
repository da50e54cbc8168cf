#pragma once
#include "app/activity/quizzes/QuizAttempt.h"
#include "app/activity/scoring/ScoringSetup.h"
#include "app/interface/kit/ProgressBar.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::Creator {

class QueltCharacter;

// Below a question: the gauges that its answers move, and what is replied to them.
class ReactionCard final : public Component {
 public:
  static void Build(QuizAttempt& attempt, Node& body);
  void OnFrame() override;

 private:
  struct Gauge {
    ScoreDef score;
    Ref<Node> card;
    Ref<UI::ProgressBar> bar;
    Ref<Image> face;
    Ref<Label> value, change;
    std::optional<float> shown, pending;  // as it was in the frame before
  };
  void AddGauge(Node& row, const ScoreDef& score);
  void AddReply(Node& column, const QuizItem& item);
  bool SpeaksBeside(const Node& body, const QuizAttempt& attempt) const;
  void AddLine(Node& column);
  void ShowLast(const QuizItem& item);
  void HearReply(const std::string& words);
  void ShowOnce();
  void Turn(Gauge& gauge);

  std::vector<Gauge> gauges_;
  Ref<Label> words_;
  Ref<Image> box_;
  Ref<Group> place_;
  Ref<QueltCharacter> says_;
  double typedFrom_ = -1;
  float flash_ = 0;
};

}  // namespace Quelt::Creator
