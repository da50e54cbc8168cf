#pragma once
#include <string>

#include "app/blocks/language/ScriptRun.h"

class Variable;
class VariablesManager;

// Puts the values of variables into a text that a block shows: "Score: {score}".
struct ScriptText {
  static std::string Fill(std::string_view text, const VariablesManager* page);  // none: of the open page
  static std::string Fill(std::string_view text, const ScriptRun& run);
  static std::string Describe(const Variable& variable);  // for people
};
