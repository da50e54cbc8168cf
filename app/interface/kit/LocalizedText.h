#pragma once
#include "app/interface/kit/QueltLoc.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::UI {

// Keeps a label on the text of a key, through every change of language.
class LocalizedText final : public Component {
 public:
  std::string key;
  bool upperCase = false;
  Ref<Label> label;  // that of its own node, if none is set
  QueltLoc::Arguments arguments;

  Label* Target();
  void Apply();
  void SetKey(std::string_view newKey, QueltLoc::Arguments newArguments = {});
  static void Say(Label* label, std::string_view key, QueltLoc::Arguments arguments = {});

  void OnEnable() override;
  void OnDisable() override;
};

}  // namespace Quelt::UI
