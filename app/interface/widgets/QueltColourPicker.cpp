/*
 * Opens a card on which one picks a colour by a square for saturation and value, a bar for the
 * hue, or a typed number. Open builds it anew and closes the one before, so at most one is live.
 * Its state is the three parts hue, saturation and value, not the finished colour. Pointer, arrow
 * keys and typing change these parts and end in Redraw, which updates the pictures, swatch and
 * number and tells the caller.
 */
#include "app/interface/widgets/QueltColourPicker.h"

#include <cmath>

#include "app/interface/focus/QueltField.h"
#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/kit/QueltCardBack.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "app/interface/screen/QueltOverlay.h"
#include "app/interface/screen/QueltScreen.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "base/Numbers.h"
#include "base/Only.h"
#include "base/Text.h"
#include "engine/device/Texture.h"
#include "engine/input/Keyboard.h"

namespace Quelt::UI {

namespace {

Only<QueltColourPicker> live;
using Factory = QueltUIFactory;

// All three run from 0 to 1. The hue is a share of the circle: 0 is red, a third green, two thirds
// blue.
struct Hsv {
  float hue, saturation, value;
};
Hsv ToHsv(const Color& color) {
  // The strongest channel picks the third of the circle, the difference of the others the place in
  // it. For {1, 0, 0.5} the range is 1 and the hue -0.5 sixths, which wraps to about 0.917. A grey
  // has no range and gets hue 0; black would divide by 0, so its saturation is set to 0.
  float high = std::max({color.r, color.g, color.b}), range = high - std::min({color.r, color.g, color.b}), hue = 0;
  if (range > 0) {
    if (high == color.r)
      hue = (color.g - color.b) / range;
    else if (high == color.g)
      hue = 2 + (color.b - color.r) / range;
    else
      hue = 4 + (color.r - color.g) / range;
  }
  return {hue < 0 ? hue / 6 + 1 : hue / 6, high > 0 ? range / high : 0, high};
}

template <class F>
void Draw(Own<Texture>& texture, F colorAt) {
  constexpr int Size = QueltColourPicker::Detail;
  Pixels pixels(Size, Size);
  for (int y = 0; y < Size; ++y) {
    for (int x = 0; x < Size; ++x) {
      // Divided by Size - 1, so that the first and last pixels show exactly 0 and 1.
      Color color = colorAt(static_cast<float>(x) / (Size - 1), static_cast<float>(y) / (Size - 1));
      uint8_t* pixel = pixels.At(x, y);
      for (float share : {color.r, color.g, color.b, 1.0f}) *pixel++ = static_cast<uint8_t>(std::lround(share * 255));
    }
  }
  // Made once, then overwritten in place, since dragging the hue redraws the square again and
  // again.
  if (!texture)
    texture = Make<Texture>(pixels);
  else
    texture->Write(0, 0, Size, Size, pixels.rgba.data());
  texture->name = "QueltColourPicker";
}

}  // namespace

Color QueltColourPicker::FromHsv(float hue, float saturation, float value) {
  // Each channel is the same curve, shifted. For green, hue 1/3 at full saturation and value, hue
  // * 6 is 2: red has k = 1 and gives 0, green has k = 5 and gives 1, blue has k = 3 and gives 0.
  auto channel = [&](float offset) {
    float k = std::fmod(offset + hue * 6, 6.0f);
    return value * (1 - saturation * std::clamp(std::min(k, 4 - k), 0.0f, 1.0f));
  };
  return {channel(5), channel(3), channel(1), 1};
}

// Does nothing if none is open, so Open can call it blindly. The picker is gone when it returns.
void QueltColourPicker::Close() {
  if (live.Get()) DestroyNow(live.Get()->node());
}

void QueltColourPicker::Open(const Color& start, Box* near, Action<Color> onChange) {
  Close();
  if (!QueltThemes::Current()) return;
  Canvas& canvas = MakeOverlay("QueltColourPicker", 30600);
  QueltFingerSize::On(canvas);
  QueltColourPicker& picker = canvas.node().Add<QueltColourPicker>();
  live = picker;
  picker.node().Add<QueltHoldsFocus>().escape = Action<>(&QueltColourPicker::Close);
  picker.changed_ = std::move(onChange);
  if (near) picker.near_ = Ref<Box>(near);
  picker.Build(near);
  // Must come after Build, which makes the swatch, marks and field that Redraw writes to. The
  // caller hears the start colour at once through onChange.
  picker.Show(start);
}

void QueltColourPicker::OnLateFrame() {
  // An empty near_ means that the picker was opened beside nothing, and it stays. Otherwise it
  // closes once that box is gone or hidden.
  if (near_ && !(*near_ && (*near_)->node().shown())) return Close();
  Place();
}

Color QueltColourPicker::Value() const { return FromHsv(hue_, saturation_, value_); }

void QueltColourPicker::Build(Box* near) {
  const auto& metrics = QueltThemes::Current()->metrics;
  node().Get<Canvas>()->Fit();
  Box& catcher = Factory::Rect(node(), "Catcher");
  Factory::Stretch(catcher);
  // Invisible, but it is what a click beside the card lands on. It is made before the card and so
  // lies behind it.
  catcher.node().Add<Image>([](Image& image) { image.SetColor({0, 0, 0, 0}); });
  Box& card = Factory::Rect(node(), "Card");
  card.SetSize({CardWidth, 304});
  catcher.node()
      .Add<QueltBackdropDismiss>([&](QueltBackdropDismiss& made) { made.dialog = card; })
      .dismissed.Listen(Action<>(&QueltColourPicker::Close));
  AddCardBack(card.node(), ColorRole::Surface, metrics.radiusLarge, QueltLift::Menu);
  Factory::Column(card.node(), 12, {16, 16, 16, 16});

  // The square takes what the bar leaves.
  Node& body = Factory::Rect(card.node(), "Body");
  Factory::Row(body, 12);
  Factory::Size(body, -1, SquareSize, 1);
  auto area = [&](std::string name, float width, void (QueltColourPicker::*handler)(PointerEvent&),
                  Action<Vector2> nudged) -> TextureImage& {
    Node& made = Factory::Rect(body, std::move(name));
    Factory::Size(made, width, SquareSize, width > BarWidth ? 1 : 0);
    made.Add<QueltColourArea>([&](QueltColourArea& area) {
          area.tinted = false;
          area.nudged = std::move(nudged);
          area.pressed = {this, &QueltColourPicker::Keep};
          area.escaped = {this, &QueltColourPicker::PutBack};
        })
        .Bind({this, handler});
    TextureImage& picture = made.Add<TextureImage>();
    // Rounds its corners by covering them with the card.
    constexpr int Cover = 3;
    // The ring is 3 thick and reaches 3 beyond the area. With a radius of 6 its outer corners get
    // 9 and its inner ones 6, so it hides just the corners of the picture.
    Factory::Stretch(Factory::Outline(made, "Corners", ColorRole::Surface, metrics.radiusSmall + Cover, Cover).box(),
                     -Cover);
    return picture;
  };
  auto mark = [](Node& on, std::string name, float size) -> Box& {
    Image& ring = Factory::Outline(on, std::move(name), ColorRole::None, Numbers::Round(size / 2), 2);
    ring.SetColor({1, 1, 1, 1});
    // Anchored at the lower left with the pivot in its middle: Place relies on this when it sets a
    // share of the area as position.
    ring.box().SetAnchors({0, 0}).SetPivot({0.5f, 0.5f}).SetSize({size, size});
    Image& halo =
        Factory::Outline(ring.node(), "Halo", ColorRole::None, Numbers::Round(size / 2) + 1);  // seen on white too
    halo.SetColor({0, 0, 0, 0.55f});
    Factory::Stretch(halo.box(), -1);
    return ring.box();
  };
  square_ = area("Square", SquareSize, &QueltColourPicker::Squared,
                 {this, [this](Vector2 by) { SetSquare(Vector2{saturation_, value_} + by); }});
  squareMark_ = mark(square_->node(), "SquareMark", 12);
  // Only up and down move the hue; the sideways part of a step is dropped.
  bar_ = area("Hue", BarWidth, &QueltColourPicker::Hued, {this, [this](Vector2 by) { SetHue(hue_ + by.y); }});
  barMark_ = mark(bar_->node(), "HueMark", 10);

  Node& foot = Factory::Rect(card.node(), "Foot");
  Factory::Row(foot, 10);
  Factory::Size(foot, -1, 40, 1);
  Image& swatch = Factory::Panel(foot, "Swatch", ColorRole::None, metrics.radiusSmall);
  Factory::Size(swatch.node(), 40, 34);
  swatch_ = swatch;
  QueltFieldRefs field = Factory::Field(foot, "Hex", "");
  static_cast<Label*>(field.input.placeholder())->SetText("#FFFFFF");
  field.root.node().Child("Label")->SetActive(false);
  Factory::Size(field.root.node(), -1, 40, 1);
  Factory::Size(field.input.node(), -1, 40);
  // The # and six digits.
  field.input.limit = 7;
  field.input.ended.Listen(this, &QueltColourPicker::Typed);
  // Leaving the field and submitting it may both report the same text. The second time Typed finds
  // no change and doesn't call changed_ again.
  field.input.submitted.Listen(this, &QueltColourPicker::Typed);
  hex_ = field.input;
  Factory::Button(foot, "Done", "common.done", ButtonVariant::Primary, ControlSize::Small, 0xE668)
      .clicked.Listen(Action<>(&QueltColourPicker::Close));
  // Done now, because Beside reads the size of the card.
  Layout::Rebuild(card.node());
  Beside(card, near);
  BuildBar();
  BuildSquare();
}

void QueltColourPicker::Beside(Box& card, Box* near) {
  if (!near) return;
  auto corners = QueltScreen::ScreenCorners(*near);
  Vector2 room = node().Get<Box>()->size(), half = room / 2, size = card.size() / 2;
  // The middle between two opposite corners, from pixels to canvas units, counted from the middle
  // of the canvas. On one 1000 wide at scale 1, a box at 700 gives 200; a card 300 wide then goes
  // to 200 + 150 + 40 = 390, which the limit below cuts to 500 - 150 - 20 = 330.
  Vector2 at =
      Vector2{corners[0].x + corners[2].x, corners[0].y + corners[2].y} / 2 / node().Get<Canvas>()->Scale() - half;
  at.x += size.x + 40;
  for (int axis : {0, 1}) {
    // Never below 0, or the clamp would have its bounds reversed; a card too large for the canvas
    // is centred.
    float most = std::max(half[axis] - size[axis] - 20, 0.0f);
    at[axis] = std::clamp(at[axis], -most, most);
  }
  card.SetAnchoredPosition(at);
}

void QueltColourPicker::BuildSquare() {
  Draw(squareArt_, [this](float x, float y) { return FromHsv(hue_, x, y); });
  square_->SetTexture(squareArt_);
}
void QueltColourPicker::BuildBar() {
  Draw(barArt_, [](float, float y) { return FromHsv(y, 1, 1); });
  bar_->SetTexture(barArt_);
}

void QueltColourPicker::Show(const Color& color) {
  Hsv parts = ToHsv(color);
  if (parts.saturation > 0.001f) hue_ = parts.hue;  // a grey keeps the hue it had
  saturation_ = parts.saturation;
  value_ = parts.value;
  Redraw(true);
}

// The square shows one hue, so it needs drawing anew only if the hue may have changed; moving
// within it passes false. The caller is told last, when everything here fits the new colour.
void QueltColourPicker::Redraw(bool square) {
  if (square) BuildSquare();
  Color color = Value();
  swatch_->SetColor(color);
  Place();
  // Set quietly, so that writing the number isn't taken for typing.
  hex_->SetQuietly(QueltTheme::ToHex(color));
  changed_(color);
}

void QueltColourPicker::Place() {
  auto put = [](Box& mark, const Box& area, float x, float y) {
    Vector2 at = area.size() * Vector2{x, y};
    // OnLateFrame comes here in each frame, so a mark that already stands right is left alone.
    if ((at - mark.anchoredPosition()).Length() > 0.1f) mark.SetAnchoredPosition(at);
  };
  put(*squareMark_, square_->box(), saturation_, value_);
  put(*barMark_, bar_->box(), 0.5f, hue_);
}

void QueltColourPicker::Squared(PointerEvent& event) {
  auto point = square_->box().PointAt(event.position, event.pressView());
  if (!point) return;
  Rect area = square_->box().rect();
  // The rectangle needn't start at 0: from x = -100 with a width of 200, a point at 50 gives 0.75.
  // Dragging beyond the edge gives less than 0 or more than 1, which SetSquare clamps.
  SetSquare({(point->x - area.x) / std::max(area.width, 1e-4f), (point->y - area.y) / std::max(area.height, 1e-4f)});
}

void QueltColourPicker::SetSquare(Vector2 share) {
  saturation_ = Clamp01(share.x);
  value_ = Clamp01(share.y);
  Redraw(false);
}

void QueltColourPicker::Hued(PointerEvent& event) {
  auto point = bar_->box().PointAt(event.position, event.pressView());
  if (!point) return;
  Rect area = bar_->box().rect();
  SetHue((point->y - area.y) / std::max(area.height, 1e-4f));
}

void QueltColourPicker::SetHue(float share) {
  // Clamped, not wrapped: at the upper end a further step up stays there, although 0 and 1 are the
  // same red.
  hue_ = Clamp01(share);
  Redraw(true);
}

void QueltColourArea::OnKeys(bool& taken) {
  // A fiftieth of the area for each stroke. A stroke that is used is taken from the keyboard and
  // reported in taken.
  constexpr float Step = 0.02f;
  for (auto [key, by] : {std::pair{Key::Left, Vector2{-Step, 0}},
                         {Key::Right, {Step, 0}},
                         {Key::Down, {0, -Step}},
                         {Key::Up, {0, Step}}}) {
    if (!Keyboard::Struck(key)) continue;
    Keyboard::Take(key);
    taken = true;
    nudged(by);
  }
}

void QueltColourPicker::Typed(const std::string& text) {
  std::string typed = Text::Trim(text);
  if (!typed.starts_with('#')) typed = "#" + typed;
  static const Pattern number("^#([0-9A-Fa-f]{3}|[0-9A-Fa-f]{4}|[0-9A-Fa-f]{6})$");
  // With or without #, 3, 4 or 6 digits pass: " ff8800 " becomes "#ff8800". Anything else changes
  // no colour and leaves the text standing.
  if (!number.In(typed)) return;
  Color color = QueltTheme::Hex(typed);
  if (QueltTheme::ToHex(color) != QueltTheme::ToHex(Value())) return Show(color);
  hex_->SetQuietly(
      QueltTheme::ToHex(color));  // no change: a number is coarser than the square, and black forgets its hue
}

}  // namespace Quelt::UI
