/*
 * Takes a bench thing from resting to held and back, and counts over all things how many are held.
 * Grab notes where the thing stood; Release picks a resting pose through FindRest and sets it as
 * the goal of a glide, which OnFrame carries out bit by bit. While a headset's hand holds the
 * thing, OnFrame only listens for the button.
 */
#include "app/worlds/practical/SDK_ObjectControl.h"

#include "app/people/moving/QueltInput.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Clock.h"

bool SDK_ObjectControl::MayTake() {
  bool may = ActiveAndEnabled() && !locked;
  // Gets the answer by reference and can change it either way.
  allowed(may);
  return may;
}

void SDK_ObjectControl::Grab(Hand hand) {
  // Passing from one hand to the other skips this, so the thing counts once and keeps its first
  // pose. Goal makes one caught in mid-glide remember the place it was heading for.
  if (by_ == None) {
    before_ = {Goal(), node().rotation()};
    ++*held_;
  }
  glide_.reset();
  by_ = hand;
  Wake();
  onGrabObject(node(), hand);
}

void SDK_ObjectControl::Release() {
  if (by_ == None) return;
  const Hand last = std::exchange(by_, None);
  --*held_;
  const Pose rest = FindRest();
  Glide(rest.place, rest.turn);
  onReleaseObject(node(), last);
}

void SDK_ObjectControl::ReleaseBack() {
  Release();
  // Replaces the glide that Release has just chosen.
  if (before_) Glide(before_->place, before_->turn);
}

// A thing that would fall to the ground goes back to where it was taken from.
SDK_ObjectControl::Pose SDK_ObjectControl::FindRest() const {
  constexpr float Near = 0.13f, Falls = 0.6f;  // metres
  const Node* bench = node().parent();
  if (const BenchPlace* place = bench ? BenchPlace::Nearest(*bench, fits, node(), Near) : nullptr)
    return {place->node().position(), place->node().rotation()};
  Physics::Hit hits[16];
  const size_t count = Physics::CastAll({node().position() + Up * 0.1f, -Up}, hits, Falls,
                                        {Physics::Filter::All, Physics::Filter::Pass});
  const Physics::Hit* below = nullptr;
  for (const Physics::Hit& hit : std::span(hits, count)) {
    // Its own colliders are left out, or it would come to rest on itself.
    if (!hit.collider->node().IsBelow(node()) && (!below || hit.distance < below->distance)) below = &hit;
  }
  // A normal above 0.7 means a slope of up to about 45 degrees.
  const bool stands = below && below->normal.y > 0.7f && fits == BenchPlace::Tubes;
  if (!stands && before_) return *before_;
  const Vector3 ahead = node().forward();
  // Only the heading is kept, so it ends upright: facing along x gives 90 degrees.
  return {below ? below->point : node().position(), Quaternion::Around(Up, std::atan2(ahead.x, ahead.z) * ToDegrees)};
}

void SDK_ObjectControl::Glide(Vector3 place, Quaternion turn) {
  glide_ = {place, turn};
  Wake();
}

void SDK_ObjectControl::OnFrame() {
  constexpr float Rate = 12, There = 0.0005f;
  if (by_ == LeftHand || by_ == RightHand) {
    const QueltHand side = by_ == LeftHand ? QueltHand::Left : QueltHand::Right;
    if (QueltInput::ControllerPressed(side, QueltControllerButton::Primary)) Used();
    return;
  }
  if (!glide_) return Rest();
  // The share follows the frame time, so the glide takes equally long at any frame rate. A frame
  // of 1/60 second covers about 0.18 of what is left.
  const float share = 1 - std::exp(-Rate * Clock::Delta());
  // A share of the rest never quite gets there; the jump at the end lets OnFrame rest.
  const bool arrives = Distance(node().position(), glide_->place) < There;
  node().SetPosition(arrives ? glide_->place : Lerp(node().position(), glide_->place, share));
  node().SetRotation(arrives ? glide_->turn : Slerp(node().rotation(), glide_->turn, share));
  if (arrives) glide_.reset();
}

void SDK_ObjectControl::OnDisable() {
  if (by_ == None) return;
  HandHeld::Release(node());
  Release();
}
