#pragma once
#include <string_view>

#include "app/interface/kit/QueltThemed.h"
#include "engine/interface/canvas/LayoutGroup.h"

class DropDown;
class Scrollbar;
class ScrollView;
class Slider;
class TextField;
class Toggle;

namespace Quelt::UI {

class QueltButton;
class QueltField;
enum class ButtonVariant : int32_t { Primary, Secondary, Ghost, Danger, Success, Icon, Link };

// What a built text field consists of.
struct QueltFieldRefs {
  Box& root;
  TextField& input;
  QueltField& field;
  Label& error;
};

// Builds screens out of named, themed pieces. Other code finds them by these names.
class QueltUIFactory {
 public:
  // ---- whole controls. Keys name their texts, glyphs are code points of the icon face; 0 and empty leave them out.
  static QueltButton& Button(Node& parent, std::string name, std::string_view key,
                             ButtonVariant variant = ButtonVariant::Secondary, ControlSize size = ControlSize::Medium,
                             char32_t glyph = 0);
  static QueltButton& IconButton(Node& parent, std::string name, char32_t glyph, std::string_view tooltipKey = {},
                                 ControlSize size = ControlSize::Medium, ButtonVariant variant = ButtonVariant::Icon);
  static QueltButton& AsLink(QueltButton& button);
  static QueltFieldRefs Field(Node& parent, std::string name, std::string_view labelKey,
                              std::string_view placeholderKey = {}, bool password = false, char32_t glyph = 0);
  static Toggle& Switch(Node& parent, std::string name, std::string_view labelKey, bool trackFirst = false);
  static ::Slider& Slider(Node& parent, std::string name, float value = 1);
  static ::Scrollbar& Scrollbar(Node& parent, std::string name);
  static ::ScrollView& ScrollView(Node& parent, std::string name, bool horizontal = false);
  static DropDown& Dropdown(Node& parent, std::string name = "Dropdown");

  // ---- pieces
  static Box& Rect(Node& parent, std::string name);
  static Image& Panel(Node& parent, std::string name, ColorRole role, float radius);
  static Image& Outline(Node& parent, std::string name, ColorRole role, float radius, int thickness = 1);
  static void Stretch(Box& box, float padding = 0);
  static Image& Divider(Node& parent, std::string name = "Divider", bool vertical = false);

  // With a key it follows the language; without one it shows the literal text.
  static Label& Text(Node& parent, std::string name, TextRole role, std::string_view key = {},
                     std::string_view literal = {}, Align align = Align::UpperLeft);
  static Label& Icon(Node& parent, std::string name, char32_t glyph, float size,
                     ColorRole role = ColorRole::TextSecondary);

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
