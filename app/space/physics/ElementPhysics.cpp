/*
 * Takes the room's calls about an element's physics, writes them to its record through Author and
 * brings the live state in line. The gravity flag lives in NetworkGrabbing, most others in
 * RuntimeMadeObject. Settle derives locks, gravity and the kinematic state from them, and runs
 * again when authority or properties change. Several calls hold a Change, which settles at their
 * end and may keep the place where a fallen thing lies. While a scene is opening, bodies stay
 * kinematic and a task settles them afterwards.
 */
#include "app/space/physics/ElementPhysics.h"

#include "app/network/poses/QueltNetworkTransform.h"
#include "app/space/elements/NetworkGrabbing.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "app/space/nodes/ApiObjectGrabbable.h"
#include "app/space/nodes/ClickPlate.h"
#include "app/space/physics/QueltHull.h"
#include "app/space/physics/QueltModelColliders.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Waits.h"

void ElementPhysics::OnCreate() {
  // Only its owner lets it fall.
  if (auto* pose = node().Get<QueltNetworkTransform>()) pose->AuthorityChanged.Listen(this, &ElementPhysics::Settle);
  element().PropsChanged.Listen(this, &ElementPhysics::Settle);  // its record is here, too
  NetView* view = node().Get<NetView>();
  if (!view) return;
  Calls& calls = view->view().calls;
  calls.Add("RPC_Set_Object_Gravity", this, &ElementPhysics::RPC_Set_Object_Gravity);
  calls.Add("RPC_Set_Object_Trigger", this, &ElementPhysics::RPC_Set_Object_Trigger);
  calls.Add("RPC_Set_Object_Kinematic", this, &ElementPhysics::RPC_Set_Object_Kinematic);
  calls.Add("RPC_Set_Object_Position_Frozen", this, &ElementPhysics::RPC_Set_Object_Position_Frozen);
  calls.Add("RPC_Set_Object_Rotation_Frozen", this, &ElementPhysics::RPC_Set_Object_Rotation_Frozen);
  calls.Add("RPC_Set_Object_Grabbable", this, &ElementPhysics::RPC_Set_Object_Grabbable);
  calls.Add("RPC_Set_Object_Mass", this, &ElementPhysics::RPC_Set_Object_Mass);
  calls.Add("RPC_Set_Object_Colliders", this, &ElementPhysics::RPC_Set_Object_Colliders);
}

// Not checked: this component needs a RuntimeMadeObject on the same node.
RuntimeMadeObject& ElementPhysics::element() const { return *node().Get<RuntimeMadeObject>(); }

void ElementPhysics::Settle() {
  auto* body = node().Below<Body>();
  if (!body) return;
  const RuntimeMadeObject& thing = element();
  NetView* view = node().Get<NetView>();
  auto* hands = node().Get<NetworkGrabbing>();
  // What lets people through has nothing to land with, so it doesn't fall even if the flag is set.
  const bool falls = hands && hands->gravityStatus && !thing.isTrigger;
  // Scenery is locked altogether. Otherwise the two flags are joined as bits, so position and
  // rotation can be frozen separately or together.
  body->SetLocks(thing.env ? Body::All
                           : (thing.isRBPosFrozen ? Body::Position : 0) | (thing.isRBRotFrozen ? Body::Rotation : 0));
  // It falls where its owner is, and nowhere before it can land on something: what stands on a table waits for the
  // table.
  SceneMaker* maker = SceneMaker::Instance.Get();
  const bool opening = maker && !maker->IsSceneFullyLoaded;
  // Settle may run many times while the scene opens, and the flag keeps it to one waiting task.
  if (opening && !std::exchange(*awaits_, true)) SettleInTime().Forget();
  // Click plates don't count as solid. With nothing else to land on, a free body would sink
  // through the floor.
  const bool solid = std::ranges::any_of(node().AllBelow<Collider>(),
                                         [](const Collider* part) { return !part->node().Get<ClickPlate>(); });
  // Any one of these reasons holds the body still. It is free only on its owner's device, with a
  // solid part and no scene still opening.
  const bool kinematic = thing.isKinematic || thing.env || !view || !view->IsMine() || !solid || opening;
  if (!kinematic) QueltHull::BeforeFree(node());
  // With a pose component the state is handed over to it, and the body isn't set here.
  if (auto* pose = node().Get<QueltNetworkTransform>()) return pose->RememberBodyState(falls, kinematic);
  body->SetGravity(falls);
  body->SetKinematic(kinematic);
}

// Looks every tenth of a second, and also stops waiting when the scene maker is gone.
Task<> ElementPhysics::SettleInTime() {
  while (!Ended() && SceneMaker::Instance.Get() && !SceneMaker::Instance->IsSceneFullyLoaded) co_await Seconds(0.1f);
  // The component may have ended during the wait, so this comes before its fields are touched.
  if (Ended()) co_return;
  // Cleared before Settle, so that Settle can start a new wait if a scene is opening again.
  awaits_ = false;
  Settle();
}

void ElementPhysics::SetFalls(bool falls) {
  if (auto* hands = node().Get<NetworkGrabbing>()) hands->gravityStatus = falls;
}

void ElementPhysics::LetThrough(bool through) {
  auto* own = node().Get<QueltModelColliders>();
  for (Collider* collider : node().AllBelow<Collider>()) {
    // Hollow ones can't let anybody through: whose they are takes them away.
    if (!RuntimeMadeObject::Holds(node(), *collider) || collider->kind() == Collider::Kind::Hollow ||
        collider->node().Get<ClickPlate>())
      continue;
    // Colliders that QueltModelColliders owns are left to its Refresh below.
    if (!own || !own->Owns(*collider)) collider->SetTrigger(through);
  }
  if (own) own->Refresh();
}

bool ElementPhysics::Falls() const {
  const auto* hands = node().Get<NetworkGrabbing>();
  const RuntimeMadeObject& thing = element();
  // Stricter than the flag in Settle: a kinematic thing or one frozen in place may have gravity
  // on, but it isn't falling.
  return hands && hands->gravityStatus && !thing.isTrigger && !thing.isKinematic && !thing.isRBPosFrozen;
}

// Notes whether the thing could fall before the change, which the destructor compares with the
// state after it. Changes made in play are left out.
ElementPhysics::Change::Change(ElementPhysics& of, const SentBy& by) : of_(of), fell_(!by.play && of.Falls()) {}

// A fall is play, and isn't saved. But what its makers let fall no more belongs where it lies by then.
ElementPhysics::Change::~Change() {
  of_.Settle();
  auto* pose = of_.node().Get<QueltNetworkTransform>();
  // If a vase has dropped from a table and an author then turns its gravity off, the floor becomes
  // its place. This is skipped while somebody holds it, while something drives it or without
  // authority here.
  if (fell_ && !of_.Falls() && pose && pose->IsDisplaced() && !pose->IsHeld() && !pose->Driven() &&
      pose->HasAuthority())
    pose->MoveTo(Quelt::Editing::EditPose::Of(of_.node()));
}

// ---- what the room says

void ElementPhysics::RPC_Set_Object_Gravity(bool gravity, const SentBy& by) {
  // It needs a name to live until the method returns. A nameless one would end at once and settle
  // the old state.
  const Change change(*this, by);
  if (gravity) {
    // A thing that lets people through or is kinematic can't fall, so both are undone first.
    // Turning gravity off doesn't bring them back.
    RPC_Set_Object_Trigger(false, by);
    RPC_Set_Object_Kinematic(false, by);
  }
  element().Author(by, [&](IQueltRecord& record) { record.gravity = gravity; });
  SetFalls(gravity);
}

void ElementPhysics::RPC_Set_Object_Trigger(bool through, const SentBy& by) {
  const Change change(*this, by);
  element().Author(by, [&](IQueltRecord& record) {
    record.isTrigger = through;
    // Letting people through takes gravity away, but becoming solid again doesn't return it.
    record.gravity &= !through;
  });
  if (through) SetFalls(false);
  // The colliders are only gone through when the value really changes.
  if (std::exchange(element().isTrigger, through) != through) LetThrough(through);
}

void ElementPhysics::RPC_Set_Object_Kinematic(bool kinematic, const SentBy& by) {
  const Change change(*this, by);
  element().Author(by, [&](IQueltRecord& record) { record.kinematic = kinematic; });
  element().isKinematic = kinematic;
}

void ElementPhysics::RPC_Set_Object_Position_Frozen(bool frozen, const SentBy& by) {
  const Change change(*this, by);
  element().Author(by, [&](IQueltRecord& record) { record.frozenPosition = frozen; });
  element().isRBPosFrozen = frozen;
}

void ElementPhysics::RPC_Set_Object_Rotation_Frozen(bool frozen, const SentBy& by) {
  element().Author(by, [&](IQueltRecord& record) { record.frozenRotation = frozen; });
  element().isRBRotFrozen = frozen;
  // Frozen rotation has no part in Falls, so no Change is needed to compare before and after.
  Settle();
}

void ElementPhysics::RPC_Set_Object_Grabbable(bool grabbable, const SentBy& by) {
  // Grabbing by hand and from a distance are switched together. Settle doesn't depend on either,
  // so it isn't called.
  element().Author(by, [&](IQueltRecord& record) { record.grabbable = record.distanceGrabbable = grabbable; });
  if (auto* hold = node().Get<ApiObjectGrabbable>()) hold->isGrabbable = hold->isDistanceGrabbable = grabbable;
}

void ElementPhysics::RPC_Set_Object_Mass(float kilograms, const SentBy& by) {
  // The order of the arguments matters: a comparison with NaN is false, so std::max returns its
  // first argument, Lightest.
  kilograms = std::min(std::max(Lightest, kilograms), Heaviest);  // also of what is no number
  element().Author(by, [&](IQueltRecord& record) { record.mass = kilograms; });
  if (auto* body = node().Below<Body>()) body->SetMass(kilograms);
}

void ElementPhysics::RPC_Set_Object_Colliders(bool boxes, const SentBy& by) {
  // The record keeps the opposite of the argument: boxes on means mesh colliders off.
  element().Author(by, [&](IQueltRecord& record) { record.isMeshCollider = !boxes; });
  element().isBoxCollider = boxes;
  element().ChildRec().Forget();
  Settle();
}
