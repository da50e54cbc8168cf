#include "service/seed/EightPlanets.h"

Json EightPlanets::Clue(const std::string& id, const std::string& title, const std::string& text) const {
  return {{"id", id},
          {"title", words_.value(title, Json::object())},
          {"text", words_.value(text, Json::object())},
          {"picture", "none"}};
}

Json EightPlanets::Card() const {
  return {{"title", words_.value("x.pea.t", Json::object())},
          {"text", words_.value("x.pea", Json::object())},
          {"clue", Clue("x.pea", "x.pea.t", "x.pea")}};
}

// Everybody has a notebook, and one more tool by their role. Scripts and roles give these clues; the others are found
// on things.
Json EightPlanets::Kit() const {
  Json kit{{"tools", {"notebook", "camera", "scanner", "calculator"}}, {"clues", Json::array()}};
  for (const std::string id : {"k.looks", "k.scale", "k.night", "k.red", "k.blue", "k.north"})
    kit["clues"].push_back(Clue(id, id + ".t", id));
  return kit;
}
