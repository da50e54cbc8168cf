/*
 * Replaces the colliders of an element with the shape that its props name, and brings the old ones
 * back when the name is empty. Wear stores the props, Build swaps colliders when the name changes,
 * and Fit gives the sized shapes their measures. The exact shape goes through Precise instead,
 * which cooks beside the main thread. OnLateFrame repairs lost colliders and switches exact ones
 * between their resting and moving forms.
 */
#include "app/space/physics/QueltHull.h"

#include "app/space/elements/NetworkGrabbing.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/EditBounds.h"
#include "app/space/physics/PartColliders.h"
#include "app/space/physics/QueltHullGeometry.h"
#include "app/space/physics/QueltModelColliders.h"
#include "engine/physics/Body.h"
#include "engine/scene/Clock.h"
#include "engine/shapes/MeshShape.h"

void QueltHull::Apply(Node& element, const QueltElementProps& props) {
  auto* hull = element.Get<QueltHull>();
  // Nothing is added for an empty shape, but an existing hull still has to hear of it to undo
  // itself.
  if (!hull && QueltElementProps::ShapeOf(props.hull).empty()) return;
  (hull ? *hull : element.Add<QueltHull>()).Wear(props);
}

bool QueltHull::IsSized(std::string_view shape) {
  return shape == "box" || shape == "sphere" || shape == "capsule" || shape == "ramp";
}

void QueltHull::Wear(const QueltElementProps& props) {
  props_ = props;
  if (std::string shape = QueltElementProps::ShapeOf(props.hull); shape != wearing_) {
    wearing_ = shape;
    Build();
  }
  Fit();
}

// ---- making it

void QueltHull::Build() {
  // Makes any Precise that still waits give up when it resumes. The old colliders are enabled
  // before Aside runs, since that only notes enabled ones.
  ++*generation_;
  Drop();
  for (const Ref<Collider>& own : stood_) {
    if (own) own->SetEnabled(true);
  }
  stood_.clear();
  if (wearing_.empty()) return;
  if (IsExact()) return Precise().Forget();
  Aside();
  if (IsSized(wearing_)) made_.emplace_back(node().Add<Collider>());
  SetThrough();
}

void QueltHull::Drop() {
  for (const Ref<Collider>& one : made_) {
    if (one) DestroyNow(*one);
  }
  made_.clear();
  // Without this, Fit could find the size unchanged and leave a new collider without its shape.
  shaped_.reset();
}

void QueltHull::Aside() {
  for (Collider* own : node().AllBelow<Collider>()) {
    if (!own->enabled() || Owns(*own) || own->node().Get<EditExcludeFromBounds>() ||
        !RuntimeMadeObject::Holds(node(), *own))
      continue;
    // Only what is turned off here is noted, so colliders that were off before stay off later, and
    // a repeated call adds none twice.
    own->SetEnabled(false);
    stood_.emplace_back(own);
  }
}

void QueltHull::Fit() {
  if (made_.empty() || !made_[0] || !IsSized(wearing_)) return;
  Shape next{{props_.hullCx, props_.hullCy, props_.hullCz}, {props_.hullSx, props_.hullSy, props_.hullSz}};
  const bool measures = !preview_ && !props_.HullSized();
  if (preview_) {
    next = *preview_;
  } else if (measures && measured_ && shaped_) {
    next = *shaped_;
  } else if (measures) {
    std::optional<Bounds> rest = EditBounds::TryMeasure(node(), node());
    // With nothing to measure yet, TryShape reports none and the next Fit tries again.
    if (!rest) return shaped_.reset();
    next = {rest->center(), rest->size()};
  }
  measured_ = measures;
  next.size = Max(next.size, One * 0.001f);
  next.rises = RampDir();
  if (shaped_ == next) return;
  shaped_ = next;
  Vector3 size = next.size;
  Collider& shape = *made_[0];
  if (wearing_ == "box") shape.SetBox(next.centre, size);
  // A size of 1, 2, 0.5 gives a ball of radius 1, or a capsule of radius 0.5 and height 2.
  if (wearing_ == "sphere") shape.SetBall(next.centre, std::max({size.x, size.y, size.z}) / 2);
  if (wearing_ == "capsule") shape.SetCapsule(next.centre, std::max(size.x, size.z) / 2, size.y);
  if (wearing_ == "ramp") shape.SetMesh(QueltHullGeometry::Wedge(next.centre, size, next.rises), true);
}

// The parts as they are while it rests, a hull around each while it moves. Until they are ready, what was there stays.
Task<> QueltHull::Precise() {
  const int generation = ++*generation_;
  std::vector<Ref<Renderer>> parts;
  int triangles = 0;
  for (Renderer* part : PartColliders::Of(node())) {
    parts.emplace_back(part);
    triangles += part->mesh()->TriangleCount();
  }
  const bool moves = Moves();
  const auto form = moves || triangles > HollowLimit ? PartColliders::Form::Hull : PartColliders::Form::Hollow;
  ++*building_;
  co_await PartColliders::Cook(parts, form);
  --*building_;
  // Of several runs only the latest may go on; the count above goes down either way.
  if (Ended() || generation != *generation_) co_return;
  Drop();
  Aside();
  // The state from before the wait, which the form was chosen by. If it has changed since,
  // OnLateFrame sees the difference and builds again.
  madeToMove_ = moves;
  freed_ = false;
  for (const Ref<Renderer>& part : parts) {
    if (Collider* made = part ? PartColliders::Add(*part, form, false) : nullptr) made_.emplace_back(made);
  }
  SetThrough();
}

void QueltHull::SetThrough() {
  auto* element = node().Get<RuntimeMadeObject>();
  for (const Ref<Collider>& one : made_) {
    // Hollow ones are left alone. Being a trigger counts as moving in Moves, so an exact shape
    // gets hulls for that.
    if (one && one->kind() != Collider::Kind::Hollow) one->SetTrigger(element && element->isTrigger);
  }
}

// ---- while it is worn

bool QueltHull::Owns(const Collider& collider) const {
  return std::ranges::any_of(made_, [&](const Ref<Collider>& one) { return one == &collider; });
}

bool QueltHull::TryShape(Vector3& centre, Vector3& size) const {
  if (!shaped_ || made_.empty() || !made_[0]) return false;
  centre = shaped_->centre;
  size = shaped_->size;
  return true;
}

void QueltHull::Preview(Vector3 centre, Vector3 size) {
  preview_ = {centre, size};
  Fit();
}

void QueltHull::EndPreview() {
  preview_.reset();
  Fit();
}

void QueltHull::Reassert() {
  if (wearing_.empty()) return;
  if (IsExact()) return Precise().Forget();
  Aside();
  measured_ = false;
  Fit();
  SetThrough();
}

bool QueltHull::Moves() const {
  auto* element = node().Get<RuntimeMadeObject>();
  auto* hands = node().Get<NetworkGrabbing>();
  auto* body = node().Above<Body>();
  return (element && element->isTrigger) || (hands && hands->gravityStatus) || (body && !body->kinematic());
}

void QueltHull::BeforeFree(Node& element) {
  QueltModelColliders::BeforeFree(element);
  auto* hull = element.Get<QueltHull>();
  if (!hull) return;
  hull->freed_ = true;
  // Takes effect at once, while hulls need time to cook. The hollow ones come back if the thing
  // soon rests, or are replaced by Precise.
  hull->EnableHollow(false);
}

void QueltHull::EnableHollow(bool enabled) {
  for (const Ref<Collider>& one : made_) {
    if (one && one->kind() == Collider::Kind::Hollow) one->SetEnabled(enabled);
  }
}

void QueltHull::OnLateFrame() {
  if (wearing_.empty()) return;
  const double now = Clock::RealTime();
  // An empty reference means that a collider was destroyed elsewhere. The time limit keeps this
  // from rebuilding in every frame.
  if (std::ranges::any_of(made_, [](const Ref<Collider>& one) { return !one; }) && now >= nextRebuild_) {
    nextRebuild_ = now + RebuildsAfter;
    Build();
    Fit();
  }
  if (!IsExact()) return;
  if (bool moves = Moves(); moves != moved_) {
    moved_ = moves;
    movedSince_ = now;
  }
  if (moved_ && !madeToMove_)
    BeforeFree(node());
  else if (!moved_ && std::exchange(freed_, false))
    EnableHollow(true);  // it moved for a moment only
  // Waits until the state has held for 0.75 seconds and no cooking is under way. A thing that
  // moves from 10.0 to 10.5 keeps its hollow colliders; one still moving after 10.75 gets hulls.
  if (moved_ != madeToMove_ && !made_.empty() && now - movedSince_ > ChangesAfter && *building_ == 0)
    Precise().Forget();
}
