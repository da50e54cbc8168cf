/*
 * Makes the host of the film club and the film that opens the evening. Host gives the character
 * with the greeting; Furnish puts that character, the title cards, the music and the film into the
 * scene and returns a page that plays the film on a click. The pieces are tied together by plain
 * names, such as "title", "evening" and "lou.evening", which must be the same where they are made
 * and where they are used.
 */
#include "service/seed/FilmOpening.h"

#include "base/Files.h"
#include "service/seed/SeedCharacter.h"
#include "service/seed/SeedFilm.h"

namespace {

// Reads the file anew on each call. If it can't be read, an empty text is parsed instead and the
// default takes its place.
Json Words(SeedFiles& files, const char* id) {
  return PartOf(ReadJson(Files::Read(files.samples / "people.json").value_or("")).OrDefault(), id);
}

}  // namespace

Json FilmOpening::Host(SeedFiles& files) {
  SeedCharacter lou(files, Words(files, "lou"), 12, 1.72);
  lou.definition["role"] = Words(files, "lou.role");
  // The film makes Lou say this phrase by its id.
  lou.AddPhrase("lou.evening", "", Words(files, "lou.evening"), "anim:wave");
  return lou.definition;
}

SeedPage FilmOpening::Furnish(SeedScene& scene, SeedFiles& files, const std::string& host, const std::string& sign) {
  const std::string lou = scene.Character(host, "Lou", {1.6, 0, -1, 60}),
                    front = scene.Point("Before the screen", {4.9, 0, 1.3, -32}),
                    aside = scene.Point("Beside the lectern", {3.6, 0, -1, 60});
  SeedPieces pieces;
  pieces.Card(
      "title", "chapter", 4.5,
      {{"over", Words(files, "club.over")}, {"title", Words(files, "club.title")}, {"sub", Words(files, "club.sub")}});
  pieces.Card("how", "lower", 4, {{"title", Words(files, "club.film")}, {"sub", Words(files, "club.click")}});
  pieces.Track("evening", "Morning melody", files.Keep("melody.wav"));
  pieces.PutInto(scene);

  // The three flights fill the 20 seconds without a gap: 0 to 7, 7 to 14 and 14 to 20. Change one,
  // and the next must begin where it ends.
  SeedFilm film("Opening", 20);
  film.Fade(0, 1.5, "in");
  film.Music(0, {{"action", "play"}, {"track", "evening"}, {"volume", 0.5}, {"fade", 1}});
  film.Flight(0, 7, {{-5.2, 2.4, 2.4}, {2, 1, 0}}, {{-3.4, 2, 2}, {3, 1.1, 0.3}}, {{"lens", "wide"}});
  film.Card(1, 4.5, "title");
  film.Act(1.5, lou, "goto", front);
  film.Flight(7, 7, {{2.6, 1.7, 4}, {4.8, 1.75, 1.3}}, {{2.9, 1.65, 3.7}, {4.8, 1.75, 1.3}}, {{"next", "blend"}});
  film.Act(8, lou, "say", "lou.evening");
  film.Flight(14, 6, {{1.4, 2.3, 1.48}, {5.9, 1.6, 1.48}}, {{2.9, 1.9, 1.48}, {5.9, 1.6, 1.48}});
  film.Act(14, lou, "goto", aside);  // so that all see the screen
  film.Card(15, 4, "how");
  // Fades for 2.5 seconds from 17.5, so the music ends with the film.
  film.Music(17.5, {{"action", "stop"}, {"fade", 2.5}});
  const std::string opening = film.PutInto(scene);

  SeedPage page("opening", "The opening");
  page.When(
      page.Block("trigger_selection_on_mouse", {{"action", "Click"}, {"target", sign}}),
      {page.Block("present_cutscene", {{"cutscene", opening}, {"audience", "All users connected"}, {"wait", "Wait"}})});
  return page;
}
