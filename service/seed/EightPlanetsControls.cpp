// What people press in the lesson: the lock of the stairs, and the switch that lights the sky. And what the screen
// says.
#include "base/Hash.h"
#include "base/Text.h"
#include "service/seed/EightPlanets.h"

// Keeps the ids of the keypad and the switch in lock_ and sky_. Lead uses them later to unblock
// the one, show the other and notice when they are used.
void EightPlanets::Controls(SeedScene& scene) {
  const auto words = [this](const char* id) { return words_.value(id, Json::object()); };
  // Only the fingerprint of a code is kept, as the program makes it.
  const std::string places = "458";
  // The hash covers the prefix and the digits together, so a typed code matches only when it is
  // hashed behind the same prefix. The length, here 3, is taken from the digits and follows them
  // when they change.
  lock_ = scene.Model(Say("c.lock").c_str(), "keypad", {-2.05, 1.35, -4.5},
                      {{"control",
                        {{"kind", "keypad"},
                         {"label", words("c.lock")},
                         {"keypad",
                          {{"hash", Text::Hex(Hash::Sha256("lumix.tapcd9:" + places))},
                           {"length", static_cast<int>(places.size())},
                           {"wait", false}}}}}});
  scene.FixLast();
  const std::string sun = scene.Lamp("Sun of the model", {1.15, 3.05, 0.1});
  const auto state = [&](const char* name, bool on) {
    return Json{{"name", name}, {"look", {{"light", {{sun, on}}}}}};
  };
  // Lead names this state as the id of the switch plus "|On", so "On" can't be renamed here alone.
  Json states{state("Off", false), state("On", true)};
  states[1]["look"]["glow"] = "#FBBF24";
  sky_ = scene.Shape("cube", Say("c.sky"), {4.75, 1.16, 0.35}, {0.12, 0.12, 0.12}, "#F5C542",
                     {{"control", {{"kind", "switch"}, {"label", words("c.sky")}, {"states", std::move(states)}}}});
  // Stays out of sight until step 11 of Lead shows it.
  scene.HideLast();
}

void EightPlanets::Screens(SeedScene& scene) {
  struct Line {
    const char *size, *words;
    std::string value = {};
  };
  const auto screen = [&](const std::vector<Line>& lines) {
    Json content{{"lines", Json::array()}};
    for (const Line& line : lines) {
      Json& added =
          content["lines"].emplace_back(Json{{"size", line.size}, {"text", words_.value(line.words, Json::object())}});
      if (!line.value.empty()) added["values"] = {line.value};
    }
    // All the screens made here stand in the same place, so Lead hides one before it shows the
    // next.
    return scene.Shape("cube", Say(lines.front().words), {5.92, 1.52, 1.48, -90}, {2.04, 1.14, 0.04}, "#10161D",
                       {{"screen", {{"face", "front"}, {"readFrom", 6}, {"content", std::move(content)}}}});
  };
  const auto later = [&](const std::vector<Line>& lines) {
    std::string id = screen(lines);
    scene.HideLast();
    return id;
  };
  // This one is visible from the start, the others wait hidden. The counts on question_ are bound
  // to the ids of the two zones, so forDistances_ and forSizes_ must be set before this runs.
  tonight_ = screen({{"l", "sc.tonight"}, {"m", "sc.back", "var:found"}});
  question_ = later({{"l", "sc.ask"},
                     {"m", "sc.door", "zone.count:" + forDistances_},
                     {"m", "sc.screen", "zone.count:" + forSizes_}});
  trueDistances_ = later({{"l", "sc.dist"}, {"m", "sc.dist.lie"}});
  trueSizes_ = later({{"l", "sc.size"}, {"m", "sc.size.lie"}});
  noTruth_ = later({{"l", "sc.both"}, {"m", "sc.both.lie"}});
}
