/*
 * Asks through the shared popup, but first takes the focus from it and lets its buttons rest for a
 * second. A message with one answer gets the focus back once that second is over and nobody types.
 * A question with two answers stays without it until it is answered.
 */
#include "app/interface/questions/UnaskedQuestion.h"

#include "app/interface/focus/EditPointer.h"
#include "app/interface/focus/QueltHoldsFocus.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

namespace Quelt::UI {

Task<Answer> UnaskedQuestion::Ask(UnaskedQuestion question) {
  while (QueltPopup::IsOpen()) co_await QueltPopup::Free();
  // The popup's scene has to be there before its view is looked up.
  QueltPopup::Bootstrap();
  const QueltPopupView& view = *Scenes::Find("QueltPopup")->Get<QueltPopupView>();
  // Without the focus, all keys go on to what they were meant for.
  QueltHoldsFocus& focus = *view.panel->node().Get<QueltHoldsFocus>();
  focus.SetEnabled(false);
  // The task is kept and awaited further down, so that the loop can run while the question is
  // open.
  const Task<Answer> answer = QueltPopup::Ask({.title = question.title,
                                               .message = question.message,
                                               .confirm = question.confirm,
                                               .cancel = question.cancel,
                                               .destructive = question.destructive});
  const auto rest = [&](double until) {
    for (Button* button : {view.confirmButton.Get(), view.cancelButton.Get()}) button->restsUntil = until;
  };
  const double read = Clock::RealTime() + ClickAfter;
  rest(read);
  while (question.cancel.empty() && !answer.Done() && !focus.enabled()) {
    co_await NextFrame();
    focus.SetEnabled(Clock::RealTime() >= read && !Editing::EditTypingFocus::Active());
  }
  const Answer given = co_await answer;
  // The popup serves other questions too, so its buttons and focus are put back before the answer
  // is handed on.
  rest(0);
  focus.SetEnabled(true);
  co_return given;
}

}  // namespace Quelt::UI
