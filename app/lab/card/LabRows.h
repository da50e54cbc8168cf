#pragma once
#include "app/interface/panels/CreatorUI.h"
#include "app/lab/core/LabObject.h"

namespace Quelt::Interactables {

// Shows one parameter of a lab object as a row: with the control that its type needs, or with its value in words. Rows
// write nothing. `set` hears of a new value and decides whether it counts now or belongs to the set-up.
class LabRows {
 public:
  using Set = Action<const Json&>;
  // A null means that there is no value. `moving`, if given, also hears where a slider is while it is dragged.
  static void Build(Node& parent, const LabObject& lab, const ParamDef& param, const Json& value, bool enabled,
                    const Set& set, const Set& moving = {});
  static std::string ValueWords(const LabObject& lab, const ParamDef& param, const Json& value);
  static float Round(const ParamDef& param, float number);  // to its step, and to three decimals

  static ParamDef Angle(const LabObject& lab);  // for objects that turn; no kind lists it
  // Whether learners may see and change a parameter. A click goes on to the next choice.
  static void AccessIcon(Node& row, LabObject& lab, const ParamDef& param, const Action<>& changed);
  static void Fit(Label& label, float most = 0);       // one line, cut with an ellipsis; 0: as wide as there is room
  static void FillCell(Creator::QueltButton& button);  // of a grid
};

}  // namespace Quelt::Interactables
