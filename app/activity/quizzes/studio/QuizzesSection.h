#pragma once
#include "app/activity/quizzes/studio/QuizStudio.h"
#include "app/making/documents/LibraryBrowser.h"
#include "app/making/documents/QueltLibrary.h"

namespace Quelt::Creator {

// The quizzes in the library window. One that is opened gets a window of its own.
class QuizzesSection final : public ILibrarySection {
 public:
  static QuizzesSection& Current();
  void Open(QuizDef quiz);                              // in the studio
  QuizStudio* studio() const { return studio_.Get(); }  // none while only the list is shown
  static Task<bool> Erase(std::string id);              // says why it can't

  std::string_view Id() const override { return QuizDef::Kind; }
  std::string_view TitleKey() const override { return "quiz.library.title"; }
  std::string_view Icon() const override { return "school"; }
  int Count() const override;
  void Build(Node& page) override;
  void Opened() override;
  void Leaving() override;
  static void Boot();

 private:
  void Renew();
  Box& Card(Node& place, const std::string& id) const;
  void AskNew();
  void ShowKind();
  Task<> Create(std::string name);
  Task<> Duplicate(std::string id);

  Own<QuizStudio> studio_;
  Own<LibraryBrowser> browser_;
  Own<CreatorModal> dialog_;
  struct New {  // what the dialog for a new one says
    std::string kind = QuizDef::Graded, language = "en";
    bool other = true;
    Ref<Node> hint;
  } new_;
  std::string user_ = LibrarySort::Who();
};

}  // namespace Quelt::Creator
