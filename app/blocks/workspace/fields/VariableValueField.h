#pragma once
#include "app/blocks/language/values/Variable.h"
#include "app/blocks/workspace/canvas/StandardFields.h"

// The field for a variable's new value, by its type: typed, or chosen where it is true or false.
class VariableValueField final : public TypedField {
 public:
  VariableValueField(BlockView& block, BlockSlot& input);
  static bool Suits(const BlockDefinition& block, const ParameterDefinition& asked);

  bool TakesWords() const override;
  bool IsTyped() const override { return !IsTruth(); }
  std::string Fitting() const override;
  std::string Shown() const override;
  float Width() const override;
  void Paint(const BlockPen& pen, const Rect& area) const override;
  void Press() override;

 private:
  std::optional<VariableType> Type() const;  // none while no variable is chosen
  bool IsTruth() const { return Type() == VariableType::Bool; }
  Own<ChoiceField> truth_;
};
