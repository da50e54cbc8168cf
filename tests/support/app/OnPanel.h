#pragma once
#include "app/people/headset/QueltVirtualScreen.h"

// Where in the room a hand has to point for something on the headset's panel.
inline Vector3 OnPanel(const Node& control) {
  Box& box = *control.Get<Box>();
  auto corners = Quelt::UI::QueltScreen::ScreenCorners(box);
  Vector3 pixel = (corners[0] + corners[2]) / 2,
          half{QueltVirtualScreen::PixelWidth / 2.0f, QueltVirtualScreen::PixelHeight / 2.0f, 0};
  return QueltVirtualScreen::Instance->Panel()->node().world().Point(Vector3{pixel.x, pixel.y, 0} - half);
}
