/*
 * Reads and writes colours as text, turns roles into colours and text styles, and decides which
 * theme is in use. Widgets ask QueltThemes::Current for a theme and resolve their roles on it. A
 * theme given to Use takes precedence; without one, a built-in theme for the kind of device is
 * made on first need and kept in themeState. Use and Raise send the changed event, on which
 * listeners such as QueltThemedText apply their roles again.
 */
#include "app/interface/kit/QueltTheme.h"

#include <array>
#include <map>

#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "base/Numbers.h"
#include "base/PerRun.h"
#include "base/Text.h"

namespace Quelt::UI {

namespace {

// Setting bit 32 turns an ASCII capital into its small letter, so 'D' and 'd' both give 13.
// Anything that is no hex digit gives -1.
int Digit(char letter) {
  if (letter >= '0' && letter <= '9') return letter - '0';
  letter = static_cast<char>(letter | 32);
  return letter >= 'a' && letter <= 'f' ? letter - 'a' + 10 : -1;
}

// current stays empty until Use is called; built-in themes are not put there.
struct ThemeState {
  Own<QueltTheme> current;
  std::array<Own<QueltTheme>, 3> builtIn;  // for most devices, tablets, and phones and headsets
  Event<> changed;
};
PerRun<ThemeState> themeState;

}  // namespace

std::optional<Color> QueltTheme::TryHex(std::string_view text) {
  // Without a '#' the text must be one of these names, in capitals or not. Empty text finds none
  // and gives no colour.
  if (!text.starts_with('#')) {
    static const std::map<std::string, uint32_t, std::less<>> names = {
        {"red", 0xFF0000},       {"cyan", 0x00FFFF},   {"blue", 0x0000FF},   {"darkblue", 0x0000A0},
        {"lightblue", 0xADD8E6}, {"purple", 0x800080}, {"yellow", 0xFFFF00}, {"lime", 0x00FF00},
        {"fuchsia", 0xFF00FF},   {"white", 0xFFFFFF},  {"silver", 0xC0C0C0}, {"grey", 0x808080},
        {"gray", 0x808080},      {"black", 0x000000},  {"orange", 0xFFA500}, {"brown", 0xA52A2A},
        {"maroon", 0x800000},    {"green", 0x008000},  {"olive", 0x808000},  {"navy", 0x000080},
        {"teal", 0x008080},      {"aqua", 0x00FFFF},   {"magenta", 0xFF00FF}};
    auto found = names.find(Text::Lower(text));
    return found == names.end() ? std::nullopt : std::optional(Color::Hex(found->second));
  }
  text.remove_prefix(1);
  // Short forms have one letter for each part, the others two. A wrong length such as 5 gets width
  // 2 and fails the next test.
  size_t width = text.size() == 3 || text.size() == 4 ? 1 : 2;
  if (text.size() != 3 * width && text.size() != 4 * width) return {};
  std::array<float, 4> parts{0, 0, 0, 1};
  for (size_t i = 0; i < text.size() / width; ++i) {
    // With width 1 both digits come from the same letter, so "D" counts as "DD": 13 * 16 + 13 =
    // 221. Alpha stays 1 unless a fourth part is given.
    int high = Digit(text[i * width]), low = Digit(text[i * width + width - 1]);
    if (high < 0 || low < 0) return {};
    parts[i] = static_cast<float>(high * 16 + low) / 255;
  }
  return Color{parts[0], parts[1], parts[2], parts[3]};
}

Color QueltTheme::InkOn(const Color& fill) {
  // Green weighs most and alpha is left out. The default accent comes to about 0.69 and gets dark
  // ink, the default background to about 0.16 and gets white. The default danger, at 0.559, is
  // just above the limit.
  const float light = 0.2126f * fill.r + 0.7152f * fill.g + 0.0722f * fill.b;
  // The dark ink comes from the default palette, not from the theme in use.
  return light > 0.55f ? Palette().textOnAccent : Color{1, 1, 1, 1};
}

std::string QueltTheme::ToHex(const Color& color) {
  auto byte = [](float share) { return Numbers::RoundToInt(Clamp01(share) * 255); };
  // Room for '#', six digits and the closing null. Clamping keeps each part within two digits;
  // without it a share above 1 could overflow them and the text would be cut. Alpha is dropped.
  char text[8];
  std::snprintf(text, sizeof text, "#%02X%02X%02X", byte(color.r), byte(color.g), byte(color.b));
  return text;
}

Color QueltTheme::Resolve(ColorRole role) const {
  const Palette& p = palette;
  switch (role) {
    case ColorRole::Background: return p.background;
    case ColorRole::Surface: return p.surface;
    case ColorRole::SurfaceRaised: return p.surfaceRaised;
    case ColorRole::SurfaceSunken: return p.surfaceSunken;
    case ColorRole::Overlay: return p.overlay;
    case ColorRole::Border: return p.border;
    case ColorRole::BorderStrong: return p.borderStrong;
    case ColorRole::TextPrimary: return p.textPrimary;
    case ColorRole::TextSecondary: return p.textSecondary;
    case ColorRole::TextMuted: return p.textMuted;
    case ColorRole::TextOnAccent: return p.textOnAccent;
    case ColorRole::Accent: return p.accent;
    case ColorRole::AccentHover: return p.accentHover;
    case ColorRole::AccentPressed: return p.accentPressed;
    case ColorRole::AccentSoft: return p.accentSoft;
    case ColorRole::Success: return p.success;
    case ColorRole::Warning: return p.warning;
    case ColorRole::Danger: return p.danger;
    case ColorRole::Info: return p.info;
    case ColorRole::Disabled: return p.disabled;
    case ColorRole::FocusRing: return p.focusRing;
    case ColorRole::Transparent: return {0, 0, 0, 0};
    // None ends here too and gives white, so callers that want None to change nothing must test
    // for it first, as QueltThemedImage does.
    default: return {1, 1, 1, 1};
  }
}

// The bold flag goes with the semi-bold and bold fonts; the medium font of BodyStrong and Label
// comes without it. The overline alone has tracking.
QueltTheme::TextStyle QueltTheme::Resolve(TextRole role) const {
  const Typography& t = typography;
  switch (role) {
    case TextRole::Display: return {t.bold, t.display, ColorRole::TextPrimary, 0, true};
    case TextRole::Title: return {t.bold, t.title, ColorRole::TextPrimary, 0, true};
    case TextRole::Heading: return {t.semiBold, t.heading, ColorRole::TextPrimary, 0, true};
    case TextRole::Subheading: return {t.semiBold, t.subheading, ColorRole::TextPrimary, 0, true};
    case TextRole::Body: return {t.regular, t.body, ColorRole::TextSecondary, 0, false};
    case TextRole::BodyStrong: return {t.medium, t.body, ColorRole::TextPrimary, 0, false};
    case TextRole::BodySmall: return {t.regular, t.bodySmall, ColorRole::TextSecondary, 0, false};
    case TextRole::Label: return {t.medium, t.bodySmall, ColorRole::TextSecondary, 0, false};
    case TextRole::Button: return {t.semiBold, t.body, ColorRole::TextPrimary, 0, true};
    case TextRole::Caption: return {t.regular, t.caption, ColorRole::TextMuted, 0, false};
    case TextRole::Overline: return {t.semiBold, t.overline, ColorRole::TextMuted, t.overlineTracking, true};
    default: return {t.regular, t.body, ColorRole::TextPrimary, 0, false};
  }
}

// Any value other than Large or Small gets the medium height.
float QueltTheme::Height(ControlSize size) const {
  return size == ControlSize::Large   ? metrics.controlHeightLarge
         : size == ControlSize::Small ? metrics.controlHeightSmall
                                      : metrics.controlHeightMedium;
}

// The built-in look: the default tokens, but for what makes small texts easy to read and cards stand out without a
// line around them. On phones and in headsets, nothing is smaller than one can read there, so weight and colour tell
// more of what comes first than size does.
QueltTheme* QueltThemes::Current() {
  // The pointer is lent: themeState owns the theme, so callers shouldn't delete it.
  if (themeState->current) return themeState->current.Get();
  // The device is asked at each call that gets this far, so another answer picks another slot. No
  // event is raised here for that.
  const bool large = QueltPhoneSize::IsPhone() || DeviceManager::IsHeadset(), tablet = QueltPhoneSize::IsTablet();
  Own<QueltTheme>& theme = themeState->builtIn[large ? 2 : tablet ? 1 : 0];
  if (!theme) {
    theme = Make<QueltTheme>();
    QueltTheme::Typography& letters = theme->typography;
    letters.regular = Font::Named("Inter");
    letters.medium = Font::Named("Inter Medium");
    letters.semiBold = Font::Named("Inter SemiBold");
    letters.bold = Font::Named("Inter Bold");
    letters.icons = Font::Named("Icons");
    // Sizes for tablets come first and those for phones and headsets after them, so where both
    // apply the latter win: a title of 26 becomes 28.
    letters.bodySmall = tablet ? 15.5f : 15;
    letters.caption = tablet ? 15 : 13.5f;
    letters.overline = tablet ? 15 : 12.5f;  // capitals are as high as the small letters of the others
    if (tablet || large) letters.overlineTracking = 6;
    if (tablet) letters.title = 26;  // what a window shows needs the room
    if (large) {
      letters.caption = letters.overline = letters.bodySmall = QueltPhoneSize::Letters(0);
      letters.body = 22;
      letters.subheading = 24;
      letters.heading = 26;
      letters.title = 28;
    }
    theme->palette.textMuted = QueltTheme::Hex("#A0B3C3");
    theme->palette.surfaceSunken = QueltTheme::Hex("#161E28");
    theme->palette.accentSoft =
        QueltTheme::Hex("#F3F7FB1F");  // lit, as all that is chosen: colour is for what to do next
  }
  return theme.Get();
}

// Null is ignored, so this can't lead back to the built-in theme. Using the same theme again
// raises nothing; after changing the values inside a theme, call Raise.
void QueltThemes::Use(const Own<QueltTheme>& theme) {
  if (!theme || themeState->current == theme) return;
  // Set before the event, because listeners that ask Current while it runs must get the new theme.
  themeState->current = theme;
  Raise();
}

void QueltThemes::Raise() { themeState->changed(); }
Event<>& QueltThemes::Changed() { return themeState->changed; }

}  // namespace Quelt::UI
