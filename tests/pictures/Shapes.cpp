/*
 * Draws two scenes straight on an engine stage, without the app around them: solids under sun,
 * lamp and reflections, and the marks drawn by special shaders. Both scenes place their things
 * with small helpers that make a node, a mesh renderer and a material, and then add sun, camera
 * and sky. The stage has to draw after all that and before the shot, since the shot is of what was
 * drawn.
 */
#include "engine/render/Camera.h"
#include "engine/render/Environment.h"
#include "engine/render/Light.h"
#include "engine/render/ReflectionProbe.h"
#include "engine/render/Renderer.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/engine/Stage.h"

namespace {

// Makes a new material per call, so colour, smoothness and metal of one thing don't touch another,
// while the mesh itself may be shared. The node is handed back for the caller to scale or turn; it
// belongs to the stage. Nodes are named after their mesh, so names repeat.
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
  Picture::SetSize({1280, 720});
  Show(stage, Mesh::Ground(), {0, 0, 0}, Color::Hex(0xE4DACA), 0.2f, 0).SetLocalScale({3, 1, 3});
  const Own<Mesh> meshes[] = {Mesh::Box(), Mesh::Sphere(), Mesh::Cylinder(), Mesh::Capsule()};
  // One colour per row, so this list must be at least as long as the number of rows below.
  const uint32_t colors[] = {0xDE7454, 0x2C7A6E, 0xF2B632, 0x7FA9C9, 0xFAF7F1};
  for (int row = 0; row < 5; ++row) {
    for (int i = 0; i < 4; ++i) {
      // The meshes are centred on their origin. Box and sphere are one unit high and the other two
      // are two units, so 0.5 and 1 put them all on the ground.
      float high = i < 2 ? 0.5f : 1;
      // Columns run from x = -2.4 to 2.4 and rows from z = 0 to 6.4. Smoothness grows by row as 0,
      // 0.24, 0.48, 0.71 and 0.95, staying below 1 because the divisor is 4.2 and not 4. The third
      // and the fifth row are metal, which shows metal at medium and at high smoothness.
      Node& node = Show(stage, meshes[i], {static_cast<float>(i) * 1.6f - 2.4f, high, static_cast<float>(row) * 1.6f},
                        Color::Hex(colors[row]), static_cast<float>(row) / 4.2f, row == 2 || row == 4 ? 1 : 0);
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
  // With a range of 4 the lamp colours the two left columns near it. The centres in the column at
  // x = 0.8 are already at least 4.2 away along x.
  lamp.Add<Light>([](Light& light) {
    light.color = Color::Hex(0xFF8030);
    light.range = 4;
  });
  Node& eye = stage.Add("Camera");
  eye.SetLocalPosition({0.5f, 3.2f, -5.2f});
  eye.SetLocalRotation(Quaternion::Euler({22, 0, 0}));
  eye.Add<Camera>([](Camera& camera) { camera.fieldOfView = 50; });
  Environment::Now().sky = Material::Of("Sky/Clouds");
  Node& probe = stage.Add("Probe");
  probe.SetLocalPosition({0, 3, 3});
  // Rendered last, when shapes, lights and sky are in place: the probe records its surroundings at
  // this moment, and whatever is added later would be missing from the reflections.
  probe
      .Add<ReflectionProbe>([](ReflectionProbe& made) {
        made.size = {60, 40, 60};
        made.boxed = false;
      })
      .Render();
  stage.Frame();
  Picture::Shoot("shapes.png");
}

// What editors, tours and effects draw with.
PICTURE("marks") {
  Stage stage;
  Picture::SetSize({1280, 720});
  Show(stage, Mesh::Ground(), {0, 0, 0}, Color::Hex(0x8DB39E), 0, 0).SetLocalScale({4, 1, 4});
  // Places one mesh with the named shader and returns its material, so the caller can set what
  // that shader needs once the node is in the scene. The node is named after the shader.
  auto add = [&](const char* shader, const Own<Mesh>& mesh, Vector3 place, Vector3 size,
                 Quaternion turned = {}) -> Material& {
    Own<Material> material = Material::Of(shader);
    Node& node = stage.Add(shader);
    node.SetLocalPose(place, turned, size);
    node.Add<MeshRenderer>([&](MeshRenderer& renderer) {
      renderer.SetMesh(mesh);
      renderer.SetMaterial(material);
      renderer.shadows = Shadows::Off;
    });
    return *material;
  };
  // Lays an upright quad on the ground, for the glow and the blob shadows.
  Quaternion flat = Quaternion::Around(Right, 90);
  // The grid floats 0.005 above the ground, the blob shadows 0.01 and the flat glow 0.02. At
  // height 0 they would share the ground's depth and flicker against it.
  add("QUELT/TopGrid", Mesh::Ground(), {0, 0.005f, 0}, {4, 1, 4});

  const Own<Mesh> outlined[] = {Mesh::Sphere(), Mesh::Box()};
  for (int i = 0; i < 2; ++i) {
    Vector3 place{static_cast<float>(i) * 1.7f - 4, 0.5f, 0};
    Show(stage, outlined[i], place, Color::Hex(0xDE7454), 0.4f, 0);
    // The same mesh is drawn twice in one place, by two nodes with a material each: the first has
    // its outline pass off and the second its mask pass. Split like this, the mask can have a
    // queue of its own, 3099.
    Material& mask = add("QUELT/EditOutline", outlined[i], place, One);
    mask.SetPass("Outline", false);
    mask.SetQueue(3099);
    add("QUELT/EditOutline", outlined[i], place, One).SetPass("Mask", false);
  }

  // The edges of a box as segments: four corners each, with the other end and a side.
  auto lines = Make<Mesh>("Edges");
  std::vector<Vector4> others;
  std::vector<uint32_t> indices;
  for (int axis = 0; axis < 3; ++axis) {
    for (int i = 0; i < 4; ++i) {
      // The two ends differ along one axis and share a corner of the other two, picked by the two
      // bits of i. For axis 0 and i = 1 they are (-0.5, 0.5, -0.5) and (0.5, 0.5, -0.5). Three
      // axes with four corners give the 12 edges, with 48 vertices and 72 indices.
      Vector3 a, b;
      a[axis] = -0.5f;
      b[axis] = 0.5f;
      a[(axis + 1) % 3] = b[(axis + 1) % 3] = i & 1 ? 0.5f : -0.5f;
      a[(axis + 2) % 3] = b[(axis + 2) % 3] = i & 2 ? 0.5f : -0.5f;
      // Read before the four corners are added, so it is the index of the first of them.
      auto first = static_cast<uint32_t>(lines->positions.size());
      lines->positions.insert(lines->positions.end(), {a, a, b, b});
      // Each corner knows the far end and a side, from which a line can be widened. Seen from b
      // the direction is reversed, so side 1 at b lies across from side 1 at a. The order a+, a-,
      // b+, b- therefore goes round the strip, and the triangles 0-1-2 and 0-2-3 fill it without
      // crossing.
      others.insert(others.end(), {{b.x, b.y, b.z, 1}, {b.x, b.y, b.z, -1}, {a.x, a.y, a.z, 1}, {a.x, a.y, a.z, -1}});
      indices.insert(indices.end(), {first, first + 1, first + 2, first, first + 2, first + 3});
    }
  }
  // There must be one entry per position, in the same order.
  lines->uv[0] = others;
  lines->SetTriangles(indices);
  lines->Changed();
  add("QUELT/ColliderLine", lines, {-0.6f, 0.5f, 0}, One).Set("_BaseColor", Color::Hex(0x2C7A6E));
  add("QUELT/ColliderFill", Mesh::Box(), {-0.6f, 0.5f, 0}, One).Set("_BaseColor", Color::Hex(0x2C7A6E, 0.2f));

  Material& plate = add("QUELT/TextPlate", Mesh::Quad(), {1.2f, 0.6f, 0}, {1.4f, 0.5f, 1});
  // Repeats the width and height the node was scaled to; change both together.
  plate.Set("_Size", Vector4{1.4f, 0.5f, 0, 0});
  plate.Set("_Radius", 0.2f);
  add("QUELT/Tutorial/TutorialGlow", Mesh::Quad(), {3, 0.02f, 0}, One * 1.5f, flat);
  Material& column = add("QUELT/Tutorial/TutorialGlow", Mesh::Quad(), {3, 1, 0}, {0.6f, 2, 1});
  column.Set("_Mode", 1.0f);
  add("QUELT/SeatGhost", Mesh::Capsule(), {4.6f, 0.8f, 0}, One * 0.8f).Set("_BaseColor", Color::Hex(0x7FA9C9, 0.5f));

  Material& liquid = add("Quelt/LabLiquid", Mesh::Cylinder(), {-4, 0.6f, 2.5f}, {0.9f, 0.6f, 0.9f});
  // Has the same x and z as the cylinder, in world coordinates, so a cylinder that is moved needs
  // this point moved with it. The normal leans slightly to +x, which tilts the surface.
  liquid.Set("_TopPoint", Vector4{-4, 0.7f, 2.5f, 0});
  liquid.Set("_TopNormal", Vector4{0.1f, 0.99f, 0, 0});
  for (int i = 0; i < 3; ++i) {
    float x = static_cast<float>(i) * 1.3f - 2;
    Material& building = add("QUELT/Fx/Materialize", Mesh::Capsule(), {x, 1, 2.5f}, {0.8f, 1, 0.8f});
    building.Set("_BaseColor", Color::Hex(0xF0B548));
    // Three stages side by side: 0.25, 0.55 and 0.85.
    building.Set("_Progress", 0.25f + 0.3f * static_cast<float>(i));
    add("QUELT/BlobShadow", Mesh::Quad(), {x, 0.01f, 2.5f}, One * 1.3f, flat);
  }
  for (int i = 0; i < 3; ++i) {
    add("QUELT/Fx/MaterializeGlow", Mesh::Quad(), {static_cast<float>(i) * 1.1f + 2, 1, 2.5f}, One)
        .Set("_Shape", static_cast<float>(i));
  }
  Node& sun = stage.Add("Sun");
  sun.SetLocalRotation(Quaternion::Euler({42, 35, 0}));
  sun.Add<Light>([](Light& light) {
    light.kind = Light::Kind::Sun;
    light.shadows = true;
  });
  Node& eye = stage.Add("Camera");
  eye.SetLocalPose({0.3f, 3.6f, -7}, Quaternion::Euler({20, 0, 0}), One);
  eye.Add<Camera>([](Camera& camera) { camera.fieldOfView = 45; });
  Environment::Now().sky = Material::Of("Sky/Clouds");
  stage.Run(0.4);
  Picture::Shoot("marks.png");
}
