#include "app/space/looks/CanvasCopies.h"

#include "engine/interface/canvas/Group.h"
#include "engine/interface/canvas/Visual.h"
#include "engine/interface/graphics/Masks.h"

namespace {

bool GivesShape(Component& part) {
  return As<Box>(part) || As<Canvas>(part) || As<Group>(part) || As<ClipBox>(part) || As<ShapeMask>(part);
}

// Leaves only what draws: a copy follows nothing, and no pointer meets it.
void KeepLook(Node& copy) {
  const std::vector<Own<Component>> parts(copy.components().begin(), copy.components().end());
  for (const Own<Component>& part : parts) {
    if (auto* seen = As<Visual>(*part))
      seen->pointerTarget = false;
    else if (!GivesShape(*part))
      DestroyNow(*part);
  }
  for (Node* child : copy.children()) KeepLook(*child);
}

}  // namespace

void CanvasCopies::Add(const Node& thing, Node& into) {
  std::vector<Node*> canvases;
  for (const Canvas* canvas : thing.AllBelow<Canvas>(false)) {
    if (canvas->isRoot() && canvas->kind() == Canvas::Kind::World) canvases.push_back(&canvas->node());
  }
  (*LyingOn)(thing, canvases);
  const Matrix4 inside = into.world().Inverse();
  const Quaternion turned = into.rotation().Inverse();
  for (const Node* canvas : canvases) {
    if (!canvas->shown()) continue;
    Node& copy = canvas->CopyHidden(&into);
    KeepLook(copy);
    copy.SetLocalPose(inside.Point(canvas->position()), turned * canvas->rotation(), canvas->worldScale());
    copy.SetActive(true);
  }
}
