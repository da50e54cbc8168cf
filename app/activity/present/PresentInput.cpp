/*
 * Passes a press on to the stage while a card waits for one. OnFrame asks this first, so keys are
 * neither claimed nor taken at other times; a key counts before the pointer, and one frame gives
 * at most one click.
 */
#include "app/activity/present/PresentInput.h"

#include "app/activity/stage/PresentStage.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/people/moving/QueltInput.h"
#include "engine/input/Fingers.h"
#include "engine/input/Keyboard.h"
#include "engine/input/Mouse.h"

namespace Quelt::Creator {

namespace {

bool KeyPressed() {
  // While someone types, Space and Enter belong to their text.
  if (Editing::EditTypingFocus::Active()) return false;
  QueltKeyClaims::ListenSpace();
  for (const Key key : {Key::Space, Key::Enter, Key::PadEnter}) {
    if (!Keyboard::WentDown(key)) continue;
    if (key == Key::Space) QueltKeyClaims::UsedSpace();
    // Taken, so that the same press doesn't also act elsewhere.
    Keyboard::Take(key);
    return true;
  }
  return false;
}

bool Pointed() {
  const Mouse* mouse = Mouse::Current();
  const Finger* finger = Fingers::Primary();
  return (mouse && mouse->WentDown()) || (finger && finger->began) ||
         QueltInput::ControllerPressed(QueltHand::Right, QueltControllerButton::Trigger);
}

}  // namespace

void PresentInput::OnFrame() {
  if (!PresentStage::Exists() || !PresentStage::Get().WaitingForClick()) return;
  if (KeyPressed() || Pointed()) PresentStage::Get().Click();
}

}  // namespace Quelt::Creator
