/*
 * A stage is run frame by frame, counting the frames that are drawn and comparing the pictures.
 * Scenes first get some forty frames to settle; after that a still scene must draw nothing, a
 * visible change must draw, and a partly redrawn screen must equal one drawn whole. The counting
 * helpers run a stage frame and then ask Device::Present, in that order, so a change is counted in
 * the frame that follows it.
 */
#include <gtest/gtest.h>

#include "engine/device/RenderTarget.h"
#include "engine/interface/graphics/Label.h"
#include "engine/render/Camera.h"
#include "engine/render/Environment.h"
#include "engine/render/Light.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Application.h"
#include "engine/scene/Screen.h"
#include "tests/support/engine/Stage.h"

// Whatever changes what is seen is drawn, and nothing else.
TEST(Frames, DrawOnlyWhatChanged) {
  Stage stage;
  Screen::Set({64, 48});
  Frames::SetDrawsScreen(true);
  Node& eye = stage.Add("Camera");
  Camera& camera = eye.Add<Camera>();
  eye.SetLocalPosition({0, 0, -5});
  Light& sun = stage.Add("Sun").Add<Light>();
  auto picture = Make<Texture>(Pixels(4, 4));
  auto paint = Make<Material>(Shader::Lit());
  paint->Set("_BaseMap", picture);
  Node& box = stage.Add("Box");
  MeshRenderer& renderer = box.Add<MeshRenderer>([&](MeshRenderer& made) {
    // A mesh of its own, since one of the changes moves a corner of it.
    made.SetMesh(Make<Mesh>(*Mesh::Box()));
    made.SetMaterial(paint);
  });
  renderer.mesh()->Changed();
  Node& canvas = stage.Add("Canvas");
  canvas.Add<Canvas>();
  Label& label = canvas.AddChild("Label").Add<Label>();
  label.SetText("One");
  Node& board = stage.Add("Board");
  board.Add<Canvas>().SetKind(Canvas::Kind::World);
  board.SetLocalPose({}, {}, One);
  board.Get<Box>()->SetSize({1, 1});
  Label& note = board.AddChild("Label").Add<Label>();
  note.SetText("Here");

  // Sums what Present answers over some frames: 0 means that not one of them was drawn.
  auto drawn = [&](int frames) {
    int count = 0;
    for (int i = 0; i < frames; ++i) {
      stage.Frame();
      count += Device::Present();
    }
    return count;
  };
  drawn(40);
  // The settling is not counted; from here on a single drawn frame is a failure.
  EXPECT_EQ(drawn(40), 0);
  // The changes are applied in this order and add up. The box goes last, because the changes to
  // its place, colour, pixels and mesh can be seen only while it is there.
  const std::pair<const char*, std::function<void()>> changes[] = {
      {"a place", [&] { box.SetLocalPosition({0.1f, 0, 0}); }},
      {"a colour", [&] { paint->SetColor({1, 0, 0, 1}); }},
      {"pixels", [&] { picture->Write(0, 0, 1, 1, "\xff\xff\xff\xff"); }},
      {"a mesh",
       [&] {
         // The corner is written directly, so Changed() has to follow for the change to be
         // noticed.
         renderer.mesh()->positions[0] *= 2;
         renderer.mesh()->Changed();
       }},
      {"a light", [&] { sun.intensity = 2; }},
      {"the fog", [&] { Environment::Now().fog = true; }},
      {"the camera", [&] { camera.fieldOfView = 50; }},
      {"its background", [&] { camera.background = {0, 1, 0, 1}; }},
      {"a text", [&] { label.SetText("Two"); }},
      {"a text in the world", [&] { note.SetText("There"); }},
      {"the window's size", [&] { Screen::Set({80, 48}); }},
      {"something gone", [&] { box.SetActive(false); }},
  };
  for (const auto& [what, change] : changes) {
    change();
    // The very next frame must show it; the frames after that are for settling.
    EXPECT_GT(drawn(1), 0) << what;
    drawn(40);
    EXPECT_EQ(drawn(40), 0) << what;
  }
  for (int i = 1; i < 100; ++i) {  // what moves all the time is drawn all the time
    eye.SetLocalPosition({static_cast<float>(i) * 0.01f, 0, -5});
    // A new place in each of the 99 frames: none may be left out and none drawn twice.
    EXPECT_EQ(drawn(1), 1);
  }
}

namespace {

// Boxes before a camera, in the light of a sun.
struct Row {
  Stage stage;
  Camera& camera = stage.Add("Camera").Add<Camera>();
  explicit Row(bool shadows = false) {
    Screen::Set({96, 64});
    Frames::SetDrawsScreen(true);
    camera.node().SetLocalPosition({0, 1, -6});
    Light& sun = stage.Add("Sun").Add<Light>();
    sun.shadows = shadows;
    sun.node().SetLocalRotation(Quaternion::Euler({50, 30, 0}));
    Put("Floor", {0, -1, 0}, {12, 0.1f, 12}, {0.4f, 0.5f, 0.4f, 1});
  }
  Node& Put(std::string name, Vector3 place, Vector3 size, const Color& color, const char* shader = "Lit") {
    Node& node = stage.Add(std::move(name));
    node.SetLocalPose(place, {}, size);
    // The string makes this compare the text; two char pointers would be compared by address.
    Own<Material> paint = shader == std::string("Lit") ? Make<Material>(Shader::Lit()) : Material::Of(shader);
    paint->SetColor(color);
    node.Add<MeshRenderer>([&](MeshRenderer& made) {
      made.SetMesh(Mesh::Box());
      made.SetMaterial(paint);
    });
    return node;
  }
  int Drawn(int frames) {
    int count = 0;
    for (int i = 0; i < frames; ++i) {
      stage.Frame();
      count += Device::Present();
    }
    return count;
  }
};

}  // namespace

// Only what has changed is drawn anew, and the whole looks as if all of it were.
TEST(Frames, PartsFitTogether) {
  for (bool shadows : {false, true}) {
    Row row(shadows);
    Node& left = row.Put("Left", {-1.5f, 0, 0}, One, {1, 0.2f, 0.1f, 1});
    Node& right = row.Put("Right", {1.5f, 0.3f, 1}, One, {0.1f, 0.3f, 1, 1});
    // Transparent and in front of both boxes, so what changes behind it has to be blended with it
    // again.
    row.Put("Glass", {0, 0, -1}, {3, 1, 0.1f}, {1, 1, 1, 0.4f}, "Unlit/Color");
    row.Drawn(40);
    for (int i = 1; i < 12; ++i) {
      left.SetLocalPosition({-1.5f + 0.1f * static_cast<float>(i), 0, 0});
      // In steps 3, 6 and 9 both boxes change at once. The right one also vanishes in step 6 and
      // is back in step 9, so the place it leaves must be filled properly too.
      if (i % 3 == 0) right.SetLocalRotation(Quaternion::Euler({0, 20.0f * static_cast<float>(i), 0}));
      if (i == 6) right.SetActive(false);
      if (i == 9) right.SetActive(true);
      EXPECT_EQ(row.Drawn(1), 1);
      // The screen holds what was put together from parts and is read first; Picture() then draws
      // the same scene whole.
      const Pixels parts = Device::Read(Device::Screen()), whole = Frames::Picture();
      // Byte for byte, with no tolerance: a seam of one shade would fail.
      EXPECT_EQ(parts.rgba, whole.rgba) << "in frame " << i;
      row.Drawn(2);  // Picture() has drawn beside the frames
    }
  }
}

// What breathes moves by less than one sees, but not for ever.
TEST(Frames, WaitForHalfAPixel) {
  Row row;
  Node& box = row.Put("Box", {}, One, {1, 0.2f, 0.1f, 1});
  row.Drawn(40);
  int drawn = 0;
  for (int i = 1; i <= 100; ++i) {  // 2 cm a frame would be a fifth of a pixel
    box.SetLocalPosition({0.02f * static_cast<float>(i), 0, 0});
    drawn += row.Drawn(1);
  }
  // At a fifth of a pixel a frame, half a pixel is reached about every third frame, so some 33 to
  // 40 of the 100 are drawn.
  EXPECT_GT(drawn, 20);
  EXPECT_LT(drawn, 60);
  // What is left of the movement is too small to be drawn, even once the box rests.
  EXPECT_EQ(row.Drawn(5), 0);
}

// A map sees the texts of the world from far above: the eye's stay as sharp, and are not laid out anew each time.
TEST(Frames, CamerasShareTheTextsOfTheWorld) {
  Row row;
  Node& board = row.stage.Add("Board");
  board.Add<Canvas>().SetKind(Canvas::Kind::World);
  // The 200 by 100 units of the board become 2 by 1 m.
  board.SetLocalPose({}, {}, One * 0.01f);
  board.Get<Box>()->SetSize({200, 100});
  board.AddChild("Label").Add<Label>().SetText("Here");
  Camera& map = row.stage.Add("Map").Add<Camera>([](Camera& made) {
    // Disabled, so it takes no part in the frames; the loop below calls on it by hand.
    made.SetEnabled(false);
    made.flat = true;
    made.size = 30;
    made.SetTarget(Make<RenderTarget>(32, 32));
  });
  map.node().SetLocalPosition({0, 0, -20});
  row.Drawn(40);
  // Taken after settling. The scene stays still, so only the map could alter it.
  const uint64_t before = row.camera.Signature();
  for (int i = 0; i < 30; ++i) {
    // The map looks at the same text from farther away and with fewer pixels; the eye's signature
    // must not notice.
    map.Signature();
    row.Drawn(1);
    ASSERT_EQ(row.camera.Signature(), before) << "after " << i << " pictures of the map";
  }
}
