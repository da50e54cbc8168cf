/*
 * Takes the first rule that isn't empty and, unless it says always or never, lets the listeners in
 * measured decide.
 */
#include "app/lab/stations/LabReadings.h"

#include "app/lab/core/LabEdit.h"
#include "app/lab/core/LabObject.h"
#include "app/lab/core/LabScene.h"

namespace Quelt::Interactables {

std::string LabReadings::Rule(const LabObject& lab) {
  if (!lab.Block().readings.empty()) return lab.Block().readings;
  const std::string station = lab.Station ? lab.Station->Text("read") : "";
  if (!station.empty()) return station;
  return LabScene::Settings().readings;
}

bool LabReadings::Shows(const LabObject& lab, std::string_view what) {
  // Comes before any rule, so that a rule of never doesn't hide readings here.
  if (LabEdit::Owner()) return true;
  const std::string rule = Rule(lab);
  return rule == Readings::Always || (rule != Readings::Never && (*measured)(lab, what));
}

}  // namespace Quelt::Interactables
