/*
 * Reads the chat-bot's word lists and sentences for English and French once, tells how strongly a
 * word points to a language, and fills in its sentences.
 */
#include "service/bot/BotLanguage.h"

#include <algorithm>

#include "base/Text.h"
#include "base/data/Assets.h"

const std::vector<BotLanguage>& BotLanguage::All() {
  // Built at the first call and kept until the program ends, so references to a language stay
  // valid.
  static const std::vector<BotLanguage> all = [] {
    std::vector<BotLanguage> read;
    for (const char* code : {"en", "fr"}) {
      // A file that is missing leaves a language without words, whose Say answers just the key it
      // was asked for.
      const std::string file = Assets::Read("bot/" + std::string(code) + ".json").value_or("");
      read.push_back(Record::Read<BotLanguage>(file).OrDefault());
      read.back().code = code;
    }
    return read;
  }();
  return all;
}

bool BotLanguage::In(const Words& words, std::string_view word) {
  return std::ranges::find(words, word) != words.end();
}

int BotLanguage::Knows(std::string_view word) const {
  constexpr int Telling = 2;  // verbs say more than little words that another language may have as well
  if (std::ranges::any_of(verbs, [&](const auto& verb) { return In(verb.second, word); })) return Telling;
  if (colours.contains(std::string(word))) return Telling;
  return std::ranges::any_of(std::initializer_list<const Words*>{&joins, &into, &pronouns, &small, &hello, &thanks,
                                                                 &who, &what, &here, &where, &many, &people},
                             [&](const Words* words) { return In(*words, word); });
}

std::string BotLanguage::Say(const std::string& what, const std::vector<std::string>& with) const {
  const auto found = say.find(what);
  std::string text = found == say.end() ? what : found->second, filled;
  for (size_t at = 0; at < text.size(); ++at) {  // what is filled in may hold braces of its own
    // With two values "{1}" becomes the second, while "{5}" stays as it is. A character below '0'
    // turns into a huge number and stays too.
    const size_t number = at + 2 < text.size() && text[at] == '{' && text[at + 2] == '}'
                              ? static_cast<size_t>(text[at + 1] - '0')
                              : with.size();
    if (number < with.size()) {
      filled += with[number];
      at += 2;
    } else {
      filled += text[at];
    }
  }
  return Text::Trim(filled);
}
