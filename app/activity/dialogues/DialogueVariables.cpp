/*
 * Finds script variables by name, and reads, compares or changes them. Read, Compare and Set all
 * go through Find, so a name means the same variable to each.
 */
#include "app/activity/dialogues/DialogueVariables.h"

#include "app/blocks/language/values/VariablesManager.h"
#include "app/blocks/pages/PageManager.h"
#include "app/interface/kit/QueltNumbers.h"
#include "base/Log.h"
#include "base/Text.h"

namespace Quelt::Creator {

using UI::QueltNumbers;

namespace {

bool NearlyEqual(float a, float b) {
  // The tolerance grows with the numbers: at 1000000 it is about 1, so 1000000.5 counts as equal.
  // The test a == b is for equal infinities, whose difference is no number.
  constexpr float Share = 1e-6f, Least = 1e-37f;
  return std::abs(a - b) < std::max(Share * std::max(std::abs(a), std::abs(b)), Least) || a == b;
}

bool CompareNumbers(float a, std::string_view op, float b) {
  const bool equal = NearlyEqual(a, b);
  if (op == "!=") return !equal;
  if (op == ">") return a > b;
  if (op == "<") return a < b;
  if (op == ">=") return a > b || equal;
  if (op == "<=") return a < b || equal;
  // "=" ends here, and so does any operator not listed above.
  return equal;
}

}  // namespace

Variable* DialogueVariables::Find(std::string_view label) {
  const std::string name = Text::Trim(label);
  if (name.empty()) return nullptr;
  // The order decides between equal names: scene, then label, then the first page that has it.
  if (Variable* ofScene = SceneVariablesManager::Instance().GetVariableByKey(name)) return ofScene;
  if (Variable* known = VariableLabel::Resolve(name, nullptr)) return known;
  if (!PageManager::Instance) return nullptr;
  for (const Own<PageData>& page : PageManager::Instance->Pages()) {  // while people play, none is open
    if (Variable* ofPage = page->VariablesManager->GetVariableByKey(name)) return ofPage;
  }
  return nullptr;
}

std::optional<std::string> DialogueVariables::Read(std::string_view name) {
  const Variable* variable = Find(name);
  return variable ? std::optional(variable->AsText()) : std::nullopt;
}

bool DialogueVariables::Compare(std::string_view name, std::string_view op, std::string_view value) {
  const std::optional<std::string> is = Read(name);
  // A missing variable fulfils nothing, not even "!=".
  if (!is) return false;
  const std::string wanted = Text::Trim(value);
  float left, right;
  if (QueltNumbers::TryParse(*is, left) && QueltNumbers::TryParse(wanted, right))
    return CompareNumbers(left, op, right);
  const bool same = Text::EqualIgnoringCase(Text::Trim(*is), wanted);
  // Texts have no order, so ">" and its like never hold for them.
  return op == "=" ? same : op == "!=" && !same;
}

void DialogueVariables::Set(std::string_view name, std::string_view op, std::string_view value) {
  Variable* variable = Find(name);
  if (!variable) return Log::Warning("[Dialogues] no variable named " + std::string(name));
  std::string text = Text::Trim(value);
  float amount;
  // Hands over the amount, not a sum worked out here, which could be outdated.
  if (op == "add" && variable->IsNumeric() && QueltNumbers::TryParse(text, amount)) return variable->Add(amount);
  float now;
  // A text variable holding "3" becomes "5" when 2 is added. If either side is no number, the
  // value replaces the text.
  if (op == "add" && QueltNumbers::TryParse(variable->AsText(), now) && QueltNumbers::TryParse(text, amount))
    text = Numbers::Plain(now + amount);
  // Only "1" and "true", in any case of letters, switch it on.
  if (variable->Type == VariableType::Bool)
    text = text == "1" || Text::EqualIgnoringCase(text, "true") ? "true" : "false";
  variable->Set(text);
}

}  // namespace Quelt::Creator
