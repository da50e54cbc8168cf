/*
 * Builds the ready-made kits as data. One function per kit lists the items with places relative to
 * the kit's middle, then hands them to OnBench, which lifts them and adds the bench. Heights in
 * the lists are therefore above the bench top, not the floor. BuiltIn makes the kits when first
 * asked and gives out the same list after that.
 */
#include "app/lab/core/LabKinds.h"
#include "app/lab/kits/LabKits.h"

// The kits that come with the program.
namespace Quelt::Interactables {

namespace {

// The values go under "p", anything in more beside it at the top level. A key "p" in more would
// replace the values.
Json Setup(Json values, Json more = Json::object()) {
  Json block{{"p", std::move(values)}};
  block.update(more);
  return block;
}

KitDef Begin(const char* id, const char* category) {
  KitDef kit;
  kit.id = id;
  kit.category = category;
  kit.thumb = std::string("kit_") + id;
  kit.builtIn = true;
  return kit;
}

// All that isn't the station itself stands on a bench. The station reaches a little beyond it.
LabKits::Kit OnBench(KitDef kit, float width, float depth) {
  // A station must be the first item. As a number, this says where the bench goes: at index 1
  // after a station, at 0 without one. The list must not be empty.
  const bool station = kit.items[0].kind == "station";
  for (KitItem& item : kit.items) {
    if (item.kind != "station") {
      item.y += LabKits::BenchHeight;
    } else {
      (*item.block)["p"]["width"] = width + 0.1f;
      (*item.block)["p"]["depth"] = depth + 0.15f;
    }
  }
  // Added after the loop, so the bench itself isn't lifted. A bench of 1.5 by 0.75 m gives a
  // station of 1.6 by 0.9 m.
  kit.items.insert(
      kit.items.begin() + station,
      {.kind = "bench", .block = Setup({{"width", width}, {"depth", depth}, {"height", LabKits::BenchHeight}})});
  return std::make_shared<KitDef>(std::move(kit));
}

LabKits::Kit AcidBase() {
  KitDef kit = Begin("acidbase", LabKinds::Chemistry);
  kit.items = {{.kind = "station",
                .block = Setup({{"own", "personal"}, {"shuffle", true}, {"read", "never"}}, {{"read", "never"}})},
               {.kind = "rack", .x = 0.15f, .z = 0.12f}};
  // Four tubes 3 cm apart, at x 0.075, 0.105, 0.135 and 0.165.
  for (const float aside : {-0.075f, -0.045f, -0.015f, 0.015f})
    kit.items.push_back(
        {.kind = "tube", .x = 0.15f + aside, .y = 0.013f, .z = 0.12f, .block = Setup({{"capacity", "20"}})});
  float x = -0.42f;
  // These stand at x -0.42, -0.32 and -0.22, so the indicator at -0.12 continues the row. Their
  // labels don't say what is inside.
  for (const auto& [substance, label] : {std::pair{"hcl", "A"}, {"naoh", "B"}, {"water", "C"}}) {
    kit.items.push_back(
        {.kind = "bottle",
         .x = x,
         .z = -0.12f,
         .block = Setup({{"substance", substance}, {"unlimited", true}}, {{"labelMode", "custom"}, {"label", label}})});
    x += 0.1f;
  }
  kit.items.push_back(
      {.kind = "bottle", .x = -0.12f, .z = -0.12f, .block = Setup({{"substance", "indicator"}, {"unlimited", true}})});
  kit.items.push_back({.kind = "goggles", .x = 0.1f, .z = -0.12f});  // without them, nobody may pour A or B
  return OnBench(std::move(kit), 1.5f, 0.75f);
}

// Solved once the mirrors lead the light round the obstacle. All of them stand in one line with it or at right angles.
LabKits::Kit LaserMaze() {
  KitDef kit = Begin("lasermaze", LabKinds::Physics);
  const Json mirror = Setup({{"step", "15"}, {"angles", false}}, {{"move", "rotate"}});
  // The light can go along z -0.35 to the mirror at x 0, on to z 0.3, across to x 0.5 and back to
  // the target at z -0.35. The obstacle at x 0.25 blocks the straight way.
  kit.items = {{.kind = "station", .block = Setup({{"own", "team"}})},
               {.kind = "laser",
                .x = -0.6f,
                .z = -0.35f,
                .yaw = -90,
                .block = Setup({{"on", true}, {"angles", false}}, {{"move", "fixed"}})},
               {.kind = "mirror", .z = -0.35f, .block = mirror},
               {.kind = "mirror", .z = 0.3f, .block = mirror},
               {.kind = "mirror", .x = 0.5f, .z = 0.3f, .block = mirror},
               {.kind = "obstacle", .x = 0.25f, .z = -0.35f, .yaw = 90, .block = Setup({{"size", "M"}})},
               {.kind = "obstacle", .x = -0.3f, .z = 0.05f, .block = Setup({{"size", "S"}})},
               {.kind = "target", .x = 0.5f, .z = -0.35f, .block = Setup({{"hold", 2}})}};
  return OnBench(std::move(kit), 1.5f, 1);
}

LabKits::Kit Heating() {
  // There is no station here, so OnBench puts the bench first. The tube's 0.087 becomes 0.987 m.
  KitDef kit = Begin("heating", LabKinds::Chemistry);
  kit.items = {
      {.kind = "heater", .z = 0.1f, .block = Setup({{"target", 100}, {"power", "medium"}})},
      {.kind = "tube",
       .x = -0.045f,
       .y = 0.087f,
       .z = 0.156f,
       .block = Setup({{"start", "nahco3"}, {"startMl", 10}, {"allowed", {"hcl"}}}, {{"a", {{"allowed", "c"}}}})},
      {.kind = "bottle", .x = 0.18f, .z = -0.12f, .block = Setup({{"substance", "hcl"}, {"unlimited", true}})},
      {.kind = "stopper", .x = 0.3f, .z = -0.12f},
      {.kind = "beaker", .x = 0.32f, .z = 0.12f, .block = Setup({{"start", "limewater"}, {"startMl", 60}})},
      {.kind = "thermometer", .x = 0.1f, .z = -0.15f},
      {.kind = "holder", .x = -0.22f, .z = -0.15f},
      {.kind = "goggles", .x = -0.38f, .z = -0.1f}};
  return OnBench(std::move(kit), 1.2f, 0.6f);
}

}  // namespace

const std::vector<LabKits::Kit>& LabKits::BuiltIn() {
  static PerRun<std::vector<Kit>> kits;
  if (kits->empty()) kits = std::vector{AcidBase(), LaserMaze(), Heating()};
  return *kits;
}

}  // namespace Quelt::Interactables
