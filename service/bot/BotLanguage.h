#pragma once
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "base/data/Record.h"

// One language of the chat-bot: the words that it understands, in small letters without accents, and what it says.
struct BotLanguage {
  using Words = std::vector<std::string>;
  std::map<std::string, Words> verbs;  // by what is to be done
  std::map<std::string, std::string> colours, say;
  std::map<std::string, std::string> shapes;   // how people call what can be placed: "ball" is a "Sphere"
  Words joins, into, pronouns, small, places;  // small: add nothing to what is meant; places: "beside" and the like
  Words hello, thanks, who, what, here, where, many, people;
  std::string code;  // "fr"
  FIELDS(verbs, colours, say, shapes, joins, into, pronouns, small, places, hello, thanks, who, what, here, where, many,
         people)

  static const std::vector<BotLanguage>& All();
  static bool In(const Words& words, std::string_view word);
  int Knows(std::string_view word) const;  // 0: it is no word of it
  std::string Say(const std::string& what, const std::vector<std::string>& with = {}) const;
};
