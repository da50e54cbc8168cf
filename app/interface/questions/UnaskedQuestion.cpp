#include "app/interface/questions/UnaskedQuestion.h"

#include "app/interface/focus/QueltHoldsFocus.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

namespace Quelt::UI {

Task<Answer> UnaskedQuestion::Ask(UnaskedQuestion question) {
  while (QueltPopup::IsOpen()) co_await QueltPopup::Free();
  QueltPopup::Bootstrap();
  const QueltPopupView& view = *Scenes::Find("QueltPopup")->Get<QueltPopupView>();
  // Without the focus, all keys go on to what they were meant for.
  QueltHoldsFocus& focus = *view.panel->node().Get<QueltHoldsFocus>();
  focus.SetEnabled(false);
  const Task<Answer> answer = QueltPopup::Ask({.title = question.title,
                                               .message = question.message,
                                               .confirm = question.confirm,
                                               .cancel = question.cancel,
                                               .destructive = question.destructive});
  auto take = [&](bool clicks) {
    for (Button* button : {view.confirmButton.Get(), view.cancelButton.Get()}) button->SetInteractable(clicks);
  };
  take(false);
  for (const double since = Clock::RealTime(); !answer.Done() && Clock::RealTime() < since + ClickAfter;)
    co_await NextFrame();
  take(true);
  const Answer given = co_await answer;
  focus.SetEnabled(true);
  co_return given;
}

}  // namespace Quelt::UI
