/*
 * Builds small canvases, draws them into a target of 64 by 64 pixels and compares the colours read
 * back with what the geometry predicts. A Surface draws its canvas as an overlay, while an InWorld
 * reuses its target and lets a camera render a board that stands in the world. The tests change
 * nodes between one picture and the next, so they also check that a canvas follows changes after
 * it has been drawn once. Pixels that are fully covered are compared exactly, and blended ones
 * within a small tolerance.
 */
#include <gtest/gtest.h>

#include "engine/device/RenderTarget.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/graphics/BothSides.h"
#include "engine/interface/graphics/CanvasPicture.h"
#include "engine/interface/graphics/IconSize.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"
#include "engine/interface/graphics/Masks.h"
#include "engine/interface/graphics/OverWorld.h"
#include "engine/interface/graphics/TypedLines.h"
#include "engine/render/Camera.h"
#include "engine/render/Glass.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Screen.h"
#include "tests/support/engine/Stage.h"

namespace {

constexpr Color Red{1, 0, 0, 1}, Green{0, 1, 0, 1}, Blue{0, 0, 1, 1}, White{1, 1, 1, 1};

// A canvas over a black screen of 64 x 64 pixels. Places count from the lower left corner.
struct Surface {
  // The order of these members matters: the canvas is made by a function that uses the stage, so
  // the stage must be declared, and thus built, before it.
  Stage stage;
  Node& canvas = *new_();
  Own<RenderTarget> target = Make<RenderTarget>(64, 64);

  Node* new_() {
    // The screen gets the size of the target before the canvas is added, so one canvas unit is one
    // pixel in the pictures.
    Screen::Set({64, 64});
    Node& node = stage.Add("Canvas");
    node.Add<Canvas>();
    return &node;
  }
  // The three zero pairs tie the piece to its parent's lower left corner. Areas of nested pieces
  // therefore add up: {10, 10} inside {10, 10} begins at pixel 20.
  Node& Add(Node& parent, Rect area) {
    Node& node = parent.AddChild("Piece");
    node.Add<Box>().SetShape({{0, 0}, {0, 0}, {0, 0}, {area.x, area.y}, {area.width, area.height}});
    return node;
  }
  Image& Fill(Node& parent, Rect area, Color color) {
    Image& image = Add(parent, area).Add<Image>();
    image.SetColor(color);
    return image;
  }
  // Clears to opaque black before drawing, so nothing of an earlier picture is left and a pixel
  // without a graphic reads {0, 0, 0, 1}. It looks up the target on each call, so a test may
  // replace the target between two pictures.
  Pixels Draw() {
    TargetScope scope(*target);
    Device::Clear(Color{0, 0, 0, 1});
    DrawOverlays();
    return Device::Read(*target);
  }
};

// A canvas of 100 x 100 in the world, before a camera.
struct InWorld : Surface {
  Camera& camera = stage.Add("Camera").Add<Camera>();
  Node& board = stage.Add("Board");
  Canvas& words = board.Add<Canvas>();

  InWorld() {
    camera.clear = Camera::Clear::Color;
    camera.SetTarget(target);
    words.SetKind(Canvas::Kind::World);
    board.Get<Box>()->SetSize({100, 100});
    // At a scale of 0.02 the 100 units of the board become 2 units in the world, centred 5 units
    // along z.
    board.SetLocalPose({0, 0, 5}, {}, One * 0.02f);
  }
  // Goes through the camera instead of DrawOverlays, so depth and the place of the camera count
  // here.
  Pixels See() {
    camera.Render();
    return Device::Read(*target);
  }
  // The box mesh has edges of length 1, so size is the wall's size in the world: at z = 3 with
  // size One it reaches from 2.5 to 3.5.
  Node& AddWall(Vector3 place, Vector3 size) {
    Node& wall = stage.Add("Wall");
    wall.SetLocalPose(place, {}, size);
    wall.Add<MeshRenderer>([](MeshRenderer& renderer) {
      renderer.SetMesh(Mesh::Box());
      renderer.SetMaterial(Make<Material>(Shader::Unlit()));
    });
    return wall;
  }
};

// A byte of 255 becomes exactly 1 and 0 stays 0, which lets the tests compare full colours for
// equality. A half becomes 127 or 128 of 255, so blends need a tolerance.
Color At(const Pixels& pixels, int x, int y) {
  const uint8_t* p = pixels.At(x, y);
  return {static_cast<float>(p[0]) / 255, static_cast<float>(p[1]) / 255, static_cast<float>(p[2]) / 255,
          static_cast<float>(p[3]) / 255};
}

// How much light there is in an area.
int Sum(const Pixels& pixels, int x, int y, int width, int height) {
  // Only the red byte is added up. White and red count, while green and blue give 0, and the mask
  // test relies on that.
  int sum = 0;
  for (int row = y; row < y + height; ++row) {
    for (int column = x; column < x + width; ++column) sum += pixels.At(column, row)[0];
  }
  return sum;
}

Own<Texture> Halves() {  // left red, right green
  Pixels pixels(4, 4);
  for (int y = 0; y < 4; ++y) {
    for (int x = 0; x < 4; ++x) {
      pixels.At(x, y)[x < 2 ? 0 : 1] = 255;
      pixels.At(x, y)[3] = 255;
    }
  }
  TextureOptions options;
  // Without smoothing the two colours don't mix where they meet, so a stretched picture still
  // shows pure red and pure green.
  options.smooth = false;
  return Make<Texture>(pixels, options);
}

}  // namespace

TEST(Icons, UnderFingersAllFillTheirPlacesAndNoneIsTooSmall) {
  Surface surface;
  Image& icon = surface.Fill(surface.canvas, {20, 20, 24, 24}, White);
  icon.SetKeepsAspect(true);
  // Gives the same icon a new size and sprite, draws it, and counts the pixel rows that have any
  // light. The result is the height of the visible drawing, not that of its box.
  const auto high = [&](const char* name, float place) {
    icon.box().SetSize({place, place});
    icon.SetSprite(Sprite::Icon(name));
    const Pixels pixels = surface.Draw();
    int rows = 0;
    for (int y = 0; y < 64; ++y) rows += Sum(pixels, 0, y, 64, 1) > 0;
    return rows;
  };
  EXPECT_LT(high("close", 24), 17);
  const int globe = high("public", 24);
  // Before this is set, the cross fills fewer than 17 of its 24 rows. With a least size given, it
  // must come within 2 rows of the globe, and in a place of just 14 a drawing must still be 14
  // rows high.
  IconSize::Least = [] { return 14.0f; };
  EXPECT_NEAR(high("close", 24.5f), globe, 2);
  EXPECT_NEAR(high("public", 24.5f), globe, 1);
  EXPECT_GE(high("person", 14), 14);
}

TEST(Graphics, LaterOnesCoverEarlierOnesAndEdgesAreSharp) {
  Surface surface;
  surface.Fill(surface.canvas, {8, 8, 20, 20}, Red);
  // The box reaches from 16.3 to 36.3, yet the edges must fall on whole pixels: 16 and 35 are
  // fully green and 36 is untouched, with no half-covered row between.
  Image& green = surface.Fill(surface.canvas, {16.3f, 16.3f, 20, 20}, Green);
  Pixels pixels = surface.Draw();
  EXPECT_EQ(At(pixels, 8, 8), Red);
  EXPECT_EQ(At(pixels, 7, 8), (Color{0, 0, 0, 1}));
  EXPECT_EQ(At(pixels, 16, 16), Green);
  EXPECT_EQ(At(pixels, 35, 35), Green);
  EXPECT_EQ(At(pixels, 36, 35), (Color{0, 0, 0, 1}));

  // The order among siblings decides who covers whom. Moved to index 0, green is drawn first and
  // red covers the pixel they share.
  green.node().SetIndex(0);
  EXPECT_EQ(At(surface.Draw(), 20, 20), Red);
  green.node().SetIndex(1);
  green.SetColor(Blue);
  EXPECT_EQ(At(surface.Draw(), 20, 20), Blue);
  green.node().SetActive(false);
  EXPECT_EQ(At(surface.Draw(), 20, 20), Red);
}

TEST(Graphics, GroupsFadeAndClipsCutWhatIsBelow) {
  Surface surface;
  Node& outer = surface.Add(surface.canvas, {10, 10, 30, 30});
  // Counted on the canvas, outer covers 10 to 40 and inner 20 to 60, so inner sticks out of its
  // parent. Pixel 50 shows that a group alone doesn't cut.
  Node& inner = surface.Add(outer, {10, 10, 40, 40});
  surface.Fill(inner, {0, 0, 40, 40}, White);
  Group& group = outer.Add<Group>();
  group.SetAlpha(0.5f);
  inner.Add<Group>().SetAlpha(0.5f);
  // The alphas of nested groups multiply: 0.5 times 0.5 is 0.25.
  EXPECT_NEAR(At(surface.Draw(), 50, 50).r, 0.25f, 0.01f);
  ClipBox& clip = outer.Add<ClipBox>();
  group.SetAlpha(1);
  Pixels pixels = surface.Draw();
  EXPECT_NEAR(At(pixels, 39, 39).r, 0.5f, 0.01f);
  EXPECT_EQ(At(pixels, 40, 39).r, 0);
  // The left edge of the clip moves from 10 to 30 and the right one from 40 to 45, so columns 30
  // to 44 stay visible.
  clip.SetPadding({.left = 20, .right = -5});  // one edge inwards, one outwards
  pixels = surface.Draw();
  EXPECT_EQ(At(pixels, 29, 30).r, 0);
  EXPECT_GT(At(pixels, 44, 30).r, 0);
  EXPECT_EQ(At(pixels, 45, 30).r, 0);
  // Moves outer down by 10 and the clip with it. Its upper edge is now at 30, so row 29 is lit and
  // row 30 is dark, although inner still reaches up to 50.
  outer.Get<Box>()->SetAnchoredPosition({10, 0});
  EXPECT_GT(At(surface.Draw(), 44, 29).r, 0);
  EXPECT_EQ(At(surface.Draw(), 44, 30).r, 0);
}

TEST(Graphics, AGroupFadesItsOwnGraphicToo) {
  Surface surface;
  Image& plate = surface.Fill(surface.canvas, {8, 8, 20, 20}, White);
  Group& group = plate.node().Add<Group>();
  plate.node().Add<ClipBox>().SetPadding({5, 5, 5, 5});  // cuts what is below it, not the plate
  // Pixel 9 lies between the edge of the plate at 8 and that of the padded clip at 13, so it would
  // be black if the clip also cut its own node.
  EXPECT_EQ(At(surface.Draw(), 9, 9), White);
  group.SetAlpha(0.5f);
  EXPECT_NEAR(At(surface.Draw(), 9, 9).r, 0.5f, 0.01f);
  group.SetAlpha(0);
  EXPECT_EQ(At(surface.Draw(), 9, 9).r, 0);
}

TEST(Graphics, MasksHaveRoundSoftCorners) {
  Surface surface;
  Node& node = surface.Add(surface.canvas, {8, 8, 32, 32});
  // A radius of 16 on a square of 32 makes a circle around pixel 24. Pixel (9, 9) lies in the
  // corner outside it, and (8, 24) just inside its leftmost point.
  node.Add<Image>().SetSprite(Make<Sprite>(ShapeOf{.radius = 16}, Vector2{32, 32})).SetColor(Red);
  ShapeMask& mask = node.Add<ShapeMask>();
  surface.Fill(node, {0, 0, 32, 32}, Green);
  Pixels pixels = surface.Draw();
  EXPECT_EQ(At(pixels, 24, 24), Green);
  EXPECT_EQ(At(pixels, 9, 9), (Color{0, 0, 0, 1}));
  EXPECT_GT(At(pixels, 8, 24).g, 0.95f);
  // On the rim, the mask's own graphic shows through where it is shown.
  int rim = Sum(pixels, 8, 8, 32, 32);
  // The child is green and adds nothing to this sum, so what is counted is the red of the mask's
  // own graphic at the soft rim. Once that graphic is hidden, the sum must be exactly 0.
  EXPECT_GT(rim, 0);
  mask.SetShowsGraphic(false);
  EXPECT_EQ(Sum(surface.Draw(), 8, 8, 32, 32), 0);
}

TEST(Graphics, BordersKeepTheirSizeAndShrinkWhenThereIsNoRoom) {
  Surface surface;
  // Each pixel of the picture takes 2 units here, so the whole picture of 4 pixels is 8 units
  // wide, with 4 of them red and 4 green.
  auto sprite = Make<Sprite>(Halves(), SpriteBorders{2, 0, 2, 0}, 50.0f);  // borders of 4 units
  Image& image = surface.Fill(surface.canvas, {0, 0, 40, 10}, White);
  image.SetSprite(sprite).SetMode(Image::Mode::Sliced);
  Pixels pixels = surface.Draw();
  EXPECT_EQ(At(pixels, 3, 5), Red);
  EXPECT_EQ(At(pixels, 36, 5), Green);
  EXPECT_EQ(At(pixels, 20, 5).a, 1);
  // Both borders together need 8 units but get 4, so they shrink alike to 2 each: red up to 2,
  // green from there.
  image.box().SetSize({4, 10});
  pixels = surface.Draw();
  EXPECT_EQ(At(pixels, 1, 5), Red);
  EXPECT_EQ(At(pixels, 2, 5), Green);
  image.box().SetSize({40, 10});
  image.SetMode(Image::Mode::Tiled);
  pixels = surface.Draw();
  EXPECT_EQ(At(pixels, 8, 5), Red);  // a tile has 8 units
  EXPECT_EQ(At(pixels, 13, 5), Green);
  // Half a turn leaves the right half of the box. The picture is stretched over all 40 units, so
  // column 30 is in its green part.
  image.SetMode(Image::Mode::Radial).SetShare(0.5f);
  pixels = surface.Draw();
  EXPECT_EQ(At(pixels, 30, 5), Green);
  EXPECT_EQ(At(pixels, 10, 5), (Color{0, 0, 0, 1}));
}

// Their common edge lies in the middle of a pixel, and the two numbers for it are not quite the same.
TEST(Graphics, NeighboursLeaveNoGap) {
  Surface surface;
  // Rounded one by one, these edges would become 10 and 11, and row 10 would stay black between
  // them. The rows checked lie on both sides of that place.
  surface.Fill(surface.canvas, {0, 0, 30, 10.4999f}, Red);
  surface.Fill(surface.canvas, {0, 10.5001f, 30, 20}, Red);
  Pixels pixels = surface.Draw();
  for (int y = 9; y < 13; ++y) EXPECT_EQ(At(pixels, 5, y), Red) << y;
}

// Its corners are squares that end between pixels.
TEST(Graphics, TheNinePiecesOfAPictureDontOverlap) {
  Surface surface;
  Pixels grey(30, 30);
  // The alpha is 128 as well, so the picture is half transparent. Where two pieces overlapped, the
  // grey would be laid on twice and come out brighter, and a gap would come out darker.
  for (uint8_t& byte : grey.rgba) byte = 128;
  auto sprite = Make<Sprite>(Make<Texture>(grey), SpriteBorders{10, 10, 10, 10}, 94);
  // Shifting the picture by tenths of a pixel puts the seams between its pieces at many different
  // places within a pixel.
  for (float at = 2; at < 3; at += 0.1f) {
    Image& image = surface.Fill(surface.canvas, {at, at + 0.3f, 45.4f, 38.7f}, White);
    image.SetSprite(sprite).SetMode(Image::Mode::Sliced);
    const Pixels pixels = surface.Draw();
    // Row 5 and column 5 run inside the picture for each shift and cross from one piece into the
    // next. Every pixel on the way must equal the one where they start.
    for (int i = 5; i < 38; ++i) {
      EXPECT_EQ(At(pixels, i, 5), At(pixels, 5, 5)) << at << ": column " << i;
      EXPECT_EQ(At(pixels, 5, i), At(pixels, 5, 5)) << at << ": row " << i;
    }
    // The next picture is see-through, so this one must be gone before it is drawn.
    image.node().SetActive(false);
  }
}

TEST(Graphics, GradientsRunEvenlyAlsoWhereTheyAreCut) {
  Surface surface;
  Node& node = surface.Add(surface.canvas, {0, 0, 10, 64});
  Gradient& gradient = node.Add<Gradient>();
  // The colour runs upwards from clear to full red, so half the height, row 32 of 64, is half red.
  gradient.SetFrom(Red.WithAlpha(0));
  gradient.SetColor(Red);
  Pixels whole = surface.Draw();
  EXPECT_NEAR(At(whole, 5, 32).r, 0.5f, 0.02f);
  EXPECT_GT(At(whole, 5, 62).r, 0.95f);
  Node& frame = surface.Add(surface.canvas, {0, 20, 10, 20});
  frame.Add<ClipBox>();
  // The node keeps its place on the canvas under its new parent, which shows rows 20 to 39. Row 32
  // must stay at about 0.5; a gradient squeezed into the visible part would give about 0.6 there.
  node.SetParent(&frame);
  Pixels cut = surface.Draw();
  EXPECT_EQ(At(cut, 5, 10).r, 0);
  EXPECT_NEAR(At(cut, 5, 32).r, At(whole, 5, 32).r, 0.01f);
}

TEST(Graphics, TextChangesInItsPlaceAndRestsSharply) {
  Surface surface;
  Label& label = surface.Add(surface.canvas, {2, 20, 60, 20}).Add<Label>();
  label.SetWrap(false).SetText("l");
  // The square comes after the label and lies below row 10, where the sums begin. It doesn't count
  // as text, and it shows whether a text that grows disturbs what is drawn after it.
  surface.Fill(surface.canvas, {50, 0, 5, 5}, Red);
  int one = Sum(surface.Draw(), 0, 10, 64, 54);
  ASSERT_GT(one, 0);
  label.SetText("lll");
  Pixels pixels = surface.Draw();
  EXPECT_NEAR(Sum(pixels, 0, 10, 64, 54), 3 * one, one / 10);
  EXPECT_EQ(At(pixels, 52, 2), Red);
  label.SetText("A longer text than there was room for");
  EXPECT_EQ(At(surface.Draw(), 52, 2), Red);

  // Scaled, it is drawn anew at its final size once it rests.
  label.SetText("l");
  label.node().SetLocalScale({1.5f, 1.5f, 1});
  surface.stage.Run(0.1);
  Pixels scaled = surface.Draw();
  surface.stage.Run(0.1);
  // A second label gets the same scale before it has any text, so it never was drawn at another
  // size. The old label must match it byte for byte.
  Label& fresh = surface.Add(surface.canvas, {2, 20, 60, 20}).Add<Label>();
  fresh.node().SetLocalScale({1.5f, 1.5f, 1});
  label.node().SetActive(false);
  fresh.SetWrap(false).SetText("l");
  EXPECT_EQ(surface.Draw().rgba, scaled.rgba);
}

// Smooth edges are for what moves: letters and pictures at rest are the same without them, down to the pixel.
TEST(Graphics, ShortTextsDontEndInOneWordAloneUnlessTheyAreTyped) {
  Surface surface;
  int alone = 0;
  // Widths divisible by 10 are aligned to the left and those between are centred, so both ways are
  // tried over the whole range.
  for (int width = 120; width < 500; width += 5) {
    const Rect area{0, 0, static_cast<float>(width), 200};
    const bool centred = width % 10 != 0;
    // Makes a label of its own for each call and returns a reference to its layout. The labels
    // stay on the surface, so two layouts can be held and compared.
    const auto write = [&](bool typed) -> const TextLayout& {
      Node& node = surface.Add(surface.canvas, area);
      if (typed) node.Add<TypedLines>();
      return node.Add<Label>()
          .SetAlign(centred ? AlignX::Center : AlignX::Left, AlignY::Top)
          .SetText("The bell rings twice before the doors of the old house open")
          .layout();
    };
    // A last line without a blank from its first byte to the end of the text is a single word.
    const auto endsInOne = [](const TextLayout& text) {
      return text.text().find(' ', text.lines().back().from) == std::string::npos;
    };
    const TextLayout &typed = write(true), &read = write(false);
    EXPECT_EQ(read.lines().size(), typed.lines().size()) << width;
    // One line has nothing to even out, and with more than four lines the last word is not looked
    // at.
    if (typed.lines().size() < 2 || typed.lines().size() > 4) continue;
    alone += endsInOne(typed);
    EXPECT_FALSE(endsInOne(read)) << width;
    // For text at the left, the starts of all lines but the last must agree with the typed text,
    // so only the last break may have moved.
    for (size_t line = 0; !centred && line + 1 < read.lines().size(); ++line)
      EXPECT_EQ(read.lines()[line].from, typed.lines()[line].from) << "it fills its width: " << width;
  }
  // Proves that the typed text did end in one word at some width. Otherwise the checks above could
  // pass without testing anything.
  EXPECT_GT(alone, 0);
}

TEST(Graphics, LettersAndPicturesAreAsSharpOnATargetWithSmoothEdges) {
  Surface surface;
  surface.Add(surface.canvas, {1, 30, 62, 30}).Add<Label>().SetWrap(false).SetSize(22).SetText("Enter");
  Pixels noise(20, 20);
  // Scatters the colour bytes by arithmetic instead of at random, so each run gets the same noise,
  // and keeps every fourth byte, the alpha, opaque. In noise a shift of even part of a pixel
  // shows.
  for (size_t i = 0; i < noise.rgba.size(); ++i)
    noise.rgba[i] = i % 4 == 3 ? 255 : static_cast<uint8_t>(i * 2654435761u >> 13);
  surface.Fill(surface.canvas, {4, 4, 20, 20}, White).SetSprite(Make<Sprite>(Make<Texture>(noise)));
  Pixels plain = surface.Draw();
  // The picture begins at (4, 4) and has its own size, so pixel (10, 12) must show exactly its
  // pixel (6, 8).
  EXPECT_EQ(At(plain, 10, 12), At(noise, 6, 8));
  surface.target = Make<RenderTarget>(64, 64, TargetOptions{.samples = 4});
  EXPECT_EQ(surface.Draw().rgba, plain.rgba);
}

TEST(Graphics, WhatWasScaledRestsSharplyWheneverSomethingElseComesOrGoes) {
  std::vector<std::vector<uint8_t>> pictures;
  // Each round starts from a new surface and differs only in the frame in which the other image
  // goes, from the first after scaling to the eighth. Twelve frames leave time to come to rest
  // even after the latest one.
  for (int moment = 0; moment < 8; ++moment) {
    Surface surface;
    Label& label = surface.Add(surface.canvas, {2, 20, 60, 20}).Add<Label>();
    label.SetWrap(false).SetText("l");
    Image& other = surface.Fill(surface.canvas, {50, 0, 5, 5}, Red);
    surface.stage.Frame();
    surface.Draw();
    label.node().SetLocalScale({1.3f, 1.3f, 1});
    for (int frame = 0; frame < 12; ++frame) {
      if (frame == moment) other.node().SetActive(false);
      surface.stage.Frame();
      surface.Draw();
    }
    pictures.push_back(surface.Draw().rgba);
    // The first picture is compared with itself, and the later ones must equal it.
    EXPECT_TRUE(pictures.back() == pictures.front()) << moment;
  }
}

TEST(Graphics, NestedCanvasesAreDrawnInTheirPlace) {
  Surface surface;
  Node& nested = surface.Add(surface.canvas, {10, 10, 20, 20});
  Canvas& canvas = nested.Add<Canvas>();
  surface.Fill(nested, {0, 0, 20, 20}, Green);
  surface.Fill(surface.canvas, {20, 20, 20, 20}, Red);
  // Green covers 10 to 30 and red 20 to 40. Without an order of its own the nested canvas is drawn
  // where its node stands among its siblings, so the later red wins at 25.
  EXPECT_EQ(At(surface.Draw(), 25, 25), Red);
  EXPECT_EQ(At(surface.Draw(), 11, 11), Green);
  canvas.SetOwnOrder(true);
  canvas.SetOrder(5);
  EXPECT_EQ(At(surface.Draw(), 25, 25), Green);
  // Moved to the corner, green ends at 20. Red shows again at 25 although green's order is still
  // higher.
  nested.Get<Box>()->SetAnchoredPosition({0, 0});
  EXPECT_EQ(At(surface.Draw(), 25, 25), Red);
  EXPECT_EQ(At(surface.Draw(), 1, 1), Green);
}

TEST(Graphics, InTheWorldThingsInFrontHideACanvasUnlessItsMaterialSaysOtherwise) {
  InWorld world;
  Image& image = world.Fill(world.board, {0, 0, 100, 100}, Green);
  // Renders anew on each call, so each check sees the latest change.
  const auto at = [&](int x, int y) { return At(world.See(), x, y); };
  EXPECT_EQ(at(32, 32), Green);
  EXPECT_NE(at(2, 32), Green);

  Node& wall = world.AddWall({0, 0, 3}, One);
  EXPECT_NE(at(32, 32), Green);
  auto& over = world.board.Add<OverWorld>();
  EXPECT_EQ(at(32, 32), Green);
  wall.SetLocalPosition({0, 0, 4});  // its face is 1.5 before the board
  // The wall is too far in front of the board for a reach of 1, and within a reach of 2.
  for (const float within : {1.0f, 2.0f}) {
    over.within = within;
    EXPECT_EQ(at(32, 32) == Green, within == 2);
  }
  over.SetEnabled(false);
  EXPECT_NE(at(32, 32), Green);
  // Changes a copy, so the material the image had until now stays as it is. With OverWorld off,
  // the material alone must bring the image in front of the wall.
  Own<Material> onTop = image.material()->Copy();
  onTop->Set("_ZTest", 8);
  image.SetMaterial(onTop);
  EXPECT_EQ(at(32, 32), Green);

  // Before a camera it fills that one's picture, and no other sees it.
  world.words.SetKind(Canvas::Kind::Camera);
  world.words.SetCamera(&world.camera);
  // Fills the canvas, which now has the size of the camera's picture, so a pixel near the corner
  // turns green that the board in the world didn't reach.
  image.box().Fill();
  EXPECT_EQ(at(1, 62), Green);
  world.words.SetCamera(&world.stage.Add("Other").Add<Camera>());
  EXPECT_NE(at(1, 62), Green);
}

TEST(Graphics, ACanvasWithAFrontOnlyIsNotSeenFromBehind) {
  InWorld world;
  world.Fill(world.board, {0, 0, 100, 100}, Green);
  const auto isSeen = [&] { return At(world.See(), 32, 32) == Green; };
  CanvasPicture::Of(world.words).hasFrontOnly = true;
  EXPECT_TRUE(isSeen());
  // From z = 10 and turned half around, the camera is again 5 units from the board, so only the
  // side it looks at has changed.
  world.camera.node().SetLocalPose({0, 0, 10}, Quaternion::Around(Up, 180), One);
  EXPECT_FALSE(isSeen());
  CanvasPicture::Of(world.words).hasFrontOnly = false;
  EXPECT_TRUE(isSeen());
}

TEST(Graphics, ABoardWithTwoSidesIsReadFromBehindToo) {
  InWorld world;
  world.Fill(world.board, {0, 0, 50, 100}, Red);
  world.Fill(world.board, {50, 0, 50, 100}, Blue);
  world.AddWall({0, 0, 5.5f}, {4, 4, 0.2f});
  // Red must be left of the middle and blue right of it, so a board seen through from behind, with
  // its halves swapped, doesn't count as read.
  const auto reads = [&] {
    const Pixels seen = world.See();
    return At(seen, 28, 32) == Red && At(seen, 36, 32) == Blue;
  };
  EXPECT_TRUE(reads());
  world.camera.node().SetLocalPose({0, 0, 11}, Quaternion::Around(Up, 180), One);
  EXPECT_FALSE(reads());
  // The wall takes up z = 5.4 to 5.6 and hides the board from behind. The second side has to
  // appear beyond it, and with red on the left for this camera too.
  auto& sides = world.board.Add<BothSides>([](BothSides& made) { made.depth = 1; });
  EXPECT_TRUE(reads());
  {
    // The glass works as long as it exists. At the end of this block it is gone and both sides are
    // visible again.
    Glass glass;
    glass.view = &world.camera;
    glass.thing = &world.board;
    glass.seen = 0;
    EXPECT_FALSE(reads()) << "words go with their board";
  }
  EXPECT_TRUE(reads());
  sides.SetEnabled(false);
  EXPECT_FALSE(reads());
}

TEST(Graphics, AShaderOfItsOwnPaintsTheWholeBox) {
  Surface surface;
  Image& image = surface.Fill(surface.canvas, {8, 8, 20, 20}, White);
  Own<Material> material = Material::Of("Sprites/Default");
  material->SetColor(Blue);
  // The material paints the whole box blue without changing the red image drawn after it, and a
  // null material brings back the image's usual look.
  image.SetMaterial(material);
  surface.Fill(surface.canvas, {40, 8, 20, 20}, Red);
  Pixels pixels = surface.Draw();
  EXPECT_EQ(At(pixels, 9, 9), Blue);
  EXPECT_EQ(At(pixels, 41, 9), Red);
  image.SetMaterial(nullptr);
  EXPECT_EQ(At(surface.Draw(), 9, 9), White);
}
