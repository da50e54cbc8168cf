/*
 * A use of the carried scissors starts a routine that narrows the blades, waits a second, opens
 * them again and then tells the ribbon that it is cut, if it is still whole and within reach.
 */
#include "app/worlds/museum/Scissor.h"

#include "app/classroom/props/QueltSceneProp.h"
#include "app/worlds/CarriedPiece.h"
#include "app/worlds/museum/CutManager.h"
#include "engine/animation/Tween.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Waits.h"

void Scissor::OnCreate() {
  piece_ = CarriedPiece::Make(node());
  piece_->Prop().pickUpKey = "interact.pickUp.scissors";
  piece_->Prop().useHintKey = "interact.cut.hint";
  piece_->Prop().onPalm = Quaternion();  // the blades ahead
  piece_->Prop().Used.Listen(this, &Scissor::Snip);
}

// Again within the second: that begins anew.
void Scissor::Snip() {
  if (snip_) snip_->Stop();
  snip_ = Run(Close());
}

Routine Scissor::Close() {
  constexpr float Takes = 1, Closed = 0.45f;  // seconds, of the width of open scissors
  Blades(Closed);
  co_await Seconds(Takes);
  Blades(1);
  // Looked up and measured after the wait: what counts is where the scissors are when the blades
  // open, not where the snip began.
  CutManager* ribbon = CutManager::Instance.Get();
  if (!ribbon || ribbon->hasCut()) co_return;
  const Vector3 here = node().position();
  if (Distance(ribbon->Area().ClosestPoint(here), here) <= cutReach) ribbon->OnCut();
}

void Scissor::Blades(float open) {
  constexpr float Moves = 0.25f;  // seconds
  for (Node* part : node().children()) {
    if (part->Get<MeshRenderer>()) Tween::ScaleTo(*part, Vector3{open, 1, 1}, Moves);
  }
}
