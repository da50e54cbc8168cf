/*
 * Puts the lantern on its post in two ways. PutOn(), which Boot() adds to the PutAway rules, sets
 * it upright on top, and HearTouch() turns a click on the post into letting go of the held
 * lantern. Both need the learner within Reach and find the post by Post(), which searches the
 * furniture anew at each call.
 */
#include "app/classroom/tours/LanternPost.h"

#include "app/classroom/tours/TourIsland.h"
#include "app/classroom/tours/TourLearner.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/people/pointing/IdPicture.h"
#include "app/people/pointing/InteractableFocus.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/carrying/CarryRules.h"
#include "app/space/carrying/QueltFlatGrab.h"
#include "app/space/surroundings/Surroundings.h"

namespace Quelt::Tutorial {

namespace {

constexpr float Reach = 2.2f;  // metres, from where one stands

std::optional<Bounds> Post() {
  const FurnishedSpace* plan = Surroundings::Here ? Surroundings::Here->Plan() : nullptr;
  if (!plan) return {};
  for (const FurnishedSpace::Thing& thing : plan->Furniture()) {
    if (thing.name == "stand") return Bounds{thing.center - thing.size / 2, thing.center + thing.size / 2};
  }
  return {};
}

}  // namespace

void LanternPost::Boot() { CarryRules::PutAway->Add(&PutOn); }

bool LanternPost::PutOn(Node& thing) {
  constexpr float Gap = 0.003f;  // metres
  const RuntimeMadeObject* lantern = TourIsland::Piece("TUT_Lantern");
  if (!lantern || &lantern->node() != &thing || !TourLearner::Near("Stand", Reach)) return false;
  const std::optional<Bounds> post = Post();
  if (!post) return false;
  // Upright first, because the drawn area is measured after the turn. The lantern then moves by
  // the distance from its foot to the top, wherever its own origin lies: a foot at 0.2 and a top
  // at 1.003 raise it by 0.803.
  thing.SetRotation({});
  const Bounds drawn = QueltSight::DrawnArea(&thing);
  const Vector3 foot{drawn.center().x, drawn.min.y, drawn.center().z},
      top{post->center().x, post->max.y + Gap, post->center().z};
  thing.SetPosition(thing.position() + top - foot);
  return true;
}

// A finger or a mouse means a little more than the post: the lantern will stand on it.
void LanternPost::HearTouch() {
  constexpr float Beside = 0.15f, Above = 0.5f;  // metres
  static PerRun<int64_t> heard{-1};
  const InteractableFocus& now = InteractableFocus::Now;
  // Each click counts once, and it is noted even if no lantern is held, so it cannot take effect
  // later.
  if (std::exchange(heard.Get(), now.clickFrame) == now.clickFrame || !TourLearner::LanternHeld()) return;
  const std::optional<Bounds> post = Post();
  const Camera* eye = QueltViewer::Camera();
  if (!post || !eye || !QueltFlatGrab::Held()) return;
  const Bounds area{post->min - One * Beside, post->max + Vector3{Beside, Above, Beside}};
  if (EntryInto(area, eye->Through(now.downAt)) < 0) return;
  if (TourLearner::Near("Stand", Reach))
    QueltFlatGrab::Instance->Drop();
  else
    UI::PlayNotice::ShowKey("interact.comeCloser");
}

}  // namespace Quelt::Tutorial
