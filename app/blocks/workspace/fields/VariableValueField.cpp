/*
 * Edits one input in one of two ways, chosen anew at each call from the type that the block's
 * variable has at that moment. For a Bool, showing, measuring, painting and pressing go to an
 * inner choice field made for the same block and input; otherwise they go to TypedField.
 */
#include "app/blocks/workspace/fields/VariableValueField.h"

#include "app/blocks/language/values/VariablesManager.h"
#include "app/blocks/workspace/canvas/BlockView.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltNumbers.h"
#include "base/Text.h"

namespace {

// PlaceOf answers places in this array and Options keeps its order, so the three must change
// together.
constexpr const char* Truths[]{"false", "true", "reverse"};

// " TRUE " and "1" give 1, "Reverse" gives 2; all else, an empty text too, counts as false.
size_t PlaceOf(const std::string& value) {
  std::string word = Text::Lower(Text::Trim(value));
  return word == "reverse" ? 2 : word == "true" || word == "1" ? 1 : 0;
}

class TruthField final : public ChoiceField {
 public:
  using ChoiceField::ChoiceField;
  std::vector<Option> Options() const override {
    std::vector<Option> options;
    for (const char* word : Truths)
      options.push_back({word, Quelt::UI::QueltLoc::Get("flow.bool." + std::string(word))});
    return options;
  }
  std::string Shown() const override { return Options()[PlaceOf(value())].words; }
};

}  // namespace

VariableValueField::VariableValueField(BlockView& block, BlockSlot& input)
    : TypedField(block, input), truth_(Make<TruthField>(block, input)) {}

bool VariableValueField::Suits(const BlockDefinition&, const ParameterDefinition& asked) {
  return asked.type == ParameterType::VariableValue;
}

// The parameter may name the input that holds the variable; if it names none, the one called
// "variable" is taken. Without a type, TakesWords falls back to String.
std::optional<VariableType> VariableValueField::Type() const {
  const std::string& linked = input().parameter->linkedDropdownName;
  const BlockSlot* name = block().Input(linked.empty() ? "variable" : linked);
  const Variable* variable = name ? VariableLabel::Resolve(name->value, nullptr) : nullptr;
  return variable ? std::optional(variable->Type) : std::nullopt;
}

bool VariableValueField::TakesWords() const { return Type().value_or(VariableType::String) == VariableType::String; }

// For another variable, what stands there may mean nothing.
std::string VariableValueField::Fitting() const {
  // For a Bool "1" becomes "true" and "blue" becomes "false"; where only numbers fit, "blue"
  // becomes "0" and "12" stays.
  if (IsTruth()) return Truths[PlaceOf(value())];
  float number = 0;
  return TakesWords() || Quelt::UI::QueltNumbers::TryParse(value(), number) ? value() : "0";
}

std::string VariableValueField::Shown() const { return IsTruth() ? truth_->Shown() : TypedField::Shown(); }
float VariableValueField::Width() const { return IsTruth() ? truth_->Width() : TypedField::Width(); }

void VariableValueField::Paint(const BlockPen& pen, const Rect& area) const {
  IsTruth() ? truth_->Paint(pen, area) : TypedField::Paint(pen, area);
}

void VariableValueField::Press() { IsTruth() ? truth_->Press() : TypedField::Press(); }
