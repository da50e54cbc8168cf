/*
 * Finds the objects that blocks name and turns what people typed into values that a setting can
 * take. Parse converts the text by the type of the parameter; Meant starts from its result and,
 * where that is still text, looks for a choice or substance of that id or name. Key and Split take
 * apart the joined values that the drop-downs store. Nothing is kept between calls.
 */
#include "app/lab/blocks/LabFlowBlocks.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/lab/chemistry/LabSubstances.h"
#include "base/Text.h"

namespace Quelt::Interactables {

LabObject* LabFlowBlocks::Find(const std::string& id, const char* input) {
  LabObject* lab = LabObject::Find(id);
  if (!lab)
    Creator::CreatorFlowBlocks::Missing("Interactables", "no such object in this scene (" + std::string(input) + ").");
  return lab;
}

// Without a dot, find gives npos, and npos + 1 wraps round to 0, so the whole text is returned.
std::string LabFlowBlocks::Key(const std::string& setting) { return setting.substr(setting.find('.') + 1); }

LabFlowBlocks::Part LabFlowBlocks::Split(const std::string& value) {
  const size_t bar = value.find('|');
  return bar == std::string::npos ? Part{value, ""} : Part{value.substr(0, bar), value.substr(bar + 1)};
}

Json LabFlowBlocks::Parse(const ParamDef* parameter, const std::string& typed) {
  const std::string text = Text::Trim(typed);
  if (parameter && parameter->type == ParamType::Number) {
    float number = 0;
    // The default is returned as it stands. Only numbers that could be read are clamped: between 0
    // and 100, "250" gives 100.
    if (!UI::QueltNumbers::TryParse(text, number)) return parameter->def;
    return std::clamp(number, parameter->min, parameter->max);
  }
  if (parameter && parameter->type == ParamType::Bool) {
    constexpr std::string_view Yes[]{"1", "true", "on", "yes", "oui", "vrai"};
    // Whatever is not in the list is false, empty text too.
    return std::ranges::find(Yes, Text::Lower(text)) != std::end(Yes);
  }
  return text;
}

Json LabFlowBlocks::Meant(const LabObject& lab, const std::string& key, const std::string& typed) {
  const ParamDef* parameter = lab.Def() ? lab.Def()->Param(key) : nullptr;
  const Json read = Parse(parameter, typed);
  if (!parameter || !read.is_string()) return read;
  const std::string wanted = Text::Lower(read.get<std::string>());
  const auto isIt = [&](const std::string& id, const auto& nameIn) {
    return Text::Lower(id) == wanted || std::ranges::any_of(UI::QueltLoc::Available, [&](const auto& language) {
             return Text::Lower(nameIn(language.code)) == wanted;
           });
  };
  if (parameter->type == ParamType::Choice) {
    for (const std::string& choice : parameter->choices) {
      // An empty choice can't form a key for its words, so they are found under "default".
      const std::string words = parameter->ChoiceKey(lab.kind, choice.empty() ? "default" : choice);
      if (isIt(choice, [&](std::string_view language) { return UI::QueltLoc::GetIn(language, words); })) return choice;
    }
  }
  if (parameter->type == ParamType::Substance) {
    for (const SubstanceDef& one : LabSubstances::All()) {
      if (isIt(one.id, [&](std::string_view language) { return one.name.In(language); })) return one.id;
    }
  }
  // Nothing matched, so the trimmed text goes back as typed.
  return read;
}

bool LabFlowBlocks::Switched(const std::optional<Choice>& onoff, bool now) {
  if (onoff && *onoff == "Toggle") return !now;
  // No choice at all means on, as does an unknown word.
  return !onoff || *onoff != "Turn off";
}

}  // namespace Quelt::Interactables
