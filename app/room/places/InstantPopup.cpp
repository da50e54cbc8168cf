/*
 * Asks one question at a time through the shared QueltPopup and holds movement until it is
 * answered or withdrawn.
 */
#include "app/room/places/InstantPopup.h"

#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/questions/QueltPopup.h"
#include "engine/scene/Node.h"

using namespace Quelt::UI;

void InstantPopup::OnCreate() {
  if (instance.Get()) return Destroy(*this);
  instance = this;
}

void InstantPopup::ShowPopUp(bool show, Action<> confirm, Action<> cancel, std::string title, std::string text) {
  if (show) {
    Ask(std::move(confirm), std::move(cancel), std::move(title), std::move(text)).Forget();
  } else {
    QueltMoveLock::Drop(this);
    // The popup is shared, so it is closed only if the question in it came from here.
    if (std::exchange(shown_, false)) QueltPopup::Close();
  }
}

// Checks again after each wait, since another question may have taken the free popup first.
Task<> InstantPopup::Ask(Action<> confirm, Action<> cancel, std::string title, std::string text) {
  while (!Ended() && (asking_ || QueltPopup::IsOpen())) co_await QueltPopup::Free();
  if (Ended()) co_return;
  asking_ = shown_ = true;
  QueltMoveLock::Hold(this);
  const Answer answer = co_await QueltPopup::Ask(
      {.title = title, .message = text, .confirm = QueltLoc::Get("common.yes"), .cancel = QueltLoc::Get("common.no")});
  asking_ = false;
  if (Ended()) co_return;
  // Cleared before the actions run, and movement is released, so that confirm may move the person
  // or ask anew. An answer that is neither Yes nor No runs neither action.
  shown_ = false;
  QueltMoveLock::Drop(this);
  if (answer == Answer::Yes) confirm();
  if (answer == Answer::No) cancel();
}
