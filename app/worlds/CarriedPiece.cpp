/*
 * Makes a node of the world into something people can pick up, with a body, a prop and a memory of
 * its first pose. From then on the prop decides: Fix puts it in place and disables it, so nobody
 * can take the piece, and ResetObject enables it and goes back to the first pose.
 */
#include "app/worlds/CarriedPiece.h"

#include "app/classroom/props/QueltSceneProp.h"
#include "app/classroom/props/QueltSpaceInteractions.h"
#include "app/space/surroundings/Surroundings.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Scene.h"

namespace {

// Unseen walls keep people out of the water. A piece that is let go above it falls in.
void PassUnseenWalls(const Node& piece) {
  if (!Surroundings::Here) return;
  for (const UnseenWall* wall : Surroundings::Here->node().AllBelow<UnseenWall>()) {
    for (Collider* area : wall->node().AllBelow<Collider>()) {
      // Pairs the colliders that exist now, so the piece must have its own before Make is called.
      for (Collider* own : piece.AllBelow<Collider>()) own->Ignore(*area);
    }
  }
}

}  // namespace

CarriedPiece& CarriedPiece::Make(Node& piece) {
  piece.Add<Body>([](Body& body) {
    body.SetMass(0.5f);
    body.SetLocks(Body::Rotation);  // it stays upright when it is put down
  });
  PassUnseenWalls(piece);
  auto& made = piece.Add<CarriedPiece>();
  made.originalPosition_ = piece.position();
  made.originalRotation_ = piece.rotation();
  made.prop_ = piece.Add<QueltSceneProp>([&](QueltSceneProp& prop) {
    prop.kind = QueltSceneProp::Tool;
    // A handler here can only turn a yes into a no. Without mayTake, an enabled prop is enough.
    prop.available = {&made,
                      [&made](bool& may) { may = may && made.prop_->enabled() && (!made.mayTake || made.mayTake()); }};
  });
  return made;
}

void CarriedPiece::Share(SpaceWalk& walk) {
  for (const Node* root : walk.scene.roots()) {
    for (CarriedPiece* piece : root->AllBelow<CarriedPiece>()) walk.shared.push_back(&piece->node());
  }
}

bool CarriedPiece::HeldHere() const { return prop_->HeldHere(); }

void CarriedPiece::Fix(Vector3 position, Quaternion rotation) {
  prop_->PutAt(position, rotation);
  prop_->SetEnabled(false);
  node().Get<Body>()->SetKinematic(true);
}

void CarriedPiece::ResetObject() {
  prop_->SetEnabled(true);
  prop_->PutAt(originalPosition_, originalRotation_);
}
