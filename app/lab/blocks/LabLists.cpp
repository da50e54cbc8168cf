/*
 * Fills the drop-downs of the lab's blocks and gives their entries words. Most lists are made by
 * AddThings, which walks through the objects present, keeps those that pass a test and names them
 * with NameOf. Settings, values, wear and seats have functions of their own. Blocks store the ids
 * or joined keys, while the names are made afresh from what is present. Listeners registered along
 * with the lists announce when objects or seats change.
 */
#include "app/lab/blocks/LabLists.h"

#include "app/activity/seats/QueltSitting.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/RecordLists.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/lab/blocks/LabFlowBlocks.h"
#include "app/lab/core/LabTurn.h"
#include "app/space/elements/ElementName.h"
#include "base/Text.h"

namespace Quelt::Interactables {

using UI::QueltLoc;

namespace {

constexpr const char* GoneText = "lab.flow.unknown";

bool IsTurnable(const LabObject& lab) { return lab.node().Below<LabTurn>() != nullptr; }

// ---- settings: "heater.target"

DropdownList::Options SettingsOf(const std::string& thing) {
  const LabObject* lab = LabObject::Find(thing);
  DropdownList::Options all;
  for (const KindDef& kind : LabKinds::All()) {
    // With an object found, only the settings of its kind are offered; without one, those of all
    // kinds.
    if (lab && kind.id != lab->kind) continue;
    for (const ParamDef& parameter : kind.parameters) {
      // Parameters that hold a whole set of substances are left out; the other types are offered.
      if (parameter.type != ParamType::Substances) all.push_back(kind.id + "." + parameter.key);
    }
  }
  return all;
}

std::string SaySetting(const std::string& value, const std::string&) {
  const std::vector<std::string> parts = Text::Split(value, ".");
  // The value must have exactly two parts and a known kind, or it is shown as it is. For
  // "heater.target" the kind is "heater" and the parameter "target"; if the kind has no such
  // parameter, its key stands in for the label.
  const KindDef* kind = parts.size() == 2 ? LabKinds::Get(parts[0]) : nullptr;
  if (!kind) return value;
  const ParamDef* parameter = kind->Param(parts[1]);
  return QueltLoc::Get("lab.flow.setting", {QueltLoc::Get(kind->NameKey()),
                                            parameter ? QueltLoc::Get(parameter->LabelKey(kind->id)) : parts[1]});
}

// ---- values: "12|target", and "12|angle" of what turns

std::vector<NamedRecord> Values() {
  std::vector<NamedRecord> all;
  for (const LabObject* lab : LabObject::Present()) {
    const KindDef* kind = lab->Def();
    if (!kind || lab->Id().empty()) continue;
    const std::string name = LabLists::NameOf(*lab);
    // Joins id and key with a bar, the form that LabFlowBlocks::Split takes apart, and puts the
    // name of the thing into the words.
    const auto add = [&](const std::string& key, const std::string& wordsKey) {
      all.push_back({lab->Id() + "|" + key, QueltLoc::Get("lab.flow.value", {QueltLoc::Get(wordsKey), name})});
    };
    for (const ParamDef& parameter : kind->parameters) {
      // Only switches and numbers are offered as values here.
      if (parameter.type == ParamType::Bool || parameter.type == ParamType::Number)
        add(parameter.key, parameter.LabelKey(kind->id));
    }
    // The angle is not among the parameters of the kind, so it is added by hand for what can turn.
    if (IsTurnable(*lab)) add("angle", "lab.read.angle");
  }
  return all;
}

// ---- what people wear, and where they sit

std::vector<NamedRecord> Wear() {
  std::vector<NamedRecord> all;
  for (const char* one : {"coat", "goggles", "gloves", "tongs"})
    all.push_back({one, QueltLoc::Get("lab.wearItem." + std::string(one))});
  return all;
}

std::vector<NamedRecord> Seats() {
  std::vector<NamedRecord> all;
  for (const Creator::QueltSeat* seat : Creator::QueltSeat::Present()) {
    const RuntimeMadeObject& element = seat->element();
    std::string name = element.myName.empty() ? QueltLoc::Get("lab.gen.chair") : ElementName::Shown(element);
    // The number counts all seats so far, whatever their names: the first has none, the second
    // gets 2, and the third gets 3 even if it is called something else.
    if (!all.empty()) name += " " + std::to_string(all.size() + 1);
    all.push_back({seat->Id(), std::move(name)});
  }
  return all;
}

}  // namespace

// The number is the place among the objects of the same kind, in the order of Present(). The
// second of three beakers gets 2, and a single one gets no number. It can change when an earlier
// one leaves, so blocks must store the id and not this name.
std::string LabLists::NameOf(const LabObject& lab) {
  int number = 0, count = 0;
  for (const LabObject* other : LabObject::Present()) {
    if (other->kind != lab.kind) continue;
    ++count;
    if (other == &lab) number = count;
  }
  std::string name = lab.RealName();
  if (count > 1) name += " " + std::to_string(number);
  const LabBlock& block = lab.Block();
  // The label is added only if it was set to a custom one and holds more than blanks.
  if (block.labelMode == LabBlock::Custom && block.label && !Text::IsBlank(*block.label))
    name += " (" + *block.label + ")";
  return name;
}

void LabLists::AddThings(const char* list, bool (*fits)(const LabObject& lab), const char* anyKey) {
  // Takes its captures by value, because it is called after AddThings has returned. The objects
  // are walked through at each call, so the list shows those present at that time.
  const auto things = [fits, anyKey] {
    std::vector<NamedRecord> all;
    if (anyKey) all.push_back({LabFlowBlocks::Any, QueltLoc::Get(anyKey)});
    for (const LabObject* lab : LabObject::Present()) {
      if (!lab->Id().empty() && fits(*lab)) all.push_back({lab->Id(), NameOf(*lab)});
    }
    return all;
  };
  RecordLists::Add(list, things, GoneText);
  // The listener keeps the pointer and not a copy of the text, so the name of the list must
  // outlive it. String literals do.
  LabObject::Changed->Listen(Action<>([list] { DynamicDropdownRegistry::Changed(list); }));
}

// The reporters for counters, dice, heaters and watches refer to these lists by the same strings,
// so a list renamed here must be renamed there too.
void LabFlowBlocks::AddLists() {
  const auto isStation = [](const LabObject& lab) { return lab.kind == "station"; };
  LabLists::AddThings("creator.lab_objects", [](const LabObject& lab) { return lab.kind != "station"; });
  LabLists::AddThings("creator.lab_lasers", [](const LabObject& lab) { return lab.kind == "laser"; });
  LabLists::AddThings("creator.lab_targets", [](const LabObject& lab) { return lab.kind == "target"; });
  LabLists::AddThings("creator.lab_turnables", &IsTurnable);
  LabLists::AddThings("creator.lab_heaters", [](const LabObject& lab) { return lab.kind == "heater"; });
  LabLists::AddThings("creator.lab_stations", isStation);
  LabLists::AddThings("creator.lab_stations_any", isStation, "lab.flow.anyStation");
  LabLists::AddThings("creator.lab_watches", [](const LabObject& lab) { return lab.kind == "stopwatch"; });
  LabLists::AddThings("creator.lab_counters", [](const LabObject& lab) { return lab.kind == "counter"; });
  LabLists::AddThings("creator.lab_dice", [](const LabObject& lab) { return lab.kind == "dice"; });
  LabLists::AddThings("creator.lab_boards", [](const LabObject& lab) { return lab.kind == "whiteboard"; });
  DynamicDropdownRegistry::Register(
      "creator.lab_settings",
      {.options = [] { return SettingsOf(""); }, .optionsFor = &SettingsOf, .say = &SaySetting});
  RecordLists::Add("creator.lab_values", &Values, GoneText);
  RecordLists::Add("creator.lab_wear", &Wear, GoneText);
  RecordLists::Add("creator.seats", &Seats, GoneText);
  // RecordLists::Add is called directly for the values, without the listener that AddThings sets
  // up, so it is added here. The list of wear is fixed and needs none.
  LabObject::Changed->Listen(Action<>([] { DynamicDropdownRegistry::Changed("creator.lab_values"); }));
  // Seats follow the sitting places and not the lab objects, so they listen to another event.
  Creator::QueltSitting::Changed->Listen(
      Action<Creator::SeatPlaces&, int>([](auto&, int) { DynamicDropdownRegistry::Changed("creator.seats"); }));
}

}  // namespace Quelt::Interactables
