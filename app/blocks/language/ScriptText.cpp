/*
 * Fills names in braces with the values of variables, worded for people, and leaves a text without
 * braces as it is. Both forms of Fill use Describe for the values.
 */
#include "app/blocks/language/ScriptText.h"

#include "app/blocks/language/ExecutableContext.h"
#include "app/interface/kit/QueltLoc.h"
#include "base/Text.h"

std::string ScriptText::Fill(std::string_view text, const VariablesManager* page) {
  if (text.find('{') == std::string_view::npos) return std::string(text);
  static const Pattern holes("\\{([^{}]{1,64})\\}");
  return holes.Replace(text, [page](const Pattern::Match& hole) {
    std::string label = Text::Trim(hole.groups[1]);
    const Variable* variable = VariableLabel::Resolve(label, page);
    // A name that belongs to no variable stays in the text with its braces, so "{abc}" is shown as
    // it was written.
    return variable ? Describe(*variable) : hole.groups[0];
  });
}

std::string ScriptText::Fill(std::string_view text, const ScriptRun& run) {
  return Fill(text, run.Context ? run.Context->PageVariables.Get() : nullptr);
}

std::string ScriptText::Describe(const Variable& variable) {
  switch (variable.Type) {
    case VariableType::Float: return Numbers::Format(variable.Float(), "0.##");
    case VariableType::Bool: return Quelt::UI::QueltLoc::Get(variable.Bool() ? "common.yes" : "common.no");
    default: return variable.AsText();
  }
}
