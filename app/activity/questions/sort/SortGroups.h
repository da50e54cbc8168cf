/*
 * Declares the sorting question: static readers of its data and the rule for a right card, which
 * the board uses too, beside the overrides for editing, playing and grading. The class has no
 * fields of its own, so what a call needs comes in through its arguments.
 */
#pragma once
#include <set>

#include "app/activity/questions/QuestionType.h"

namespace Quelt::Creator {

// Cards that learners sort into groups, one after another from a deck.
class SortGroups final : public QuestionTypeBase, public IKeepsRight {
 public:
  // Saved in the data under layout. Other values are shown as a grid, so a changed name would turn
  // saved pyramids into grids.
  static constexpr std::string_view LayoutGrid = "grid", LayoutPyramid = "pyramid";
  static QuizWords Groups(const QuizItem& item);
  static QuizWords Cards(const QuizItem& item);
  using Pairs = std::set<std::string>;  // "g1|g2": a card of one may lie in the other
  static Pairs Similar(const QuizItem& item);
  static bool Right(const std::string& should, const std::string& went, const Pairs& similar);
  // Looks up the card's group in the answer; a card the answer lacks is not right.
  static bool Right(const QuizWord& card, const Json& answer, const Pairs& similar);

  SortGroups();
  Json CreateDefault(const std::string& language) const override;
  std::vector<std::string_view> Validate(const QuizItem& item) const override;
  bool CanBeAnswered(const QuizItem& item) const override;
  void Complete(QuizItem& item) const override;
  void BuildEditor(Node& parent, QuizEditContext& context) const override;
  void BuildPlayer(Node& parent, QuizPlayContext& context) const override;
  QuizGrade Grade(const QuizItem& item, const Json& answer) const override;
  std::string Describe(const QuizItem& item, const Json& answer, const std::string& language) const override;
  std::vector<QuizBar> Summary(const QuizItem& item, const std::vector<Json>& answers,
                               const std::string& language) const override;
  // Replaces sorted and undo in the state and leaves its other keys alone.
  void KeepRight(const QuizItem& item, const Json& tried, Json& state) const override;
};

}  // namespace Quelt::Creator
