/*
 * Declares the results window of a quiz: one kept component that loads events, holds them in
 * history_ and draws everything from there. Open is the way in, with a quiz or with a string that
 * the library resolves first, and OnFrame refreshes while the window is shown. The coroutines
 * share quiz_ and history_, so after each wait they have to check that these are still the ones
 * they began with.
 */
#pragma once
#include "app/activity/quizzes/results/QuizHistory.h"
#include "app/interface/panels/CreatorUI.h"
#include "base/Only.h"

namespace Quelt::Creator {

// What people did in a quiz, across all the sessions that one hosted: who had trouble, with which question, and what
// they answered.
class QuizResults final : public Component {
 public:
  static void Open(QuizAttempt::Quiz quiz);
  static void Open(const std::string& quiz) { Read(quiz).Forget(); }
  // The window reads at most 500 * 10 = 5000 events; the export may go beyond that.
  static constexpr int PageSize = 500, MostPages = 10;
  static constexpr double RefreshEvery = 15;  // seconds
  static constexpr size_t PeopleShown = 50;

  void OnFrame() override;

 private:
  static Task<> Read(std::string quiz);
  using Attempts = std::vector<QuizHistory::Attempt>;
  void Begin(QuizAttempt::Quiz quiz);
  void Refresh() { Load(false).Forget(); }
  Task<> Load(bool quietly);
  struct Fetched {
    std::vector<QuizHistory::Event> events;
    std::string problem;  // the key of a text; none if all went well
  };
  static Task<Fetched> Fetch(std::string quiz, int pages);
  Task<> BringVersions();
  void Draw();
  void Redraw();
  void DrawFilters(Node& body);
  void DrawTiles(Node& body, const Attempts& attempts);
  void DrawQuestions(Node& column, const Attempts& attempts);
  void DrawPicked(Node& card);
  void DrawPeople(Node& body, const Attempts& attempts);
  void DrawCells(Node& row, bool head, const std::array<std::string, 6>& texts);
  void DrawFooter(bool canExport);
  void ShowAttempt(const QuizHistory::Attempt& attempt);
  void DrawAnswer(Node& body, const QuizHistory::Attempt& attempt, const QuizHistory::Event& answer);
  std::string SceneOf(int64_t scene) const;
  std::string PersonOf(const QuizHistory::Attempt& attempt) const;
  std::string DecisionOf(const QuizHistory& history, const QuizHistory::Attempt& attempt,
                         const QuizHistory::Event& answer) const;
  std::string QuestionOf(const QuizHistory::Event& answer) const;
  void Export() { WriteFile().Forget(); }
  Task<> WriteFile();

  static inline Only<QuizResults> instance_;
  // modal_ is hidden and used again, while detail_ is dropped when it closes.
  Own<CreatorModal> modal_, detail_;
  QuizAttempt::Quiz quiz_;
  QuizHistory history_;
  // problem_ is the key of a text, empty if there is none; picked_ is a question's id.
  std::string problem_, picked_;
  bool loading_ = false;
  double nextLook_ = 0;
};

}  // namespace Quelt::Creator
