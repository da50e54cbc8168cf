/*
 * Answers a chat question by comparing its words with the lists of a BotLanguage and the names of
 * things. Read cuts the question into words, LanguageOf picks the language, and commas and joining
 * words split it into clauses. Each clause that ReadOrder understands becomes actions, and if
 * there are any, their JSON is the whole answer. Otherwise the question is tried against one topic
 * after another and the first that fits answers, so the order of those tests matters.
 */
#include "service/bot/BotMind.h"

#include <algorithm>
#include <optional>

#include "base/Text.h"
#include "rooms/bot/BotAnswer.h"
#include "service/accounts/StockWords.h"
#include "service/bot/BotLanguage.h"

namespace {

struct Word {
  std::string typed, plain;  // the latter in small letters without accents
  size_t end = 0;            // behind it, in the question
};
using Sentence = std::vector<Word>;

// Commas, semicolons and full stops become a word "," of their own, at which Answer begins a new
// clause. Other punctuation only parts words, but #, _ and & belong to them: "red_ball #ff0000;
// go!" gives red_ball, #ff0000, "," and go.
Sentence Read(const std::string& text) {
  Sentence words;
  std::string word;
  size_t at = 0;
  // Called while `at` is still on the character behind the word, so that is the word's end. The
  // loop moves `at` on only afterwards.
  const auto end = [&] {
    if (!word.empty()) words.push_back({word, Text::Folded(word), at});
    word.clear();
  };
  for (size_t next = 0; at < text.size(); at = next) {
    const char32_t character = Text::Read(text, next);
    const bool part = character == '#' || character == '_' || character == '&' || !Text::IsPunctuation(character);
    if (part && !Text::IsSpace(character)) {
      Text::Add(word, character);
      continue;
    }
    end();
    if (character == ',' || character == ';' || character == '.') words.push_back({",", ",", next});
  }
  end();
  return words;
}

std::string Typed(const Sentence& words) {
  std::string text;
  for (const Word& word : words) text += (text.empty() ? "" : " ") + word.typed;
  return text;
}

bool HasAny(const Sentence& words, const BotLanguage::Words& of) {
  return std::ranges::any_of(words, [&](const Word& word) { return BotLanguage::In(of, word.plain); });
}

// In which most of its words are; else the one that the asker reads.
const BotLanguage& LanguageOf(const Sentence& words, std::string_view wanted) {
  const BotLanguage* best = nullptr;
  int most = 0;
  for (const BotLanguage& language : BotLanguage::All()) {
    // The asker's own language starts with 1 and a known word adds 2 or 4. So it decides when the
    // words don't, but a single little word already outweighs it. With equal counts the earlier
    // language stays.
    int known = language.code == wanted.substr(0, 2) ? 1 : 0;
    for (const Word& word : words) known += 2 * language.Knows(word.plain);
    if (!best || known > most) best = &language;
    most = std::max(most, known);
  }
  return *best;
}

// Without the s of a plural.
std::string Single(const std::string& word) {
  // Both sides of a comparison go through this, so it does no harm that "glass" becomes "glas".
  // Short words such as "bus" keep their s.
  return word.size() > 3 && word.ends_with('s') ? word.substr(0, word.size() - 1) : word;
}

// How many words of the name are among those, if all words of one are in the other; 0 otherwise.
size_t Fits(const std::string& name, const Sentence& words) {
  const Sentence own = Read(name);
  const auto has = [](const Sentence& all, const Word& word) {
    return std::ranges::any_of(all, [&](const Word& one) { return Single(one.plain) == Single(word.plain); });
  };
  const auto common = std::ranges::count_if(own, [&](const Word& word) { return has(words, word); });
  const bool whole = common == std::ssize(own),
             part = common && std::ranges::all_of(words, [&](const Word& word) { return has(own, word); });
  // Twice the common words, and one more if the whole name was said. For the name "red ball", "the
  // red ball" gives 5, "ball" gives 2 and "blue ball" gives 0, as neither side is wholly in the
  // other.
  return whole ? 2 * static_cast<size_t>(common) + 1 : part ? 2 * static_cast<size_t>(common) : 0;
}

// The entry that fits best by one of its names, in either language; of several the last.
template <class List, class Names>
auto Best(const List& list, const Sentence& words, Names names) -> decltype(&*list.begin()) {
  static const StockWords french("fr");
  decltype(&*list.begin()) best = nullptr;
  // An entry that doesn't fit has 0 and stays below this, so the answer is null when nothing fits.
  size_t most = 1;
  for (const auto& one : list) {
    size_t fits = 0;
    for (const std::string& name : names(one))
      if (!words.empty()) fits = std::max({fits, Fits(name, words), Fits(french(name), words)});
    if (fits < most) continue;
    // Points into the caller's list, so it is good only as long as that list is.
    best = &one;
    most = fits;
  }
  return best;
}

// A sign is called as all that it says: a title, and words below it.
std::string TitleOf(const std::string& name) { return name.substr(0, name.find('\n')); }
// "Menu\nSoup\nBread" has the title "Menu" and the words "Soup Bread".
std::string WordsBelow(const std::string& name) {
  const size_t end = name.find('\n');
  std::string words = end == name.npos ? "" : name.substr(end + 1);
  std::ranges::replace(words, '\n', ' ');
  return words;
}

// The title is given on its own too, so that a sign is found by it without the words below.
std::vector<std::string> NamesOf(const BotMind::Thing& thing) {
  const std::string& english = thing.english.empty() ? thing.name : thing.english;
  return {thing.name, english, TitleOf(thing.name), TitleOf(english)};
}

// Repeated names are shown once. Of 15 different ones the first 12 are shown, and "more" is told
// the other 3.
std::string ListOf(const std::vector<std::string>& names, const BotLanguage& language, const char* between = ", ") {
  constexpr size_t Most = 12;
  std::vector<std::string> shown;
  for (const std::string& name : names) {
    if (std::ranges::find(shown, name) == shown.end()) shown.push_back(name);
  }
  const size_t all = shown.size();
  if (all > Most) {
    shown.resize(Most);
    shown.push_back(language.Say("more", {std::to_string(all - Most)}));
  }
  return Text::Join(shown, between);
}

// ---- orders

struct Order {
  std::string action;
  Sentence thing;
  size_t nameFrom = 0, nameTo = 0;  // the new one, in the question
  // The colour as the asker typed it, for the sentence, and the value that the action gets.
  std::string colour, digits;
};

// Answers nothing when the clause is no order, which leaves it to the questions. The verb must be
// its first word that isn't small; what follows names the thing.
std::optional<Order> ReadOrder(const Sentence& clause, const BotLanguage& language) {
  const auto isSmall = [&](const Word& word) { return BotLanguage::In(language.small, word.plain); };
  auto at = std::ranges::find_if_not(clause, isSmall);
  // The clause may begin with this word. It is passed over together with the small words behind
  // it.
  if (at != clause.end() && at->plain == "nirk") at = std::find_if_not(at + 1, clause.end(), isSmall);
  if (at == clause.end()) return std::nullopt;
  Order order;
  // If several actions share a word, the last by the alphabet counts, as the map is sorted by
  // action.
  for (const auto& [action, words] : language.verbs) {
    if (BotLanguage::In(words, at->plain)) order.action = action;
  }
  if (order.action.empty()) return std::nullopt;
  Sentence said(at + 1, clause.end());
  if (order.action == "rename") {
    const auto into =
        std::ranges::find_if(said, [&](const Word& word) { return BotLanguage::In(language.into, word.plain); });
    if (into == said.end()) return std::nullopt;
    if (into + 1 == said.end()) return std::nullopt;
    // The new name is cut out of the question itself, from behind the word for "to" up to the
    // clause's last word, so its capitals and spacing stay. "rename the ball to Big  One" leaves
    // "ball" as the thing.
    order.nameFrom = into->end;
    order.nameTo = said.back().end;
    said.erase(into, said.end());
  }
  // The last colour is the one that it shall have: "make the red balloon green".
  const auto isColour = [&](const Word& word) {
    return word.plain.starts_with('#') || language.colours.contains(word.plain);
  };
  // In other orders a colour helps to name the thing: "delete the red balloon" looks for "red
  // balloon".
  const bool paints = order.action == "color" || order.action == "spawn";
  const auto last = paints ? std::find_if(said.rbegin(), said.rend(), isColour) : said.rend();
  bool saysWhere = false;  // "a ball in front of me"
  for (const Word& word : said) {
    // A word of place counts only once the thing has a word, and from then on nothing is added to
    // its name. A colour is still found behind it, as that is tested first.
    saysWhere |= !order.thing.empty() && BotLanguage::In(language.places, word.plain);
    // Compared by address, since the same colour may stand twice: in "make the red balloon red"
    // the first belongs to the name.
    if (last != said.rend() && &word == &*last) {
      order.colour = word.typed;
      order.digits = word.plain.starts_with('#') ? word.typed : language.colours.at(word.plain);
    } else if (!saysWhere && !isSmall(word) && !BotLanguage::In(language.into, word.plain) &&
               !BotLanguage::In(language.pronouns, word.plain)) {
      order.thing.push_back(word);
    }
  }
  if (order.action == "spawn" && !order.digits.empty()) {
    // "Mets la chaise en rouge" paints one; "add a red chair" places one.
    const bool into = said.size() > 1 && BotLanguage::In(language.into, said[said.size() - 2].plain);
    if (isColour(said.back()) && into) order.action = "color";
  }
  if (order.action == "color" && order.digits.empty()) return std::nullopt;
  return order;
}

// The thing with which an answer has ended.
std::string SpokenOf(const std::string& answer) {
  // After a renaming the thing is known by its new name, which stands in `param`.
  const auto actions = BotAnswer::Actions(answer);
  if (!actions || actions->empty()) return "";
  const InteractionObject& one = actions->back();
  return one.Kind() == InteractionObject::rename ? one.param : one.objectToAffect;
}

}  // namespace

std::string BotMind::Answer(const std::string& question) const {
  constexpr size_t MostOrders = 20;  // at once
  const Sentence words = Read(question);
  const BotLanguage& language = LanguageOf(words, languages);
  std::vector<Sentence> clauses(1);
  for (const Word& word : words) {
    if (word.plain == "," || BotLanguage::In(language.joins, word.plain))
      clauses.emplace_back();
    else
      clauses.back().push_back(word);
  }

  Json actions = Json::array();
  size_t orders = 0;
  // What "it" means in the first order: the thing with which the previous answer ended. Each order
  // then puts its own here.
  std::string last = SpokenOf(before);
  const auto act = [&](const std::string& action, const std::string& name, const std::string& param,
                       const std::string& saying) {
    actions.push_back({{"objectToAffect", name},
                       {"description", language.Say(action, {TitleOf(name), saying})},
                       {"action", action},
                       {"param", param}});
  };
  for (const Sentence& clause : clauses) {
    const std::optional<Order> order = ReadOrder(clause, language);
    if (!order) continue;
    // Answers at the first order, so nothing of the question is carried out. Too many orders, or
    // one without a thing, likewise drop the actions gathered so far.
    if (!mayEdit) return language.Say("mayNot");
    if (++orders > MostOrders) return language.Say("tooMany", {std::to_string(MostOrders)});
    // ReadOrder leaves pronouns out, so "delete it" has no words for its thing and takes the last
    // one.
    std::string name = order->thing.empty() ? last : Typed(order->thing);
    if (name.empty()) return language.Say("what");
    if (order->action == "spawn") {
      // What is offered comes first, then the language's words for shapes. If neither knows the
      // name, it stays as typed.
      if (const std::string* known =
              Best(offered, order->thing, [](const std::string& one) { return std::vector{one}; }))
        name = *known;
      else if (const auto shape = language.shapes.find(Text::Folded(name)); shape != language.shapes.end())
        name = shape->second;
    } else if (const Thing* thing = Best(things, order->thing, NamesOf)) {
      // Replaces the typed words by the thing's full name. When only a pronoun was said, Best
      // finds nothing and the last name stays.
      name = thing->name;
    }
    const std::string param =
        order->action == "rename"
            ? Text::Trim(Text::Trim(question.substr(order->nameFrom, order->nameTo - order->nameFrom)), "\"'")
            : order->digits;
    const std::string saying = order->action == "rename" ? param : order->colour;
    act(order->action, name, order->action == "spawn" ? "" : param, saying);
    // A placed thing gets its colour by a second action behind the first, as "spawn" carries no
    // param. "Add a red chair" gives two actions but counts as one order.
    if (order->action == "spawn" && !order->digits.empty()) act("color", name, order->digits, order->colour);
    last = order->action == "rename" ? param : name;
  }
  if (!actions.empty()) return WriteJson(actions);

  const bool here = HasAny(words, language.here), many = HasAny(words, language.many);
  if (HasAny(words, language.who) || (many && HasAny(words, language.people))) {
    if (people.size() < 2) return language.Say("alone");
    return language.Say("people", {std::to_string(people.size()), ListOf(people, language)});
  }
  Sentence telling;  // without the words that belong to any question
  // "What is the tower" should leave only "tower", for Fits gives 0 when neither the name nor the
  // words are wholly in the other.
  std::ranges::copy_if(words, std::back_inserter(telling),
                       [&](const Word& word) { return word.plain != "," && !language.Knows(word.plain); });
  // Tried before "where" and "what", so a question that names a thing is answered with what is
  // known of that thing.
  if (const Thing* thing = Best(things, telling, NamesOf)) {
    const std::string about = thing->about.empty() ? WordsBelow(thing->name) : thing->about;
    if (about.empty()) return language.Say("stands", {thing->name});
    return language.Say("about", {TitleOf(thing->name), about});
  }
  if (HasAny(words, language.where) && !place.empty()) return language.Say("place", {place, description});
  if (HasAny(words, language.what) && here) {
    std::vector<std::string> names;
    for (const Thing& thing : things) names.push_back(TitleOf(thing.name));
    return names.empty() ? language.Say("nothing") : language.Say("things", {ListOf(names, language)});
  }
  if (HasAny(words, language.thanks)) return language.Say("thanks", {asker});
  if (HasAny(words, language.hello)) return language.Say("hello", {asker});
  // When nothing else fits, the asker is told what the signs say. Things without words below their
  // title are left out.
  std::vector<std::string> signs;
  for (const Thing& thing : things) {
    if (const std::string words = WordsBelow(thing.name); !words.empty())
      signs.push_back(language.Say("about", {TitleOf(thing.name), words}));
  }
  return signs.empty() ? language.Say("unknown") : language.Say("signs", {ListOf(signs, language, " – ")});
}
