/*
 * Works out what the quiz map shows from the quiz definition alone: which items have cards, where
 * they stand, and the words, kinds and colours of the links between them. Nothing is kept between
 * calls, so results follow the quiz passed in. Order is the common ground: Number and Places both
 * walk it, so numbering and layout agree. New conditions run from Kinds through Usual to SetKind.
 * Remove is the one function here that edits the document.
 */
#include "app/activity/quizzes/studio/QuizFlow.h"

#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/studio/QuizParts.h"
#include "app/activity/quizzes/studio/QuizStudio.h"

namespace Quelt::Creator {

namespace {

// With cards 240 wide, a column of 300 leaves a gap of 60 for the arrows between neighbours.
constexpr float Left = 150, Top = 60, Column = 300, Row = 210;
constexpr int PerRow = 5;
constexpr float PillDown = 21;  // level with the ports of the cards

}  // namespace

// ---- what stands where

std::vector<const QuizItem*> QuizFlow::Order(const QuizDef& quiz) {
  std::vector<const QuizItem*> items;
  for (const QuizParts::Row& row : QuizParts::Rows(quiz)) {
    // Pool members are passed over because they are listed inside their pool's card. The pointers
    // are borrowed from the quiz, so don't hold them across an edit.
    if (!row.item.empty() && row.pool.empty()) items.push_back(quiz.Item(row.item));
  }
  return items;
}

int QuizFlow::Number(const QuizDef& quiz, const QuizItem& item) {
  int number = 0;
  for (const QuizItem* one : Order(quiz)) {
    // Pools take part in the order but use up no number: in question, pool, question the last one
    // is 2. A pool itself gets the number of the question before it.
    number += !one->IsPool();
    if (one->id == item.id) break;
  }
  return number;
}

// Each section begins a row. What somebody moved stays there.
std::map<std::string, Vector2> QuizFlow::Places(const QuizDef& quiz, bool tidy) {
  std::map<std::string, Vector2> places;
  // Starting one column to the left puts the end of an empty quiz where the first card would
  // stand: -150 + 300 = 150.
  Vector2 last{Left - Column, Top};
  int row = -1, inRow = 0;
  std::string section;
  for (const QuizItem* item : Order(quiz)) {
    const std::string now = QuizParts::SectionOf(quiz, *item);
    // A full row wraps too: the sixth question of the first section lands at x 150, y 60 + 210 =
    // 270.
    if (row < 0 || now != section || inRow == PerRow) {
      ++row;
      inRow = 0;
    }
    section = now;
    last = {Left + Column * static_cast<float>(inRow++), Top + Row * static_cast<float>(row)};
    places[item->id] = last;
  }
  places[Start] = {24, Top + PillDown};
  places[QuizLink::End] = last + Vector2{Column, PillDown};
  for (const auto& [id, place] : quiz.layout) {
    // The two ends are already in the map here, so they can be moved as well. Saved places of
    // items without a card are ignored.
    if (!tidy && place.size() >= 2 && places.contains(id)) places[id] = {place[0], place[1]};
  }
  return places;
}

std::string QuizFlow::Words(const QuizItem& item, const std::string& language) {
  const std::string words = QuestionTypes::Say(item.text, language);
  return words.empty() ? QueltLoc::Get("quiz.question.empty") : words;
}

// ---- links

std::vector<QuizFlow::Choice> QuizFlow::Choices(const QuizItem& item, const std::string& language) {
  const IQuestionType* type = QuestionTypes::Get(item.type);
  return type ? type->Branches(item, language) : std::vector<Choice>();
}

std::vector<std::string> QuizFlow::Kinds(const QuizDef& quiz, const QuizItem* from) {
  std::vector<std::string> kinds;
  // The order counts, since Usual takes the front one as the default for a new link.
  if (from && quiz.IsGraded() && QuestionTypes::IsGraded(from->type))
    kinds.insert(kinds.end(), {QuizCondition::Right, QuizCondition::Wrong});
  if (from && !Choices(*from, quiz.mainLanguage).empty()) kinds.emplace_back(QuizCondition::Choice);
  if (quiz.IsGraded()) kinds.insert(kinds.end(), {QuizCondition::ScoreBelow, QuizCondition::ScoreAbove});
  // These two need nothing from the quiz or the item, so the list is never empty and front() in
  // Usual holds.
  kinds.insert(kinds.end(), {QuizCondition::Variable, QuizCondition::Always});
  return kinds;
}

QuizCondition QuizFlow::Usual(const QuizDef& quiz, const QuizItem& from, const std::string& language) {
  QuizCondition when;
  const std::string first = Kinds(quiz, &from).front();
  // Where a score or variable condition comes first, the condition stays as constructed.
  if (first == QuizCondition::Right || first == QuizCondition::Choice) SetKind(when, first, Choices(from, language));
  return when;
}

void QuizFlow::SetKind(QuizCondition& when, const std::string& kind, const std::vector<Choice>& choices) {
  when.kind = kind;
  // A choice id means nothing as a score and the other way round, so the old value must not
  // survive a change of kind.
  when.value = std::nullopt;
  if (kind == QuizCondition::Choice && !choices.empty()) when.value = choices.front().id;
  if (kind == QuizCondition::ScoreBelow || kind == QuizCondition::ScoreAbove) when.value = "50";
}

std::vector<size_t> QuizFlow::LinksFrom(const QuizDef& quiz, std::string_view item) {
  std::vector<size_t> places;
  for (size_t i = 0; i < quiz.links.size(); ++i) {
    // The places come in ascending order, which the map uses to number the links of one card.
    if (quiz.links[i].from.value_or("") == item) places.push_back(i);
  }
  return places;
}

std::string QuizFlow::Describe(const QuizDef& quiz, const QuizLink& link, const std::string& language) {
  const QuizCondition& when = link.when;
  const std::string value = when.value.value_or("");
  if (when.kind == QuizCondition::Right || when.kind == QuizCondition::Wrong)
    return QueltLoc::Get("quiz.cond." + when.kind);
  if (when.kind == QuizCondition::ScoreBelow || when.kind == QuizCondition::ScoreAbove)
    return QueltLoc::Get("quiz.cond." + when.kind, {value.empty() ? "0" : value});
  if (when.kind == QuizCondition::Choice) {
    const QuizItem* from = quiz.Item(link.from.value_or(""));
    const std::vector<Choice> choices = from ? Choices(*from, language) : std::vector<Choice>();
    const auto chosen = std::ranges::find(choices, value, &Choice::id);
    // A choice that no longer exists shows its stored id, and a link with none picked shows a
    // question mark.
    return QueltLoc::Get("quiz.cond.choice", {chosen != choices.end() ? chosen->label
                                              : value.empty()         ? std::string("?")
                                                                      : value});
  }
  // Unknown kinds read as unconditional, and ColourOf gives them the matching neutral colour.
  if (when.kind != QuizCondition::Variable) return QueltLoc::Get("quiz.cond.always");
  const std::string variable = when.variable.value_or("");
  if (variable.empty()) return QueltLoc::Get("quiz.cond.variable.none");
  return QueltLoc::Get("quiz.cond.variable", {variable, QueltLoc::Get("dialogues.op." + OperatorWord(when.op)), value});
}

std::string QuizFlow::OperatorWord(std::string_view op) {
  // Must stay in step with Operators: ">=" is at index 4 and so gives "ge". Unknown operators
  // count as "eq".
  constexpr std::array<std::string_view, 6> Words{"eq", "ne", "gt", "lt", "ge", "le"};
  const auto at = std::ranges::find(Operators, op);
  return std::string(at == Operators.end() ? Words[0] : Words[static_cast<size_t>(at - Operators.begin())]);
}

Color QuizFlow::ColourOf(const QuizCondition& when) {
  if (when.kind == QuizCondition::Right) return CreatorUI::C(ColorRole::Success, {0, 1, 0, 1});
  if (when.kind == QuizCondition::Wrong) return CreatorUI::C(ColorRole::Danger, {1, 0, 0, 1});
  if (when.kind == QuizCondition::Choice) return CreatorUI::C(ColorRole::Accent, {0, 1, 1, 1});
  if (when.kind == QuizCondition::ScoreBelow || when.kind == QuizCondition::ScoreAbove)
    return CreatorUI::C(ColorRole::Warning, {1, 0.92f, 0.016f, 1});
  if (when.kind == QuizCondition::Variable) return CreatorUI::C(ColorRole::Info, {0, 0, 1, 1});
  return CreatorUI::C(ColorRole::TextSecondary, {0.5f, 0.5f, 0.5f, 1});
}

// The index must be valid. Later links move down by one, and a selected link is known by its
// index, so the selection is cleared.
void QuizFlow::Remove(QuizStudio& studio, size_t link) {
  studio.document().Do([&](QuizDef& quiz) { quiz.links.erase(quiz.links.begin() + static_cast<ptrdiff_t>(link)); });
  UI::QueltToasts::ShowKey("quiz.link.deleted");
  studio.Select({});
}

}  // namespace Quelt::Creator
