/*
 * Plugs quizzes into the shared library section: store, duplication, cards, sorting by kind and
 * the dialog for a new quiz are filled in here, while StudioSection is the base that they are
 * overrides for.
 */
#pragma once
#include "app/activity/quizzes/QuizLibrary.h"
#include "app/activity/quizzes/studio/QuizStudio.h"
#include "app/making/documents/StudioSection.h"

namespace Quelt::Creator {

// The quizzes in the library window.
class QuizzesSection final : public StudioSection<QuizzesSection, QuizDef, QuizStudio> {
 public:
  QuizzesSection() : StudioSection("quiz") {}
  std::string_view Icon() const override { return "quiz"; }
  static void Boot();

 private:
  Store& store() const override { return QuizLibrary::Library(); }
  // Takes the quiz by value, so it can be moved on into Duplicate without touching the caller's
  // one.
  Task<Made> Copy(QuizDef quiz) override { return QuizLibrary::Duplicate(std::move(quiz)); }
  Box& Card(Node& place, const QuizDef& quiz) const override;
  std::string SortOf(const QuizDef& quiz) const override { return quiz.kind; }
  void Complete(LibraryBrowser::Setup& setup) override;
  void AskNew() override;
  void ShowKind();
  QuizDef Blank(const std::string& name) const;

  struct New {  // what the dialog for a new one says
    std::string kind = QuizDef::Graded, language = "en";
    bool other = true;
    Ref<Node> hint;
  } new_;
};

}  // namespace Quelt::Creator
