/*
 * Keeps a plain meadow with sun, sky and fog while there are no surroundings. The children of its
 * node are the record of which state holds: if there are some, it stands; if there are none, it
 * has been cleared. Each frame compares that with Surroundings::Here and builds or clears when the
 * two disagree. OnCreate builds without asking, so the first frame after it clears the meadow
 * again if surroundings are there.
 */
#include "app/space/surroundings/OpenGround.h"

#include "app/space/surroundings/Surroundings.h"
#include "engine/physics/Collider.h"
#include "engine/render/Environment.h"
#include "engine/render/Light.h"
#include "engine/render/Renderer.h"

// Also when somebody has taken the surroundings away.
void OpenGround::OnFrame() {
  bool open = !Surroundings::Here.Get();
  if (open == !node().children().empty()) return;
  if (open) return Build();
  // Walks a copy, because destroying a child changes the list it is taken from.
  for (Node* child : std::vector<Node*>(node().children().begin(), node().children().end())) DestroyNow(*child);
}

void OpenGround::Build() {
  constexpr float Width = 400, Thickness = 1;
  Environment& around = Environment::Now();
  // Drops whatever the environment held before, so all settings have to come after this line.
  around = {};
  around.ambient = Harmonics::Even({0.62f, 0.68f, 0.72f});
  around.ambient.Add(Up, {0.25f, 0.3f, 0.38f});
  around.fog = true;
  around.fogColor = {1, 1.035f, 1.05f};  // as the sky at its lower edge
  around.fogDensity = 0.012f;
  Own<Material> sky = Material::Of("Sky/Clouds");
  const Vector4 discs[] = {
      {-0.62f, 0, 0.34f, 0}, {-0.2f, 0.12f, 0.44f, 0}, {0.28f, 0.04f, 0.4f, 0}, {0.66f, -0.02f, 0.26f, 0}};
  const Vector4 clouds[] = {{0.4f, 0.2f, 0.2f, 0},
                            {1.7f, 0.3f, 0.24f, 0},
                            {2.9f, 0.17f, 0.18f, 0},
                            {4.1f, 0.26f, 0.26f, 0},
                            {5.3f, 0.2f, 0.2f, 0}};
  for (size_t i = 0; i < std::size(discs); ++i) sky->Set("_Disc" + std::to_string(i), discs[i]);
  for (size_t i = 0; i < std::size(clouds); ++i) sky->Set("_Cloud" + std::to_string(i), clouds[i]);
  around.sky = sky;

  Node& sun = node().AddChild("Sun");
  sun.SetLocalRotation(Quaternion::Euler({44, 28, 0}));
  sun.Add<Light>([](Light& light) {
    light.kind = Light::Kind::Sun;
    light.color = Color::Hex(0xFFF3DE);
    light.intensity = 1.1f;
    light.shadows = true;
  });

  Node& ground = node().AddChild("Ground");
  // The box reaches from -1 to 0, so its top lies at height 0, a centimetre above the drawn
  // meadow.
  ground.Add<Collider>([](Collider& made) { made.SetBox(Up * (-Thickness / 2), {Width, Thickness, Width}); });
  Node& meadow = ground.AddChild("Meadow");
  // The mesh is ten metres wide: 400 / 10 = 40 makes it as wide as the box.
  meadow.SetLocalPose(Up * -0.01f, {}, Vector3{Width / 10, 1, Width / 10});
  meadow.Add<MeshRenderer>([](MeshRenderer& renderer) {
    Own<Material> grass = Material::Of("Standard/Lit");
    grass->SetColor(Color::Hex(0x9DBF80));
    grass->Set("_Smoothness", 0.08f);
    renderer.SetMesh(Mesh::Ground());
    renderer.SetMaterial(grass);
    renderer.shadows = Shadows::Off;
  });
}
