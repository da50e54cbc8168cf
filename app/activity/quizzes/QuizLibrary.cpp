/*
 * Keeps the quizzes in one library store per run, made at the first use, and builds new ones for
 * it. Blank, SetDefaults and NewQuestion only fill in values in memory; Create and Duplicate hand
 * a quiz to the store. The store gets Header and NameAsCopy as functions, so what they write also
 * shapes how it lists and copies quizzes.
 */
#include "app/activity/quizzes/QuizLibrary.h"

#include "app/activity/questions/QuestionTypes.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

namespace {
constexpr double SaveTakes = 8;  // seconds at most
PerRun<Own<QuizLibrary::Store>> store;
}  // namespace

QuizLibrary::Store& QuizLibrary::Library() {
  if (!*store) *store = Make<Store>(QuizDef::Kind, &Header, &NameAsCopy);
  return **store;
}

Task<QuizLibrary::Quiz> QuizLibrary::Resolve(std::string reference) {
  // A name for scripts is turned into the quiz's id here, whatever its case: "Intro" finds
  // "intro". The first match wins, and a reference that matches no name goes on unchanged, as an
  // id or a version.
  for (const QuizDef& quiz : Mine()) {
    const std::string name = quiz.scenarioName.value_or("");
    if (name.empty() || !Text::EqualIgnoringCase(name, reference)) continue;
    reference = quiz.id;
    break;
  }
  co_return co_await Library().Resolve(std::move(reference));
}

Task<QuizLibrary::Quiz> QuizLibrary::Saved(std::string id) {
  const double end = Clock::RealTime() + SaveTakes;
  // Looks once per frame, and at the state before the clock, so a quiz that is already saved comes
  // back without a wait. After 8 seconds the caller gets null and must be ready for it.
  while (Library().SavingOf(id) != LibrarySaver::State::Done) {
    if (Clock::RealTime() > end) co_return nullptr;
    co_await NextFrame();
  }
  co_return FindMine(id);
}

Task<QuizLibrary::Store::Made> QuizLibrary::Duplicate(QuizDef quiz) {
  quiz.id.clear();
  quiz.version = 0;
  NameAsCopy(quiz);
  // Resolve stops at the first quiz with a name, so a copy under the same one could be taken for
  // the original: "intro" becomes "intro_copy".
  if (!quiz.scenarioName.value_or("").empty()) *quiz.scenarioName += "_copy";
  return Create(std::move(quiz));
}

QuizDef QuizLibrary::Blank(std::string_view title, std::string_view kind, const std::string& language,
                           const std::vector<std::string>& others) {
  QuizDef quiz;
  quiz.kind = kind;
  quiz.mainLanguage = language;
  quiz.languages = {language};
  for (const std::string& other : others) {
    if (std::ranges::find(quiz.languages, other) == quiz.languages.end()) quiz.languages.push_back(other);
  }
  quiz.title.Set(language, title);
  SetDefaults(quiz);
  QuizSection section{.id = "s1"};
  section.title.Set(language, QueltLoc::GetIn(language, "quiz.section.first"));
  quiz.sections.push_back(std::move(section));
  const std::string_view first = kind == QuizDef::Poll ? "poll" : kind == QuizDef::Survey ? "rating" : "single";
  // The question must name the id of the section added above, or it would belong to none.
  quiz.items.push_back(NewQuestion(quiz, first, "s1"));
  return quiz;
}

void QuizLibrary::SetDefaults(QuizDef& quiz) {
  quiz.settings.endShows = quiz.IsGraded() ? QuizSettings::ScoreAndAnswers : QuizSettings::Nothing;
  quiz.settings.attempts = quiz.kind == QuizDef::Practice ? 0 : 1;
  if (quiz.kind == QuizDef::Poll) quiz.settings.showOthers = true;
}

QuizItem QuizLibrary::NewQuestion(const QuizDef& quiz, std::string_view type, std::string_view section) {
  const IQuestionType* known = QuestionTypes::Get(type);
  if (!known) known = QuestionTypes::Get("single");
  QuizItem item;
  item.id = quiz.NewItemId();
  item.section = section;
  // Taken from the type that was found, not from the argument: an unknown type becomes "single",
  // and its data must match.
  item.type = known->Id();
  item.data = known->CreateDefault(quiz.mainLanguage);
  item.options.showRight = quiz.IsGraded();
  item.options.retryUntilRight = quiz.kind == QuizDef::Practice;
  item.options.partial = true;  // only where an answer has parts
  if (!known->Graded()) item.points = 0;
  return item;
}

LibraryHeader QuizLibrary::Header(const QuizDef& quiz) {
  LibraryHeader header{.title = quiz.title, .sub = quiz.kind};
  for (const std::string& language : quiz.languages) header.tags.push_back("lang:" + language);
  header.tags.push_back("questions:" + std::to_string(quiz.QuestionCount()));
  return header;
}

void QuizLibrary::NameAsCopy(QuizDef& quiz) {
  // Goes through a copy of the title, because Set writes to the one in the quiz during the loop.
  for (const auto& [language, title] : LocText(quiz.title).ByLanguage)
    quiz.title.Set(language, QueltLoc::GetIn(language, "quiz.copyName", {title}));
}

void QuizLibrary::Boot() { Library().Listen(); }

}  // namespace Quelt::Creator
