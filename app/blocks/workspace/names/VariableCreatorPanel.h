#pragma once
#include "app/blocks/language/values/VariablesManager.h"
#include "app/blocks/workspace/names/NameDialog.h"
#include "engine/interface/controls/DropDown.h"

// Makes a variable of the open page, or of the whole scene.
class VariableCreatorPanel final : public NameDialog {
 public:
  static void OpenForPage() { Open(false); }
  static void OpenForScene() { Open(true); }
  static void AskFirstValue(Variable& variable);      // what is true becomes false at once, and the other way round
  static Task<> AskToDelete(Ref<Variable> variable);  // for everybody; blocks that name it stay

 private:
  static void Open(bool ofScene);
  void Fill(Node& body) override;
  void Create(const std::string& key) override;
  void ChooseKind(int index);

  bool ofScene_ = false;
  VariableType kind_ = VariableType::Float;
  Ref<Quelt::UI::QueltField> value_;
  Ref<DropDown> truth_;  // in its place for what is true or false
};
