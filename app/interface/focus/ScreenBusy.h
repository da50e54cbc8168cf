#pragma once
#include "base/AnyOf.h"
#include "base/PerRun.h"
#include "base/Task.h"

// Whether something over the view has the player's whole attention: a quiz, a film, a reader, a conversation. Whatever
// comes by itself waits until that is over. Windows that hold the player still count anyway; others say it:
// `ScreenBusy::With->Add(&QuizPlayer::IsOpen);`
class ScreenBusy {
 public:
  static constexpr float FreeFor = 0.5f, LongestWait = 120;  // seconds
  static inline PerRun<AnyOf<>> With;
  static bool Now();
  static Task<> UntilFree(Cancel cancel = {});  // for a moment, not just between two windows
};
