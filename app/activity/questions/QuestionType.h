#pragma once
#include "app/activity/questions/QuizDef.h"
#include "app/interface/panels/CreatorUI.h"
#include "base/Event.h"
#include "base/Random.h"

namespace Quelt::Creator {

// The worth of an answer.
struct QuizGrade {
  bool right = false;
  float fraction = 0;  // of the points
  int mistakes = 0;    // parts of the answer that are wrong
  static QuizGrade Of(bool right) { return {right, right ? 1.0f : 0.0f, right ? 0 : 1}; }
};

// A question while it is written. Every edit goes into `Data()` at once and calls `Changed`; one that adds or removes
// fields calls `Refresh` as well, and the editor is built again.
class QuizEditContext final : public Object {
 public:
  std::shared_ptr<QuizDef> def;
  std::string id;  // of the question
  std::string language;
  Action<> Changed, Refresh;
  Event<> Renamed;    // a text of a row was typed: lists that offer it follow
  std::string focus;  // the field that gets the cursor when the editor is next built: "choices/c"

  QuizItem& item();  // an empty one, if it was deleted meanwhile
  Json& Data();      // always an object

 private:
  QuizItem deleted_;
};

// A question while it is answered, or shown with its answer. It stays the same as long as the question does. Views own
// it: they are still seen for a moment after the question has gone.
class QuizPlayContext final : public Object {
 public:
  QuizPlayContext();
  QuizItem item;
  std::string language;
  Random random;
  bool shuffle = false;
  Action<const Json&> Answer;                       // hands the answer in
  Action<const Json&, const std::string&> Picking;  // what is chosen so far, and the last pick; empty: taken back
  Json given;                                       // the answer to show, or a null
  bool reveal = false;                              // nothing can be pressed; the answer is marked
  bool sent = false;                                // nothing can be pressed: others still think
  bool showRight = false;                           // with what would have been right
  Action<const IVoiced&> Speak;                     // none: there are no buttons to listen
  // Kept through every rebuild and try of this question. Write each change into it at once.
  std::shared_ptr<Json> state;
  bool tight = false;  // there is little room: short answers stand two to a row
  Ref<Node> footer;    // for buttons; otherwise they go below the answers
  Ref<Label> hint;
  float width;
  Action<> Changed;  // the view looks different, though it wasn't built again
  double opens;      // real time: presses before it were meant for the question before

  bool Locked() const { return reveal || sent; }
  bool Wide() const { return width >= 700; }
  void Hint(std::string_view words);
};

// A bar of a chart.
struct QuizBar {
  std::string label;
  float value = 0;
  bool right = false;
};

// An answer after which a quiz can go on differently.
struct QuizChoice {
  std::string id, label;
};

// One kind of question: its editor, what learners see, and how answers are graded. A type keeps no state: everything is
// in the question's data, in the answer and in the play state. Answers come from outside: one of an odd shape is wrong,
// never an error.
class IQuestionType : public Object {
 public:
  struct Traits {
    std::string_view id, group, icon;  // group: one of QuestionTypes::Groups
    int place;                         // among all types
    bool graded = true;
    bool parts = false;                     // an answer can be right in part
    std::vector<std::string_view> columns;  // of a row that is pasted from a spreadsheet, after the question
    bool whole = false;                     // an answer that is a list means something only as a whole
    bool spread = false;                    // what stands side by side needs the whole width of a card
    bool choices = false;                   // learners choose from the list "choices"
    bool letters = false;                   // and a letter stands before each of them
  };
  explicit IQuestionType(Traits traits) : traits_(std::move(traits)) {}

  std::string_view Id() const { return traits_.id; }
  std::string_view Group() const { return traits_.group; }
  std::string_view Icon() const { return traits_.icon; }
  std::string NameKey() const { return "quiz.type." + std::string(Id()); }
  std::string DescriptionKey() const { return NameKey() + ".desc"; }
  bool Graded() const { return traits_.graded; }
  bool HasParts() const { return traits_.parts; }
  bool CountsWhole() const { return traits_.whole; }
  bool IsSpread() const { return traits_.spread; }
  bool HasChoices() const { return traits_.choices; }
  bool HasLetters() const { return traits_.letters; }
  int Place() const { return traits_.place; }
  const std::vector<std::string_view>& SpreadsheetColumns() const { return traits_.columns; }

  virtual bool OfferedIn(std::string_view quizKind) const;
  virtual Json CreateDefault(const std::string& language) const = 0;
  virtual std::vector<std::string_view> Validate(const QuizItem&) const { return {}; }  // keys of what isn't finished
  // Whether learners can give an answer at all. If not, they may go on without one.
  virtual bool CanBeAnswered(const QuizItem&) const { return true; }
  // None: a quiz can't branch by what was answered.
  virtual std::vector<QuizChoice> Branches(const QuizItem& item, const std::string& language) const;
  // Adds to an edit of rows what must follow in the same step: a new card lies in a group.
  virtual void Complete(QuizItem&) const {}
  virtual void BuildEditor(Node& parent, QuizEditContext& context) const = 0;
  virtual void BuildPlayer(Node& parent, QuizPlayContext& context) const = 0;
  virtual QuizGrade Grade(const QuizItem& item, const Json& answer) const = 0;
  virtual std::string Describe(const QuizItem& item, const Json& answer, const std::string& language) const = 0;
  virtual std::vector<QuizBar> Summary(const QuizItem& item, const std::vector<Json>& answers,
                                       const std::string& language) const = 0;
  virtual void FromRow(QuizItem&, const std::vector<std::string>&, const std::string&) const {}  // cells, language

 private:
  Traits traits_;
};

// For types whose view can't mark the right answer where it stands.
class IShowsRight {
 public:
  virtual ~IShowsRight() = default;
  virtual std::string RightWords(const QuizItem& item, const std::string& language) const = 0;
};

// For types whose next try can begin with what was right.
class IKeepsRight {
 public:
  virtual ~IKeepsRight() = default;
  virtual void KeepRight(const QuizItem& item, const Json& tried, Json& state) const = 0;
};

// What most types have in common.
class QuestionTypeBase : public IQuestionType {
 public:
  using IQuestionType::IQuestionType;
  static QuizWords Choices(const QuizItem& item);
  static QuizWords InOrder(QuizPlayContext& context, QuizWords words);  // the same through all builds of a question

 protected:
  static Box& List(Node& parent);
  static std::vector<std::string> Ids(const Json& answer);  // in an answer; none if it is of another shape
  static std::string OneId(const Json& answer);             // empty: it isn't one
};

}  // namespace Quelt::Creator
