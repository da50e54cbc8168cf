#pragma once
#include "app/lab/core/LabObject.h"

namespace Quelt::Interactables {

// Something that somebody does with lab objects: "2 mL from this into that", "one more", "roll".
struct LabDeed {
  std::vector<LabObject*> things;  // in the order in which they were named; all of them are here
  Json with;                       // what else it says: amounts, choices
  RoomPlayer* by = nullptr;        // none outside a room
  bool script = false;             // a block does it
  // Only to show it at once to who does it. What counts, the deciding device works out anew.
  bool preview = false;

  LabObject& lab() const { return *things[0]; }
  // A room value besides those of the things; told together with them. A null removes it.
  void Tell(std::string key, RoomValue value) { told[std::move(key)] = std::move(value); }
  RoomTable told;
};

struct LabDeedRules {
  std::vector<std::string_view> blocks;        // that do it: with one of them in the scene, scripts may
  bool (*may)(const LabDeed& deed) = nullptr;  // none: who may use all the things
  bool preview = true;                         // false: with chance in it, say, nothing can be shown ahead
  bool uses = true;                            // the things; false: it only says whose they are, or tidies up
};

// The one road on which play changes the lab. Devices say what somebody does, never what comes of it. The device that
// decides checks whether they may, does it to the newest values, and tells all that has changed together; so twenty
// drops at once are twenty drops. Who does it sees it at once, by the same code.
//
//   Json Add(LabDeed& deed) {
//     const int now = IntOf(deed.lab().State("n"), ...) + IntOf(deed.with, "by");
//     deed.lab().SetState("n", now);
//     return now;
//   }
//   start.Loaded([] { LabDeeds::Add("counter.add", &Add, {.blocks = {"lab_counter_add"}}); });
//   LabDeeds::Ask(lab, "counter.add", {{"by", 1}}, {this, [](const Json& now) { ... }});
class LabDeeds {
 public:
  // Reads and writes values of `deed.things`, and answers what came of it; a null refuses. It may run several times on
  // the device that asks, so it shows and raises nothing: that is for `then`. What parts keep of the values is brought
  // up to date after it.
  using Doing = Json (*)(LabDeed& deed);
  static void Add(std::string name, Doing doing, LabDeedRules rules = {});

  // `then` is called here once it is decided, with what came of it. A null: refused. Where this device decides, that is
  // within the call.
  using Then = Action<const Json&>;
  static void Ask(const std::vector<LabObject*>& things, std::string_view name, Json with = {}, Then then = {});
  static void Ask(LabObject& lab, std::string_view name, Json with = {}, Then then = {}) {
    Ask(std::vector{&lab}, name, std::move(with), std::move(then));
  }
  // For blocks: as the script, not as who plays here.
  static void AskByScript(const std::vector<LabObject*>& things, std::string_view name, Json with = {}, Then then = {});
  static void AskByScript(LabObject& lab, std::string_view name, Json with = {}, Then then = {}) {
    AskByScript(std::vector{&lab}, name, std::move(with), std::move(then));
  }

  // ---- for the core of the lab
  static void Follow(std::vector<LabObject*> stale);  // the room may have other values of these
  static void Boot();
};

}  // namespace Quelt::Interactables
