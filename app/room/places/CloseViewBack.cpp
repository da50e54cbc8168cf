#include "app/room/places/CloseViewBack.h"

#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "app/interface/screen/QueltOverlay.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "engine/input/Keyboard.h"

using namespace Quelt::UI;

CloseViewBack& CloseViewBack::Show(const Action<>& back) {
  Canvas& canvas = MakeOverlay("CloseView", ScreenPlaces::AllOfPlay + 1);
  auto& button = Quelt::Creator::CreatorUI::Button(canvas.node(), "closeView.back", ButtonVariant::Secondary,
                                                   "arrow_back", back, ControlSize::Large);
  Box& box = button.node().Need<Box>();
  box.SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetAnchoredPosition({0, 28}).SetSize({200, 52});
  if (QueltPhoneSize::IsPhone()) {  // under the thumb, below the rail: the middle is for what one works on
    box.SetAnchors({0, 0}).SetPivot({0, 0}).SetAnchoredPosition({63, 28});
    box.SetSize({200, QueltFingerSize::Apart(canvas.node(), 52)});
  }
  ScreenPieces::Add(box);
  return canvas.node().Add<CloseViewBack>([&](CloseViewBack& made) { made.back_ = back; });
}

void CloseViewBack::OnFrame() {
  if (!Keyboard::WentDown(Key::Escape) || QueltPopup::IsOpen() || QueltHoldsFocus::Current()) return;
  Keyboard::Take(Key::Escape);
  back_();
}
