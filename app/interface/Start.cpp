/*
 * Registers the interface's start-up work with the program in three groups: things to reset, steps
 * before the first scene and steps after it. Several of the lambdas join two classes by handing a
 * function of one to a list or event of the other, for example EditMode::IsOn to
 * ScreenPlaces::Away. The call itself does nothing but register.
 */
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/QueltFocusRing.h"
#include "app/interface/focus/QueltTabKey.h"
#include "app/interface/focus/ScreenTurns.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/kit/QueltParts.h"
#include "app/interface/notices/FaintFrame.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/notices/ScreenMessage.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/panels/CreatorModal.h"
#include "app/interface/questions/QueltDownloadPrompt.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/QueltCursor.h"
#include "app/interface/screen/QueltDesignSpace.h"
#include "app/interface/screen/QueltEventSystem.h"
#include "app/interface/screen/QueltGraphicsTier.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/interface/sound/QueltMusic.h"
#include "app/interface/widgets/Repaint.h"
#include "app/interface/widgets/lists/QueltScroll.h"
#include "engine/interface/graphics/IconSize.h"
#include "engine/scene/Program.h"
#include "engine/scene/Screen.h"

using namespace Quelt::UI;

namespace {

// On phones, 2 mm: what is smaller isn't made out in the hand.
float LeastIcon() {
  // The limit grows with the screen: at a height of 1080 pixels it is 1080 * 2 / 68, about 31.8.
  // Other devices get 0.
  constexpr float Share = 2.0f / 68;  // of the screen's height
  return QueltPhoneSize::IsPhone() ? Share * Screen::Size().y : 0;
}

}  // namespace

void StartInterface(Start& start) {
  start.Reset(QueltParts::Forget);
  start.Reset(QueltDesignSpace::ForgetShown);
  // Least gets the function and not its result, so the limit follows the screen's height at the
  // time of the call.
  start.BeforeFirstScene([] { IconSize::Least = &LeastIcon; });
  start.BeforeFirstScene([] { FaintFrame::Turned->Listen(Action<Node&>(&Repaint)); });
  start.BeforeFirstScene(QueltEventSystem::Bootstrap);
  start.BeforeFirstScene(QueltAudio::Bootstrap);
  start.BeforeFirstScene(QueltNumbers::Boot);
  start.BeforeFirstScene([] { QueltSheetDismiss::Covered->Add(&QueltPopup::IsOpen); });
  start.BeforeFirstScene([] {
    // The functions themselves are added, not their results, so the answer is that of the moment
    // when they are asked.
    ScreenPlaces::Away->Add(&EditMode::IsOn);
    ScreenPlaces::WindowOpen->Add(&Quelt::Creator::CreatorModal::AnyInPlay);
    ScreenTurns::Held->Add(&EditMode::IsOn);
    ScreenPieces::Begins->Listen(Action<>(&ScreenMessage::Choose));
  });
  start.BeforeFirstScene(QueltGraphicsTier::Init);
  start.AfterFirstScene(QueltUiScale::Install);
  start.AfterFirstScene(QueltMusic::Bootstrap);
  start.AfterFirstScene(QueltPopup::Bootstrap);
  start.AfterFirstScene(QueltTooltipWatch::Install);
  start.AfterFirstScene(QueltTabKey::Install);
  start.AfterFirstScene(QueltFocusRing::Install);
  start.AfterFirstScene(QueltDownloadPrompt::Install);
  start.AfterFirstScene(QueltCursor::Boot);
}
