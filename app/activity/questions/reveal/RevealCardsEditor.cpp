/*
 * Builds the editing form of a reveal question, with a box per card for its title, further
 * accepted names and content. The form is drawn from copies of the cards, while changes go through
 * CardsOf into the data of the context. Text is stored under the language being edited and
 * reported with Changed. Adding or removing a card also calls Refresh, as the rows themselves have
 * to change.
 */
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/reveal/RevealCards.h"
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"

// The editor of cards: what is on each, by which names it is found, and what it then tells.

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

Json& CardsOf(QuizEditContext& context) {
  // A missing or malformed list is replaced by an empty array in the data itself, so callers can
  // loop and append without a check. The reference points into that data.
  Json& cards = context.Data()["cards"];
  if (!cards.is_array()) cards = Json::array();
  return cards;
}

TextField& AddText(Node& parent, QuizEditContext& context, const std::string& id, const std::string& key,
                   std::string_view placeholder, const std::string& value, float height) {
  // The card is looked up by id at each commit, because positions shift when a card is removed. If
  // no card has the id any more, nothing is written.
  auto commit = [&context, id, key](const std::string& typed) {
    for (Json& card : CardsOf(context)) {
      if (TextOf(card, "id") != id) continue;
      Json& texts = card[key];
      if (!texts.is_object()) texts = Json::object();
      const std::string text = Text::Cut(Text::Trim(typed), RevealCards::LongestText);
      // An emptied text removes the entry of this language instead of storing a blank; other
      // languages keep theirs.
      if (text.empty())
        texts.erase(context.language);
      else
        texts[context.language] = text;
    }
    context.Changed();
  };
  const Action<const std::string&> committed{&context, commit};
  // Heights above 40 give an area for longer text: the content with 64 does, title and names with
  // 38 get a plain field.
  TextField& field = height > 40 ? CreatorUI::Area(parent, placeholder, value, committed, height)
                                 : CreatorUI::Field(parent, placeholder, value, committed, -1, false, height);
  field.limit = RevealCards::LongestText;
  return field;
}

void AddCard(QuizEditContext& context) {
  Json& cards = CardsOf(context);
  // Holds the limit here too, apart from the disabled button.
  if (cards.size() >= RevealCards::Most) return;
  QuizWords ids;
  // The ids are wrapped as words without text just because NewWordId expects such a list to pick
  // an unused one.
  for (const Json& card : cards) ids.push_back(QuestionTypes::Word(TextOf(card, "id"), context.language, ""));
  const std::string id = QuestionTypes::NewWordId(ids, context.Data());
  cards.push_back(RevealCards::NewCard(id, context.language));
  // BuildEditor compares this with the id of each card and starts typing in the title of the new
  // one, so it must be set before Refresh.
  context.focus = "cards/" + id;
  context.Changed();
  context.Refresh();
}

void RemoveCard(QuizEditContext& context, const std::string& id) {
  Json& cards = CardsOf(context);
  // At two cards nothing is removed; the button is disabled at the same limit.
  if (cards.size() <= RevealCards::Least) return;
  Json left = Json::array();
  for (const Json& card : cards) {
    if (TextOf(card, "id") != id) left.push_back(card);
  }
  cards = std::move(left);
  QuestionTypes::Forget(context.Data(), id);
  context.Changed();
  context.Refresh();
}

}  // namespace

void RevealCards::BuildEditor(Node& parent, QuizEditContext& context) const {
  const std::vector<Card> cards = Cards(context.item());
  for (size_t i = 0; i < cards.size(); ++i) {
    const std::string id = cards[i].Id();
    Box& card = CreatorUI::Card(parent, "Card_" + std::to_string(i), ColorRole::SurfaceSunken, 12, 10, 6);
    Box& head = CreatorUI::Row(card, "Head", 8, 38);
    ::Label& number = CreatorUI::Words(head, std::to_string(i + 1), TextRole::BodyStrong, ColorRole::TextSecondary);
    Factory::Size(number.SetAlign(AlignX::Center, AlignY::Middle), 22, 30, 0);
    // Shows the text of the edited language alone, the same entry that AddText writes back.
    auto text = [&](const char* key) { return TextOf(PartOf(cards[i].data, key), context.language); };
    TextField& title = AddText(head, context, id, "title", "quiz.reveal.title.placeholder", text("title"), 38);
    if (context.focus == "cards/" + id) title.StartTyping();
    CreatorUI::IconButton(head, "Remove", "delete", "quiz.reveal.remove.tip",
                          {&context, [&context, id] { RemoveCard(context, id); }}, ControlSize::Small)
        .SetInteractable(cards.size() > Least);
    AddText(card, context, id, "accept", "quiz.reveal.accept.placeholder", text("accept"), 38);
    AddText(card, context, id, "content", "quiz.reveal.content.placeholder", text("content"), 64);
  }
  const bool full = cards.size() >= Most;
  QueltButton& add = CreatorUI::Button(parent, "quiz.reveal.add", ButtonVariant::Secondary, "add",
                                       {&context, [&context] { AddCard(context); }}, ControlSize::Small);
  Factory::FillWidth(add);
  add.SetInteractable(!full);
  CreatorUI::Hint(parent, "quiz.reveal.hint");
}

}  // namespace Quelt::Creator
