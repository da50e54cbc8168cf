/*
 * Reads the cards of a reveal question from its JSON, decides whether a guess names one, and
 * grades and reports answers. Cards and Found turn loose JSON into clean lists, and the other
 * methods build on these two instead of reading the raw data. An answer is tied to the question by
 * card ids, so ids without a card have no effect on grade, description or summary. BuildPlayer
 * leaves the playing to RevealBoard, which matches guesses through NamedBy.
 */
#include "app/activity/questions/reveal/RevealCards.h"

#include "app/activity/questions/AnswerParts.h"
#include "app/activity/questions/reveal/RevealBoard.h"
#include "app/activity/questions/text/FreeText.h"
#include "base/Text.h"

namespace Quelt::Creator {

using Card = RevealCards::Card;

// ---- cards

std::string Card::Title(std::string_view language) const {
  return FreeText::WordGroup::Say(PartOf(data, "title"), language);
}
std::string Card::Content(std::string_view language) const {
  return FreeText::WordGroup::Say(PartOf(data, "content"), language);
}

std::vector<std::string> Card::Names() const {
  std::vector<std::string> names;
  for (const char* key : {"title", "accept"}) {
    // Title and accepted words are each wrapped as a word group, so that AllWords can take both
    // apart in the same way.
    FreeText::WordGroup group{Json::object()};
    group.data["words"] = PartOf(data, key);
    for (std::string& name : group.AllWords()) names.push_back(std::move(name));
  }
  return names;
}

bool Card::NamedBy(std::string_view guess) const {
  // The spaces around both texts make whole words match: a guess with "cat" somewhere in it names
  // the card "cat", but "category" does not.
  const std::string text = " " + RevealCards::Simple(guess) + " ";
  return std::ranges::any_of(Names(), [&](const std::string& name) {
    const std::string simple = RevealCards::Simple(name);
    // A name of which nothing is left would become two spaces, and a guess of which nothing is
    // left would then match it.
    return !simple.empty() && text.find(" " + simple + " ") != std::string::npos;
  });
}

std::string RevealCards::Simple(std::string_view words) {
  std::string simple;
  for (std::string word : Text::Split(FreeText::Spaced(FreeText::Plain(words)), " ")) {
    // Drops one last letter from words of more than three: "cats" becomes "cat", while "bus"
    // stays. "glass" turns into "glas", which does no harm, since names and guesses are both cut
    // this way.
    if (Text::Length(word) > 3 && (word.ends_with('s') || word.ends_with('x'))) word.pop_back();
    simple += (simple.empty() ? "" : " ") + word;
  }
  return simple;
}

Json RevealCards::NewCard(const std::string& id, const std::string& language) {
  return {{"id", id}, {"title", {{language, ""}}}, {"accept", Json::object()}, {"content", {{language, ""}}}};
}

std::vector<Card> RevealCards::Cards(const QuizItem& item) {
  std::vector<Card> cards;
  const Json& list = PartOf(item.data, "cards");
  if (!list.is_array()) return cards;
  for (const Json& one : list) {
    // Entries that are not objects are skipped. Each card holds a copy of its JSON, so changing it
    // leaves the item as it was.
    if (one.is_object()) cards.push_back({one});
  }
  return cards;
}

std::vector<std::string> RevealCards::Found(const Json& answer) {
  std::vector<std::string> cards;
  const Json& found = PartOf(answer, "found");
  for (std::string& id : found.is_array() ? Ids(found) : std::vector<std::string>()) {
    // Keeps the first of repeated ids: "b", "a", "b" gives "b", "a".
    if (!std::ranges::count(cards, id)) cards.push_back(std::move(id));
  }
  return cards;
}

// ---- the type

RevealCards::RevealCards()
    : QuestionTypeBase(
          {.id = "reveal", .group = "write", .icon = "style", .place = 14, .parts = true, .spread = true}) {}

Json RevealCards::CreateDefault(const std::string& language) const {
  Json cards = Json::array();
  for (const char* id : {"a", "b", "c"}) cards.push_back(NewCard(id, language));
  Json data = Json::object();
  data["cards"] = std::move(cards);
  return data;
}

std::vector<std::string_view> RevealCards::Validate(const QuizItem& item) const {
  const std::vector<Card> cards = Cards(item);
  std::vector<std::string_view> problems;
  if (cards.size() < Least) problems.push_back("quiz.check.reveal.two");
  // A card without any name could not be found by any guess.
  if (std::ranges::any_of(cards, [](const Card& card) { return card.Names().empty(); }))
    problems.push_back("quiz.check.reveal.title");
  return problems;
}

void RevealCards::BuildPlayer(Node& parent, QuizPlayContext& context) const { RevealBoard::Make(parent, context); }

QuizGrade RevealCards::Grade(const QuizItem& item, const Json& answer) const {
  const std::vector<Card> cards = Cards(item);
  // Without cards there is nothing to miss, so this counts as right.
  if (cards.empty()) return QuizGrade::Of(true);
  const std::vector<std::string> found = Found(answer);
  // Counts the cards whose id was found: 3 of 4 cards are graded as 3 parts out of 4. The number
  // of tries plays no part.
  return AnswerParts::Grade(static_cast<size_t>(std::ranges::count_if(
                                cards, [&](const Card& card) { return std::ranges::count(found, card.Id()) > 0; })),
                            cards.size());
}

std::string RevealCards::Describe(const QuizItem& item, const Json& answer, const std::string& language) const {
  const std::vector<std::string> found = Found(answer);
  std::string text;
  // Titles come in the order of the cards, not in that in which they were found.
  for (const Card& card : Cards(item)) {
    if (std::ranges::count(found, card.Id())) text += (text.empty() ? "" : ", ") + card.Title(language);
  }
  return text;
}

std::vector<QuizBar> RevealCards::Summary(const QuizItem& item, const std::vector<Json>& answers,
                                          const std::string& language) const {
  std::vector<QuizBar> bars;
  std::map<std::string, size_t> places;
  for (const Card& card : Cards(item)) {
    // The place is noted before the bar is added, so it is the index of that bar. Found lists an
    // id once, so one answer adds at most 1 to a bar.
    places.emplace(card.Id(), bars.size());
    bars.push_back({card.Title(language), 0, true});
  }
  for (const Json& answer : answers) {
    for (const std::string& id : Found(answer)) {
      if (auto place = places.find(id); place != places.end()) ++bars[place->second].value;
    }
  }
  return bars;
}

}  // namespace Quelt::Creator
