/*
 * Holds the catalogue of lab objects: for each kind its template, its parameters with their limits
 * and its actions. Small helpers make the parameters, a function for each group adds its kinds to
 * a Builder, and the list is made at the first call that needs it. From then on its length stays
 * the same. Run hangs a device's functions onto the actions, Build ties a kind to its template,
 * and Param and Accepts let a new value be tested. Texts aren't kept here, only the keys that lead
 * to them.
 */
#include "app/lab/core/LabKinds.h"

#include "app/lab/core/LabLight.h"
#include "app/lab/core/LabObject.h"
#include "app/space/elements/ElementTemplates.h"
#include "base/Log.h"
#include "engine/scene/Scene.h"

namespace Quelt::Interactables {

namespace {

using Choices = std::vector<std::string>;

// ---- parameters

ParamDef Flag(const char* key, bool first) { return {.key = key, .type = ParamType::Bool, .def = first}; }

// Floats, like the limits in ParamDef that they end up in; Accepts compares in the same type.
struct Range {
  float min, max, step;
  const char* unit = "";
};

ParamDef Number(const char* key, double first, Range range) {
  return {.key = key,
          .type = ParamType::Number,
          .def = first == std::floor(first) ? Json(static_cast<int64_t>(first)) : Json(first),
          .min = range.min,
          .max = range.max,
          .step = range.step,
          .unit = range.unit};
}

ParamDef Choice(const char* key, const char* first, Choices choices) {
  return {.key = key, .type = ParamType::Choice, .def = first, .choices = std::move(choices)};
}

ParamDef Substance(const char* key, const char* first) {
  return {.key = key, .type = ParamType::Substance, .def = first};
}

ParamDef Substances(const char* key) { return {.key = key, .type = ParamType::Substances, .def = Json::array()}; }

// Raises what learners may do by default from seeing the parameter to changing it. It works on a
// copy and hands that back, so it can be wrapped around the makers above.
ParamDef InPlay(ParamDef parameter) {
  parameter.live = true;
  return parameter;
}

// A plain function pointer, so a lambda given here can't capture anything: it has to read what it
// needs from the object.
ParamDef If(bool (*shown)(const LabObject&), ParamDef parameter) {
  parameter.showIf = shown;
  return parameter;
}

// The choices come from LabLight, so a colour added there turns up here, and in the list of the
// target too.
ParamDef LightColour() {
  return InPlay(Choice("colour", "red", Choices(LabLight::Colours.begin(), LabLight::Colours.end())));
}

ParamDef Step() { return Choice("step", "free", Choices(LabKinds::Steps.begin(), LabKinds::Steps.end())); }
ParamDef Angles() { return InPlay(Flag("angles", false)); }

// Doesn't ask whether the laser is on, so the rate can be set beforehand; CanPulse asks for both.
bool Pulses(const LabObject& lab) { return lab.Text("mode") == "pulse"; }
bool CanPulse(const LabObject& lab) { return Pulses(lab) && lab.Bool("on"); }
bool IsFilled(const LabObject& lab) { return !lab.Text("start").empty(); }

// ---- kinds

struct Builder {
  std::vector<KindDef> kinds;
  // The reference points into the vector and holds only until that has to grow. Each path gets
  // `Interactables/` in front.
  KindDef& Add(const char* id, const char* category, const char* sub, const char* icon, const std::string& path) {
    return kinds.emplace_back(
        KindDef{.id = id, .category = category, .sub = sub, .icon = icon, .prefab = "Interactables/" + path});
  }
};

void AddOptics(Builder& to) {
  KindDef& laser = to.Add("laser", LabKinds::Physics, "optics", "flare", "Physics/Optics/Laser");
  laser.movement = Movements::Rotate;
  laser.parameters = {InPlay(Flag("on", false)),
                      LightColour(),
                      InPlay(Number("power", 3, {1, 5, 1})),
                      Choice("width", "medium", {"thin", "medium", "wide"}),
                      Choice("rays", "1", {"1", "3", "5"}),
                      InPlay(Choice("mode", "continuous", {"continuous", "pulse"})),
                      If(&Pulses, Number("rate", 2, {0.5f, 10, 0.5f, "Hz"})),
                      Number("range", 20, {1, 50, 1, "m"}),
                      Number("bounces", 16, {1, 32, 1}),
                      Step(),
                      Angles()};
  // Offered only in pulse mode while the laser is on. Like the other actions here it has no
  // function yet; Run adds that.
  laser.actions = {{"pulse", "bolt", &CanPulse}};

  KindDef& mirror = to.Add("mirror", LabKinds::Physics, "optics", "flip", "Physics/Optics/FlatMirror");
  mirror.movement = Movements::Rotate;
  mirror.parameters = {Choice("reflect", "100", {"100", "50"}), Step(), Angles()};

  KindDef& refractor =
      to.Add("refractor", LabKinds::Physics, "optics", "change_history", "Physics/Optics/RefractionBlock");
  refractor.movement = Movements::Rotate;
  refractor.parameters = {
      Choice("shape", "rect", {"rect", "half", "prism"}),
      Choice("material", "glass", {"air", "water", "glass", "diamond", "custom"}),
      If([](const LabObject& lab) { return lab.Text("material") == "custom"; }, Number("index", 1.5, {1, 3, 0.01f})),
      Step(),
      Angles(),
      Flag("reflected", true)};

  KindDef& target = to.Add("target", LabKinds::Physics, "optics", "my_location", "Physics/Optics/BeamTarget");
  // A target takes `any` or one of the colours that lasers and filters can have, from the same
  // list.
  Choices accepted{"any"};
  accepted.insert(accepted.end(), LabLight::Colours.begin(), LabLight::Colours.end());
  target.parameters = {Choice("accept", "any", std::move(accepted)), Number("hold", 0.5, {0, 10, 0.5f, "s"})};
  target.actions = {{"reset", "restart_alt"}};

  KindDef& filter = to.Add("filter", LabKinds::Physics, "optics", "filter", "Physics/Optics/ColourFilter");
  filter.movement = Movements::Rotate;
  filter.parameters = {LightColour()};

  KindDef& obstacle = to.Add("obstacle", LabKinds::Physics, "optics", "crop_square", "Physics/Optics/ObstacleBlock");
  obstacle.pickUp = false;
  obstacle.parameters = {Choice("size", "M", {"S", "M", "L"})};

  KindDef& rail = to.Add("rail", LabKinds::Physics, "optics", "straighten", "Physics/Optics/OpticalRail");
  rail.movement = Movements::Fixed;
  rail.pickUp = false;
}

void AddInstruments(Builder& to) {
  to.Add("protractor", LabKinds::Measurement, "angles", "architecture", "Measurement/Angles/Protractor").movement =
      Movements::Rotate;
  to.Add("thermometer", LabKinds::Measurement, "temperature", "device_thermostat",
         "Measurement/Temperature/Thermometer");
  to.Add("stopwatch", LabKinds::Measurement, "time", "timer", "Measurement/Time/Stopwatch").actions = {
      {"startstop", "play_pause"}, {"lap", "flag"}, {"reset", "restart_alt"}};
}

// Tubes and beakers hold whatever is poured into them.
void MakeContainer(KindDef& kind, ParamDef capacity, double startMl) {
  // Shown once a starting substance is chosen. 500 is the size of the largest beaker, the outer
  // bound for all containers; how much fits into this one is said by the parameter that `limit`
  // names.
  ParamDef amount = If(&IsFilled, Number("startMl", startMl, {0, 500, 1, "mL"}));
  // Must come before the list below, which moves `capacity` away; its key can't be relied on after
  // that.
  amount.limit = capacity.key;
  kind.parameters = {std::move(capacity),   Substance("start", ""), std::move(amount),
                     Substances("allowed"), Flag("receive", true),  Flag("graduations", true)};
  kind.actions = {{"pour", "water_full"}, {"add", "add_circle"}, {"shake", "vibration"}, {"empty", "delete_sweep"}};
}

void AddGlass(Builder& to) {
  KindDef& tube = to.Add("tube", LabKinds::Chemistry, "glassware", "science", "Chemistry/Glassware/TestTube");
  MakeContainer(tube, Choice("capacity", "20", {"10", "20", "50"}), 20);
  // Added after MakeContainer, which assigns the whole list and would drop whatever was in it.
  tube.parameters.push_back(Flag("stopper", false));
  tube.parameters.push_back(Flag("heatproof", true));

  KindDef& beaker = to.Add("beaker", LabKinds::Chemistry, "glassware", "science", "Chemistry/Glassware/Beaker");
  MakeContainer(beaker, Choice("capacity", "250", {"50", "100", "250", "500"}), 100);
  beaker.parameters.push_back(Flag("heatproof", true));

  KindDef& bottle =
      to.Add("bottle", LabKinds::Chemistry, "glassware", "water_drop", "Chemistry/Glassware/DropperBottle");
  // A new bottle is unlimited, so its amount stays hidden until that is switched off.
  bottle.parameters = {
      Substance("substance", "water"), Flag("unlimited", true),
      If([](const LabObject& lab) { return !lab.Bool("unlimited"); }, Number("amount", 30, {1, 30, 1, "mL"})),
      Flag("receive", false), Flag("pour", false)};
  bottle.actions = {{"pour", "water_full"}, {"drop", "water_drop"}};

  to.Add("rack", LabKinds::Chemistry, "glassware", "view_week", "Chemistry/Glassware/TubeRack");
  to.Add("stopper", LabKinds::Chemistry, "glassware", "air", "Chemistry/Glassware/StopperDeliveryTube");

  KindDef& heater = to.Add("heater", LabKinds::Chemistry, "heat", "local_fire_department", "Chemistry/Heat/Heater");
  heater.pickUp = false;
  // By default learners may switch the heater and set its target, but only see its power.
  heater.parameters = {InPlay(Flag("on", false)), InPlay(Number("target", 100, {20, 300, 5, "°C"})),
                       Choice("power", "medium", {"low", "medium", "high"})};
}

// One wears them, or holds them as a tool: then both hands are still free for a glass.
void AddWear(Builder& to) {
  const std::vector<ActionDef> wear{{"wear", "checkroom"}};
  // The actions are passed in because the holder is held while the other three are worn. None of
  // the four can be picked up in the usual way.
  const auto add = [&](const char* id, const char* category, const char* sub, const char* icon, const char* path,
                       const std::vector<ActionDef>& actions) {
    KindDef& kind = to.Add(id, category, sub, icon, path);
    kind.actions = actions;
    kind.pickUp = false;
  };
  add("holder", LabKinds::Chemistry, "heat", "back_hand", "Chemistry/Heat/TestTubeHolder", {{"hold", "back_hand"}});
  add("goggles", LabKinds::General, "safety", "eyeglasses", "General/Safety/SafetyGoggles", wear);
  add("coat", LabKinds::General, "safety", "checkroom", "General/Safety/LabCoat", wear);
  add("gloves", LabKinds::General, "safety", "back_hand", "General/Safety/NitrileGloves", wear);
}

// Things that one also finds outside of the lab.
void AddPlain(Builder& to) {
  KindDef& counter = to.Add("counter", LabKinds::General, "general", "exposure_plus_1", "");
  // Replaces the path that Add has made, as the templates of these three don't lie under
  // `Interactables/`.
  counter.prefab = "CounterVariable";
  counter.parameters = {Number("start", 0, {-999, 999, 1}), Number("min", 0, {-9999, 9999, 1}),
                        Number("max", 99, {-9999, 9999, 1}), Number("step", 1, {1, 100, 1}),
                        Choice("display", "digits", {"digits", "score"})};
  counter.actions = {{"plus", "add"}, {"minus", "remove"}};

  KindDef& dice = to.Add("dice", LabKinds::General, "general", "casino", "");
  dice.prefab = "Dice";
  dice.parameters = {Choice("sides", "6", {"4", "6", "8", "10", "12", "20"}), Choice("count", "1", {"1", "2", "3"}),
                     Choice("mode", "shared", {"shared", "personal"}), Flag("total", true)};
  dice.actions = {{"roll", "casino"}};

  KindDef& board = to.Add("whiteboard", LabKinds::General, "general", "draw", "");
  board.prefab = "Object 2";
  board.parameters = {Choice("background", "blank", {"blank", "grid", "lines"}),
                      Choice("clear", "all", {"all", "host"}), Choice("keep", "room", {"room", "scene"}),
                      InPlay(Flag("locked", false))};
  // Reaches back for the last three entries, so it has to stay behind these three and ahead of
  // whatever is added next. A fourth kind here would need its own place in the list. They stay out
  // of the catalogue, but Get still finds them.
  for (KindDef* kind : {&to.kinds.end()[-3], &to.kinds.end()[-2], &to.kinds.end()[-1]}) kind->listed = false;
}

void AddPlaces(Builder& to) {
  KindDef& bench = to.Add("bench", LabKinds::General, "stations", "table_restaurant", "General/Stations/LabBench");
  bench.pickUp = false;
  bench.parameters = {Number("width", 1.5, {0.6f, 3, 0.05f, "m"}), Number("depth", 0.75, {0.4f, 1.5f, 0.05f, "m"}),
                      Number("height", 0.9, {0.6f, 1.1f, 0.05f, "m"}), Flag("shelf", true)};

  KindDef& station =
      to.Add("station", LabKinds::General, "stations", "table_restaurant", "General/Stations/StationArea");
  station.movement = Movements::Fixed;
  station.pickUp = false;
  station.parameters = {
      Number("width", 1.2, {0.4f, 4, 0.1f, "m"}),
      Number("depth", 0.7, {0.3f, 3, 0.1f, "m"}),
      Choice("own", "shared", {"shared", "personal", "team"}),
      Flag("selfReset", true),
      Flag("shuffle", false),
      Choice("read", Readings::Scene, {Readings::Scene, Readings::Always, Readings::Instrument, Readings::Never})};
  station.actions = {{"reset", "restart_alt"}, {"free", "lock_open"}};
}

std::vector<KindDef> MakeAll() {
  Builder builder;
  // The groups add 7, 3, 6, 4, 3 and 2 kinds, which makes exactly 25. Whoever adds a kind has to
  // raise this number too.
  builder.kinds.reserve(25);  // so that none of them moves while it is filled in
  AddOptics(builder);
  AddInstruments(builder);
  AddGlass(builder);
  AddWear(builder);
  AddPlain(builder);
  AddPlaces(builder);
  // The move is written out because `kinds` is a member: without it the whole list would be
  // copied.
  return std::move(builder.kinds);
}

// Made when first asked for, so devices can register their functions while the program loads
// without caring who comes first.
std::vector<KindDef>& Kinds() {
  static PerRun<std::vector<KindDef>> kinds;
  if (kinds->empty()) kinds = MakeAll();
  return kinds;
}

// The pointer leads into the list itself, so what Run writes through it is seen by everyone who
// reads the kind.
KindDef* Find(std::string_view id) {
  auto found = std::ranges::find(Kinds(), id, &KindDef::id);
  return found == Kinds().end() ? nullptr : &*found;
}

}  // namespace

const std::vector<KindDef>& LabKinds::All() { return Kinds(); }
const KindDef* LabKinds::Get(std::string_view id) { return Find(id); }

void LabKinds::Run(std::string_view kind, std::string_view action, void (*run)(LabObject& lab),
                   bool (*shown)(const LabObject& lab)) {
  KindDef* def = Find(kind);
  Expect(def, "no such kind of lab object");
  auto found = std::ranges::find(def->actions, action, &ActionDef::id);
  Expect(found != def->actions.end(), "no such action of this lab object");
  found->run = run;
  // Without a condition of its own the one from the catalogue stays: a function for the laser's
  // `pulse` is still offered only while CanPulse holds.
  if (shown) found->shown = shown;
}

void LabKinds::Build(std::string_view kind, void (*fill)(Node& root)) {
  const KindDef* def = Find(kind);
  Expect(def, "no such kind of lab object");
  const auto build = [id = def->id, fill](Node& root) {
    fill(root);
    root.Add<LabObject>([&](LabObject& lab) { lab.kind = id; });
  };
  // A template that is there already is extended, and otherwise a new one is made at that path.
  // This is how several functions for one kind add up.
  if (Templates::Has(def->prefab))
    Templates::Extend(def->prefab, build);
  else
    ElementTemplates::AddAt(def->prefab, build);
}

// Callers have to test for null: a key that comes with a deed may name no parameter of this kind.
const ParamDef* KindDef::Param(std::string_view key) const {
  auto found = std::ranges::find(parameters, key, &ParamDef::key);
  return found == parameters.end() ? nullptr : &*found;
}

// The kind is part of the key, so two kinds can word the same parameter differently: `power` gives
// `lab.p.laser.power` and `lab.p.heater.power`.
std::string ParamDef::LabelKey(std::string_view kind) const { return "lab.p." + std::string(kind) + "." + key; }

// The value comes last, as in `lab.c.laser.width.thin`.
std::string ParamDef::ChoiceKey(std::string_view kind, std::string_view value) const {
  return "lab.c." + std::string(kind) + "." + key + "." + std::string(value);
}

std::string ActionDef::LabelKey(std::string_view kind) const { return "lab.a." + std::string(kind) + "." + id; }

bool ParamDef::Accepts(const Json& value) const {
  switch (type) {
    case ParamType::Bool: return value.is_boolean();
    // Both ends count: a laser's power may be 1 or 5, but not 5.5. The value is read as a float
    // like the limits, or a bench 0.6 m wide would fail, since 0.6f is slightly more than 0.6 as a
    // double.
    case ParamType::Number: return value.is_number() && value.get<float>() >= min && value.get<float>() <= max;
    case ParamType::Choice:
      // The type is tested first, because get_ref throws if the value isn't a string.
      return value.is_string() && std::ranges::count(choices, value.get_ref<const std::string&>());
    case ParamType::Substances:
      // An empty list passes, which is also the default. The entries need only be strings; whether
      // such substances exist isn't asked here.
      return value.is_array() && std::ranges::all_of(value, [](const Json& one) { return one.is_string(); });
    case ParamType::Substance:
    // Substance shares this test with Text, so an empty string passes too, as for a container that
    // starts with nothing in it.
    case ParamType::Text: return value.is_string();
  }
  // Reached only if `type` holds a number that is none of the named ones.
  return false;
}

}  // namespace Quelt::Interactables
