/*
 * Builds the signs of the hall from a few kinds of pieces. WorldCanvas makes the surface, Rect
 * places a node on it, and Panel and Text add an image or a label to such a node. Pill combines
 * both into a button. Pieces take the layer of their parent, so the one that WorldCanvas sets
 * passes down the sign, and QueltLoungeMirror can leave it out.
 */
#include "app/home/lounge/QueltLoungeUI.h"

#include "app/interface/kit/QueltSprites.h"
#include "base/AlongGround.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/scene/Layers.h"

using namespace Quelt::UI;

const Own<Sprite>& QueltLoungeUI::Rounded() { return QueltSprites::Rounded(40); }
const Own<Sprite>& QueltLoungeUI::Ring() { return QueltSprites::RoundedOutline(128, 20); }
const Own<Sprite>& QueltLoungeUI::Disc() { return QueltSprites::Circle(128); }

Color QueltLoungeUI::Of(ColorRole role) {
  const QueltTheme* theme = QueltThemes::Current();
  return theme ? theme->Resolve(role) : QueltTheme().Resolve(role);
}

Canvas& QueltLoungeUI::WorldCanvas(Node& parent, std::string name, Vector2 pixels, int order) {
  Node& made = parent.AddChild(std::move(name));
  // An unknown layer would give a negative number, which the cast would turn into a wrong layer; 0
  // is used instead.
  made.layer = static_cast<uint8_t>(std::max(Layers::Number("UI"), 0));
  auto& canvas = made.Add<Canvas>([&](Canvas& canvas) {
    canvas.SetKind(Canvas::Kind::World);
    canvas.SetOrder(order);
  });
  made.Need<Box>().SetSize(pixels);
  // The half turn makes the sign readable from the side its parent looks to. At this scale 300 by
  // 120 pixels measure 0.3 by 0.12 metres.
  made.SetLocalPose({}, Quaternion::Around(Up, 180), One / PixelsPerMetre);
  made.Need<RayTester>();
  return canvas;
}

Box& QueltLoungeUI::Rect(Node& parent, std::string name, Vector2 size, Vector2 at) {
  Node& made = parent.AddChild(std::move(name));
  made.layer = parent.layer;
  Box& box = made.Need<Box>();
  box.SetSize(size);
  box.SetAnchoredPosition(at);
  return box;
}

Image& QueltLoungeUI::Panel(Node& parent, std::string name, Vector2 size, Vector2 at, const Color& color,
                            const Own<Sprite>& sprite) {
  return Rect(parent, std::move(name), size, at).node().Add<Image>([&](Image& image) {
    // Without a sprite the rounded one is sliced, so that its corners keep their shape at any
    // size; a given sprite is drawn whole.
    image.SetSprite(sprite ? sprite : Rounded()).SetMode(sprite ? Image::Mode::Whole : Image::Mode::Sliced);
    image.SetColor(color);
    image.pointerTarget = false;
  });
}

Label& QueltLoungeUI::Text(Node& parent, std::string name, std::string_view text, float size, const Color& color,
                           Vector2 box, Vector2 at, AlignX across, AlignY down, bool bold) {
  return Rect(parent, std::move(name), box, at).node().Add<Label>([&](Label& label) {
    if (const QueltTheme* theme = QueltThemes::Current()) {
      if (const Font* font = bold ? theme->typography.semiBold : theme->typography.medium) label.SetFont(*font);
    }
    label.SetSize(size).SetAlign(across, down).SetWrap(true).SetText(text);
    label.SetColor(color);
    label.pointerTarget = false;
  });
}

Button& QueltLoungeUI::Pill(Node& parent, std::string name, std::string_view text, Vector2 size, Vector2 at,
                            Action<> press) {
  Image& back = Panel(parent, std::move(name), size, at, Of(ColorRole::SurfaceRaised));
  // Panel turns this off, but a button has to be hit by the pointer.
  back.pointerTarget = true;
  auto& button = back.node().Add<Button>([&](Button& made) {
    made.target = back;
    made.tints.hovered = {0.85f, 1, 1, 1};
    made.tints.pressed = {0.7f, 0.95f, 1, 1};
    made.tints.fade = 0.08f;
  });
  // The name matters: QueltLoungeToggle looks for a child called Label to change the text. A pill
  // 52 high gets letters of 21.84.
  Text(back, "Label", text, 0.42f * size.y, Of(ColorRole::TextPrimary), {size.x - 24, size.y}, {}, AlignX::Center,
       AlignY::Middle, true);
  button.clicked.Listen(std::move(press));
  return button;
}

void QueltLoungeUI::FaceHead(Node& thing, const Node* head, float yawOnly) {
  if (!head) return;
  const Vector3 way = head->position() - thing.position(), level = AlongGround(way),
                turned = Lerp(way, level, std::clamp(yawOnly, 0.0f, 1.0f));
  // With the head too close, or straight above an upright thing, no direction is left, and the old
  // rotation stays.
  if (turned.LengthSquared() > 0.0001f) thing.SetRotation(Quaternion::Looking(turned));
}
