/*
 * Builds four films out of shots, flights and timed lines, puts them into the scene and keeps
 * their ids in films_. Lead plays three of them by the keys "f.dist", "f.size" and "f.both" and
 * looks them up with at(), which throws on a missing key, so the films must be made before Lead
 * runs.
 */
#include "service/seed/EightPlanets.h"
#include "service/seed/SeedFilm.h"

// What the lesson shows as films: its beginning, and what people have chosen.
void EightPlanets::Films(SeedScene& scene) {
  const SeedFilm::Look model{{-0.6, 1.5, 1.8}, {1.15, 3.05, 0.1}};
  SeedFilm open("Opening", 14);
  open.Fade(0, 1, "in");
  open.Shot(0, {{-5.6, 2.7, 0.8}, {1.2, 2.6, 0}}, {{"lens", "wide"}});
  open.Shot(5, model, {{"next", "blend"}});
  open.Shot(10, {{1.1, 1.5, 2.4}, {1.7, 0.6, 4.1}});
  open.Card(0.5, 4.3, "f.open");
  open.Card(6, 6, "f.eight");
  films_["f.open"] = open.PutInto(scene);

  // The planets pass when their distance says so.
  SeedFilm distances("How far they are", 26);
  // The camera moves evenly from z 8.6 to 32.4 in 20 seconds, about 1.19 a second, and the times
  // below rely on that: the line at 9.5 comes when it is near z 19.9. A change of the ends or the
  // duration needs new times. The last line, at 21, falls on the shot that looks back.
  distances.Flight(0, 20, {{-3, 0.35, 8.6}, {-3, 0.2, 20}}, {{-3, 0.9, 32.4}, {-3, 0.6, 44}}, {{"motion", "constant"}});
  distances.Shot(21, {{-3, 1.2, 33}, {-3, 1, 8.9}}, {{"lens", "close"}});
  const double when[]{1.5, 3.8, 6.7, 9.5, 13.2, 16.5, 21};
  for (size_t i = 0; i < std::size(when); ++i) distances.Line(when[i], "f.d" + std::to_string(i + 1));
  films_["f.dist"] = distances.PutInto(scene);

  SeedFilm sizes("How large they are", 17);
  sizes.Shot(0, {{1.1, 1.7, -0.6}, {1.3, 2.4, 3.95}});
  sizes.Shot(6, {{-1.5, 1.7, 6}, {9.5, 4, 21}});
  sizes.Shot(11, {{-8, 9, 34}, {5, 3, 12}});
  sizes.Line(1, "f.s1");
  sizes.Line(7, "f.s2");
  sizes.Line(12, "f.s3");
  films_["f.size"] = sizes.PutInto(scene);

  SeedFilm both("Nobody wins", 8);
  both.Shot(0, model);
  both.Line(1, "f.b1");
  films_["f.both"] = both.PutInto(scene);
}
