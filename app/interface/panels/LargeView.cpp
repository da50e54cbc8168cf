/*
 * Holds the pointer and stops the player while a large view is shown, and lets go of both when it
 * is disabled or has to make room for a film. `away_` remembers the latter.
 */
#include "app/interface/panels/LargeView.h"

#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/focus/ScreenTurns.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/questions/QueltPopup.h"
#include "engine/input/Keyboard.h"
#include "engine/interface/canvas/Canvas.h"

void LargeView::OnEnable() {
  ScreenTurns::Aside->Listen(this, &LargeView::MakeRoom);
  ScreenTurns::Begins->Listen(this, &LargeView::Close);
  Hold(true);
}

void LargeView::OnDisable() {
  ScreenTurns::Aside->Stop(this);
  ScreenTurns::Begins->Stop(this);
  // Coming back from a film takes hold again, so the final `Hold(false)` has to follow this.
  MakeRoom(false);
  Hold(false);
}

void LargeView::OnFrame() {
  if (away_ || !Keyboard::WentDown(Key::Escape) || Quelt::UI::QueltPopup::IsOpen()) return;
  Keyboard::Take(Key::Escape);
  close();
}

void LargeView::MakeRoom(bool film) {
  // Stores the new state and stops if it is the old one, so repeated calls change nothing.
  if (std::exchange(away_, film) == film) return;
  node().Get<Canvas>()->SetEnabled(!film);
  Hold(!film);
}

void LargeView::Hold(bool on) {
  if (on) {
    QueltPointerMode::Hold(this);
    QueltMoveLock::Hold(this, true);
  } else {
    QueltPointerMode::Drop(this);
    QueltMoveLock::Drop(this);
  }
}
