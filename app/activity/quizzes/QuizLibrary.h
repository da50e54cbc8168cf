#pragma once
#include "app/activity/questions/QuizDef.h"
#include "app/making/documents/QueltLibraryStore.h"

namespace Quelt::Creator {

// The quizzes of whoever is signed in, and others by their ids. QueltQuizzes is the class that other features use.
class QuizLibrary {
 public:
  using Store = QueltLibraryStore<QuizDef>;
  using Quiz = Store::Typed;

  static Store& Library();
  static auto Mine() { return Library().Mine(); }  // those that were edited last come first
  static auto Here() { return Library().Here(); }  // and those of others that the scene names
  static bool MineRead() { return Library().MineRead(); }
  static Event<>& MineChanged() { return Library().MineChanged; }
  static Task<> LoadMine(bool again = false) { return Library().LoadMine(again); }
  static Quiz FindMine(std::string_view id) { return Library().FindMine(id); }
  static Quiz Known(const std::string& id) { return Library().Known(id); }
  // Reads a quiz by its id ("q_7g"), one of its versions ("q_7g@3"), or the name for scripts of one's own quiz.
  static Task<Quiz> Resolve(std::string reference);
  // As others will read it: what its author has just written is saved first. None if that takes too long.
  static Task<Quiz> Saved(std::string id);

  static Task<Store::Made> Create(QuizDef quiz) { return Library().Create(std::move(quiz)); }
  static Task<Store::Made> Duplicate(QuizDef quiz);

  // With one section and one question. Nothing is stored.
  static QuizDef Blank(std::string_view title, std::string_view kind, const std::string& language,
                       const std::vector<std::string>& others = {});
  static void SetDefaults(QuizDef& quiz);  // the settings that suit its kind
  static QuizItem NewQuestion(const QuizDef& quiz, std::string_view type, std::string_view section);

  static LibraryHeader Header(const QuizDef& quiz);
  static void NameAsCopy(QuizDef& quiz);
  static void Boot();
};

}  // namespace Quelt::Creator
