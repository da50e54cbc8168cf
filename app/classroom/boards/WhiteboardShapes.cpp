/*
 * Makes each part as a child node with a mesh renderer that casts no shadow. A material is created
 * when its colour is first asked for and handed out again afterwards, so changing it on one part
 * changes the others of that colour too.
 */
#include "app/classroom/boards/WhiteboardShapes.h"

#include <map>

#include "base/PerRun.h"
#include "engine/render/Renderer.h"

namespace Quelt::Whiteboard {

namespace {

Own<Material> Paint(Ink colour) {
  static PerRun<std::map<uint32_t, Own<Material>>> all;
  // Red 255, green 128 and blue 0 give 0xFF8000.
  const uint32_t key = uint32_t{colour.r} << 16 | uint32_t{colour.g} << 8 | colour.b;
  Own<Material>& paint = (*all)[key];
  if (paint) return paint;
  paint = Material::Of("Standard/Lit");
  paint->SetColor(Color::Hex(key));
  paint->Set("_Smoothness", 0.55f);
  return paint;
}

Node& Shape(Node& parent, const char* name, const Own<Mesh>& mesh, Vector3 at, Quaternion turn, Vector3 size,
            Ink colour) {
  Node& node = parent.AddChild(name);
  node.SetLocalPose(at, turn, size);
  node.Add<MeshRenderer>([&](MeshRenderer& made) {
    made.SetMesh(mesh);
    made.SetMaterial(Paint(colour));
    made.shadows = Shadows::Off;
  });
  return node;
}

}  // namespace

Node& WhiteboardShapes::Box(Node& parent, const char* name, Vector3 at, Vector3 size, Ink colour) {
  return Shape(parent, name, Mesh::Box(), at, {}, size, colour);
}

Node& WhiteboardShapes::Rod(Node& parent, const char* name, float along, float diameter, float length, Ink colour) {
  // The quarter turn about x lays the cylinder's y axis along z. Its mesh is two units high, hence
  // half the length: 0.14 becomes a scale of 0.07.
  return Shape(parent, name, Mesh::Cylinder(), Forward * along, Quaternion::Around(Right, 90),
               {diameter, length / 2, diameter}, colour);
}

}  // namespace Quelt::Whiteboard
