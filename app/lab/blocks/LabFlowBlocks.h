#pragma once
#include <algorithm>

#include "app/activity/flow/CreatorFlowBlocks.h"
#include "app/lab/core/LabObject.h"

namespace Quelt::Interactables {

// The blocks of the laboratory. Commands ask the device that decides, as hands do; so they act on the newest values.
struct LabFlowBlocks {
  static constexpr const char* Any = "any";
  // The thing that a block names in this input; none, and a word in the log, where it is gone.
  static LabObject* Find(const std::string& id, const char* input);
  template <class Device>
  static Device* Find(const std::string& id, const char* input) {
    LabObject* lab = Find(id, input);
    return lab ? lab->node().Get<Device>() : nullptr;
  }
  template <class Device>
  static const Device* Peek(const std::string& id) {  // for reporters, which say nothing in the log
    const LabObject* lab = LabObject::Find(id);
    return lab ? lab->node().Get<Device>() : nullptr;
  }

  // "heater.target": a parameter of a kind.
  static std::string Key(const std::string& setting);
  // "12|target": something of a thing. The second part may hold further bars.
  struct Part {
    std::string id, what;
  };
  static Part Split(const std::string& value);
  // A setting as people type it. What is none stays as the kind has it.
  static Json Parse(const ParamDef* parameter, const std::string& typed);
  // The same, but choices and substances may also be named as their lists show them, in any language.
  static Json Meant(const LabObject& lab, const std::string& key, const std::string& typed);
  // "Turn on", "Turn off" or "Toggle".
  static bool Switched(const std::optional<Choice>& onoff, bool now);

  // ---- each says what its blocks do
  static void AddLists();
  static void AddThings();
  static void AddDevices();
  static void AddSeats();
  static void AddGlassLists();
  static void AddGlasses();
  static void AddInstruments();
  static void AddLight();
  static void AddStations();
};

}  // namespace Quelt::Interactables
