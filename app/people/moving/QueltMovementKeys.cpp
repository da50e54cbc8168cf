/*
 * Turns the held keys into a direction to walk in and spells those keys out for a hint; while a
 * text is edited, nobody walks.
 */
#include "app/people/moving/QueltMovementKeys.h"

#include "app/interface/focus/EditPointer.h"
#include "base/Text.h"
#include "engine/input/Keyboard.h"
#include "engine/interface/canvas/EventSystem.h"

Vector2 QueltMovementKeys::Read() {
  if (Quelt::Editing::EditTypingFocus::Active()) return {};
  bool arrows = !EventSystem::Selected();  // otherwise they are for the interface
  auto way = [arrows](Key key, Key arrow) {
    return Keyboard::Held(key) || (arrows && Keyboard::Held(arrow)) ? 1.0f : 0.0f;
  };
  // Opposite keys cancel out to 0; two neighbouring ones give {1, 1}, which is longer than 1.
  return {way(Key::D, Key::Right) - way(Key::A, Key::Left), way(Key::W, Key::Up) - way(Key::S, Key::Down)};
}

std::string QueltMovementKeys::LayoutHint() {
  if (!Keyboard::Present()) return "WASD";
  std::string hint;
  for (Key key : {Key::W, Key::A, Key::S, Key::D}) hint += Keyboard::Label(key);
  return Text::Upper(hint);
}
