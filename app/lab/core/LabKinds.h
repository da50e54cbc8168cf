#pragma once
#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "base/data/Json.h"

class Node;

namespace Quelt::Interactables {

class LabObject;

// The types of a lab object's parameters. Substances are named by their ids.
enum class ParamType : int32_t { Bool, Number, Choice, Substance, Substances, Text };

// What learners get to see of a parameter.
enum class Access : int32_t { Hidden, Visible, Changeable };

// How learners may move a lab object.
struct Movements {
  static constexpr const char *Fixed = "fixed", *Rotate = "rotate", *Free = "free";
};

// When learners see what is measured. `Scene` takes over the rule of the whole scene.
struct Readings {
  static constexpr const char *Scene = "", *Always = "always", *Instrument = "instrument", *Never = "never";
  static constexpr std::array<const char*, 3> All{Always, Instrument, Never};
};

struct ParamDef {
  std::string key;
  ParamType type = ParamType::Bool;
  Json def;
  float min = 0, max = 1, step = 0;  // of a number
  std::string limit;                 // the parameter that says how much it may be at most: no more than fits
  std::string unit;                  // empty: none
  std::vector<std::string> choices;
  bool live = false;  // learners may change it, unless its maker says otherwise
  bool (*showIf)(const LabObject& lab) = nullptr;

  Access DefaultAccess() const { return live ? Access::Changeable : Access::Visible; }
  std::string LabelKey(std::string_view kind) const;
  std::string ChoiceKey(std::string_view kind, std::string_view value) const;
  bool Accepts(const Json& value) const;  // of its sort, within its limits, one of its choices
};

// Something that one can do with a lab object, offered on its card.
struct ActionDef {
  std::string id, icon;
  bool (*shown)(const LabObject& lab) = nullptr;  // none: always
  void (*run)(LabObject& lab) = nullptr;
  std::string LabelKey(std::string_view kind) const;
};

struct KindDef {
  std::string id, category, sub, icon = "science";
  std::string prefab;  // the template of the thing that is placed
  std::vector<ParamDef> parameters;
  std::vector<ActionDef> actions;
  bool pickUp = true, listed = true;  // listed: in the catalogue of the lab
  std::string movement = Movements::Free;

  const ParamDef* Param(std::string_view key) const [[clang::lifetimebound]];  // none if it has no such parameter
  std::string NameKey() const { return "lab.k." + id; }
  std::string LineKey() const { return NameKey() + ".line"; }
};

// All kinds of lab objects, with their parameters and what one can do with them. Their texts follow from their ids.
class LabKinds {
 public:
  static constexpr const char *Physics = "physics", *Chemistry = "chemistry", *Measurement = "measurement",
                              *General = "general";
  static constexpr std::array<const char*, 4> Categories{Physics, Chemistry, Measurement, General};
  static constexpr std::array<const char*, 4> Steps{"free", "1", "5", "15"};  // degrees in which things turn

  static const std::vector<KindDef>& All();
  static const KindDef* Get(std::string_view id);  // none if there is no such kind

  // Registers the function of a device's action: `LabKinds::Run("counter", "plus", &AddOne)`. Call it when the program
  // is loaded. An action whose device isn't there does nothing.
  static void Run(std::string_view kind, std::string_view action, void (*run)(LabObject& lab),
                  bool (*shown)(const LabObject& lab) = nullptr);
  // Registers the function that builds this kind in the space: `LabKinds::Build("laser", &FillLaser)`. The node is a
  // lab object already. Several functions add to each other.
  static void Build(std::string_view kind, void (*fill)(Node& root));
};

}  // namespace Quelt::Interactables
