/*
 * Defines four kinds of item and places them in a scene, with a counter, a gate and a hunt for
 * tickets. Kinds describes the items and has their pictures kept; Furnish takes the ids that a
 * library gave them, under the same short keys, so the kinds have to be in a library first. Tags
 * and the property "price" tie both halves together: the counter accepts "snack" and adds up
 * "price", and the gate asks for "tag:key". A tag changed in one half has to change in the other.
 */
#include "service/seed/SnackBar.h"

namespace {

Json Words(const char* english, const char* french) { return {{"en", english}, {"fr", french}}; }

// A price of 0 adds no price property, as with the key and the ticket.
Json Kind(SeedFiles& files, const Json& name, const Json& about, const char* tag, const char* picture, double price) {
  Json kind{{"v", 1}, {"name", name}, {"description", about}, {"tags", {tag}}, {"properties", Json::array()}};
  kind["icon"] = files.Keep(picture + std::string(".png"));
  if (price > 0) {
    kind["properties"].push_back(
        {{"key", "price"}, {"name", Words("Price", "Prix")}, {"kind", "money"}, {"unit", ""}, {"value", price}});
  }
  return kind;
}

}  // namespace

std::map<std::string, Json> SnackBar::Kinds(SeedFiles& files) {
  return {{"apple", Kind(files, Words("Apple", "Pomme"), Words("Crisp and sweet.", "Croquante et sucrée."), "snack",
                         "apple", 0.8)},
          {"lemonade", Kind(files, Words("Lemonade", "Limonade"),
                            Words("With a little mint.", "Avec un peu de menthe."), "snack", "paper-cup", 1.5)},
          {"key", Kind(files, Words("Key of the projector", "Clé du projecteur"),
                       Words("There is only this one.", "Il n’y a que celle-ci."), "key", "key", 0)},
          {"ticket", Kind(files, Words("Lost ticket", "Billet perdu"), Words("Row 2, seat 4.", "Rang 2, place 4."),
                          "ticket", "letter", 0)}};
}

void SnackBar::Furnish(SeedScene& scene, const Library& kinds) {
  const auto item = [&](const char* kind, Json more = Json::object()) {
    // Furnish needs an id for "apple", "lemonade", "key" and "ticket": at() throws where one is
    // missing.
    more["type"] = kinds.at(kind);
    return Json{{"item", std::move(more)}};
  };
  constexpr double Top = 0.942;  // of the counter
  scene.Model("Snack bar", "shop-counter", {-2.6, 0, -2.5, 0},
              {{"dropSpot",
                {{"name", "Snack bar"},
                 {"accepts", {{"types", Json::array()}, {"tags", {"snack"}}}},
                 {"holds", 8},
                 {"total", "price"}}}});
  scene.Model("Crate", "fruit-crate", {-4.1, 0, -2.6, 0});
  scene.Model("Apples", "apple", {-4.1, 0.12, -2.6, 0}, item("apple", {{"supply", "stock"}, {"stock", 12}}));
  scene.Model("Shelf", "low-table", {-1.1, 0, -2.9, 0});
  scene.Model("Lemonade", "paper-cup", {-1.1, 0.36, -2.9, 0}, item("lemonade", {{"supply", "endless"}}));
  scene.Model("Key", "key", {-3.3, Top, -2.5, 30}, item("key"));
  scene.Shape("cube", "Projector store", {-5, 0.69, 13}, {1, 2.1, 0.06}, "#3F6F5A",
              {{"gate",
                {{"name", "Projector store"},
                 {"key", "tag:key"},
                 {"admins", "same"},
                 {"closeAfter", 6},
                 {"message", Words("The key lies on the snack bar.", "La clé est posée sur le bar.")},
                 {"opens", {{"by", "swingIn"}}}}}});

  Json find = Json::array();
  // Tickets first, since the hunt below lists the ids that Model returns for them. One without an
  // id is left out, and with none placed `find` stays an empty list.
  for (const SeedSpot spot : {SeedSpot{-5.5, 0.01, 3.6, 20}, {5.4, 0.01, -4.1, 70}, {-0.4, 0.01, 6.9, 140}}) {
    const std::string ticket = scene.Model("Lost ticket", "letter", spot, item("ticket", {{"mode", "personal"}}));
    if (!ticket.empty()) find.push_back({{"placed", ticket}, {"tag", ""}, {"count", 1}});
  }
  // This object carries the hunt. Its height of -500 puts it far below the tickets, which lie at
  // 0.01.
  scene.Words("Lost tickets", "38", {0, -500, 0},
              {{"hunt",
                {{"name", "Lost tickets"},
                 {"title", Words("Lost tickets", "Billets perdus")},
                 {"find", find},
                 {"scope", "each"},
                 {"hintAfter", 60}}}});
}
