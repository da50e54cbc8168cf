/*
 * Draws one sample page of texts, icons and shapes, flat at several scales and as boards in the
 * world. TextPage lays the page out under any node in the colours of a Tones, so the same content
 * serves every picture and differences come from size, scale or light. Draw renders the overlay
 * into a target of its own and saves its pixels; DrawWorld hangs four copies before a camera and
 * shoots them. The page is laid out for 1060 by 620 units.
 */
#include "engine/device/RenderTarget.h"
#include "engine/interface/graphics/CanvasPicture.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"
#include "engine/render/Camera.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Screen.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/engine/Stage.h"

// Texts, icons and shapes by themselves, to be looked at pixel by pixel.

namespace {

// Night and Day fill these by position, so a change in the order of the fields must be made in
// both of them too.
struct Tones {
  Color ground, surface, edge, text, soft, muted, accent, onAccent;
};
constexpr Tones Night{Color::Hex(0x202B38), Color::Hex(0x2A3745), Color::Hex(0x3F5163), Color::Hex(0xF3F7FB),
                      Color::Hex(0xB6C7D6), Color::Hex(0x8398A9), Color::Hex(0x22D3EE), Color::Hex(0x06222A)};
constexpr Tones Day{Color::Hex(0xF5F7F9), Color::Hex(0xFFFFFF), Color::Hex(0xCBD5DD), Color::Hex(0x16202B),
                    Color::Hex(0x3F4F5E), Color::Hex(0x667788), Color::Hex(0x0E7490), Color::Hex(0xFFFFFF)};

// Places things from the upper left corner, as one reads.
struct TextPage {
  // Both are references, so the node and the tones must outlive the page; it is used here only as
  // a temporary that fills and goes.
  Node& root;
  const Tones& tones;

  Box& Place(Node& node, Rect area) {
    Box& box = node.Need<Box>();
    // The three pairs {0, 1} tie the box to the upper left corner. From there y grows upwards, so
    // the page's y is negated: 40 down becomes -40.
    box.SetShape({{0, 1}, {0, 1}, {0, 1}, {area.x, -area.y}, {area.width, area.height}});
    return box;
  }
  Label& Text(float x, float y, const char* font, float size, std::string_view text, const Color& color,
              float width = 500, float height = 0) {
    Node& node = root.AddChild("Text");
    // Without a height the box is one and a half times the font size, 24 for a size of 16.
    Place(node, {x, y, width, height > 0 ? height : size * 1.5f});
    Label& label = node.Add<Label>();
    label.SetFont(*Font::Named(font)).SetSize(size).SetLineSpacing(4).SetText(text).SetColor(color);
    return label;
  }
  Image& Shape(Rect area, const ShapeOf& shape, const Color& color) {
    Node& node = root.AddChild("Shape");
    Place(node, area);
    Image& image = node.Add<Image>();
    image.SetSprite(Make<Sprite>(shape, area.size())).SetColor(color);
    return image;
  }
  void Button(Rect area, const char* text, const Color& fill, const Color& ink) {
    // The shape is added before the text, so the text lies over it.
    Shape(area, {.radius = 10}, fill);
    Text(area.x, area.y, "Inter SemiBold", 16, text, ink, area.width, area.height)
        .SetAlign(AlignX::Center, AlignY::Middle);
  }

  void Fill() {
    struct Role {
      const char *name, *font;
      float size;
    };
    float y = 40;
    for (Role role : {Role{"Display", "Inter Bold", 40},
                      {"Title", "Inter Bold", 30},
                      {"Heading", "Inter SemiBold", 23},
                      {"Subheading", "Inter SemiBold", 19},
                      {"Body strong", "Inter Medium", 16},
                      {"Button", "Inter SemiBold", 16},
                      {"Body: the quick brown fox jumps over it", "Inter", 16},
                      {"Label", "Inter Medium", 14},
                      {"Body small", "Inter", 14},
                      {"Caption", "Inter", 12.5f}}) {
      // Only the caption, at 12.5, falls below 13 and is muted. Each step leaves room for the size
      // just written: Display at 40 moves y by 40 * 1.25 + 12 = 62, to 102. After all ten, y is
      // about 410.6, where the overline goes.
      Text(40, y, role.font, role.size, role.name, role.size < 13 ? tones.muted : tones.text);
      y += role.size * 1.25f + 12;
    }
    Text(40, y, "Inter SemiBold", 11.5f, "Overline", tones.muted).SetUpperCase(true).SetLetterSpacing(12);
    Text(40, y + 30, "Inter", 16,
         "Tags: <b>bold</b>, <i>slanted</i>, <u>ruled</u>, <s>struck</s>, <mark=#FBBF2455>marked</mark>, "
         "H<sub>2</sub>O, x<sup>2</sup>, <color=#F8717E>red</color>",
         tones.soft, 520);
    Text(40, y + 62, "Inter", 16, "Ελληνικά Привет こんにちは 안녕 नमस्ते ไทย ქართული 👍🏽😀🇫🇷 ❤️", tones.soft, 520);
    // The low box of 300 by 50 forces the text to be cut, which is what brings out the dots.
    Text(40, y + 94, "Inter", 16,
         "A long line that wraps within three hundred units and ends with three dots after two lines, whatever may "
         "follow here",
         tones.soft, 300, 50)
        .SetOverflow(Overflow::Ellipsis);

    Button({600, 40, 110, 44}, "Enter", tones.accent, tones.onAccent);
    Shape({730, 40, 110, 44}, {.radius = 10}, tones.surface);
    Shape({730, 40, 110, 44}, {.kind = ShapeOf::Outline, .radius = 10}, tones.edge);
    Text(730, 40, "Inter SemiBold", 16, "Share", tones.text, 110, 44).SetAlign(AlignX::Center, AlignY::Middle);
    // A ring around a button: the filled shape starts 4 further in on each side, so 110 by 44
    // becomes 102 by 36 and a gap shows between the two.
    Shape({860, 40, 110, 44}, {.kind = ShapeOf::Outline, .radius = 14, .thickness = 2}, tones.accent);
    Shape({864, 44, 102, 36}, {.radius = 10}, tones.accent);
    // A radius of half the side, 22 of 44, turns the square into a circle.
    Shape({600, 104, 44, 44}, {.radius = 22}, tones.accent);
    Shape({660, 104, 44, 44}, {.kind = ShapeOf::Outline, .radius = 22, .thickness = 3}, tones.accent);
    Shape({720, 104, 24, 24}, {.radius = 12}, tones.text);
    Shape({760, 104, 8, 8}, {.radius = 4}, tones.text);
    Shape({780, 104, 100, 1}, {}, tones.edge);
    Shape({780, 110, 100, 2}, {}, tones.edge);
    Shape({780, 118, 100, 6}, {.radius = 3}, tones.accent);
    Shape({900, 96, 60, 60}, {.kind = ShapeOf::Glow}, tones.accent);
    Image& ring = Shape({980, 104, 44, 44}, {.kind = ShapeOf::Outline, .radius = 22, .thickness = 4}, tones.accent);
    // A share of 0.7 shows 252 of the ring's 360 degrees.
    ring.SetMode(Image::Mode::Radial).SetShare(0.7f);

    // The area is that of the card below, grown by the shadow's reach: 600 - 22 = 578, 180 - 16 =
    // 164, 220 + 2 * 22 = 264 and 160 + 16 + 30 = 206. Whoever moves the card must move this too.
    // It is drawn first so that it lies under the card.
    Shape({578, 164, 264, 206}, {.kind = ShapeOf::Shadow, .radius = 16, .side = 22, .above = 16, .below = 30},
          {0, 0, 0, 0.35f});
    Shape({600, 180, 220, 160}, {.radius = 16}, tones.surface);
    Text(620, 196, "Inter SemiBold", 19, "Reading circle", tones.text);
    Text(620, 224, "Inter", 14, "Nora Lindqvist", tones.soft);

    float x = 600;
    for (float size : {16.0f, 20.0f, 24.0f, 32.0f, 48.0f}) {
      Text(x, 400, "Icons", size, "\uE9B2", tones.text, size, size).SetAlign(AlignX::Center, AlignY::Middle);
      Text(x, 460, "Icons Filled", size, "\uE9B2", tones.text, size, size).SetAlign(AlignX::Center, AlignY::Middle);
      Text(x + size + 8, 400, "Icons", size, "\uF097", tones.accent, size, size)
          .SetAlign(AlignX::Center, AlignY::Middle);
      // Each column holds two icons of this size, 8 apart, and leaves 16 before the next: x goes
      // 600, 656, 720, 792, 880.
      x += size * 2 + 24;
    }
    // The uneven steps put the same letters at different fractions of a pixel, such as 600, 630.3
    // and 660.6, which shows how thin strokes fare between pixels.
    for (int i = 0; i < 12; ++i)
      Text(600 + static_cast<float>(i) * 30.3f, 540 + static_cast<float>(i) * 0.37f, "Inter", 12.5f, "illi",
           tones.text);
  }
};

void Draw(const std::string& file, Vector2 size, float scale, const Tones& tones) {
  Stage stage;
  Screen::Set(size);
  Canvas& canvas = stage.Add("Samples").Add<Canvas>();
  // Size and factor belong together: 1540 by 900 at 1.4534 gives about 1060 by 619 units, and 2120
  // by 1240 at 2 gives exactly the page.
  canvas.SetScaler({.factor = scale});
  TextPage{canvas, tones}.Fill();
  auto target = Make<RenderTarget>(static_cast<int>(size.x), static_cast<int>(size.y));
  // From here on the target takes the drawing, so the scope has to stand before Clear and
  // DrawOverlays.
  TargetScope scope(*target);
  Device::Clear(tones.ground);
  DrawOverlays();
  Device::Read(*target).SavePng(Picture::Path(file));
}

// The same page as a board in the world, near, far and from the side.
void DrawWorld(const std::string& file) {
  Stage stage;
  Picture::SetSize({1280, 720});
  Camera& camera = stage.Add("Camera").Add<Camera>();
  camera.clear = Camera::Clear::Color;
  camera.background = Night.ground;
  struct Board {
    Vector3 place;
    float turn;
  };
  for (Board board :
       {Board{{-0.55f, 0.32f, 1.3f}, 0}, {{0.75f, 0.2f, 1.6f}, 50}, {{-0.9f, -0.75f, 3}, -20}, {{1.4f, -1.4f, 6}, 0}}) {
    Canvas& canvas = stage.Add("Samples").Add<Canvas>();
    canvas.SetKind(Canvas::Kind::World);
    Node& node = canvas;
    node.Get<Box>()->SetSize({1060, 620});
    // At a thousandth, the 1060 by 620 units become a board 1.06 by 0.62 in the world.
    node.SetLocalPose(board.place, Quaternion::Around(Up, board.turn), One * 0.001f);
    TextPage{node, Night}.Fill();
  }
  Picture::Shoot(file);
}

}  // namespace

PICTURE("text") {
  Draw("text-desktop.png", {1060, 620}, 1, Night);
  Draw("text-light.png", {1060, 620}, 1, Day);
  Draw("text-phone.png", {1540, 900}, 1.4534f, Night);
  DrawWorld("text-world.png");
  Draw("text-headset.png", {2120, 1240}, 2, Day);
}
