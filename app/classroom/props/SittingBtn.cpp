/*
 * Offers a seat through a single prompt that moves to the chair nearest to where the person is
 * heading, or to their side once they sit. Every 0.15 seconds OnFrame has Find choose the chair
 * and then sets the prompt's words and place; the prompt itself asks Available whether it may show
 * and calls OnClickBtn when pressed. Apart from the prompt, HearClick looks in each frame for a
 * click on the building's furniture and seats the person directly.
 */
#include "app/classroom/props/SittingBtn.h"

#include "app/activity/seats/QueltSitting.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/people/headset/QueltXRRig.h"
#include "app/people/players/MyFeet.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/IdPicture.h"
#include "app/people/pointing/InteractableFocus.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/people/pointing/ViewAngle.h"
#include "app/space/carrying/QueltFlatGrab.h"
#include "app/space/elements/ElementReach.h"
#include "app/space/surroundings/Surroundings.h"
#include "base/AlongGround.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

using Quelt::Creator::QueltSitting, Quelt::UI::PlayNotice;

void SittingBtn::Boot() { Scenes::Kept().Add("QueltChairPrompts").Add<SittingBtn>(); }

void SittingBtn::OnCreate() {
  Instance = this;
  spot_ = node().AddChild("SeatPromptSpot");
  prompt_ = node().Add<QueltInteractable>([this](QueltInteractable& use) {
    use.distance = 3;
    use.about = QueltInteractable::About::Seat;
    use.height = 0;
    use.anchor = spot_;
    use.highlight = false;  // chairs are parts of the building
    use.target = spot_;
    use.available = {this, &SittingBtn::Available};
    use.targetArea = {this, [this](Bounds& area) {
                        // The person on the seat hides it.
                        const bool empty = chairTransform && !stands_;
                        // The area is a cube of 0.4 m around the chair itself while one may sit
                        // down, and around the prompt's spot otherwise.
                        const Vector3 seat = empty ? chairTransform->position() : spot_->position();
                        area = {seat - One * 0.2f, seat + One * 0.2f};
                      }};
    use.SetPrompt("interact.sit", "chair");
    use.Interacted.Listen(this, &SittingBtn::OnClickBtn);
  });
}

bool SittingBtn::isSitting() const { return QueltSitting::IsSitting(); }

void SittingBtn::OnClickBtn() {
  // Available compares with the same time, so the prompt is gone for as long as presses are
  // ignored. After a press at 10.0 s the next one counts from 11.0 s.
  if (Clock::RealTime() < usableAt_) return;
  usableAt_ = Clock::RealTime() + Locked;
  // Getting up comes first and needs no chair from Find, so it also works on seats that
  // ChairSystem doesn't know.
  if (isSitting())
    QueltSitting::StandUp();
  else if (chairsystem)
    chairsystem->SitDown(chairSystemActivator);
}

// Stools stand before benches on which people work.
bool SittingBtn::MeansChair() const {
  constexpr float Aside = 38;  // degrees
  const QueltXRRig* rig = QueltXRRig::Current.Get();
  if (QueltFlatGrab::Held() || QueltFlatGrab::Offers() || (rig && (rig->Holds(Hand::Left) || rig->Holds(Hand::Right))))
    return false;
  const Node* eye = QueltViewer::Eye();
  // The caller must have made sure that chairTransform is set. Without an eye the chair counts as
  // meant.
  return !eye || ViewAngle::To(*eye, chairTransform->position()) < Aside;
}

void SittingBtn::Available(bool& may) {
  // The order matters: both references are tested before the calls that use them. For a person
  // already on the chair, the view, full hands and CanSit don't count, so they can get up wherever
  // they look.
  may = chairsystem && chairTransform && !EditMode::IsOn() && Clock::RealTime() >= usableAt_ &&
        (stands_ || (!QueltSitting::IsPassing(chairTransform->position()) && MeansChair() &&
                     chairsystem->chairs[static_cast<size_t>(chairSystemActivator)]->CanSit()));
}

// The chair that is nearest to where one is going.
void SittingBtn::Find() {
  const std::optional<Vector3> feet = MyFeet();
  ChairSystem* system = ChairSystem::Here.Get();
  // One's own chair wins, and then no search is made.
  int nearest = system ? system->CurrentChair() : -1;
  if (nearest < 0 && system && feet && !isSitting()) {
    const PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
    // Measuring from a point 0.5 m ahead favours what lies in front. A chair 2.1 m ahead is 1.6 m
    // from that point and within Reach; one 1.3 m behind is 1.8 m from it and isn't.
    const Vector3 from = me ? *feet + me->node().forward() * Ahead : *feet;
    float least = Reach;
    for (int i = 0; i < system->PlaceCount(); ++i) {
      if (system->PlaceKey(i) != i) continue;
      const Vector3 way = system->PlacePoint(i) - from;
      const float away = AlongGround(way).Length();
      // The distance ignores height, so height needs its own limit, or a chair on the floor above
      // would count as near.
      if (away >= least || std::abs(way.y) > 1.2f || system->Taken(i)) continue;
      least = away;
      nearest = i;
    }
  }
  // These three change together: either all speak of the same chair, or they are null, -1 and
  // null. Available and OnClickBtn use the index without testing it.
  chairsystem = nearest >= 0 ? system : nullptr;
  chairSystemActivator = nearest;
  chairTransform = nearest >= 0 ? Ref<Node>(system->chairs[static_cast<size_t>(nearest)]->node()) : nullptr;
}

namespace {
// Where somebody has just clicked, with whatever they point with.
std::optional<Ray> JustClicked() {
  const InteractableFocus& now = InteractableFocus::Now;
  // Only a click of the frame before counts. As HearClick runs in each frame, it takes every click
  // once.
  if (now.clickFrame != Clock::Frame() - 1) return {};
  const QueltXRRig* rig = QueltXRRig::Current.Get();
  const Camera* eye = QueltViewer::Camera();
  if (!rig) return eye ? std::optional(eye->Through(now.downAt)) : std::nullopt;
  for (const Hand side : {Hand::Right, Hand::Left}) {
    const Node* hand = rig->HandOf(side);
    if (hand && Controller::Of(side).trigger > 0.5f) return Ray{hand->position(), hand->forward()};
  }
  return {};
}
}  // namespace

// Pointers pass the furniture of a building.
void SittingBtn::HearClick() {
  const std::optional<Ray> ray = JustClicked();
  const std::optional<Vector3> feet = MyFeet();
  const Surroundings* ground = Surroundings::Here.Get();
  const ChairSystem* system = ChairSystem::Here.Get();
  if (!ray || !feet || !ground || !ground->Plan() || !system || isSitting() || EditMode::IsOn() ||
      QueltWorldClicks::Blocked())
    return;
  const FurnishedSpace::Thing* met = nullptr;
  float least = InteractableFocus::Sight;
  for (const FurnishedSpace::Thing& thing : ground->Plan()->Furniture()) {
    // The ray is turned into the thing's own frame instead of turning the box. A thing of 1 x 1 x
    // 2 m is then tested as the plain box from (-0.5, -0.5, -1) to (0.5, 0.5, 1), whatever its
    // heading.
    const Quaternion back = Quaternion::Around(Up, -thing.heading);
    const float away = EntryInto({thing.size / -2, thing.size / 2},
                                 {back * (ray->origin - thing.center), back * ray->direction.Unit()});
    if (thing.unseen || away < 0 || away >= least) continue;
    met = &thing;
    least = away;
  }
  const Vector3 place = ray->origin + ray->direction.Unit() * least;
  // The nearest thing counts even if it has no seats, so a click on a table doesn't seat anyone on
  // the chair behind it.
  if (!met || met->seats.empty() || !QueltSight::Line(ray->origin, place, &ground->node())) return;
  int meant = -1;
  for (int i = 0; i < system->PlaceCount(); ++i) {
    if (system->PlaceKey(i) == i &&
        (meant < 0 || Distance(system->PlacePoint(i), place) < Distance(system->PlacePoint(meant), place)))
      meant = i;
  }
  if (meant < 0) return;
  // Reach + Ahead is 2.2 m, as far as Find looks straight ahead. Distance is judged before CanSit,
  // so from afar one is told to come closer even if the seat is taken.
  if (FlatDistance(*feet, system->PlacePoint(meant)) > Reach + Ahead + ElementReach::PressSlack)
    return PlayNotice::ShowKey("interact.comeCloser");
  if (!system->chairs[static_cast<size_t>(meant)]->CanSit()) return PlayNotice::ShowKey("seats.try.taken");
  ChairSystem::Here->SitDown(meant);
}

void SittingBtn::OnFrame() {
  // This stays ahead of the time limit below, which would miss most clicks, as each shows for one
  // frame only.
  HearClick();
  constexpr double LookEvery = 0.15;  // seconds
  if (Clock::RealTime() < nextLook_) return;
  nextLook_ = Clock::RealTime() + LookEvery;
  Find();
  if (!chairTransform) return;
  const bool stands = chairsystem->CurrentChair() >= 0;
  if (std::exchange(stands_, stands) != stands) {
    prompt_->SetPrompt(stands ? "interact.stand" : "interact.sit", "chair");
    prompt_->about = stands ? QueltInteractable::About::Oneself : QueltInteractable::About::Seat;
  }
  const Vector3 chair = chairTransform->position();
  if (!stands) {
    const float above = chairsystem->HasFront(chairSystemActivator) ? 0.65f : 0.1f;  // not over the bench
    return spot_->SetPosition(chair + Up * above);
  }
  // For the person on the seat, the button is at their right hand.
  const Node* eye = QueltViewer::Eye();
  // Seen from above, the eye may be right over the chair and give no direction; the chair's own
  // heading is there for that case.
  const Vector3 ahead = HeadingOf(eye ? chair - eye->position() : Vector3{}, HeadingOf(chairTransform->rotation()));
  // With ahead at (0, 0, 1) the cross product is (1, 0, 0), so a chair at (2, 0, 3) puts the
  // button at (2.85, 0.5, 3).
  spot_->SetPosition(chair + Cross(Up, ahead) * 0.85f + Up * 0.5f);
}
