#pragma once
#include "app/interface/widgets/QueltButton.h"
#include "base/Only.h"

// Says over the page why it can't be changed now, with a button that may help.
class HoldBanner final : public Component {
 public:
  static HoldBanner& Build(Node& workspace);
  static void Remind();  // somebody tried to change the page all the same
  void OnFrame() override;
  void OnEnable() override { nextLook_ = 0; }

 private:
  static inline Only<HoldBanner> live;
  Ref<Node> veil_, card_;
  Ref<Image> icon_;
  Ref<Label> text_;
  Ref<Quelt::UI::QueltButton> button_;
  Action<> press_;
  std::string shown_;
  double nextLook_ = 0;
};
