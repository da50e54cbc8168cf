#pragma once
#include "app/activity/voices/IVoiced.h"
#include "app/making/documents/LibraryHeader.h"

namespace Quelt::Creator {

// A quiz as a document of the creator's library: its questions, how they are asked, and the way from one to the next.
// The records only keep what is written; the studio sees to it that ids are unique and pools list questions.

// An answer in the data of a question. Types read and write lists of them through QuestionTypes::Words.
struct QuizWord : IVoiced {
  std::optional<std::string> id;  // "a", unique in its list
  LocText text;
  std::optional<std::string> picture;  // a link
  bool right = false;
  std::optional<std::string> group;  // where it belongs, if there are groups
  LocText feedback;                  // shown when somebody picks it
  ByName<float> effects;             // what picking it does to gauges
  LocText reply;                     // what a character says to it
  float value = 0;
  FIELDS(id, text, picture, right, group, feedback, Via<PhpMapConverter<float>>(effects), reply, value,
         Inherited<IVoiced>(this))

  std::string Id() const { return id.value_or(""); }
  bool IsBlank() const { return text.IsEmpty() && picture.value_or("").empty() && sound.empty(); }
  bool Reacts() const { return !effects.empty() || !reply.IsEmpty(); }
};
using QuizWords = std::vector<QuizWord>;

struct QuizSettings {
  static constexpr const char *Best = "best", *Last = "last", *First = "first";
  static constexpr const char *ScoreFirstAttempt = "first", *ScoreEveryAttempt = "every";
  static constexpr const char *ScoreAndAnswers = "score_and_answers", *ScoreOnly = "score", *Nothing = "nothing",
                              *FloatingScore = "float";
  static constexpr const char *LeavingDoesNotCount = "not_counted", *LeavingEndsIt = "ends";

  int passMark = 60;                  // percent; 0: every attempt passes
  int attempts = 1;                   // 0: as many as one likes
  std::string keep = Best;            // which result stands
  std::string scoreAttempts = First;  // which attempts earn points
  std::string endShows = ScoreAndAnswers;
  std::string leaving = LeavingDoesNotCount;
  int wrongTryCostPercent = 0;
  bool shuffleQuestions = false, shuffleAnswers = true;
  bool usePools = true;  // otherwise pools ask all their questions
  int timeLimitSec = 0;
  bool readAloud = false;
  bool tabletDuring = true;  // the investigation kit can be opened meanwhile
  bool anonymous = false;
  bool record = true;
  bool showOthers = false;  // how the others answered
  bool coCreatorsCanEdit = false;
  FIELDS(passMark, attempts, keep, scoreAttempts, endShows, leaving, wrongTryCostPercent, shuffleQuestions,
         shuffleAnswers, usePools, timeLimitSec, readAloud, tabletDuring, anonymous, record, showOthers,
         coCreatorsCanEdit)

  bool LeavingCounts() const { return leaving == LeavingEndsIt; }
};

struct QuizSection {
  std::string id;  // "s1"
  LocText title;
  FIELDS(id, title)
};

// How a question is asked and graded.
struct QuizOptions {
  bool retryUntilRight = false;
  bool showRight = true;     // after a wrong answer
  bool keepRight = false;    // on a new try, the parts that were right
  bool explainTries = true;  // marks what was tried before
  int revealAfter = 0;       // tries; 0: never
  bool partial = false;      // points for a part of the answer
  bool required = true;
  int timeSec = 0;
  FIELDS(retryUntilRight, showRight, keepRight, explainTries, revealAfter, partial, required, timeSec)
};

struct QuizFeedback {
  LocText right, wrong, tip;
  FIELDS(right, wrong, tip)
};

// A question, or a pool that draws some of its questions by chance.
struct QuizItem : IVoiced {
  static constexpr const char* Pool = "pool";
  std::string id;                      // "q3", of pools "p1"
  std::optional<std::string> section;  // the first one, if it names none
  std::string type = "single";
  std::optional<std::string> name;  // for scripts
  float points = 10;
  std::optional<std::string> skill;
  LocText text;
  std::optional<std::string> picture, speaker;
  QuizOptions options;
  QuizFeedback feedback;
  Json data = Json::object();     // what its type keeps; nobody else reads it
  int draw = 1;                   // of a pool: how many are asked
  std::vector<std::string> pool;  // ids of its questions
  FIELDS(id, section, type, name, points, skill, text, picture, speaker, Inherited<IVoiced>(this), options, feedback,
         data, draw, Named("items", pool))

  bool IsPool() const { return type == Pool; }
  std::string Label(const struct QuizDef& quiz) const;  // "Q3 · volcano"
};

// When a link is taken.
struct QuizCondition {
  static constexpr const char *Always = "always", *Right = "right", *Wrong = "wrong", *Choice = "choice",
                              *ScoreBelow = "scoreBelow", *ScoreAbove = "scoreAbove", *Variable = "variable";
  static constexpr std::array<std::string_view, 7> Kinds{Right,      Wrong,    Choice, ScoreBelow,
                                                         ScoreAbove, Variable, Always};
  std::string kind = Always;
  std::optional<std::string> value, variable;
  std::string op = "=";
  FIELDS(kind, value, variable, op)
};

struct QuizLink {
  static constexpr const char* End = "end";
  std::optional<std::string> from, to;
  QuizCondition when;
  FIELDS(from, to, when)
};

struct QuizDef final : ILibraryDoc {
  static constexpr const char* Kind = "quizzes";  // of document
  static constexpr const char *Graded = "graded", *Practice = "practice", *Poll = "poll", *Survey = "survey";
  static constexpr std::array<std::string_view, 4> Kinds{Graded, Practice, Poll, Survey};

  int v = 1;
  std::string kind = Graded;
  LocText title;
  std::vector<std::string> languages{"en"};
  std::string mainLanguage = "en";
  std::optional<std::string> scenarioName;  // for scripts
  QuizSettings settings;
  std::vector<QuizSection> sections;
  std::vector<QuizItem> items;
  std::vector<QuizLink> links;        // earlier ones win
  ByName<std::vector<float>> layout;  // where cards lie on the map
  FIELDS(v, id, version, kind, title, languages, mainLanguage, scenarioName, settings, sections, items, links,
         Via<PhpMapConverter<std::vector<float>>>(layout))

  std::string Name() const;  // never empty
  bool IsGraded() const { return kind == Graded || kind == Practice; }
  bool AllowsAnonymous() const { return kind == Poll || kind == Survey; }
  bool Anonymous() const { return AllowsAnonymous() && settings.anonymous; }
  std::vector<const QuizItem*> Questions() const;  // also those of pools
  const QuizItem* Item(std::string_view itemId) const [[clang::lifetimebound]];
  QuizItem* Item(std::string_view itemId);
  int QuestionCount() const;  // that an attempt asks
  float TotalPoints() const;  // that it can earn
  bool HasPoints() const { return IsGraded() && TotalPoints() > 0; }
  std::string NewItemId(bool pool = false) const;
  std::string NewSectionId() const;
};

}  // namespace Quelt::Creator
