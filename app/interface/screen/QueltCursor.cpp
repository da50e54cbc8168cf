/*
 * Draws the pointer's pictures once, when the component is created, and picks one in each late
 * frame. Wanted looks at the state of the cursor first, then at the interface under the mouse, and
 * at the room last. Set passes a picture on when the shape has changed. The pictures come from
 * distances to thick lines, so the same outlines serve both sizes.
 */
#include "app/interface/screen/QueltCursor.h"

#include <cmath>

#include "app/interface/screen/DeviceManager.h"
#include "base/LineDistance.h"
#include "base/Only.h"
#include "engine/input/Mouse.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Screen.h"

namespace Quelt::UI {

namespace {

// The pointer that Boot has made; as long as it is there, another call of Boot adds none.
Only<QueltCursor> awake;

// How far a point lies from a line as thick as its round ends; below 0 within it.
float FromLine(Vector2 point, Vector2 a, Vector2 b, float radius) { return DistanceToLine(a, b, point) - radius; }

// On a field of 32 by 32, downwards. The finger ends at the hot spot.
float FromHand(Vector2 point) {
  // The least of several distances joins the shapes into one: a point is inside the hand as soon
  // as it is inside one of its lines.
  float fingers =
      std::min({FromLine(point, {10, 4.6f}, {10, 17}, 2.1f), FromLine(point, {14.4f, 13}, {14.4f, 18}, 2.1f),
                FromLine(point, {18.6f, 14}, {18.6f, 19}, 2.0f), FromLine(point, {22.4f, 15.6f}, {22.4f, 20}, 1.8f)});
  float thumb = FromLine(point, {5.2f, 16.6f}, {10, 22.4f}, 1.9f);
  float palm =
      std::min(FromLine(point, {13, 20.6f}, {19, 20.6f}, 5.1f), FromLine(point, {14.4f, 24}, {18.6f, 24}, 4.2f));
  return std::min({fingers, thumb, palm});
}

float FromCaret(Vector2 point) {
  float bar = FromLine(point, {16, 8}, {16, 24}, 0.7f);
  return std::min({bar, FromLine(point, {13, 7}, {19, 7}, 0.7f), FromLine(point, {13, 25}, {19, 25}, 0.7f)});
}

// Two crossing lines with a gap in the middle.
float FromTarget(Vector2 point) {
  constexpr float Near = 4, Far = 13, Half = 1;
  // Folding the point into one quarter lets two lines stand for all four arms.
  Vector2 off{std::abs(point.x - 16), std::abs(point.y - 16)};
  return std::min(FromLine(off, {Near, 0}, {Far, 0}, Half), FromLine(off, {0, Near}, {0, Far}, Half));
}

float From(QueltCursor::Shape shape, Vector2 point) {
  if (shape == QueltCursor::Shape::Target) return FromTarget(point);
  return shape == QueltCursor::Shape::Hand ? FromHand(point) : FromCaret(point);
}

}  // namespace

// Takes 16 samples in each pixel and counts those inside the shape and those inside it or its rim.
// The first count gives the brightness, the second the opacity, which makes a light shape with a
// dark, smooth edge.
std::shared_ptr<const CursorPicture> QueltCursor::Draw(Shape shape, int size) {
  constexpr float Rim = 1.3f;
  constexpr int Fine = 4;  // samples along each side of a pixel
  bool hand = shape == Shape::Hand;
  auto picture = std::make_shared<CursorPicture>();
  picture->width = picture->height = size;
  picture->hotX = hand ? size == 48 ? 13 : 9 : size / 2;
  picture->hotY = hand ? 2 : size / 2;
  for (int y = 0; y < size; ++y) {
    for (int x = 0; x < size; ++x) {
      int inside = 0, covered = 0;
      for (int sample = 0; sample < Fine * Fine; ++sample) {
        Vector2 within{(static_cast<float>(sample % Fine) + 0.5f) / Fine,
                       (static_cast<float>(sample / Fine) + 0.5f) / Fine};
        // Brings the sample to the field of 32 by 32: at size 48, 30 pixels across become 20.
        Vector2 point =
            (Vector2{static_cast<float>(x), static_cast<float>(y)} + within) * (32.0f / static_cast<float>(size));
        float distance = From(shape, point);
        inside += distance < 0;
        covered += distance < Rim;
      }
      // Brightness is a share of the covered samples alone, so the outer edge fades without
      // changing its colour. With 16 covered and 8 inside it is 24 + 115 = 139, at full opacity.
      // With none covered the pixel is clear, and nothing is divided by zero.
      auto light = static_cast<uint8_t>(covered ? 24 + 231 * inside / covered : 0);
      for (uint8_t part : {light, light, light, static_cast<uint8_t>(255 * covered / (Fine * Fine))})
        picture->rgba.push_back(part);
    }
  }
  return picture;
}

void QueltCursor::Boot() {
#if !defined(__ANDROID__) && !(defined(__APPLE__) && TARGET_OS_IPHONE)
  if (!awake.Get()) Scenes::Kept().Add("QueltCursor").Add<QueltCursor>();
#endif
}

void QueltCursor::OnCreate() {
  awake = this;
  // The pictures are drawn for the density found here and are not drawn again if it changes later.
  int size = Screen::Dpi() >= 132 ? 48 : 32;
  hand_ = Draw(Shape::Hand, size);
  text_ = Draw(Shape::Text, size);
  target_ = Draw(Shape::Target, size);
}

QueltCursor::Shape QueltCursor::Wanted() {
  Mouse* mouse = Mouse::Current();
  if (!DeviceManager::IsDesktop() || Cursor::Locked()) return Shape::Arrow;
  if (!Cursor::Visible()) return Shape::Hidden;
  if (!mouse) return Shape::Arrow;
  // Whatever part of the interface is hit hides the room from the pointer, even if it only asks
  // for an arrow.
  if (Hit hit = Hits::First(mouse->position())) return OfInterface(hit.node.Get(), mouse->position());
  // Asked before clickable things, so something that is both shows the target.
  if ((*OverWantedThing)(mouse->position())) return Shape::Target;
  return (*OverClickableInRoom)(mouse->position()) ? Shape::Hand : Shape::Arrow;
}

// Goes up from the part that was hit, since the control often sits above the picture or words
// under the mouse. The nearest node that has something to say decides, and the search ends at the
// root canvas.
QueltCursor::Shape QueltCursor::OfInterface(Node* under, Vector2 mouse) {
  for (Node* node = under; node; node = node->parent()) {
    if (auto* field = node->Get<TextField>()) return field->Usable() ? Shape::Text : Shape::Arrow;
    Control* control = node->Get<Control>();
    // A control that is switched off is passed over, and its parents may answer. One that is on
    // but can't be used ends the search with an arrow.
    if (control && control->enabled()) return control->Usable() ? Shape::Hand : Shape::Arrow;
    if (auto* own = node->Get<CursorShape>()) return own->Over(mouse);
    Canvas* canvas = node->Get<Canvas>();
    if (canvas && canvas->isRoot()) break;
  }
  return Shape::Arrow;
}

void QueltCursor::Set(Shape shape) {
  // The new shape is stored and compared with the old one in one step. Since the first old one is
  // Unknown, the first arrow is set as well.
  if (std::exchange(current_, shape) == shape) return;
  Cursor::SetPicture(shape == Shape::Hand     ? hand_
                     : shape == Shape::Text   ? text_
                     : shape == Shape::Target ? target_
                                              : nullptr);
}

// Takes the drawn picture off the pointer, which would otherwise keep it after this is gone.
void QueltCursor::OnDestroy() { Set(Shape::Arrow); }

}  // namespace Quelt::UI
