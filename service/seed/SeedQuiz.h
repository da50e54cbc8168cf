#pragma once
#include "base/data/Json.h"

// A quiz as the library keeps it, in two languages.
class SeedQuiz {
 public:
  explicit SeedQuiz(Json title);
  // An item's data is what its type keeps. Its id is its place: q1, q2. `more`: its skill, or who asks.
  void Ask(const std::string& type, Json text, int seconds, Json data, const Json& after = {}, const Json& more = {});
  void AskSample(const std::string& type,
                 const Json& sample);  // as the questions that come with the program are written
  Json Saved() const;                  // as the library takes it
  bool empty() const { return items_.empty(); }

  Json settings;  // as the program keeps them; none: the usual ones

 private:
  Json title_, items_ = Json::array();
};
