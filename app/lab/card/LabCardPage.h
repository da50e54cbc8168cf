#pragma once
#include "app/lab/card/LabRows.h"

namespace Quelt::Interactables {

// The card of a lab object for the person at this device, as plain data. The card is built anew only when this has
// changed. Figures and the list of contents aren't part of it: they change in place.
struct LabCardPage {
  struct Deed {
    std::string id, label, icon;
    bool operator==(const Deed&) const = default;
  };
  struct Row {
    std::string param;
    Json value;
    bool mayChange = false;
    bool operator==(const Row&) const = default;
  };
  bool editing = false, mayUse = false;
  std::string name, status, info;
  std::vector<std::string> readings;  // the keys of their captions
  std::vector<std::string> hazards;
  std::vector<Deed> deeds;
  bool mayReset = false;
  std::vector<Row> rows;
  bool operator==(const LabCardPage&) const = default;

  static LabCardPage Of(const LabObject& lab);
  static std::string HolderOf(const LabObject& lab);  // who uses it; "?" for somebody who isn't known here
  static std::vector<ILabReadout::Reading> ReadingsOf(const LabObject& lab);
  static std::string ContentsOf(const LabObject& lab);
  // Whether a setting tells learners anything: what the thing isn't, and what its name says, needs no row.
  static bool IsFact(const LabObject& lab, const ParamDef& param, const Json& value);
};

}  // namespace Quelt::Interactables
