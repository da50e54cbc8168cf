#pragma once
#include <optional>

#include "app/blocks/workspace/picking/ObjectPickerMode.h"
#include "app/interface/focus/EditPointer.h"
#include "engine/scene/Screen.h"

// Where on the screen a thing is seen that one can choose now, while a tool asks for one.
inline std::optional<Vector2> AnyWantedThing() {
  for (float y = 0.2f; y < 0.85f; y += 0.05f) {
    for (float x = 0.05f; x < 1; x += 0.025f) {
      Vector2 at{x * Screen::Size().x, y * Screen::Size().y};
      if (Quelt::Editing::EditPointerOverUi::ShowsWorld({at.x, at.y, 1}) && ObjectPickerMode::IsWanted(at)) return at;
    }
  }
  return std::nullopt;
}
