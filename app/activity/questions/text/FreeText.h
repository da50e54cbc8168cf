#pragma once
#include "app/activity/questions/QuestionType.h"

namespace Quelt::Creator {

// An answer that learners write. It is compared with accepted ones, searched for keywords, read by a host, or just
// sent.
class FreeText final : public QuestionTypeBase, public IShowsRight {
 public:
  static constexpr const char *Exact = "exact", *Keywords = "keywords", *Host = "host", *None = "none";
  static constexpr const char *PointsAccepted = "accepted", *PointsNow = "now";
  static constexpr std::array<int, 5> MinChoices{0, 10, 20, 40, 80};
  static constexpr size_t MostGroups = 8;

  static std::string Check(const QuizItem& item);
  static bool PointsOnceAccepted(const QuizItem& item);  // they wait for a host
  static int MinLetters(const QuizItem& item);
  static std::string Map(const QuizItem& item, std::string_view key, std::string_view language);

  // ---- matching; see FreeTextMatching.cpp
  // Without what makes no difference: case, accents, ligatures, sorts of apostrophes and blanks, marks at the ends.
  static std::string Plain(std::string_view text);
  static std::string Spaced(std::string_view plain);  // its words alone, with one blank between them
  // A thing that an answer has to mention, in any of several words.
  struct WordGroup {
    Json data;
    std::string Name(std::string_view language) const;
    std::vector<std::string> Words(std::string_view language) const;
    std::vector<std::string> AllWords() const;
    bool In(std::string_view plain) const;  // "photo*" finds what begins with it
    static std::string Say(const Json& texts, std::string_view language);
  };
  static std::vector<WordGroup> Groups(const QuizItem& item);
  static int Needed(const QuizItem& item);
  static std::vector<bool> Found(const QuizItem& item, std::string_view answer);
  static bool Accepts(const QuizItem& item, std::string_view answer);

  FreeText();
  Json CreateDefault(const std::string& language) const override;
  std::vector<std::string_view> Validate(const QuizItem& item) const override;
  void BuildEditor(Node& parent, QuizEditContext& context) const override;
  void BuildPlayer(Node& parent, QuizPlayContext& context) const override;
  QuizGrade Grade(const QuizItem& item, const Json& answer) const override;
  std::string Describe(const QuizItem& item, const Json& answer, const std::string& language) const override;
  std::vector<QuizBar> Summary(const QuizItem& item, const std::vector<Json>& answers,
                               const std::string& language) const override;
  void FromRow(QuizItem& item, const std::vector<std::string>& cells, const std::string& language) const override;
  std::string RightWords(const QuizItem& item, const std::string& language) const override;
};

}  // namespace Quelt::Creator
