#include <epoxy/gl.h>

#include "engine/Start.h"
#include "engine/render/Camera.h"
#include "engine/render/DrawList.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Screen.h"
#include "tests/bench/Bench.h"

namespace {

// A thousand meshes that turn, each with a material of its own, in the sun.
struct DrawnCrowd {
  Program program{StartEngine, ""};
  std::vector<Node*> nodes;
  Camera* camera = nullptr;
  float turned = 0;

  explicit DrawnCrowd(const Own<Mesh>& mesh) {
    Scene& scene = Scenes::Active();
    Screen::Set({1280, 720});
    Device::SetScreenSize(1280, 720);
    Device::SetScreenSamples(1);
    for (int i = 0; i < 1000; ++i) {
      Node& node = scene.Add("Piece");
      node.SetLocalPosition({static_cast<float>(i % 10) * 2 - 9, static_cast<float>(i / 10 % 10) * 2 - 9,
                             static_cast<float>(i / 100) * 2});
      node.Add<MeshRenderer>([&](MeshRenderer& renderer) {
        auto material = Make<Material>(Shader::Lit());
        material->Set("_BaseColor", Color{static_cast<float>(i % 10) / 10, static_cast<float>(i / 10 % 10) / 10,
                                          static_cast<float>(i / 100) / 10});
        renderer.SetMesh(mesh);
        renderer.SetMaterial(material);
      });
      nodes.push_back(&node);
    }
    Node& sun = scene.Add("Sun");
    sun.SetLocalRotation(Quaternion::Euler({50, 30, 0}));
    sun.Add<Light>([](Light& light) { light.kind = Light::Kind::Sun; });
    Node& eye = scene.Add("Camera");
    eye.SetLocalPosition({0, 0, -22});
    camera = &eye.Add<Camera>([](Camera& made) { made.clear = Camera::Clear::Color; });
  }

  void Turn() {
    turned += 1;
    Quaternion rotation = Quaternion::Euler({turned, turned * 0.7f, 0});
    for (Node* node : nodes) node->SetLocalRotation(rotation);
  }
  void Prepare() {
    Turn();
    DrawList& list = DrawList::Take();
    list.Begin(camera->sight(), {});
    list.Collect();
    list.Pack();
    list.Give();
  }
  // Until the picture is complete.
  double Draw() {
    return 1000 * Quickest(20, [&] {
             Turn();
             camera->Render();
             glFinish();
           });
  }
};

}  // namespace

// All that is done each frame before the device hears of it: moving, culling, sorting, laying out.
MEASURE("frame.moving", "ms") {
  DrawnCrowd crowd(Mesh::Box());
  return 1000 * Quickest(300, [&] { crowd.Prepare(); });
}
MEASURE("frame.moving.allocations", "a frame") {
  DrawnCrowd crowd(Mesh::Box());
  for (int i = 0; i < 10; ++i) crowd.Prepare();
  size_t before = Allocations();
  for (int i = 0; i < 100; ++i) crowd.Prepare();
  return static_cast<double>(Allocations() - before) / 100;
}

MEASURE("draw.boxes", "ms", Alone) { return DrawnCrowd(Mesh::Box()).Draw(); }
MEASURE("draw.spheres", "ms", Alone) { return DrawnCrowd(Mesh::MakeSphere(24, 22)).Draw(); }  // 1,008 triangles each
