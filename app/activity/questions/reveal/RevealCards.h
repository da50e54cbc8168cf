#pragma once
#include "app/activity/questions/QuestionType.h"

namespace Quelt::Creator {

// Cards that lie face down. Whoever names what is on one turns it over.
class RevealCards final : public QuestionTypeBase {
 public:
  static constexpr size_t Least = 2, Most = 12, LongestText = 600;
  struct Card {
    Json data;
    std::string Id() const { return TextOf(data, "id"); }
    std::string Title(std::string_view language) const;
    std::string Content(std::string_view language) const;
    std::vector<std::string> Names() const;  // in all languages
    bool NamedBy(std::string_view guess) const;
  };
  static Json NewCard(const std::string& id, const std::string& language);
  static std::vector<Card> Cards(const QuizItem& item);
  static std::vector<std::string> Found(const Json& answer);  // ids, in the order in which they were found, each once
  static std::string Simple(std::string_view words);          // what makes no difference is gone, also most plurals

  RevealCards();
  Json CreateDefault(const std::string& language) const override;
  std::vector<std::string_view> Validate(const QuizItem& item) const override;
  bool CanBeAnswered(const QuizItem& item) const override { return !Cards(item).empty(); }
  void BuildEditor(Node& parent, QuizEditContext& context) const override;
  void BuildPlayer(Node& parent, QuizPlayContext& context) const override;
  QuizGrade Grade(const QuizItem& item, const Json& answer) const override;
  std::string Describe(const QuizItem& item, const Json& answer, const std::string& language) const override;
  std::vector<QuizBar> Summary(const QuizItem& item, const std::vector<Json>& answers,
                               const std::string& language) const override;
};

}  // namespace Quelt::Creator
