#pragma once
#include "app/interface/kit/QueltCardBack.h"

namespace Quelt::UI {

// What every dialog stands on: a veil over the whole screen, and a card in its middle.
struct QueltDialogFrame {
  // Catches the pointer, so that nothing behind it is pressed. Where dialogs lie over each other, the last one's veil
  // alone is seen. In a room, bars and cards fade away behind it.
  static Image& Veil(Node& canvas, std::string name);
  // With a height of 0 it is as high as what it holds. Without a lift it has an edge in place of a shadow.
  static Box& Card(Node& parent, std::string name, Vector2 size, const QueltLift* lift = nullptr);
};

}  // namespace Quelt::UI
