#pragma once
#include <optional>
#include <string_view>

#include "base/Event.h"
#include "base/Math.h"
#include "engine/interface/text/Font.h"

namespace Quelt::UI {

// Widgets name roles, never colours, sizes or fonts of their own.
enum class ColorRole : int32_t {
  None,
  Background,
  Surface,
  SurfaceRaised,
  SurfaceSunken,
  Overlay,
  Border,
  BorderStrong,
  TextPrimary,
  TextSecondary,
  TextMuted,
  TextOnAccent,
  Accent,
  AccentHover,
  AccentPressed,
  AccentSoft,
  Success,
  Warning,
  Danger,
  Info,
  Disabled,
  FocusRing,
  Transparent
};
enum class TextRole : int32_t {
  None,
  Display,
  Title,
  Heading,
  Subheading,
  Body,
  BodyStrong,
  BodySmall,
  Label,
  Button,
  Caption,
  Overline
};
enum class ControlSize : int32_t { Small, Medium, Large };

// The tokens of one look of the system.
class QueltTheme final : public Object {
 public:
  // "#22D3EE", with alpha "#22D3EE2E", short or by name.
  static std::optional<Color> TryHex(std::string_view text);
  // One that can't be read is magenta, to be seen at once.
  static Color Hex(std::string_view text) { return TryHex(text).value_or(Color{1, 0, 1, 1}); }
  static Color InkOn(const Color& fill);         // dark or white: what can be read on it
  static std::string ToHex(const Color& color);  // "#22D3EE"

  struct Palette {
    Color background = Hex("#202B38"), surface = Hex("#2A3745"), surfaceRaised = Hex("#334352"),
          surfaceSunken = Hex("#1B242F"), overlay = Hex("#070B10E0"), border = Hex("#3F5163"),
          borderStrong = Hex("#55697D"), textPrimary = Hex("#F3F7FB"), textSecondary = Hex("#B6C7D6"),
          textMuted = Hex("#8398A9"), textOnAccent = Hex("#06222A"), accent = Hex("#22D3EE"),
          accentHover = Hex("#55E2F6"), accentPressed = Hex("#12B4CE"), accentSoft = Hex("#22D3EE2E"),
          success = Hex("#34D399"), warning = Hex("#FBBF24"), danger = Hex("#F8717E"), info = Hex("#60A5FA"),
          disabled = Hex("#4B5B6B"), focusRing = Hex("#22D3EE");
  } palette;

  struct Metrics {
    float radiusSmall = 6, radiusMedium = 10, radiusLarge = 16, radiusPill = 500;
    float space1 = 4, space2 = 8, space3 = 12, space4 = 16, space5 = 24, space6 = 32, space7 = 48;
    float controlHeightSmall = 32, controlHeightMedium = 44, controlHeightLarge = 56;
    float borderWidth = 1, focusRingWidth = 2;
  } metrics;

  struct Typography {
    const Font *regular = nullptr, *medium = nullptr, *semiBold = nullptr, *bold = nullptr, *icons = nullptr;
    float display = 40, title = 30, heading = 23, subheading = 19, body = 16, bodySmall = 14, caption = 12.5f,
          overline = 11.5f;
    float lineSpacing = 4, overlineTracking = 12;
  } typography;

  struct Motion {  // seconds, but for the scale of what is pressed
    float fast = 0.1f, normal = 0.18f, slow = 0.3f, pressScale = 0.97f;
  } motion;

  struct TextStyle {
    const Font* font;
    float size;
    ColorRole color;
    float tracking;
    bool bold;
  };

  Color Resolve(ColorRole role) const;
  TextStyle Resolve(TextRole role) const;
  float Height(ControlSize size) const;
};

// The look in use, and the word that it has changed.
class QueltThemes {
 public:
  static constexpr std::string_view DefaultResourcePath = "QUELT/Theme/QueltThemeDefault";
  static QueltTheme* Current();
  static void Use(const Own<QueltTheme>& theme);
  static void Raise();  // repaints everything, after something that colours depend on has changed
  static Event<>& Changed();
};

}  // namespace Quelt::UI
