/*
 * Hands a block its inputs while its command is being made, and reads the loose values of
 * documents. A literal is turned into a fixed value at once; a nested block is compiled into the
 * program, and the input keeps only the place where it begins. The functions in BlockValues do the
 * conversion, for the compiler's own steps as well.
 */
#include "app/blocks/language/BlockParameters.h"

#include "app/blocks/language/BlockCompiler.h"
#include "app/interface/kit/QueltNumbers.h"
#include "base/Text.h"

using Quelt::UI::QueltNumbers;

// Asking compiles: each call on a socket with a nested block adds another input to the program.
VariableParameter BlockParameters::GetFloat(std::string_view name) {
  const SocketValue* value = BlockValues::Find(block_, name);
  if (!value || !value->block()) return value ? BlockValues::ToFloat(value->literal) : 0.f;
  return {compiler_.program(), compiler_.Input(*value->block(), name, BlockCompiler::AsNumber)};
}

IntParameter BlockParameters::GetInt(std::string_view name) {
  const SocketValue* value = BlockValues::Find(block_, name);
  // Only the literal is converted here; a nested value is rounded each time it is read.
  if (!value || !value->block()) return value ? BlockValues::ToInt(value->literal) : 0;
  return {compiler_.program(), compiler_.Input(*value->block(), name, BlockCompiler::AsNumber)};
}

ConditionalParameter BlockParameters::GetBool(std::string_view name) {
  const SocketValue* value = BlockValues::Find(block_, name);
  if (!value || !value->block()) return value && BlockValues::ToBool(value->literal);
  return {compiler_.program(), compiler_.Input(*value->block(), name, BlockCompiler::AsCondition)};
}

StringParameter BlockParameters::GetString(std::string_view name) {
  const SocketValue* value = BlockValues::Find(block_, name);
  if (!value || !value->block()) return value ? BlockValues::ToText(value->literal) : std::string();
  // This place counts among the texts, not among the inputs as with the other getters.
  return {compiler_.program(), compiler_.Text(value, name)};
}

std::string BlockParameters::GetDropdown(std::string_view name) {
  // Reads the literal only, so the choice is fixed when the block is made.
  const SocketValue* value = BlockValues::Find(block_, name);
  return value ? BlockValues::ToText(value->literal) : std::string();
}

bool BlockParameters::Has(std::string_view name) const { return BlockValues::Find(block_, name); }

bool BlockParameters::AsksOfPerson(std::string_view name) const {
  return BlockCompiler::AsksOfPerson(BlockValues::Find(block_, name));
}

ExecutableContext* BlockParameters::context() const { return compiler_.program().context.Get(); }

namespace BlockValues {

const SocketValue* Find(const UnifiedBlock& block, std::string_view socket) {
  // The name asked for wins; the other name of a condition is tried only when it is missing.
  if (const SocketValue* value = block.Find(socket)) return value;
  if (Text::EqualIgnoringCase(socket, "condition")) return block.Find("conditionalsocket");
  if (Text::EqualIgnoringCase(socket, "conditionalsocket")) return block.Find("condition");
  return nullptr;
}

float ToFloat(const Json& value, float otherwise) {
  // True gives 1. "otherwise" serves only texts: null, lists and objects give 0.
  if (value.is_boolean()) return value.get<bool>();
  if (value.is_string()) return QueltNumbers::Parse(value.get_ref<const std::string&>(), otherwise);
  return value.is_number() ? static_cast<float>(value.get<double>()) : 0;
}

int32_t ToInt(const Json& value) {
  if (value.is_number_integer()) return Numbers::ToInt(value.get<double>());
  if (value.is_string()) {
    // Tried before the way through float, which can't hold 16777217 and would make it 16777216.
    if (auto whole = Numbers::ParseInt(value.get_ref<const std::string&>())) return *whole;
  }
  return Numbers::RoundToInt(ToFloat(value));
}

bool ToBool(const Json& value) {
  if (!value.is_string()) return ToFloat(value) != 0;
  const std::string& text = value.get_ref<const std::string&>();
  // Stricter than for numbers: the number 2 is true, the text "2" is false.
  return text == "1" || Text::EqualIgnoringCase(Text::Trim(text), "true");
}

std::string ToText(const Json& value) {
  if (value.is_string()) return value.get<std::string>();
  // Whole numbers are written without passing through float, so they keep all their digits.
  if (value.is_number_integer() || value.is_boolean()) return WriteJson(value);
  return value.is_number() ? Numbers::Plain(static_cast<float>(value.get<double>())) : std::string();
}

}  // namespace BlockValues
