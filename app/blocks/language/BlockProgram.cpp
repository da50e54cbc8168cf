/*
 * Holds the compiled page while it runs and answers the inputs of its commands. An input with a
 * place in the program is worked out anew at each reading, by the engine or from a text source,
 * while a fixed one is simply returned. Variables are kept in cells that are looked up again when
 * the version of the variable table changes.
 */
#include "app/blocks/language/BlockProgram.h"

#include <algorithm>

#include "app/blocks/language/EventCommand.h"
#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/language/ScriptEngine.h"
#include "base/Numbers.h"

BlockProgram::BlockProgram() = default;
BlockProgram::~BlockProgram() = default;

void BlockProgram::FindVariables() {
  if (version_ == VariableTable::Version.Get()) return;
  version_ = VariableTable::Version.Get();
  const VariablesManager* page = context ? context->PageVariables.Get() : nullptr;
  // Renews every cell; a label that no longer resolves leaves its cell empty.
  for (Cell& cell : cells) cell.variable = Own<::Variable>(VariableLabel::Resolve(cell.label, page));
}

BlockProgram::Script* BlockProgram::ScriptAt(int32_t step) {
  // Needs scripts ordered by where they begin. With begins 0, 7 and 12, step 9 finds 12 as the
  // next and so belongs to 7.
  const auto next = std::ranges::upper_bound(scripts, step, {}, &Script::begin);
  return next == scripts.begin() ? nullptr : &*std::prev(next);
}

float BlockProgram::ReadNumber(int32_t at) { return ScriptEngine::Read(*this, at); }

std::string BlockProgram::ReadText(const TextSource& text) {
  // A variable is read straight from its cell below, so the cells must be up to date first.
  FindVariables();
  switch (text.kind) {
    case TextSource::Fixed: return text.text;
    case TextSource::Variable: {
      const Own<::Variable>& variable = cells[static_cast<size_t>(text.at)].variable;
      return variable ? variable->AsText() : std::string();
    }
    case TextSource::Number: return Numbers::Plain(ReadNumber(text.at));
    case TextSource::Condition: return ReadNumber(text.at) != 0 ? "true" : "false";
  }
  return {};
}

void BlockProgram::Release() {
  End();
  // The steps stay but their commands are gone, so nothing may run after this.
  commands.clear();
  scripts.clear();
}

// A negative place means a fixed value. Once the program is gone, a computed input reads as 0.
template <>
float VariableParameter::GetValue() const {
  return at_ < 0 ? fixed_ : program_ ? program_->ReadNumber(at_) : 0;
}
template <>
int32_t IntParameter::GetValue() const {
  return at_ < 0 ? fixed_ : program_ ? Numbers::RoundToInt(program_->ReadNumber(at_)) : 0;
}
template <>
bool ConditionalParameter::GetValue() const {
  return at_ < 0 ? fixed_ : program_ && program_->ReadNumber(at_) != 0;
}
template <>
std::string StringParameter::GetValue() const {
  return at_ < 0 ? fixed_ : program_ ? program_->ReadText(program_->texts[static_cast<size_t>(at_)]) : std::string();
}
