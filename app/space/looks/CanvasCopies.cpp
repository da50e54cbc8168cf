#include "app/space/looks/CanvasCopies.h"

#include "app/interface/kit/EditMarks.h"
#include "app/people/pointing/Presence.h"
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

bool CanvasCopies::Draws(Component& part) { return As<Visual>(part) || GivesShape(part); }

void CanvasCopies::Add(const Node& thing, Node& into, Vector3 shifted) {
  std::vector<Node*> canvases;
  for (const Canvas* canvas : thing.AllBelow<Canvas>(false)) {
    // What only its makers read isn't copied.
    if (canvas->isRoot() && canvas->kind() == Canvas::Kind::World && !canvas->node().Above<EditExcludeFromBounds>())
      canvases.push_back(&canvas->node());
  }
  (*LyingOn)(thing, canvases);
  const Quaternion turned = thing.rotation().Inverse();
  // A screen on it is put away with the thing, and keeps its last words.
  const bool isAway = Presence::Of(thing) != Presence::Here;
  for (const Node* canvas : canvases) {
    if (!canvas->shown() && !isAway) continue;
    Node& copy = canvas->CopyHidden(&into);
    KeepLook(copy);
    copy.SetLocalPose(turned * (canvas->position() - thing.position()) + shifted, turned * canvas->rotation(),
                      canvas->worldScale());
    copy.SetActive(true);
  }
}
