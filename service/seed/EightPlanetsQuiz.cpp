/*
 * Puts together the quiz that closes the lesson. The texts come from words_ by id, the planets
 * from short lists, and the pictures of the first question are drawn as rows of dots by Strip. Two
 * small helpers in FinalRound turn these into questions, which the quiz collects in the order in
 * which they are asked.
 */
#include "service/seed/EightPlanets.h"
#include "service/seed/SeedQuiz.h"

namespace {

// The way from the sun to Neptune, with a dot for each planet. Places are hundredths of it.
Json Strip(const std::vector<double>& places) {
  constexpr size_t Length = 40;
  std::vector<bool> planets(Length);
  for (const double place : places) {
    // A planet whose cell is taken moves one further out. With 1.3, 2.4, 3.3 and 5 the cells come
    // out as 0, 0, 1 and 2, and become 0, 1, 2 and 3; 100 would be cell 40 and is held at 39.
    // Places should rise and not be negative.
    size_t at = std::min(static_cast<size_t>(place / 100 * Length), Length - 1);
    while (planets[at] && at + 1 < Length) ++at;
    planets[at] = true;
  }
  std::string strip = "\u2600 ";
  for (const bool planet : planets) strip += planet ? "\u25CF" : "\u00B7";
  return {{"en", strip}};
}

}  // namespace

Json EightPlanets::FinalRound() const {
  const auto say = [this](const std::string& id) { return words_.value(id, Json::object()); };
  // The first "right" planets of the list are marked as right, so those must stand in front: with
  // 4, jupiter to neptune are right, and venus and mars are not. With 0 none is marked.
  const auto words = [&](const std::vector<const char*>& planets, size_t right) {
    Json list = Json::array();
    for (size_t i = 0; i < planets.size(); ++i)
      list.push_back(SeedQuiz::Word(static_cast<int>(i), say("m." + std::string(planets[i])), i < right));
    return list;
  };
  SeedQuiz quiz(say("q.title"));
  // One id finds both texts: "q1" is the question and "q1.after" is what follows it.
  const auto ask = [&](const std::string& id, const char* type, int seconds, Json data, const char* skill = "") {
    quiz.Ask(type, say(id), seconds, std::move(data), say(id + ".after"), skill);
  };
  ask("q1", "single", 20,
      {{"choices",
        {SeedQuiz::Word(0, Strip({1.3, 2.4, 3.3, 5, 17, 32, 64, 100}), true),
         SeedQuiz::Word(1, Strip({12.5, 25, 37.5, 50, 62.5, 75, 87.5, 100})),
         SeedQuiz::Word(2, Strip({4, 9, 16, 25, 36, 50, 70, 100}))}}},
      "e.observe");
  ask("q2", "truefalse", 15, {{"answer", false}}, "e.reason");
  // Nothing is marked as right here; the list itself runs outwards from the sun, so its order
  // matters.
  ask("q3", "order", 30, {{"items", words({"venus", "mars", "jupiter", "neptune"}, 0)}}, "e.observe");
  ask("q4", "single", 15, {{"choices", words({"mercury", "venus", "earth", "mars"}, 1)}});
  ask("q5", "number", 25, {{"value", 30}, {"margin", 3}}, "e.reason");
  ask("q6", "multi", 25, {{"choices", words({"jupiter", "saturn", "uranus", "neptune", "venus", "mars"}, 4)}});
  Json cards = words({"mercury", "venus", "mars", "jupiter", "saturn", "neptune"}, 0);
  // Sorts by position, not by name: the first three cards belong to "g1" and the rest to "g2".
  // Keep the near planets in front when the list changes.
  for (size_t i = 0; i < cards.size(); ++i) cards[i]["group"] = i < 3 ? "g1" : "g2";
  ask("q7", "sort", 35,
      {{"groups", {{{"id", "g1"}, {"text", say("q7.yes")}}, {{"id", "g2"}, {"text", say("q7.no")}}}},
       {"cards", cards},
       {"layout", "grid"}},
      "e.reason");
  ask("q8", "highlight", 25, {{"passage", say("q8.text")}}, "e.observe");
  return quiz.Saved();
}
