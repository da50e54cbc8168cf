#include "engine/render/Camera.h"
#include "engine/interface/Screen.h"
#include "engine/render/Environment.h"
#include "engine/render/Light.h"
#include "engine/render/Renderer.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/engine/Stage.h"

namespace {

Node& Show(Stage& stage, const Own<Mesh>& mesh, Vector3 place, const Color& color, float smoothness, float metallic) {
  auto material = Make<Material>(Shader::Lit());
  material->Set("_BaseColor", color);
  material->Set("_Smoothness", smoothness);
  material->Set("_Metallic", metallic);
  Node& node = stage.Add(mesh->name);
  node.SetLocalPosition(place);
  node.Add<MeshRenderer>([&](MeshRenderer& renderer) {
    renderer.SetMesh(mesh);
    renderer.SetMaterial(material);
  });
  return node;
}

}  // namespace

PICTURE("shapes") {
  Stage stage;
  Screen::Set({1280, 720});
  Show(stage, Mesh::Ground(), {0, 0, 0}, Color::Hex(0xE4DACA), 0.2f, 0).SetLocalScale({3, 1, 3});
  const Own<Mesh> meshes[] = {Mesh::Box(), Mesh::Sphere(), Mesh::Cylinder(), Mesh::Capsule()};
  const uint32_t colors[] = {0xDE7454, 0x2C7A6E, 0xF2B632, 0x7FA9C9, 0xFAF7F1};
  for (int row = 0; row < 5; ++row) {
    for (int i = 0; i < 4; ++i) {
      float high = i < 2 ? 0.5f : 1;
      Node& node = Show(stage, meshes[i], {static_cast<float>(i) * 1.6f - 2.4f, high, static_cast<float>(row) * 1.6f}, Color::Hex(colors[row]),
           static_cast<float>(row) / 4.2f, row == 2 || row == 4 ? 1 : 0);
      node.SetLocalRotation(Quaternion::Around(Up, 25));
    }
  }
  Node& sun = stage.Add("Sun");
  sun.SetLocalRotation(Quaternion::Euler({42, 35, 0}));
  sun.Add<Light>([](Light& light) {
    light.kind = Light::Kind::Sun;
    light.color = Color::Hex(0xFFF4E0);
    light.shadows = true;
  });
  Node& lamp = stage.Add("Lamp");
  lamp.SetLocalPosition({-3.4f, 1, 1});
  lamp.Add<Light>([](Light& light) { light.color = Color::Hex(0xFF8030), light.range = 4; });
  Node& eye = stage.Add("Camera");
  eye.SetLocalPosition({0.5f, 3.2f, -5.2f});
  eye.SetLocalRotation(Quaternion::Euler({22, 0, 0}));
  eye.Add<Camera>([](Camera& camera) {
    camera.clear = Camera::Clear::Color;
    camera.background = Color::Hex(0xBFD7E6);
    camera.fieldOfView = 50;
  });
  stage.Frame();
  Frames::Picture().SavePng(Picture::Path("shapes.png"));
}
