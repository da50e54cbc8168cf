#pragma once
#include <functional>
#include <string>

#include "base/data/Json.h"

// A dialogue for a library, as the studio would have saved it. Steps and replies have the names of their words; where
// two steps say the same, the second is called "h.caught#2".
//
//   talk.Add({"line", "a.count", "ask", "happy", "anim:point"});              // what is said, and the next step
//   talk.Add({"choice", "ask", {{"a.r5", "a.five", 10, "e.observe"}}});       // replies, their points and skill
//   talk.Add({"if", "alone", "people", "=", "1", "a.alone", "a.cards"});      // a variable; the steps for yes and no
//   talk.Add({"end", "counted", "success"});
class SeedDialogue {
 public:
  using Words = std::function<Json(const std::string& id)>;
  SeedDialogue(Words words, const std::string& speaker, const Json& settings);
  void Add(const Json& step);
  void SpokenBy(const std::string& character) { character_ = character; }  // of the library

  Json Definition() const;  // with a place on the map for each step
  Json Header() const;

 private:
  Json WordsOf(const std::string& id) const { return words_(id.substr(0, id.find('#'))); }
  void Link(const std::string& from, const Json& port, const Json& to);
  Words words_;
  Json definition_;
  std::string character_;
};
