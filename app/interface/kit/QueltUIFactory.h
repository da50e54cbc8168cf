#pragma once
#include <string_view>

#include "app/interface/kit/QueltThemed.h"
#include "engine/interface/LayoutGroup.h"

namespace Quelt::UI {

// Builds screens out of named, themed pieces. Other code finds them by these names. Builders of whole controls
// stand in QueltControls.h.
class QueltUIFactory {
 public:
  static Box& Rect(Node& parent, std::string name);
  static Image& Panel(Node& parent, std::string name, ColorRole role, float radius);
  static Image& Outline(Node& parent, std::string name, ColorRole role, float radius, int thickness = 1);
  static void Stretch(Box& box, float padding = 0);
  static Image& Divider(Node& parent, std::string name = "Divider", bool vertical = false);

  // With a key it follows the language; without one it shows the literal text.
  static Label& Text(Node& parent, std::string name, TextRole role, std::string_view key = {},
                     std::string_view literal = {}, Align align = Align::UpperLeft);
  static Label& Icon(Node& parent, std::string name, char32_t glyph, float size, ColorRole role = ColorRole::TextSecondary);

  // Lets drags on empty places scroll.
  static void DragCatcher(Node& viewport);
  static ColumnLayout& Column(Node& target, float spacing, const Padding& padding = {}, Align align = Align::UpperLeft);
  static RowLayout& Row(Node& target, float spacing, const Padding& padding = {}, Align align = Align::MiddleLeft);
  // Figures below 0 leave a size as it is.
  static LayoutSize& Size(Node& target, float width = -1, float height = -1, float flexibleWidth = -1,
                          float flexibleHeight = -1);
  static void FillWidth(Node& widget, float flexible = 1);
  static float FontSizeFor(const QueltTheme* theme, ControlSize size);
};

// How labels say where they stand in their boxes.
inline AlignX Across(Align align) { return static_cast<AlignX>(static_cast<int>(align) % 3); }
inline AlignY Down(Align align) { return static_cast<AlignY>(static_cast<int>(align) / 3); }

}  // namespace Quelt::UI
