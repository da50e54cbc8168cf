#pragma once
#include "app/interface/kit/QueltTheme.h"
#include "engine/scene/Component.h"

namespace Quelt::UI {

// Makes a card a light one among the dark windows of work. What lies on it keeps its roles, and these are ink there.
class QueltPaper final : public Component {
 public:
  static QueltTheme* ThemeAt(const Node& node);  // the light twin of the current one, if it lies on such a card
  static Color At(const Node& node, ColorRole role);
  static Color OnCards(ColorRole role);                  // for what stands in the room, and belongs to one
  static bool IsWindow(const Node& node);                // whether it lies in a light one
  static Color Legible(const Node& node, Color colour);  // one that somebody chose: as dark as paper needs it

  bool slate = false;   // the program's own, on such a card: dark again
  bool window = false;  // a whole window: with a ground of its own, wells to write in, and white where one presses

  QueltPaper();
  QueltPaper(const QueltPaper& other);
};

}  // namespace Quelt::UI
