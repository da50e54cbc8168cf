#pragma once
#include "app/blocks/language/values/VariablesManager.h"
#include "engine/scene/Component.h"

class ElementText;

namespace Quelt::Creator {

// A number that stands in the space. It shows a variable of the scripts, the same for everybody.
class CounterVariable final : public Component {
 public:
  static constexpr const char* LinkCall = "RPC_LinkCounterToVariable";
  Ref<ElementText> valueDisplay;

  // For everybody in the room, and who comes later. The page is that of the variable: SceneVariablesManager's for those
  // of the scene, empty for the page that is open. A variable that isn't there yet is shown once it is.
  void LinkToVariable(const std::string& key, const std::string& pageId);
  const std::string& BoundVariableKey() const { return key_; }
  const std::string& BoundVariablePageId() const { return pageId_; }

  bool HasVariable() const { return static_cast<bool>(variable_); }
  int32_t GetValue() const;  // 0 without a variable, or where that is no number
  void SetValuePhoton(int32_t value);
  void AddValue(int32_t by);  // what several add at once all counts
  void SubValue(int32_t by) { AddValue(-by); }
  static std::string FormatValue(const Variable& variable);
  void SetOwnWords(std::string words);  // that it shows while it has no variable

  void OnCreate() override;

 private:
  void RPC_LinkCounterToVariable(const std::string& key, const std::string& pageId);
  Variable* Find() const;
  void Refresh();
  void Show();
  std::string key_, pageId_, ownWords_ = "0";
  Ref<Variable> variable_;
};

}  // namespace Quelt::Creator
