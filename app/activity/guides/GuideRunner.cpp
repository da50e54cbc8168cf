/*
 * Brings the player's guides into view, frame by frame. OnFrame lets QueltGuide end what is over,
 * removes what was drawn for guides that are gone, picks who leads, and has Draw bring each active
 * guide up to date. One Drawn per guide keeps its nodes, its last target and its fade between
 * frames; that fade also tells WhoLeads in the next frame whether the guide still counts. Once no
 * guide is left the component rests, until Ensure wakes it.
 */
#include "app/activity/guides/GuideRunner.h"

#include "app/activity/guides/GuideArrow.h"
#include "app/activity/guides/GuideTrail.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/ScreenBusy.h"
#include "app/interface/kit/EditMarks.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/notices/WordsInRoom.h"
#include "app/making/panels/CreatorMarkers.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/players/MyFeet.h"
#include "app/people/pointing/QueltFocusHighlight.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/people/pointing/QueltOutlineShell.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

namespace {

float Wave(double speed, double shift = 0) { return static_cast<float>(std::sin(speed * Clock::RealTime() - shift)); }

}  // namespace

// Both are defined here because the header only declares GuideArrow and GuideTrail, and a
// unique_ptr needs the whole type to destroy what it holds.
GuideRunner::GuideRunner() = default;
GuideRunner::~GuideRunner() = default;

void GuideRunner::Ensure() {
  if (!instance_) instance_ = Scenes::Kept().Add("QueltGuide").Add<GuideRunner>();
  instance_->Wake();
}

// Beacon and outline are nodes in the scene and would outlive their refs, so they are destroyed by
// hand. The fade is left alone: a guide hidden for a while comes back as strong as it was.
void GuideRunner::Drawn::Clear() {
  if (beacon) DestroyNow(*beacon);
  if (outline) DestroyNow(outline->node());
  trail.reset();
  arrow.reset();
}

void GuideRunner::OnFrame() {
  QueltGuide::EndWhatIsOver();
  // Clear has to come before the erasing, as a Drawn that is merely dropped leaves its nodes in
  // the scene.
  std::erase_if(*drawn_, [](const std::unique_ptr<Drawn>& one) {
    if (!one->guide) one->Clear();
    return !one->guide;
  });
  // Draw fills both lists again. With last frame's places still in pointedAt_, each arrow would
  // find its own target taken and vanish.
  QueltInteractable::Wanted->clear();
  pointedAt_->clear();
  // Nobody walks in a film, or while they work at a bench.
  const bool shown = !EditMode::IsOn() && !Quiet::Now() && !UI::WordsInRoom::IsCloseWork() && QueltCreatorNet::Online();
  const std::optional<Vector3> feet = MyFeet();
  const std::string_view leader = WhoLeads();
  bool any = false;
  for (const Ref<GuideHandle>& guide : QueltGuide::Active()) {
    if (!guide) continue;
    any = true;
    auto found = std::ranges::find_if(*drawn_, [&](const auto& one) { return one->guide == guide; });
    if (found == drawn_->end()) {
      drawn_->push_back(std::make_unique<Drawn>());
      drawn_->back()->guide = guide;
      // Found again from the end, since push_back may move the storage and leave the old iterator
      // dangling.
      found = drawn_->end() - 1;
    }
    Draw(**found, shown, feet, guide->key == leader);
  }
  if (!any) Rest();
}

// Later guides overwrite earlier ones, so the newest that is still seen wins. One without a Drawn
// counts as seen, or a new guide could not lead in its first frame. When the newest has faded out,
// the lead falls back to the one before.
std::string_view GuideRunner::WhoLeads() const {
  std::string_view leader;
  for (const Ref<GuideHandle>& guide : QueltGuide::Active()) {  // the newest is the last
    if (!guide || !(guide->Has(QueltGuide::Arrow) || guide->Has(QueltGuide::Line))) continue;
    const auto drawn = std::ranges::find_if(*drawn_, [&](const auto& one) { return one->guide == guide; });
    if (drawn == drawn_->end() || (*drawn)->IsSeen()) leader = guide->key;
  }
  return leader;
}

void GuideRunner::Draw(Drawn& drawn, bool shown, const std::optional<Vector3>& feet, bool leads) {
  const GuideHandle& guide = *drawn.guide;
  // The last shape goes along so that the nearest item doesn't switch between two at a similar
  // distance.
  const auto target = GuideTargets::Resolve(guide.target, drawn.target.Get());
  if (!target) {
    // From zero, so that a target which turns up again fades in.
    drawn.fade = 0;
    return drawn.Clear();
  }
  drawn.target = target->shape;
  // Before the test of shown: the shape stays wanted even while the guide itself is hidden.
  if (target->shape) QueltInteractable::Wanted->emplace_back(*target->shape);
  if (!shown || !feet) return drawn.Clear();

  // A task may ask for a step more than that: its list ends the guide.
  const bool untilDone = guide.key == QueltGuide::Task;
  const float away = GuideTargets::Away(*feet, target->position);
  // At 1.2 metres a script's guide heads for 0 and a task's stays at 1; a target marked as reached
  // fades out either.
  const float goal = target->reached || (away <= Near && !untilDone) ? 0 : 1;
  const float step = Clock::RealDelta() / FadeSeconds;
  // At 60 frames a second a step is about 0.04, so a full fade takes 24 frames. min and max keep
  // it from overshooting the goal.
  drawn.fade = goal > drawn.fade ? std::min(drawn.fade + step, goal) : std::max(drawn.fade - step, goal);
  if (!drawn.IsSeen()) return drawn.Clear();

  const Color colour = guide.colour;
  if (guide.Has(QueltGuide::Beacon)) DrawBeacon(drawn, target->position, away);
  if (guide.Has(QueltGuide::Highlight) && target->shape) DrawOutline(drawn, *target->shape);
  if (!leads) {
    drawn.trail.reset();
    drawn.arrow.reset();
    return;
  }
  // On another floor the arrow follows the way as well: the target itself is somewhere behind the ceiling.
  const bool upstairs = !GuideTargets::OnOneFloor(*feet, target->position);
  // An arrow to another floor needs the trail even without a line, as NextBend below is read from
  // it after Lead.
  if (guide.Has(QueltGuide::Line) || (guide.Has(QueltGuide::Arrow) && upstairs)) {
    if (!drawn.trail) drawn.trail = std::make_unique<GuideTrail>();
    drawn.trail->Lead(*feet, target->position);
    // Who talks or answers stays where they are: half a dot would look out from below the card.
    if (guide.Has(QueltGuide::Line)) drawn.trail->Draw(colour, ScreenBusy::Now() ? 0 : drawn.fade);
  }
  if (!guide.Has(QueltGuide::Arrow)) return;
  const auto isHere = [&](Vector3 place) { return Distance(place, target->position) < 0.1f; };
  if (std::ranges::any_of(*pointedAt_, isHere)) {  // a task and a script may lead to the same thing
    drawn.arrow.reset();
  } else {
    pointedAt_->push_back(target->position);
    if (!drawn.arrow) drawn.arrow = std::make_unique<GuideArrow>(colour);
    // A bend is no thing, so it has no shape; the metres still tell the distance to the target
    // itself.
    const GuideArrow::Aim aim = upstairs ? GuideArrow::Aim{drawn.trail->NextBend(), nullptr, away}
                                         : GuideArrow::Aim{target->position, target->shape, away};
    // Counts this arrow too, hence more than 1. Guides later in the list count with the arrow they
    // had in the last frame.
    drawn.arrow->SayWhere(std::ranges::count_if(*drawn_, [](const auto& one) { return bool(one->arrow); }) > 1,
                          guide.target);
    drawn.arrow->Point(aim, drawn.fade);
  }
}

// A column of light that one sees from afar. Near it, it is low, so that it hides nothing.
void GuideRunner::DrawBeacon(Drawn& drawn, Vector3 place, float away) {
  constexpr float High = 6, Wide = 0.22f, Core = 0.07f, RingSize = 0.7f, RingWide = 0.08f, Raised = 0.02f;  // metres
  constexpr float Grown = 5, Lowest = 0.35f;  // from metres away; its share of the height when near
  const Color colour = drawn.guide->colour;
  if (!drawn.beacon) {
    Node& beacon = Scenes::Active().Add("GuideBeacon");
    beacon.Add<EditExcludeFromBounds>();
    const Color light = UI::QueltPaper::OnCards(UI::ColorRole::SurfaceRaised);  // seen at night, its core by day
    for (const auto& [width, paint] :
         {std::pair(Wide, light.WithAlpha(0.28f)), std::pair(Core, colour.WithAlpha(0.55f))})
      CreatorMarkers::Part(beacon, Mesh::Cylinder(), {0, High / 2, 0}, {}, {width, High / 2, width}, paint);
    drawn.ring = CreatorMarkers::Ring(beacon, RingSize, RingWide, colour);
    drawn.beacon = beacon;
  }
  // At 1.5 metres or nearer this is 0 and the height 0.35; at 3.25 it is 0.5 and 0.675; from 5 on
  // the column has its full height, each times the fade.
  const float grown = std::clamp((away - Near) / (Grown - Near), 0.0f, 1.0f);
  const float height = drawn.fade * (Lowest + (1 - Lowest) * grown), ring = 1 + 0.1f * Wave(2.4);
  drawn.beacon->SetLocalPose(place + Up * Raised, {}, {1, height, 1});
  // The ring hangs under the scaled beacon, so its own height is divided by that scale to keep it
  // from being flattened. The 0.05 caps the factor at 20 while the fade nears zero.
  drawn.ring->SetLocalScale({ring, 1 / std::max(height, 0.05f), ring});
}

void GuideRunner::DrawOutline(Drawn& drawn, Node& shape) {
  // A shell is built from one shape, so another target, such as a nearer item, needs a new one.
  if (!drawn.outline || drawn.outlined != &shape) {
    if (drawn.outline) DestroyNow(drawn.outline->node());
    drawn.outline = QueltOutlineShell::Build(shape, QueltOutlineShell::BelowPrompts);
    drawn.outlined = shape;
  }
  // Between 0.55 and 1, so the outline never pulses away entirely.
  const float pulse = 0.55f + 0.45f * (0.5f + 0.5f * Wave(3));
  drawn.outline->Paint(QueltFocusHighlight::Colour().WithAlpha(pulse * drawn.fade));
}

}  // namespace Quelt::Creator
