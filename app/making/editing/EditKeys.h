#pragma once
#include "app/interface/focus/EditPointer.h"
#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/making/editing/QueltEditPresenter.h"

namespace Quelt::Editing {

// Whether keys are meant for the space that somebody edits: not those pressed in a text, a dialog or a window.
struct EditKeys {
  static bool AreFree() {
    return !EditTypingFocus::Active() && !UI::QueltHoldsFocus::Current() && !QueltEditPresenter::IsCovered();
  }
};

}  // namespace Quelt::Editing
