#pragma once
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Component.h"

namespace Quelt::UI {

// The search box of catalogues. It reports once the typing pauses, and at once with Enter.
class QueltCatalogueSearch final : public Component {
 public:
  float pause = 0.3f;  // seconds

  static QueltCatalogueSearch* Box(Node& row, float scale, std::string_view hintKey, Action<const std::string&> changed,
                                   float width = 340);  // none without a theme
  std::string Text() const { return field_ ? field_->text() : ""; }
  TextField* Field() const { return field_.Get(); }
  void Now();
  void Clear();  // and reports it
  void Empty();  // without a word
  void OnFrame() override;

 private:
  void Typed(const std::string&);
  Ref<TextField> field_;
  Action<const std::string&> changed_;
  double typedAt_ = -1;
};

}  // namespace Quelt::UI
