#include "app/lab/blocks/LabFlowBlocks.h"

#include "app/interface/kit/QueltNumbers.h"
#include "base/Text.h"

namespace Quelt::Interactables {

LabObject* LabFlowBlocks::Find(const std::string& id, const char* input) {
  LabObject* lab = LabObject::Find(id);
  if (!lab)
    Creator::CreatorFlowBlocks::Missing("Interactables", "no such object in this scene (" + std::string(input) + ").");
  return lab;
}

std::string LabFlowBlocks::Key(const std::string& setting) { return setting.substr(setting.find('.') + 1); }

LabFlowBlocks::Part LabFlowBlocks::Split(const std::string& value) {
  const size_t bar = value.find('|');
  return bar == std::string::npos ? Part{value, ""} : Part{value.substr(0, bar), value.substr(bar + 1)};
}

Json LabFlowBlocks::Parse(const ParamDef* parameter, const std::string& typed) {
  const std::string text = Text::Trim(typed);
  if (parameter && parameter->type == ParamType::Number) {
    float number = 0;
    if (!UI::QueltNumbers::TryParse(text, number)) return parameter->def;
    return std::clamp(number, parameter->min, parameter->max);
  }
  if (parameter && parameter->type == ParamType::Bool) {
    constexpr std::string_view Yes[]{"1", "true", "on", "yes", "oui", "vrai"};
    return std::ranges::find(Yes, Text::Lower(text)) != std::end(Yes);
  }
  return text;
}

bool LabFlowBlocks::Switched(const std::optional<Choice>& onoff, bool now) {
  if (onoff && *onoff == "Toggle") return !now;
  return !onoff || *onoff != "Turn off";
}

}  // namespace Quelt::Interactables
