#pragma once
#include "app/activity/cards/QueltInfo.h"
#include "app/interface/notices/ScreenCard.h"

namespace Quelt::Creator {

// Opens the card of a thing whose own prompt does something else: with the key R, the upper button of a controller, or
// a button on a phone. While that prompt shows, its hint says so.
class QueltInfoInput final : public Component {
 public:
  static void Boot();
  static bool Aiming();  // the upper buttons are taken

  void OnLateFrame() override;

 private:
  QueltInfo* Aimed() const;
  void ShowButton(bool shown);
  static void ClickBadge();
  Ref<QueltInteractable> hinted_;
  Ref<QueltInfo> card_;
  Ref<UI::ScreenCard> button_;
};

}  // namespace Quelt::Creator
