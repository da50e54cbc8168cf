/*
 * Checks the words offered for using a thing, in English and French. They come from what its
 * scripts do and from its name: a known action or word gives a set phrase, a short unknown name is
 * put after "Use", and a long or empty one is left out.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/space/nodes/UseWords.h"
#include "tests/support/engine/Stage.h"

using Quelt::UI::QueltLoc;

TEST(UseWords, SayWhatWillHappen) {
  Stage stage{StartQuelt};
  const struct {
    const char* name;
    // Of several kinds the most telling counts, so quiz_start wins over variables_set_variable.
    std::vector<std::string_view> kinds;
    const char *english, *french;
  } cases[] = {
      {"Garden gate 2", {"zones_open_gate"}, "Open the gate", "Ouvrir le portail"},
      {"Portail", {}, "Open the gate", "Ouvrir le portail"},
      {"Dés", {"myobject"}, "Roll the dice", "Lancer les dés"},
      {"Globe", {"variables_set_variable", "quiz_start"}, "Start the quiz", "Commencer le quiz"},
      {"Tonight: Sunrise", {"present_cutscene", "mytext"}, "Watch the film", "Regarder le film"},
      {"Welcome", {"mytext"}, "Press", "Appuyer"},
      {"Gatehouse", {}, "Use: Gatehouse", "Utiliser : Gatehouse"},
      {"", {}, "Use", "Utiliser"},
      {"A very long name that nobody reads in passing", {}, "Use", "Utiliser"},
  };
  for (const char* language : {"en", "fr"}) {
    QueltLoc::SetLanguage(language);
    for (const auto& one : cases)
      EXPECT_EQ(UseWords::Of(one.name, one.kinds), language == std::string_view("en") ? one.english : one.french);
  }
  // The language is shared by the whole program, so later tests need English back.
  QueltLoc::SetLanguage("en");
}
