#pragma once
#include "app/interface/widgets/QueltButton.h"

namespace Quelt::Creator {
class StudioChip;
}

// The bar above the editor: the way back, the page's name, whether it is saved, and what can be done with it. It is as
// large as that of the studios, whatever the size of the blocks.
class EditorToolbar final : public Component {
 public:
  static float Height();                                  // in units of the editor
  static EditorToolbar& Build(Node& editor, float side);  // side: what fingers cover on phones
  void Fit();                                             // to the editor's width

 private:
  void Show();
  void Rename();
  Ref<Node> run_, stop_;
  Ref<Quelt::UI::QueltButton> save_;
  Ref<Label> name_;
  Ref<Quelt::Creator::StudioChip> saved_;
};
