#pragma once
#include "app/interface/widgets/QueltButton.h"

// Says over the page why it can't be changed now, with a button that may help.
class HoldBanner final : public Component {
 public:
  static HoldBanner& Build(Node& workspace);
  void OnFrame() override;
  void OnEnable() override { nextLook_ = 0; }

 private:
  Ref<Node> veil_, card_;
  Ref<Image> icon_;
  Ref<Label> text_;
  Ref<Quelt::UI::QueltButton> button_;
  Action<> press_;
  std::string shown_;
  double nextLook_ = 0;
};
