/*
 * Implements the question in which one of several answers is right. The answers are a word list
 * under "choices" in the item's data, and what a learner gives is the id of one word. Grade,
 * Describe and Summary therefore go by id, whatever order BuildPlayer has shown the answers in.
 * CreateDefault and FromRow both fill the list, and Validate reports one with too few answers or
 * without exactly one right.
 */
#include "app/activity/questions/single/SingleChoice.h"

#include "app/activity/questions/QuestionTypes.h"
#include "base/Text.h"

namespace Quelt::Creator {

SingleChoice::SingleChoice()
    : QuestionTypeBase({.id = "single",
                        .group = "choose",
                        .icon = "trip_origin",
                        .place = 1,
                        .columns = {"quiz.sheet.right", "quiz.sheet.others"},
                        .choices = true,
                        .letters = true}) {}

Json SingleChoice::CreateDefault(const std::string& language) const {
  Json data = Json::object();
  QuizWords words;
  words.push_back(QuestionTypes::Word("a", language, "", true));
  words.push_back(QuestionTypes::Word("b", language, ""));
  QuestionTypes::SetWords(data, "choices", words);
  return data;
}

std::vector<std::string_view> SingleChoice::Validate(const QuizItem& item) const {
  const QuizWords words = Choices(item);
  std::vector<std::string_view> problems;
  if (words.size() < 2) problems.push_back("quiz.check.twoAnswers");
  // No right answer and two right answers are the same problem here. An empty list reports both
  // problems.
  if (std::ranges::count(words, true, &QuizWord::right) != 1) problems.push_back("quiz.check.oneRight");
  return problems;
}

void SingleChoice::BuildEditor(Node& parent, QuizEditContext& context) const {
  QuestionTypes::AnswerRows(parent, context, 8, true);
}

void SingleChoice::BuildPlayer(Node& parent, QuizPlayContext& context) const {
  const QuizWords words = InOrder(context, Choices(context.item));
  const std::string given = OneId(context.given);
  // Earlier wrong picks count only while one plays. In the reveal the list stays empty, so the
  // marks come from the given answer alone.
  const std::vector<std::string> tried =
      context.reveal ? std::vector<std::string>() : Ids(PartOf(*context.state, "wrongPicks"));
  std::vector<std::string> texts;
  for (const QuizWord& word : words) texts.push_back(QuestionTypes::Say(word.text, context.language));
  const std::vector<Node*> slots = QuestionTypes::AnswerSlots(parent, context, texts);
  const std::vector<int> letters = QuestionTypes::Letters(words, Choices(context.item));
  for (size_t i = 0; i < words.size(); ++i) {
    const QuizWord& word = words[i];
    // The press handler keeps its own copy of the id, since words is gone by the time of the
    // press.
    const std::string id = word.Id();
    const bool wasWrong = std::ranges::find(tried, id) != tried.end();
    QuestionTypes::AnswerLook look{
        .voice = &word, .chosen = !given.empty() && id == given, .picture = word.picture.value_or(""), .id = id};
    // The order matters: a chosen answer is marked by its own rightness first, even without
    // showRight. An unchosen right one is marked only if showRight is on.
    if (context.reveal && look.chosen)
      look.mark = word.right;
    else if (context.reveal && word.right && context.showRight)
      look.mark = true;
    else if (wasWrong)
      look.mark = false;
    // An answer that was already wrong gets no press, so it can't be given a second time.
    if (!wasWrong) look.press = {&context, [&context, id] { context.Answer(Json(id)); }};
    QueltButton& button = QuestionTypes::AnswerButton(*slots[i], letters[i], texts[i], context, look);
    if (wasWrong) QuestionTypes::Still(button, true, false);
  }
}

QuizGrade SingleChoice::Grade(const QuizItem& item, const Json& answer) const {
  const std::string id = OneId(answer);
  // Without the check for an empty id, no answer at all could match a word that has no id.
  return QuizGrade::Of(!id.empty() && std::ranges::any_of(Choices(item), [&](const QuizWord& word) {
    return word.right && word.Id() == id;
  }));
}

std::string SingleChoice::Describe(const QuizItem& item, const Json& answer, const std::string& language) const {
  const std::string id = OneId(answer);
  return id.empty() ? std::string() : QuestionTypes::NamesOf(Choices(item), Json(id), language);
}

std::vector<QuizBar> SingleChoice::Summary(const QuizItem& item, const std::vector<Json>& answers,
                                           const std::string& language) const {
  return QuestionTypes::CountWords(Choices(item), answers, language, &Ids);
}

// The first cell is the right answer, all others are wrong ones.
void SingleChoice::FromRow(QuizItem& item, const std::vector<std::string>& cells, const std::string& language) const {
  QuizWords words;
  for (size_t i = 0; i < cells.size(); ++i) {
    const std::string text = Text::Trim(cells[i]);
    // The id is made from the words kept so far, so it must be asked for before the new one is
    // added. Empty cells are skipped, but the right mark goes by the cell's place: if the first
    // cell is blank, no word is right.
    if (!text.empty()) words.push_back(QuestionTypes::Word(QuestionTypes::NewWordId(words), language, text, i == 0));
  }
  QuestionTypes::SetWords(item.data, "choices", words);
}

}  // namespace Quelt::Creator
