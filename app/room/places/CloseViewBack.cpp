/*
 * Builds the back button and, for Show, a canvas around it with a component that runs the same
 * action on Escape. Views that use AddTo get the button without the key.
 */
#include "app/room/places/CloseViewBack.h"

#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "app/interface/screen/QueltOverlay.h"
#include "app/interface/widgets/Repaint.h"
#include "app/room/QueltSharedHud.h"
#include "engine/input/Keyboard.h"

using namespace Quelt::UI;

CloseViewBack& CloseViewBack::Show(const Action<>& back) {
  // One step above AllOfPlay, the level that CameraCloseView hands to Quiet while this button is
  // there.
  Canvas& canvas = MakeOverlay("CloseView", ScreenPlaces::AllOfPlay + 1);
  AddTo(canvas.node(), "closeView.back", back);
  return canvas.node().Add<CloseViewBack>([&](CloseViewBack& made) { made.back_ = back; });
}

// Under the thumb on phones, and below the rail: the middle is for what one looks at.
QueltButton& CloseViewBack::AddTo(Node& screen, std::string_view key, const Action<>& back, std::string_view tip) {
  constexpr float FromBelow = 28, High = 52;
  QueltButton& button = Quelt::Creator::CreatorUI::Button(screen, key, ButtonVariant::Secondary, "arrow_back", back,
                                                          ControlSize::Large, tip);
  button.node().Add<QueltPaper>().window = true;  // as the bars of what one looks at
  Repaint(button.node());
  Box& box = button.node().Need<Box>();
  box.SetAnchors({0, 0}).SetPivot({0, 0}).SetAnchoredPosition({QueltSharedHud::Corner(0).x, FromBelow});
  box.SetSize({200, QueltFingerSize::Apart(screen, High)});
  ScreenPieces::Add(box);
  return button;
}

void CloseViewBack::OnFrame() {
  // An open question or a holder of the focus comes first: Escape is then left untouched and the
  // view stays.
  if (!Keyboard::WentDown(Key::Escape) || QueltPopup::IsOpen() || QueltHoldsFocus::Current()) return;
  // Taken before the action runs, because that may destroy this very node, as
  // CameraCloseView::Stop does. Nothing here may follow back_().
  Keyboard::Take(Key::Escape);
  back_();
}
