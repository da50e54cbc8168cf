#include <gtest/gtest.h>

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

  auto drawn = [&](int frames) {
    int count = 0;
    for (int i = 0; i < frames; ++i) {
      stage.Frame();
      count += Device::Present();
    }
    return count;
  };
  drawn(40);
  EXPECT_EQ(drawn(40), 0);
  const std::pair<const char*, std::function<void()>> changes[] = {
      {"a place", [&] { box.SetLocalPosition({0.1f, 0, 0}); }},
      {"a colour", [&] { paint->SetColor({1, 0, 0, 1}); }},
      {"pixels", [&] { picture->Write(0, 0, 1, 1, "\xff\xff\xff\xff"); }},
      {"a mesh",
       [&] {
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
    EXPECT_GT(drawn(1), 0) << what;
    drawn(40);
    EXPECT_EQ(drawn(40), 0) << what;
  }
  for (int i = 1; i < 100; ++i) {  // what moves all the time is drawn all the time
    eye.SetLocalPosition({static_cast<float>(i) * 0.01f, 0, -5});
    EXPECT_EQ(drawn(1), 1);
  }
}
