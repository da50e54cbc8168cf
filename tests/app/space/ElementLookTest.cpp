// What an element's properties make of its looks.
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/space/looks/QueltPaint.h"
#include "app/space/media/QueltElementTraits.h"
#include "app/space/nodes/ElementText.h"
#include "app/space/nodes/QueltTraitsExempt.h"
#include "app/space/pictures/ViewImageOnClick.h"
#include "engine/device/RenderTarget.h"
#include "engine/interface/graphics/SpriteRenderer.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/render/DrawList.h"
#include "engine/render/Light.h"
#include "tests/support/engine/Stage.h"

namespace {

// Dresses one element on a bare stage, without a room, and reads the outcome from its sprites,
// lights, texts, plates and materials. A test changes props and calls Wear, which writes them out
// and applies them to the element; until then a change has no effect. Parts that are added or
// altered after Wear are reached while the stage runs, so those tests call Run before they look.
// The stage is declared before the element because the element is made on it.
struct ElementLookTest : testing::Test {
  Stage stage{StartQuelt};
  Node& element = stage.Add("Element");
  QueltElementProps props;
  void Wear() { QueltElementTraits::Apply(element, props.Write()); }
  static Own<Sprite> Picture(int width, int height) { return Make<Sprite>(Make<Texture>(width, height)); }
};

TEST_F(ElementLookTest, PicturesFitTheirFrames) {
  auto& picture = element.AddChild("Picture").Add<SpriteRenderer>();
  auto& viewer = element.Add<ViewImageOnClick>();
  Own<Sprite> wide = Picture(192, 108);
  picture.SetSprite(wide);
  struct Case {
    const char *frame, *fit;
    Rect shown;
    Vector2 plate;
  };
  // Filling cuts the 192 by 108 picture around its middle. For 1:1 the width is 108 and the left
  // edge (192 - 108) / 2 = 42; for 9:16 the width is 108 * 9 / 16 = 60.75 and the edge 65.625. A
  // plate leaves the picture whole and goes around it: 1.9968 is 1.92 * 1.04, and 3.5499 is that
  // times 16 / 9.
  for (const Case& one : std::initializer_list<Case>{{"1:1", "fill", {42, 0, 108, 108}, {}},
                                                     {"9:16", "fill", {65.625f, 0, 60.75f, 108}, {}},
                                                     {"16:9", "fill", {0, 0, 192, 108}, {}},
                                                     {"1:1", "plate", {0, 0, 192, 108}, {1.9968f, 1.9968f}},
                                                     {"9:16", "plate", {0, 0, 192, 108}, {1.9968f, 3.5499f}},
                                                     {"1:1", "fit", {0, 0, 192, 108}, {}},
                                                     {"", "fill", {0, 0, 192, 108}, {}}}) {
    props.frame = one.frame;
    props.fit = one.fit;
    Wear();
    const Rect& area = picture.sprite()->area();
    EXPECT_NEAR(area.x, one.shown.x, 0.01f) << one.frame << one.fit;
    EXPECT_NEAR(area.width, one.shown.width, 0.01f) << one.frame << one.fit;
    EXPECT_NEAR(area.height, one.shown.height, 0.01f) << one.frame << one.fit;
    Node* plate = picture.node().Child("QueltFramePlate");
    // A case without a plate has a zero vector, so this also checks that the plate of an earlier
    // case is gone.
    ASSERT_EQ(plate != nullptr, one.plate.x > 0) << one.frame << one.fit;
    if (!plate) continue;
    EXPECT_NEAR(plate->localScale().x, one.plate.x, 0.001f);
    EXPECT_NEAR(plate->localScale().y, one.plate.y, 0.001f);
  }
  // After the last case the renderer has the very sprite it was given, not a cut copy of it.
  EXPECT_EQ(picture.sprite(), wide);

  // A new picture is framed by itself.
  props.frame = "1:1";
  props.fit = "fill";
  props.drawOrder = 5;
  props.grow = false;
  Wear();
  // No Wear follows: the frame has to be noticed while the stage runs. Of 50 by 80 a square of 50
  // by 50 remains.
  picture.SetSprite(Picture(50, 80));
  stage.Run(0.3);
  EXPECT_EQ(picture.sprite()->size(), (Vector2{50, 50}));
  EXPECT_EQ(picture.order, 10);
  EXPECT_FALSE(viewer.CanGrow());
}

TEST_F(ElementLookTest, ThePropertiesAlsoReachWhatComesLater) {
  props.lightRange = 4;
  props.size = 7;
  props.colour = "no colour";
  props.fullDetail = true;
  // Worn while the element has no parts yet; lamp, text and shape are added afterwards and must
  // still get their values.
  Wear();
  Light& lamp = element.AddChild("Lamp").Add<Light>();
  ElementText& text = ElementText::Build(element);
  text.SetColor({1, 0, 0, 1});
  auto& shape = element.AddChild("Shape").Add<MeshRenderer>();
  Node& own = element.AddChild("Own");
  own.Add<QueltTraitsExempt>();
  Light& exempt = own.AddChild("Lamp").Add<Light>();
  element.Add<QueltTraitsExempt>();  // says nothing on the element itself
  stage.Run(0.3);
  EXPECT_EQ(lamp.range, 4);
  EXPECT_EQ(shape.forcedLevel, 0);
  // The lamp below the exempt node keeps its range of 10, while the other one went to 4.
  EXPECT_EQ(exempt.range, 10);
  // A colour that cannot be read gives white, which also replaces the red set above. The size of 7
  // comes out as 140 on the label, 20 for each unit.
  EXPECT_EQ(text.label->color(), (Color{1, 1, 1, 1}));
  EXPECT_EQ(text.label->format().size, 140);
  props.fullDetail = false;
  Wear();
  EXPECT_EQ(shape.forcedLevel, -1);
}

TEST_F(ElementLookTest, APlateFitsTheWordsBeforeIt) {
  ElementText& text = ElementText::Build(element);
  text.SetSize(2);
  element.SetLocalScale(One * 2);
  props.plate = true;
  props.platePad = 0.1f;
  props.plateRound = 1;
  Wear();
  stage.Run(0.05);
  // Without words there is nothing to fit, so no plate has been made so far.
  EXPECT_FALSE(stage.Has("TextBackground"));
  text.SetText("Welcome");
  stage.Run(0.05);
  Node& plate = stage.Find("TextBackground");
  auto size = [&] { return Vector2{plate.worldScale().x, plate.worldScale().y}; };
  Vector2 words = text.Size();
  EXPECT_GT(words.x, words.y);
  // The pad of 0.1 is added on both sides, 0.2 in each direction. It is not multiplied by the
  // element's scale of 2, or the difference would be 0.4.
  EXPECT_LT((size() - words - Vector2{0.2f, 0.2f}).Length(), 0.001f);
  // Full rounding makes the radius half the height of the plate, so its ends are half circles.
  EXPECT_NEAR(plate.Get<MeshRenderer>()->material()->GetFloat("_Radius"), size().y / 2, 0.001f);

  props.plateFits = false;
  props.plateWidth = 3;
  props.plateHeight = 1;
  Wear();
  // Measures given by hand are sizes in the world too: 3 by 1 in spite of the element's scale of
  // 2. Wear alone is enough here, without running the stage.
  EXPECT_LT((size() - Vector2{3, 1}).Length(), 0.001f);
  props.plate = false;
  Wear();
  // The plate is switched off and not destroyed, so the reference from above still holds.
  EXPECT_FALSE(plate.active());
}

TEST_F(ElementLookTest, ASignHasABackAndStandsOnAPostInTheOpen) {
  ElementText& text = ElementText::Build(element);
  text.SetText("30 steps");
  element.SetPosition({0, 1, 0});
  props.plate = true;
  const auto slab = [&](const char* name, float height) -> Node& {
    Node& made = stage.Add(name);
    made.SetPosition({0, height, 0});
    made.Add<Body>([](Body& still) { still.SetKinematic(true); });  // as spaces have it
    made.Add<Collider>().SetBox({}, {4, 0.1f, 4});
    return made;
  };
  // The slab is 0.1 thick, so with its centre at -0.05 its upper side lies at 0, where the post
  // has to end.
  slab("Ground", -0.05f);
  Wear();
  stage.Run(0.1);
  EXPECT_TRUE(stage.Find("SignBoard").shown());
  Node& post = stage.Find("Post");
  EXPECT_TRUE(post.shown());
  // The lower end is the centre minus the whole vertical scale, as the mesh of the post reaches
  // one unit up and one down.
  EXPECT_NEAR(post.position().y - post.worldScale().y, 0, 0.01f) << "it reaches down to the ground";
  slab("Roof", 3);
  // The roof hangs above the sign, which is then no longer in the open. This is not looked at in
  // every frame, hence the long run.
  stage.Run(2.5);
  EXPECT_FALSE(post.active());
  // The last two digits are the opacity: hexadecimal 40 is 64 of 255, about a quarter.
  props.plateColour = "#141A2440";
  Wear();
  stage.Run(0.1);
  EXPECT_FALSE(stage.Find("SignBoard").active()) << "one looks through a pale plate";
}

TEST_F(ElementLookTest, PaintLeavesSharedMaterialsAlone) {
  auto shared = Make<Material>(Shader::Lit(), "Wood");
  shared->SetColor({0.5f, 0.5f, 0.5f, 0.25f});
  auto flat = Make<Material>(Shader::Unlit(), "Sign");
  auto add = [&](Node& parent, const Own<Material>& material) -> MeshRenderer& {
    return parent.AddChild("Part").Add<MeshRenderer>([&](MeshRenderer& part) { part.SetMaterial(material); });
  };
  MeshRenderer &wood = add(element, shared), &sign = add(element, flat);
  props.SetPaint({1, 0, 0});
  Wear();
  // Red comes from the paint, but the opacity of 0.25 is still that of the material. The colour
  // lies in overrides of this one part, so others with the same material keep theirs.
  EXPECT_EQ(*wood.OverridesOf(0)->Get("_BaseColor"), (Vector4{1, 0, 0, 0.25f}));
  EXPECT_FALSE(wood.OverridesOf(0)->Get("_Smoothness"));
  EXPECT_EQ(shared->color(), (Color{0.5f, 0.5f, 0.5f, 0.25f}));

  props.surfaced = true;
  props.gloss = 0.8f;
  // Beyond the range on purpose: 5 has to arrive as 1.
  props.metal = 5;
  Wear();
  EXPECT_EQ(wood.OverridesOf(0)->Get("_Smoothness")->x, 0.8f);
  EXPECT_EQ(wood.OverridesOf(0)->Get("_Metallic")->x, 1);
  EXPECT_EQ(wood.material(), shared.Get());
  // The lit wood keeps its material and gets overrides, whereas the unlit sign is given another
  // material in place of its own.
  EXPECT_EQ(sign.material()->name, "Sign (surface)");
  MeshRenderer& late = add(element, flat);
  stage.Run(0.3);
  // Parts with the same unlit material share one replacement; a part that comes later does not get
  // a second one.
  EXPECT_EQ(late.material(), sign.material());

  props.surfaced = props.painted = false;
  Wear();
  // Taking the paint off removes the overrides altogether and gives the sign its first material
  // back.
  EXPECT_FALSE(wood.OverridesOf(0));
  EXPECT_EQ(sign.material(), flat.Get());
}

// Models without pictures have their colours at the corners of their mesh.
TEST_F(ElementLookTest, PaintCoversTheColoursOfCorners) {
  // A copy, since the colours are written into the mesh and the box itself may be in use
  // elsewhere.
  auto board = Make<Mesh>(*Mesh::Box());
  board->colors.assign(board->positions.size(), Color{0.1f, 0.4f, 0.3f});
  board->colors[0] = {1, 1, 1};
  board->Changed();
  auto material = Make<Material>(Shader::Lit(), "Cloth");
  material->SetKeyword("_CORNER_COLORS", true);
  auto& part = element.AddChild("Part").Add<MeshRenderer>([&](MeshRenderer& made) {
    made.SetMesh(board);
    made.SetMaterial(material);
  });
  // One white corner among the green ones does not change the answer: it is the colour of the
  // many, not an average.
  EXPECT_EQ(QueltPaint::ColourOf(part), (Color{0.1f, 0.4f, 0.3f}));
  auto& sun = stage.Add("Sun").Add<Light>();
  sun.kind = Light::Kind::Sun;
  sun.intensity = 0.3f;
  auto& camera = stage.Add("Eye").Add<Camera>();
  camera.node().SetLocalPosition({0, 0, -2});
  const auto target = Make<RenderTarget>(64, 64);
  camera.SetTarget(target);
  props.painted = true;
  props.SetPaint({0.9f, 0.1f, 0.1f});
  Wear();
  camera.Render();
  const Pixels seen = Device::Read(*target);
  const uint8_t* pixel = seen.At(32, 32);
  // Multiplied with the corners, the paint would give 0.9 * 0.1 = 0.09 red and 0.1 * 0.4 = 0.04
  // green, nearly black. A bright red shows that it takes the place of their colours.
  EXPECT_GT(pixel[0], 100) << "red, not the dark brown of red on green";
  EXPECT_LT(pixel[1], pixel[0] / 2);
}

}  // namespace
