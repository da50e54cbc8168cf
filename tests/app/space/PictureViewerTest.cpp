#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/kit/QueltCursor.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/pictures/ViewImageOnClick.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/scene/Screen.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::UI;

namespace {

struct PictureViewer : testing::Test {
  Stage stage{StartQuelt};
  Node& root = stage.Add("Screen");
  ViewImageOnClickManager* viewer = nullptr;
  PictureViewer() {
    root.Add<Canvas>([](Canvas& canvas) { canvas.SetScaler({Canvas::Scaling::Match, {1920, 1080}}); });
    root.Add<PointerTester>();
    viewer = &ViewImageOnClickManager::Make(root);
    stage.Frame();
  }
  void Show(bool vertical, std::string_view caption = "") {
    ViewImageOnClickManager::Show(Make<Sprite>(Make<Texture>(Pixels(40, 30))), vertical, caption);
    stage.Run(0.1);
  }
  std::string TextOf(const char* name) { return stage.Shown(name).Below<Label>()->text(); }
};

TEST_F(PictureViewer, HoldsThePlayerWhileItIsOpen) {
  Show(true, "Fire exits");
  EXPECT_TRUE(ViewImageOnClickManager::IsOpen());
  EXPECT_TRUE(QueltMoveLock::LookHeld());
  EXPECT_TRUE(QueltPointerMode::IsHeld());
  EXPECT_EQ(TextOf("QueltViewerCard/Head/Title"), "Fire exits");
  viewer->SetCaption("  ");
  EXPECT_EQ(TextOf("QueltViewerCard/Head/Title"), QueltLoc::Get("viewer.title"));
  stage.Click("Vertical");  // not beside the card
  EXPECT_TRUE(ViewImageOnClickManager::IsOpen());
  stage.Click("QueltViewerCard/Head/Close");
  stage.Frame();
  EXPECT_FALSE(ViewImageOnClickManager::IsOpen());
  Show(false);
  stage.Press(Key::Escape);
  EXPECT_FALSE(ViewImageOnClickManager::IsOpen());
  EXPECT_FALSE(QueltMoveLock::Held() || QueltPointerMode::IsHeld());
}

TEST_F(PictureViewer, ZoomsAndMovesWithinItsFrame) {
  Show(true);
  Image& image = *viewer->verticalImage;
  stage.Hover("Clip");
  stage.Scroll(1);
  EXPECT_NEAR(viewer->Zoom(), 1.2f, 1e-4f);
  stage.Click("In");
  stage.Click("In");
  stage.Run(0.1);
  EXPECT_EQ(TextOf("QueltViewerCard/Foot/Zoom"), "220%");
  Vector2 frame = stage.Find("Clip").Get<Box>()->size();
  stage.Drag("Clip", Vector2{100, 0});
  EXPECT_NEAR(image.box().anchoredPosition().x, 100, 2);
  for (int i = 0; i < 12; ++i) stage.Drag("Clip", Vector2{300, 0});
  EXPECT_NEAR(image.box().anchoredPosition().x, (frame.y * 4 / 3 * 2.2f - frame.x) / 2, 1);  // its edge at the frame's
  for (int i = 0; i < 9; ++i) stage.Scroll(5);
  EXPECT_EQ(viewer->Zoom(), 4);
  Show(false);  // another picture begins whole
  EXPECT_EQ(viewer->Zoom(), 1);
  EXPECT_FALSE(image.node().shown());
}

// A picture on a wall, three metres before the eyes.
TEST_F(PictureViewer, OpensWhatIsClickedFromNearEnough) {
  Node& eyes = stage.Add("Eyes");
  eyes.tag = "MainCamera";
  eyes.Add<Camera>();
  Node& picture = stage.Add("Picture");
  picture.SetPosition({0, 0, 3});
  picture.SetLocalScale({2, 1, 1});
  picture.Add<RuntimeMadeObject>().myName = " Fire exits ";
  picture.AddChild("Board").Add<Collider>().SetBox({}, {1, 1, 0.1f});  // a part of it
  auto& click = picture.Add<ViewImageOnClick>();
  auto& drawn = picture.Add<SpriteRenderer>();
  Pixels white(40, 30);
  std::ranges::fill(white.rgba, uint8_t{255});
  auto sprite = Make<Sprite>(Make<Texture>(white));
  stage.Run(0.6);
  struct {
    float reach;
    bool loaded, opens;
  } cases[] = {{2.5f, true, false}, {-1, true, false}, {4, true, true}, {0, true, true}, {4, false, false}};
  for (const auto& it : cases) {
    click.SetReach(it.reach);
    drawn.SetSprite(it.loaded ? sprite : nullptr);
    EXPECT_EQ(click.ClickWouldOpen(), it.opens) << it.reach;
    stage.ClickAt(Screen::Size() / 2);
    stage.Frame();
    EXPECT_EQ(ViewImageOnClickManager::IsOpen(), it.opens) << it.reach;
    if (it.opens) EXPECT_EQ(viewer->Caption(), "Fire exits");
    if (it.opens) EXPECT_TRUE(viewer->horizontalImage->node().shown());
    viewer->Close();
    stage.Frame();
  }
  click.Grow();  // it waits for its picture
  drawn.SetSprite(sprite);
  stage.Run(0.6);
  EXPECT_TRUE(ViewImageOnClickManager::IsOpen());
  EXPECT_EQ(ViewImageOnClick::LastGrown.Get(), &click);
  Show(false);  // another picture takes its place
  EXPECT_FALSE(ViewImageOnClick::LastGrown.Get());
  viewer->Close();
  stage.Run(0.6);
  EXPECT_FALSE(ViewImageOnClickManager::IsOpen());
}

// The mouse pointer says beforehand what a click would do.
TEST_F(PictureViewer, OverWhatOpensThePointerIsAHand) {
  Node &eyes = stage.Add("Eyes"), &picture = stage.Add("Picture");
  eyes.tag = "MainCamera";
  eyes.Add<Camera>();
  picture.SetPosition({0, 0, 2});
  Pixels white(100, 100);
  std::ranges::fill(white.rgba, uint8_t{255});
  picture.Add<SpriteRenderer>().SetSprite(Make<Sprite>(Make<Texture>(white)));
  picture.Add<Collider>().SetBox({}, {1, 1, 0.05f});
  ViewImageOnClick& click = picture.Add<ViewImageOnClick>();
  Node& wall = stage.Add("Wall");
  wall.SetPosition({-0.5f, 0, 1});
  wall.SetActive(false);
  wall.Add<MeshRenderer>([](MeshRenderer& renderer) {
    renderer.SetMesh(Mesh::Box());
    renderer.SetMaterial(Make<Material>(Shader::Lit()));
  });
  auto over = [&] {
    stage.Run(0.3);
    return QueltCursor::Wanted();
  };
  stage.MoveMouse(Screen::Size() / 2 - Vector2{20, 0});
  EXPECT_EQ(over(), QueltCursor::Shape::Hand);
  wall.SetActive(true);  // nobody can touch it, but it is what one sees
  EXPECT_EQ(over(), QueltCursor::Shape::Arrow);
  wall.SetActive(false);
  Node& person = stage.Add("Person");
  person.SetPosition({0, 0, 1});
  person.Add<PlayerNetworkSetup>();
  person.AddChild("Skin").Add<Collider>().SetCapsule({}, 0.3f, 1.7f);
  EXPECT_EQ(over(), QueltCursor::Shape::Arrow);
  stage.ClickAt(Screen::Size() / 2);
  EXPECT_FALSE(ViewImageOnClickManager::IsOpen());
  DestroyNow(person);
  EXPECT_EQ(over(), QueltCursor::Shape::Hand);
  click.SetReach(1);
  EXPECT_EQ(over(), QueltCursor::Shape::Arrow);
  click.SetReach(0);
  EXPECT_EQ(over(), QueltCursor::Shape::Hand);
  bool editing = true;
  QueltPointerMode::editing->Add([&] { return editing; });
  EXPECT_EQ(over(), QueltCursor::Shape::Arrow);
  editing = false;
  picture.SetPosition({0, 0, 65});
  picture.SetLocalScale(One * 30);
  EXPECT_EQ(over(), QueltCursor::Shape::Arrow);
  stage.MoveMouse({5, 5});
  EXPECT_EQ(over(), QueltCursor::Shape::Arrow);
}

}  // namespace
