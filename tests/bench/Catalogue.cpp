/*
 * Fills the models library with 5,000 made-up things, opens the library page on them and types
 * five texts into its search. Each text is timed together with a search for a dash that goes
 * before it, and the time of the dash alone is then taken off. The slowest text gives the result,
 * in milliseconds.
 */
#include "app/Start.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/catalogue/QueltLibraryPage.h"
#include "tests/bench/Bench.h"
#include "tests/support/engine/Stage.h"

using Quelt::Library::QueltObjectLibrary, Quelt::UI::QueltLibraryPage;

// From a letter typed over 5,000 things until those that match stand there.
MEASURE("catalogue.search", "ms") {
  Stage stage{StartQuelt};
  constexpr std::string_view Words[] = {"Table", "chaise longue", "Étagère", "Globe", "Läuferin", "robot", "tree"};
  QueltObjectLibrary::Items items;
  // Names repeat every seven things, descriptions every five and categories every forty, so thing
  // 12 is "robot 12", stands beside an "Étagère" and is in category 12.
  for (size_t i = 0; i < 5000; ++i) {
    auto item = Make<QueltObjectLibrary::Item>();
    item->record.Id = std::to_string(i);
    item->record.nom = std::string(Words[i % 7]) + " " + std::to_string(i);
    item->record.OBJFile = "https://files.invalid/" + std::to_string(i) + ".glb";
    item->record.Categorie = std::to_string(i % 40);
    item->description = "Stands on the floor, beside " + std::string(Words[i % 5]);
    item->Index();
    items.push_back(item);
  }
  auto& store = QueltObjectLibrary::Of(QueltObjectLibrary::Family::Models);
  store.Settle(std::move(items), Json());
  Box& room = Quelt::Creator::CreatorUI::Card(Quelt::Creator::CreatorUI::Canvas("Window").node(), "Card");
  room.SetSize({1800, 900});
  Box& place = Quelt::UI::QueltUIFactory::Rect(room, "Page");
  Quelt::UI::QueltUIFactory::Size(place, 1700, 800);
  auto& page = QueltLibraryPage::Make(place, QueltObjectLibrary::Family::Models);
  stage.Run(0.5);
  double worst = 0;
  for (const char* typed : {"a", "e", "ta", "table 1", ""}) {
    const double best = Quickest(5,
                                 [&] {
                                   page.Typed("-");
                                   stage.Frame();
                                 }),
                 both = Quickest(5, [&] {
                   // The dash comes first in every repetition, so that the typed text replaces
                   // another search each time.
                   page.Typed("-");
                   stage.Frame();
                   page.Typed(typed);
                   stage.Frame();
                 });
    Expect(!page.Showing().empty(), "Nothing is found");
    worst = std::max(worst, both - best);
  }
  return worst * 1000;
}
