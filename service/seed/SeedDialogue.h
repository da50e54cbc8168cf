#pragma once
#include <functional>
#include <string>
#include <vector>

#include "base/Json.h"

// A dialogue for a library, as the studio would have saved it. Steps and replies have the names of their words; where
// two steps say the same, the second is called "h.caught#2".
//
//   SeedDialogue talk(words, "c.ada", "each_own");
//   talk.Line("a.count", "ask").Choice("ask", {{"a.r5", "a.five"}}).Line("a.five", "end").End("end", "counted");
class SeedDialogue {
 public:
  using Words = std::function<Json(const std::string& id)>;
  SeedDialogue(Words words, const std::string& speaker, const char* mode);

  SeedDialogue& Line(const std::string& id, const std::string& next, const char* mood = "neutral",
                     const char* gesture = "");
  struct Reply {
    std::string id, next;
    double points = 0;
    std::string skill = {};  // that it counts for
  };
  SeedDialogue& Choice(const std::string& id, const std::vector<Reply>& replies);
  SeedDialogue& If(const std::string& id, const char* variable, const char* op, const char* value,
                   const std::string& yes, const std::string& no);
  SeedDialogue& End(const std::string& id, const char* outcome, const char* tone = "neutral");

  Json Definition() const;  // with a place on the map for each step
  Json Header() const;

 private:
  Json& Add(const std::string& id, const char* type);
  Json WordsOf(const std::string& id) const { return words_(id.substr(0, id.find('#'))); }
  void Link(const std::string& from, const std::string& port, const std::string& to);
  Words words_;
  Json definition_;
};
