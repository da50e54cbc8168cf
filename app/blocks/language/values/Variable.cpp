/*
 * Keeps a variable's value in the field for its type and tells listeners on this device of
 * changes, while changes made by scripts are also gathered for the room. Set and Add mark the
 * variable and put it into untold; VariableNews::Flush later hands all of them to Tell at once and
 * clears the marks. Apply and the Change methods leave no mark, so what came from the room isn't
 * sent back to it.
 */
#include <cmath>

#include "app/blocks/language/values/VariablesManager.h"
#include "app/interface/kit/QueltNumbers.h"
#include "base/Text.h"

using Quelt::UI::QueltNumbers;

namespace {

PerRun<std::vector<Own<Variable>>> untold;

// Nothing for text that is no truth value, so that callers can leave the variable alone.
std::optional<bool> ReadBool(std::string_view text) {
  if (text == "1") return true;
  if (text == "0") return false;
  std::string word = Text::Lower(Text::Trim(text));
  if (word == "true") return true;
  if (word == "false") return false;
  return std::nullopt;
}

}  // namespace

Variable::Variable(std::string key, float value)
    : Key(std::move(key)), Type(VariableType::Float), DeclaredDefault(Numbers::Plain(value)), number_(value) {}

Variable::Variable(std::string key, VariableType type, std::string_view defaultValue)
    : Key(std::move(key)), Type(type), DeclaredDefault(defaultValue) {
  // "0" is the constructor's default for every type; a text variable begins empty instead. This
  // must come before the reset, which reads the default.
  if (Type == VariableType::String && DeclaredDefault == "0") DeclaredDefault.clear();
  ResetToDefault();
}

void Variable::ChangeValue(float value) {
  if (Type == VariableType::Float) number_ = value;
  ValueChanged(*this);
}

void Variable::ChangeIntValue(int32_t value) {
  if (Type == VariableType::Int) whole_ = value;
  ValueChanged(*this);
}

void Variable::ChangeBoolValue(bool value) {
  if (Type == VariableType::Bool) truth_ = value;
  ValueChanged(*this);
}

void Variable::ChangeStringValue(std::string value) {
  if (Type == VariableType::String) text_ = std::move(value);
  ValueChanged(*this);
}

std::string Variable::ResetToDefault() {
  switch (Type) {
    case VariableType::Float: ChangeValue(QueltNumbers::Parse(DeclaredDefault)); break;
    case VariableType::Int: {
      const auto whole = Numbers::ParseInt(DeclaredDefault);
      ChangeIntValue(whole ? *whole : Numbers::RoundToInt(QueltNumbers::Parse(DeclaredDefault)));
      break;
    }
    case VariableType::Bool: ChangeBoolValue(Text::EqualIgnoringCase(Text::Trim(DeclaredDefault), "true")); break;
    case VariableType::String: ChangeStringValue(DeclaredDefault); break;
  }
  return AsText();
}

float Variable::TextAsNumber(float otherwise) const { return QueltNumbers::Parse(text_, otherwise); }

std::string Variable::AsText() const {
  switch (Type) {
    case VariableType::Float: return Numbers::Plain(number_);
    case VariableType::Int: return std::to_string(whole_);
    case VariableType::Bool: return truth_ ? "true" : "false";
    case VariableType::String: return text_;
  }
  return {};
}

// Only for the numeric types, as both callers check: any type but Float would end up in the whole
// number.
void Variable::Put(float number) {
  if (Type == VariableType::Float) {
    number_ = number;
  } else {
    whole_ = Numbers::RoundToInt(number);
  }
  if (ValueChanged.Heard()) ValueChanged(*this);
}

void Variable::Set(float number) {
  if (!IsNumeric() || std::isnan(number)) return;
  Note(Untold::Set, 0);
  Put(number);
}

void Variable::Set(const std::string& text) {
  // Has to come before the last branch, since ReadBool doesn't know this word.
  if (Type == VariableType::Bool && Text::EqualIgnoringCase(text, "reverse")) {
    Note(Untold::Set, 0);
    ChangeBoolValue(!truth_);
  } else if (IsNumeric()) {
    // Text that is no number becomes NAN, and the other Set returns on that before it notes
    // anything.
    Set(QueltNumbers::Parse(text, NAN));
  } else if (Type == VariableType::String || ReadBool(text)) {
    Note(Untold::Set, 0);
    Apply(text);
  }
}

void Variable::Add(float amount) {
  if (!IsNumeric() || std::isnan(amount)) return;
  // Amounts add up until the flush: 2 and then 3 are told as 5. Once there is a Set among them,
  // the whole counts as Set.
  Note(Untold::Added, amount);
  if (Type == VariableType::Float) {
    Put(number_ + amount);
  } else {
    // Added as double, which holds every int32_t exactly; as float, 16777217 would already have
    // become 16777216.
    whole_ = Numbers::RoundToInt(static_cast<double>(whole_) + amount);
    if (ValueChanged.Heard()) ValueChanged(*this);
  }
}

void Variable::Apply(std::string_view text) {
  switch (Type) {
    case VariableType::Float:
      if (float value; QueltNumbers::TryParse(text, value)) ChangeValue(value);
      break;
    case VariableType::Int:
      // Tried first because the way through float loses digits of large whole numbers. Text that
      // neither can read changes nothing and raises no event.
      if (auto whole = Numbers::ParseInt(text)) {
        ChangeIntValue(*whole);
      } else if (float value; QueltNumbers::TryParse(text, value)) {
        ChangeIntValue(Numbers::RoundToInt(value));
      }
      break;
    case VariableType::Bool:
      if (auto truth = ReadBool(text)) ChangeBoolValue(*truth);
      break;
    case VariableType::String: ChangeStringValue(std::string(text)); break;
  }
}

void Variable::NoteFirst() { untold->push_back(Own<Variable>(this)); }

void VariableNews::Flush() {
  if (untold->empty()) return;
  // The list is taken out first, so that changes made while Tell runs gather in a new one.
  std::vector<Own<Variable>> changed = std::exchange(untold.Get(), {});
  std::vector<VariableNews> news;
  for (const Own<Variable>& variable : changed) {
    // Skips what was forgotten since it was noted. A variable noted again after that is in the
    // list twice but told once, as its first turn clears the mark.
    if (Tell.Get() && variable->untold_ != Variable::Untold::Nothing) {
      news.push_back({variable, variable->untold_ == Variable::Untold::Set, variable->added_});
    }
    // Also without a Tell, or amounts would pile up.
    Forget(*variable);
  }
  if (!news.empty()) Tell.Get()(news);
}

void VariableNews::Forget(Variable& variable) {
  variable.untold_ = Variable::Untold::Nothing;
  variable.added_ = 0;
}

void VariableNews::Reset(VariableTable& table, const std::string& pageId) {
  // With TellReset only the page's id goes out and the table isn't touched here.
  if (TellReset.Get())
    TellReset.Get()(pageId);
  else
    table.ResetAllToDefault();
}

std::string_view Variable::Word::Of(VariableType type) {
  // In the order of VariableType: Int is 1 and gives "int". A new type needs its word at the same
  // place.
  constexpr std::string_view words[] = {"number", "int", "bool", "string"};
  return words[static_cast<size_t>(type)];
}

// "number" and every unknown word mean Float.
VariableType Variable::Word::Type(std::string_view word) {
  if (Text::EqualIgnoringCase(word, "int")) return VariableType::Int;
  if (Text::EqualIgnoringCase(word, "bool")) return VariableType::Bool;
  if (Text::EqualIgnoringCase(word, "string")) return VariableType::String;
  return VariableType::Float;
}
