/*
 * Turns an element's inspector settings into text and back, and gives the colours in them their
 * written form. Write gives an empty text for settings that are all as usual, and Read turns an
 * empty text into the defaults again, so the two must keep to the same defaults.
 */
#include "app/space/elements/QueltElementProps.h"

#include <limits>

#include "app/interface/kit/QueltTheme.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Numbers.h"

namespace {

bool Near(double a, double b) {
  return std::abs(a - b) <
         std::max(1e-6 * std::max(std::abs(a), std::abs(b)), 8.0 * std::numeric_limits<float>::denorm_min());
}

std::string WithMode(const char* mode) {
  QueltElementProps props;
  props.mode = mode;
  return props.Write();
}

}  // namespace

QueltElementProps QueltElementProps::Read(std::string_view properties) {
  if (properties.empty()) return {};
  return Record::Read<QueltElementProps>(properties).OrDefault();
}

std::string QueltElementProps::Write() const { return IsOrdinary() ? "" : Record::Write(*this); }

bool QueltElementProps::IsOrdinary() const {
  static const Json usual = Record::ToTree(QueltElementProps());
  Json now = Record::ToTree(*this);
  // Compares the two trees pair by pair, which relies on both listing the same fields in the same
  // order.
  return std::equal(now.begin(), now.end(), usual.begin(), [](const Json& a, const Json& b) {
    return a.is_number_float() ? Near(a.get<double>(), b.get<double>()) : a == b;
  });
}

// `useWith` is declared among the plate's fields but is left alone.
void QueltElementProps::ResetPlate() {
  const QueltElementProps usual;
  plate = usual.plate;
  plateColour = usual.plateColour;
  plateRound = usual.plateRound;
  plateFits = usual.plateFits;
  platePad = usual.platePad;
  plateWidth = usual.plateWidth;
  plateHeight = usual.plateHeight;
}

Color QueltElementProps::Read(std::string_view colour, const Color& fallback) {
  return Quelt::UI::QueltTheme::TryHex(colour).value_or(fallback);
}

std::string QueltElementProps::Written(const Color& colour) {
  std::string text = "#";
  for (float part : {colour.r, colour.g, colour.b}) {
    // Parts beyond 0 to 1 are clamped, so each fits two digits: 1, 0.2 and 0 become 255, 51 and 0,
    // written "#FF3300". Alpha is not written.
    int value = std::clamp(Numbers::RoundToInt(part * 255), 0, 255);
    for (int digit : {value / 16, value % 16}) text += "0123456789ABCDEF"[digit];
  }
  return text;
}

// A plate colour that can't be read falls back to the default plate colour.
Color QueltElementProps::PlateTint() const { return Read(plateColour, Read(QueltElementProps().plateColour, {})); }

std::string QueltElementProps::Surrounding() { return WithMode("sphere"); }
std::string QueltElementProps::Sun() { return WithMode("sky"); }

bool QueltElementProps::IsTeleportable(const RuntimeMadeObject* element) {
  return element && element->Props().teleportable;
}
