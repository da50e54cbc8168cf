#pragma once
#include <functional>
#include <span>

#include "app/activity/questions/QuestionType.h"
#include "base/Event.h"
#include "base/PerRun.h"

namespace Quelt::Creator {

// All types of questions, and what they are made of. A type is a folder with its class and a Start.cpp:
//
//   start.Loaded([] { QuestionTypes::Register(Make<SingleChoice>()); });
class QuestionTypes {
 public:
  static constexpr std::array<std::string_view, 4> Groups{"choose", "order", "write", "opinion"};
  static void Register(const Own<IQuestionType>& type);  // takes the place of one with the same id
  static const std::vector<Own<IQuestionType>>& All();
  static const IQuestionType* Get(std::string_view id);
  static bool IsGraded(std::string_view id);

  // ---- lists of answers in a question's data
  static QuizWords Words(const Json& data, std::string_view key);  // a copy; what can't be read is left out
  static void SetWords(Json& data, std::string_view key, const QuizWords& words);
  static void Sort(QuizWords& words, const std::vector<std::string>& order);  // by their ids; the others come last
  // Also remembers the ids of deleted words: nobody gets one of them again, and with it old voices and results.
  static std::string NewWordId(const QuizWords& words, const Json& data = {});
  static void Forget(Json& data, const std::string& id);  // nobody gets it again; SetWords does it by itself
  static QuizWord Word(std::string id, std::string_view language, std::string_view text, bool right = false,
                       std::optional<std::string> group = {});
  static std::string Say(const LocText& text, std::string_view language);
  static std::string Letter(size_t place);
  // The text of one of them. A picture without words is called by the letter of its place.
  static std::string NameOf(const QuizWords& words, size_t place, std::string_view language);
  static std::string NamesOf(const QuizWords& words, const Json& answer, std::string_view language);  // "Ice + B"
  // The places of the letters beside answers: as they stand there, or their own ones if a letter is all their name.
  static std::vector<int> Letters(const QuizWords& shown, const QuizWords& words);
  using Picked = std::function<std::vector<std::string>(const Json& answer)>;
  static std::vector<QuizBar> CountWords(const QuizWords& words, const std::vector<Json>& answers,
                                         const std::string& language, const Picked& picked);
  static std::vector<std::string> Ids(const Json& answer);  // in an answer; none if it is of another shape
  static int Answered(const std::vector<Json>& answers);    // how many aren't skipped
  template <class T>
  static std::vector<T> Shuffled(std::vector<T> list, Random& random) {
    random.Shuffle(list);
    return list;
  }

  // ---- editor
  struct Rows {
    std::string key, addKey;
    size_t least = 0, most = 8;
    std::function<void(Node& row, const QuizWord& word)> mark;  // adds controls of the type
    bool pictures = false, feedback = false;
    bool feedbackOnDemand = false;  // its field comes with a button, where one points with a mouse
    bool reacts = false;            // picking one can do something: see `ReactionTools`
    std::string placeholderKey = "quiz.answer.placeholder";
  };
  // A card for each word of a list, and a button for one more. Enter goes to the next, and from the last to a new one.
  static void WordRows(Node& parent, QuizEditContext& context, Rows rows);
  // For features that add a button to such rows: to all, or where picking one can do something. Text: the list's key.
  static inline PerRun<Event<Node&, QuizEditContext&, const std::string&, const QuizWord&>> WordTools, ReactionTools;
  // A choice among numbers. One that counts but isn't offered, as an agent may have set it, shows all the same.
  static void PickNumber(Node& row, QuizEditContext& context, const std::string& key, std::span<const int> offered,
                         int now, const std::function<std::string(int)>& say);
  // The rows of answers to choose from, with a tick at what is right.
  static void AnswerRows(Node& parent, QuizEditContext& context, size_t most, bool onlyOneRight);
  // `only`: the others are wrong then.
  static void RightTick(Node& row, QuizEditContext& context, const std::string& key, const QuizWord& word, bool only);

  // ---- learners
  struct AnswerLook {
    const IVoiced* voice = nullptr;
    std::optional<bool> mark;  // right or wrong
    bool chosen = false;
    std::string picture, badge;  // badge: the letter of its place, if it names none
    std::string id;              // under which the room counts it: then one sees how many gave it
    Action<> press;              // none: it can't be pressed
    bool lights = true;          // a press shows at once
  };
  static QueltButton& AnswerButton(Node& parent, int index, std::string_view text, QuizPlayContext& context,
                                   const AnswerLook& look);
  static void LetAnswer(QueltButton& button, QuizPlayContext& context, const AnswerLook& look);  // one of another shape
  // The places of the answers: many short ones stand two to a row.
  static std::vector<Node*> AnswerSlots(Node& parent, const QuizPlayContext& context,
                                        const std::vector<std::string>& texts);
  static void Still(Control& control, bool locked, bool dim);
  static void Paint(QueltButton& button, const Color& colour);
  // None when the answer is shown already. `answer` is asked when it is pressed.
  static QueltButton* Confirm(Node& parent, QuizPlayContext& context, std::function<Json()> answer,
                              std::function<bool()> ready = {}, std::string_view key = "quiz.play.confirm",
                              std::string_view icon = "check");
  static void Ready(QueltButton* button, bool ready);
  static QueltButton& FooterAction(QuizPlayContext& context, Node& parent, std::string_view key, std::string_view icon,
                                   Action<> press);

  // ---- results. With a number of people the bars are their shares, otherwise plain values.
  static void Bars(Node& parent, const std::vector<QuizBar>& rows, int people = 0);
};

}  // namespace Quelt::Creator
