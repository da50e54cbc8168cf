#include "service/seed/SeedLaboratory.h"

#include <cmath>

namespace {

// A bench on which things stand. They are placed as whoever stands before it sees them: x to the right, z away.
class Bench {
 public:
  static constexpr double High = 0.9;
  Bench(SeedScene& scene, SeedSpot middle) : scene_(scene), middle_(middle) {}

  // `setup` is what its maker has set; `more` what stands beside that in its record. Turned to the right, seen from
  // above.
  void Put(const char* kind, const char* address, const char* name, double x, double z, double turned = 0,
           const Json& setup = Json::object(), const Json& more = Json::object(), double y = High) {
    Json record{{"kind", kind}, {"p", setup}};
    record.update(more);
    const double angle = middle_.facing * 3.14159265358979 / 180, sine = std::sin(angle), cosine = std::cos(angle);
    // The plan is right-handed: seen from above, its x runs to the other side.
    const std::string path = address;
    scene_.Template(path.find('/') == std::string::npos ? path : "Interactables/" + path, name,
                    {middle_.x - x * cosine + z * sine, y, middle_.z + x * sine + z * cosine, middle_.facing - turned},
                    {{"lab", record}});
  }
  void Optic(const char* kind, const char* model, const char* name, double x, double z, double turned = 0,
             const Json& setup = Json::object(), const Json& more = Json::object()) {
    Put(kind, (std::string("Physics/Optics/") + model).c_str(), name, x, z, turned, setup, more);
  }

 private:
  SeedScene& scene_;
  const SeedSpot middle_;
};

const Json Fixed{{"move", "fixed"}}, Turns{{"move", "rotate"}};

// Three mirrors lead the light round an obstacle. Each has to be turned by 45° one way or the other.
void AddMaze(SeedScene& scene) {
  Bench bench(scene, {4.65, 0, -1.75, 180});
  bench.Put("station", "General/Stations/StationArea", "The light maze", 0, 0, 0,
            {{"width", 2.2}, {"depth", 1.2}, {"own", "team"}}, Json::object(), 0);
  bench.Optic("laser", "Laser", "Laser", -0.6, -0.35, -90, {{"on", true}}, Fixed);
  for (const auto& [x, z] : {std::pair{0.0, -0.35}, {0.0, 0.3}, {0.5, 0.3}})
    bench.Optic("mirror", "FlatMirror", "Mirror", x, z, 0, {{"step", "15"}}, Turns);
  bench.Optic("obstacle", "ObstacleBlock", "Obstacle", 0.25, -0.35, 90, {{"size", "M"}});
  bench.Optic("obstacle", "ObstacleBlock", "Obstacle", -0.3, 0.05, 0, {{"size", "S"}});
  bench.Optic("target", "BeamTarget", "Target", 0.5, -0.35, 0, {{"hold", 2}}, Fixed);
}

// Parallel rays meet behind a half disc. Beside it, three colours come together on one way and part again in a prism.
// What the half mirrors let go ends at the dark panel.
void AddLightBench(SeedScene& scene) {
  constexpr double Way = -0.05, Front = -0.38;
  const Json thin{{"on", true}, {"width", "thin"}, {"range", 2}};  // none of it crosses the room
  const auto shines = [&](const Json& more) {
    Json setup = thin;
    setup.update(more);
    return setup;
  };
  Bench bench(scene, {4.6, 0, 2.35, 0});
  bench.Optic("laser", "Laser", "Five rays", -1.1, Front, 180, shines({{"rays", "5"}, {"range", 1}}), Fixed);
  bench.Optic("refractor", "RefractionBlock", "Half disc", -1.1, -0.08, 0,
              {{"shape", "half"}, {"angles", true}, {"step", "5"}}, Turns);

  bench.Optic("laser", "Laser", "Red", -0.6, Way, -90, thin, Fixed);
  const struct {
    const char *name, *colour;
    double x;
  } beside[]{{"Green", "green", -0.3}, {"Violet", "violet", -0.08}};
  for (const auto& [name, colour, x] : beside) {
    bench.Optic("laser", "Laser", name, x, Front, 180, shines({{"colour", colour}}), Fixed);
    bench.Optic("mirror", "FlatMirror", "Half mirror", x, Way, 135, {{"reflect", "50"}}, Fixed);
  }
  constexpr double LeastBent = 18.6;  // degrees: then light runs level with the base of the prism
  bench.Optic("refractor", "RefractionBlock", "Prism", 0.25, Way + 0.015, 180 - LeastBent,
              {{"shape", "prism"}, {"angles", true}}, Turns);
}

// Water that boils, bottles without names, and a gas that makes limewater milky.
void AddChemistry(SeedScene& scene) {
  Bench bench(scene, {-4.65, 0, -1.75, 180});
  const auto put = [&](const char* kind, const char* address, const char* name, double x, double z, const Json& setup,
                       double above = 0, const Json& more = Json::object()) {
    bench.Put(kind, address, name, x, z, 0, setup, more, Bench::High + above);
  };
  const char *beaker = "Chemistry/Glassware/Beaker", *tube = "Chemistry/Glassware/TestTube",
             *bottle = "Chemistry/Glassware/DropperBottle";
  bench.Put("station", "General/Stations/StationArea", "Chemistry", 0, 0, 0, {{"width", 2.2}, {"depth", 1.2}},
            Json::object(), 0);

  constexpr double Plate = 0.09;  // its height
  put("heater", "Chemistry/Heat/Heater", "Hot plate", -0.7, 0.1, {{"on", true}, {"target", 200}, {"power", "high"}});
  put("beaker", beaker, "Water", -0.7, 0.1, {{"start", "water"}, {"startMl", 100}}, Plate);
  put("thermometer", "Measurement/Temperature/Thermometer", "Thermometer", -0.45, -0.2, Json::object());
  put("stopwatch", "Measurement/Time/Stopwatch", "Stopwatch", -0.38, 0.12, Json::object());
  put("holder", "Chemistry/Heat/TestTubeHolder", "Tongs", -0.7, -0.25, Json::object());

  // Which bottle holds the acid? No card tells it, but the colour of the indicator.
  put("rack", "Chemistry/Glassware/TubeRack", "Rack", 0, 0.15, Json::object());
  for (const double aside : {-0.075, -0.045, -0.015, 0.015})
    put("tube", tube, "Test tube", aside, 0.15, Json::object(), 0.013, {{"read", "instrument"}});
  const struct {
    const char *substance, *label;
  } bottles[]{{"hcl", "A"}, {"naoh", "B"}, {"water", "C"}, {"indicator", nullptr}};
  double x = -0.2;
  for (const auto& [substance, label] : bottles) {
    Json more = Json::object();
    if (label) more = {{"labelMode", "custom"}, {"label", label}, {"read", "never"}};
    put("bottle", bottle, label ? label : "Indicator", x, -0.15, {{"substance", substance}}, 0, more);
    x += 0.1;
  }

  put("tube", tube, "Soda", 0.5, 0.15, {{"start", "na2co3"}, {"startMl", 10}, {"capacity", "50"}});
  put("stopper", "Chemistry/Glassware/StopperDeliveryTube", "Hose", 0.5, -0.1, Json::object());
  put("beaker", beaker, "Limewater", 0.75, 0.15, {{"start", "limewater"}, {"startMl", 150}});
  put("goggles", "General/Safety/SafetyGoggles", "Goggles", 0.85, -0.25, Json::object());
  put("gloves", "General/Safety/NitrileGloves", "Gloves", 0.9, 0.4, Json::object());
  put("coat", "General/Safety/LabCoat", "Lab coats", -1.4, 0.2, Json::object(), -Bench::High);
}

// Which sum of two dice comes most often? One throws, another counts.
void AddChance(SeedScene& scene) {
  Bench bench(scene, {-1.55, 0, -1.75, 180});
  bench.Put("dice", "Dice", "Two dice", 0, -0.35, 0, {{"count", "2"}});
  bench.Put("dice", "Dice", "Twenty sides", 0.4, -0.35, 0, {{"sides", "20"}});
  bench.Put("counter", "CounterVariable", "Throws", -0.75, -0.35, 0, {{"display", "score"}, {"max", 999}});
}

}  // namespace

void SeedLaboratory::Furnish(SeedScene& scene) {
  scene.Arrival({-5.2, 0, 0.5, 92});  // from the door one sees all benches
  AddMaze(scene);
  AddLightBench(scene);
  AddChemistry(scene);
  AddChance(scene);
}
