/*
 * Implements the question with several right answers: its default data, checks, editor, player,
 * grading, reports and import from a table row. The choices are stored as words that carry an id
 * and a right flag, and answers are lists of these ids. While playing, one PickedAnswers object
 * holds the picks for all the buttons and adds the confirm step. PickedAnswers::RightOnes supplies
 * the right ids wherever they are needed, so player, check and grade agree on them.
 */
#include "app/activity/questions/several/SeveralAnswers.h"

#include "app/activity/questions/PickedAnswers.h"
#include "app/activity/questions/QuestionTypes.h"
#include "base/Text.h"

namespace Quelt::Creator {

namespace {

// A right answer that nobody chose has nearly the same look as one that was found.
void SayMissed(QueltButton& button, const std::string& language) {
  ::Label& words = CreatorUI::Words(button, QueltLoc::GetIn(language, "quiz.play.missed"), TextRole::BodySmall,
                                    ColorRole::TextSecondary);
  words.SetWrap(false).node().name = "Missed";
  // Moves the words to the place of the state icon, so they stand before it. Without an icon they
  // stay last.
  if (const Node* sign = button.node().Child("StateIcon")) words.node().SetIndex(sign->index());
}

}  // namespace

SeveralAnswers::SeveralAnswers()
    : QuestionTypeBase({.id = "multi",
                        .group = "choose",
                        .icon = "check_circle",
                        .place = 2,
                        .parts = true,
                        .columns = {"quiz.sheet.rights", "quiz.sheet.others"},
                        .choices = true,
                        .letters = true}) {}

Json SeveralAnswers::CreateDefault(const std::string& language) const {
  Json data = Json::object();
  QuizWords words;
  // "a" and "b" start out right and "c" wrong, so a new question already has more than one right
  // answer.
  for (const char* id : {"a", "b", "c"}) words.push_back(QuestionTypes::Word(id, language, "", *id != 'c'));
  QuestionTypes::SetWords(data, "choices", words);
  return data;
}

std::vector<std::string_view> SeveralAnswers::Validate(const QuizItem& item) const {
  const QuizWords words = Choices(item);
  std::vector<std::string_view> problems;
  if (words.size() < 2) problems.push_back("quiz.check.twoAnswers");
  // One right answer is enough here; just having none is a problem.
  if (PickedAnswers::RightOnes(words).empty()) problems.push_back("quiz.check.someRight");
  return problems;
}

void SeveralAnswers::BuildEditor(Node& parent, QuizEditContext& context) const {
  QuestionTypes::AnswerRows(parent, context, 10, false);
  auto say = [&context](bool on) {
    context.Data()["sayHowMany"] = on;
    context.Changed();
  };
  // A missing flag counts as on. BuildPlayer uses the same default, and the two must stay alike,
  // or the switch would show something other than what learners get.
  CreatorUI::SwitchRow(parent, "quiz.multi.hint", "quiz.multi.hint.hint", FlagOf(context.Data(), "sayHowMany", true),
                       {&context, say});
}

void SeveralAnswers::BuildPlayer(Node& parent, QuizPlayContext& context) const {
  const QuizWords words = InOrder(context, Choices(context.item));
  // Must come before slots[0] is used below, which needs at least one answer.
  if (words.empty()) return;
  // Zero means that no number is announced, because the switch is off or because no answer is
  // right. With "a" and "b" right, need is 2.
  const size_t need = FlagOf(context.item.data, "sayHowMany", true) ? PickedAnswers::RightOnes(words).size() : 0;
  if (need) {  // afterwards its line stays, empty: the answers keep their places
    const std::string words = QueltLoc::GetIn(context.language, "quiz.play.chooseN", {static_cast<int>(need)});
    CreatorUI::Words(parent, context.reveal ? " " : words, TextRole::BodySmall, ColorRole::TextSecondary);
  }
  std::vector<std::string> texts;
  for (const QuizWord& word : words) texts.push_back(QuestionTypes::Say(word.text, context.language));
  const std::vector<Node*> slots = QuestionTypes::AnswerSlots(parent, context, texts);
  // The picks sit on the first slot but serve every button; each press below refers to this one
  // object.
  PickedAnswers& picks = PickedAnswers::On(*slots[0], context, need);
  // Letters are worked out from both the shown order and the stored one, since InOrder may have
  // arranged the words differently.
  const std::vector<int> letters = QuestionTypes::Letters(words, Choices(context.item));
  for (size_t i = 0; i < words.size(); ++i) {
    const std::string id = words[i].Id(), name = "Answer_" + std::to_string(letters[i]);
    // The button does not exist yet when this is made, so it is looked up by name in its slot at
    // the time of the press. Id and name are copied, as they end with this turn of the loop.
    auto press = [&picks, id, name, slot = slots[i]] { picks.Toggle(id, *slot->Child(name)->Get<QueltButton>()); };
    QueltButton& button = QuestionTypes::AnswerButton(*slots[i], letters[i], texts[i], context,
                                                      {.voice = &words[i],
                                                       .mark = picks.MarkOf(words[i]),
                                                       .chosen = picks.Has(id),
                                                       .picture = words[i].picture.value_or(""),
                                                       .id = id,
                                                       .press = {&picks, press}});
    // An answer with a mark that was not picked is a right one that was missed, and gets words to
    // tell it apart.
    if (!picks.Has(id) && picks.MarkOf(words[i])) SayMissed(button, context.language);
  }
  picks.AddConfirm(parent);
}

QuizGrade SeveralAnswers::Grade(const QuizItem& item, const Json& answer) const {
  const std::vector<std::string> ids = Ids(answer);
  // Right ids are read from the item at the time of grading, not from the answer.
  return PickedAnswers::Grade({ids.begin(), ids.end()}, PickedAnswers::RightOnes(Choices(item)));
}

std::string SeveralAnswers::Describe(const QuizItem& item, const Json& answer, const std::string& language) const {
  return QuestionTypes::NamesOf(Choices(item), answer, language);
}

std::vector<QuizBar> SeveralAnswers::Summary(const QuizItem& item, const std::vector<Json>& answers,
                                             const std::string& language) const {
  // One answer can hold several ids and so add to several bars; their sum may exceed the number of
  // answers.
  return QuestionTypes::CountWords(Choices(item), answers, language, &Ids);
}

// The right answers stand in the first cell, with slashes between them.
void SeveralAnswers::FromRow(QuizItem& item, const std::vector<std::string>& cells, const std::string& language) const {
  QuizWords words;
  auto add = [&](std::string_view cell, bool right) {
    const std::string text = Text::Trim(cell);
    // Blank pieces are dropped. The id is chosen against the words added so far, so each word must
    // be in the list before the next is made.
    if (!text.empty()) words.push_back(QuestionTypes::Word(QuestionTypes::NewWordId(words), language, text, right));
  };
  for (size_t i = 0; i < cells.size(); ++i) {
    if (i > 0) {
      add(cells[i], false);
      continue;
    }
    // The cells "2/3", "4" and "" give 2 and 3 as right and 4 as wrong. A slash in a later cell is
    // plain text. Without any cells this is not reached and the choices end up empty.
    for (const auto piece : std::views::split(std::string_view(cells[0]), '/'))
      add(std::string_view(piece.begin(), piece.end()), true);
  }
  QuestionTypes::SetWords(item.data, "choices", words);
}

void SeveralAnswers::KeepRight(const QuizItem& item, const Json& tried, Json& state) const {
  const std::set<std::string> right = PickedAnswers::RightOnes(Choices(item));
  Json kept = Json::array();
  // Keeps the order of picking: "a", "c", "b" with "a" and "b" right leaves "a", "b". The list
  // replaces the former picks even when it is empty.
  for (const std::string& id : Ids(tried)) {
    if (right.contains(id)) kept.push_back(id);
  }
  state["picked"] = std::move(kept);
}

}  // namespace Quelt::Creator
