/*
 * Collects the clips of a film in lanes, with camera places turned from the plan into the world,
 * and stores the whole in a scene as one thing.
 */
#include "service/seed/SeedFilm.h"

#include <cmath>

namespace {

constexpr SeedSpot Nowhere{0, -500, 0};  // what has no place in the scene

double Thousandths(double value) { return std::round(value * 1000) / 1000; }

}  // namespace

void SeedFilm::Add(const char* lane, double at, Json clip) {
  // Ids count through all lanes together, from "clip1", so no two clips of a film share one.
  clip["id"] = "clip" + std::to_string(++clips_);
  clip["at"] = at;
  film_[lane].push_back(std::move(clip));
}

// The plan is right-handed, the world is not.
Json SeedFilm::Pose(const Look& look) {
  constexpr double Degrees = 180 / 3.14159265358979;
  // Only x changes its sign. Looking from 0, 2, 0 at 0, 0, 2 gives 45 degrees down; looking as far
  // up gives -45, which is written as 315.
  const double x = look.from.x - look.at.x, y = look.at.y - look.from.y, z = look.at.z - look.from.z;
  const double down = -std::atan2(y, std::hypot(x, z)) * Degrees, right = std::atan2(x, z) * Degrees;
  return {{"p", {Thousandths(-look.from.x), look.from.y, look.from.z}},
          {"r", {Thousandths(down < 0 ? down + 360 : down), Thousandths(right < 0 ? right + 360 : right), 0}}};
}

void SeedFilm::Shot(double at, Look look, Json more) {
  more["from"] = Pose(look);
  Add("shots", at, std::move(more));
}

void SeedFilm::Flight(double at, double seconds, Look from, Look to, Json more) {
  // These keys replace what `more` says under the same names; Shot then adds the start.
  more.update({{"kind", "ab"}, {"len", seconds}, {"to", Pose(to)}});
  Shot(at, from, std::move(more));
}

void SeedFilm::Act(double at, const std::string& character, const char* does, const std::string& value) {
  Add("acts", at, {{"character", character}, {"do", does}, {"value", value}});
}

std::string SeedFilm::PutInto(SeedScene& scene) const {
  return scene.Words(film_["name"].get<std::string>(), "38", Nowhere, {{"cutscene", film_}});
}
