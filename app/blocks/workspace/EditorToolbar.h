#pragma once
#include "app/interface/widgets/QueltButton.h"

// The bar above the editor: its title, whether the page is saved, its name, and what can be done with it.
class EditorToolbar final : public Component {
 public:
  static EditorToolbar& Build(Node& editor, float side);  // side: what fingers cover on phones

 private:
  void Show();
  void Rename();
  Ref<Node> run_, stop_;
  Ref<Label> name_, saved_;
  Ref<Image> tick_;
};
