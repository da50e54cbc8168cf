/*
 * Draws a round dial and turns a pointer's place on it into a share from 0 to 1. Build lays the
 * track, the fill, the knob and its dot over a clear face, and SetQuietly turns them to a share.
 * Turn does the same for a pointer and then reports the new share through `changed`.
 */
#include "app/activity/controls/RoundDial.h"

#include "app/interface/kit/CreatorShapes.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr float Width = 236, Knob = 168, Dot = 16;
constexpr int Band = 26;

Image& Shape(Node& parent, const char* name, const Own<Sprite>& sprite, Color colour) {
  Image& shape = Factory::Rect(parent, name).node().Add<Image>();
  shape.SetSprite(sprite).SetColor(colour);
  shape.pointerTarget = false;
  return shape;
}

Image& Ring(Node& face, const char* name, Color colour, float share) {
  Image& ring = Shape(face, name, CreatorShapes::Ring(Band), colour);
  Factory::Stretch(ring.box());
  // Half of the gap lies on each side of the bottom. With a Sweep of 270, the ring would start at
  // 180 + 45 = 225.
  ring.SetMode(Image::Mode::Radial).SetStart(180 + (360 - RoundDial::Sweep) / 2).SetShare(share);
  return ring;
}

void End(Node& holder, const std::string& words, float side) {
  Label& label = CreatorUI::Words(holder, words, TextRole::Caption, ColorRole::TextMuted);
  // Words on the left end towards the dial and those on the right begin there, so long ones grow
  // outwards.
  label.SetWrap(false).SetAlign(side < 0 ? AlignX::Right : AlignX::Left, AlignY::Middle);
  label.box()
      .SetAnchors({0.5f, 0})
      .SetPivot({side < 0 ? 1.0f : 0.0f, 0})
      .SetAnchoredPosition({side * 70, 6})
      .SetSize({120, 22});
}

}  // namespace

RoundDial& RoundDial::Build(Node& holder, float share, const std::string& from, const std::string& to) {
  const Color accent = UI::QueltPaper::At(holder, ColorRole::Accent);
  Image& face = Factory::Rect(holder, "Dial").node().Add<Image>();
  // The face can't be seen, but it takes the pointer for the whole dial; the shapes and words on
  // it let the pointer through.
  face.SetSprite(CreatorShapes::Disc()).SetColor(accent.WithAlpha(0));
  face.box().SetAnchors({0.5f, 0.5f}).SetSize({Width, Width}).SetAnchoredPosition({0, 8});
  RoundDial& dial = face.node().Add<RoundDial>();
  Ring(face, "Track", UI::QueltPaper::At(holder, ColorRole::TextMuted).WithAlpha(0.28f), Sweep / 360);
  dial.fill_ = Ring(face, "Fill", accent, 0);
  Image& knob = Shape(face, "Knob", CreatorShapes::Disc(), UI::QueltPaper::At(holder, ColorRole::SurfaceSunken));
  knob.box().SetAnchors({0.5f, 0.5f}).SetSize({Knob, Knob});
  Box& turner = Factory::Rect(knob, "Turner");
  Factory::Stretch(turner);
  dial.turner_ = turner;
  Shape(turner, "Dot", CreatorShapes::Disc(), accent)
      .box()
      .SetAnchors({0.5f, 1})
      .SetSize({Dot, Dot})
      .SetAnchoredPosition({0, -18});
  Label& words = CreatorUI::Words(knob, "", TextRole::Title);
  words.SetWrap(false).SetAlign(AlignX::Center, AlignY::Middle);
  words.pointerTarget = false;
  Factory::Stretch(words.box());
  dial.words_ = words;
  Creator::End(holder, from, -1);
  Creator::End(holder, to, 1);
  // Has to come after `fill_` and `turner_` are set, as it moves both.
  dial.SetQuietly(share);
  return dial;
}

void RoundDial::SetQuietly(float share) {
  share_ = Clamp01(share);
  // Share 0 turns the dot left by half the sweep, 0.5 leaves it at the top, and 1 turns it as far
  // right.
  turner_->node().SetLocalRotation(Quaternion::Euler({0, 0, Sweep / 2 - Sweep * share_}));
  fill_->SetShare(share_ * Sweep / 360);
}

void RoundDial::SetWords(const std::string& words) { words_->SetText(words); }

// In the gap at the bottom it stays at the end where it is. At its middle, no direction is meant.
void RoundDial::Turn(const PointerEvent& event) {
  constexpr float Blind = 12;
  const Box& face = *node().Get<Box>();
  const std::optional<Vector2> point = event.PointOn(face);
  if (!point) return;
  const Vector2 to = *point - face.rect().center();
  if (to.Length() < Blind) return;
  // With x before y, 0 degrees is at the top and the right side counts as positive.
  float degrees = std::atan2(to.x, to.y) / ToRadians;
  if (std::abs(degrees) > Sweep / 2) degrees = share_ < 0.5f ? -Sweep / 2 : Sweep / 2;
  // With a Sweep of 270, 0 degrees give 135 / 270 = 0.5, and -135 give 0.
  SetQuietly((degrees + Sweep / 2) / Sweep);
  changed(share_);
}

}  // namespace Quelt::Creator
