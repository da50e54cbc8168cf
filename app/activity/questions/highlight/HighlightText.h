#pragma once
#include "app/activity/questions/QuestionType.h"

namespace Quelt::Creator {

// Learners mark the right places of a text with a pen. Creators write them in [square brackets].
class HighlightText final : public QuestionTypeBase {
 public:
  static constexpr float Enough = 0.6f;  // of the words of a place, so that it counts as found
  static constexpr size_t MostCharacters = 4000;

  // A word, as the text is cut: at spaces and at brackets.
  struct Token {
    std::string text;
    int part = -1;           // the place it belongs to, counted by opening brackets; -1: none
    bool lineBreak = false;  // before it
    bool glued = false;      // no space stands before it
  };
  using Tokens = std::vector<Token>;
  using Flags = std::vector<bool>;  // one for each token: whether it is marked

  HighlightText();
  static std::vector<std::string> Passages(const QuizItem& item);
  static std::string Passage(const QuizItem& item, const std::string& language);
  static Tokens Parse(std::string_view passage);
  static std::vector<std::string> Parts(const Tokens& tokens);
  struct Look {
    bool reveal = false, showRight = false;
    int hover = -1;
    std::string missed = "#A7F3D0";  // the colour of words that belong to it and aren't marked
  };
  static std::string Rich(const Tokens& tokens, const Flags& on, const Look& look);
  static int Runs(const Flags& on);
  static Flags Read(const Json& positions, size_t count);
  static Json Write(const Flags& on);

  Json CreateDefault(const std::string& language) const override;
  std::vector<std::string_view> Validate(const QuizItem& item) const override;
  bool CanBeAnswered(const QuizItem& item) const override;
  void BuildEditor(Node& parent, QuizEditContext& context) const override;
  void BuildPlayer(Node& parent, QuizPlayContext& context) const override;
  QuizGrade Grade(const QuizItem& item, const Json& answer) const override;
  std::string Describe(const QuizItem& item, const Json& answer, const std::string& language) const override;
  std::vector<QuizBar> Summary(const QuizItem& item, const std::vector<Json>& answers,
                               const std::string& language) const override;
  void FromRow(QuizItem& item, const std::vector<std::string>& cells, const std::string& language) const override;
};

}  // namespace Quelt::Creator
