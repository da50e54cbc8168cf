#pragma once
#include "app/activity/questions/RevealFace.h"
#include "app/activity/questions/reveal/RevealCards.h"

class TextField;

namespace Quelt::Creator {

// The cards that a learner names, and the field for guesses.
class RevealBoard final : public Component {
 public:
  static RevealBoard& Make(Node& parent, QuizPlayContext& context);
  void OnStart() override;
  void OnLateFrame() override;

 private:
  void Build(Node& parent);
  void BuildCards();
  void BuildGuess(Node& parent);
  void Guess();
  void Miss(const std::string& guess);
  void Found(const RevealCards::Card& card);
  bool IsFound(const RevealCards::Card& card) const;
  bool AllFound() const;
  void ShowCount();
  void Send();

  Own<QuizPlayContext> context_;
  std::vector<RevealCards::Card> cards_;
  std::vector<std::string> found_;  // ids, in the order in which they were found
  std::vector<Ref<RevealFace>> faces_;
  Ref<TextField> field_;
  Ref<Box> row_;
  Ref<Label> message_;
};

}  // namespace Quelt::Creator
