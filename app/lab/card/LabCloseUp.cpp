#include "app/lab/card/LabCloseUp.h"

#include "app/interface/focus/EditMode.h"
#include "app/interface/notices/MeantInRoom.h"
#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/lab/card/LabCard.h"
#include "app/lab/card/LabInput.h"
#include "app/lab/core/LabEdit.h"
#include "app/lab/core/LabObject.h"
#include "app/lab/core/LabParts.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/people/pointing/ViewAngle.h"
#include "engine/scene/Scene.h"

namespace Quelt::Interactables {

namespace {

// The camera, and how it stood before.
struct Before {
  Ref<CameraOrbit> orbit;
  Ref<Node> focus, target;
  Ref<QueltZoomCameraMode> zoom;
  float distance = 0, pitch = 0, yaw = 0, height = 0, overHead = 0, aside = 0;
  bool active = false;
  Vector3 middle = {};  // of what one looks at
  float closeness = 0;  // how far away it is
};
PerRun<Before> before;

// The card of a phone lies over the lower part of the screen: the object stands between it and the bars.
void StandAboveCard() {
  constexpr float UnderIt = 0.5f;  // of the distance, where all of the screen were covered
  const Before& state = before;
  if (state.active && state.focus)
    state.focus->SetPosition(state.middle - Up * (UnderIt * LabCard::ShareBelow() * state.closeness));
}

CameraOrbit* OrbitOf(const CameraManager* views) {
  CameraOrbit* orbit = views && !views->isFps && !views->orbits.empty() ? views->orbits[0].Get() : nullptr;
  return orbit && orbit->ActiveAndEnabled() ? orbit : nullptr;
}

// Past one's own shoulder, unless one stands in it.
void TurnTowards(CameraOrbit& orbit, Vector3 place) {
  constexpr float Aside = 30, AtOnce = 0.1f;
  const PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
  const Vector3 way = me ? place - me->node().position() : Vector3{};
  if (std::hypot(way.x, way.z) > AtOnce) orbit.xDeg = std::atan2(way.x, way.z) * ToDegrees + Aside;
}

void Look(const Bounds& area, float distance) {
  CameraManager* views = CameraManager::Instance.Get();
  CameraOrbit* orbit = OrbitOf(views);
  if (!orbit || DeviceManager::IsHeadset() || EditMode::IsOn() || LabEdit::Owner()) return;

  Before& state = before;
  if (!state.active) {
    state = {.orbit = *orbit,
             .focus = state.focus,
             .target = orbit->target,
             .zoom = Ref<QueltZoomCameraMode>(views->node().Get<QueltZoomCameraMode>()),
             .distance = orbit->DesiredDistance(),
             .pitch = orbit->yDeg,
             .yaw = orbit->xDeg,
             .height = orbit->targetHeight,
             .overHead = orbit->overHead,
             .aside = orbit->aside,
             .active = true};
    TurnTowards(*orbit, area.center());
  }
  if (!state.focus) state.focus = Scenes::Active().Add("QueltLabCloseUp");
  if (state.zoom) state.zoom->SetEnabled(false);
  views->Set3RDCameraTarget(state.focus.Get());
  orbit->targetHeight = orbit->overHead = orbit->aside = 0;  // nobody's head is to be looked past
  orbit->SetDesiredDistance(distance);
  state.middle = area.center();
  state.closeness = distance;
  StandAboveCard();
  orbit->yDeg = LabCloseUp::Pitch;
}

float LargestSide(const Bounds& area) {
  const Vector3 size = area.size();
  return std::max({size.x, size.y, size.z});
}

bool IsOptic(const LabObject& lab) { return lab.Def() && lab.Def()->sub == "optics"; }

// Whoever turns a mirror wants to see where the light comes from and where it goes.
std::vector<Bounds> Experiment(const LabObject& lab) {
  constexpr float Together = 1.3f;  // metres
  std::vector<Bounds> things{LabParts::BoundsOf(lab.node())};
  if (!IsOptic(lab)) return things;
  for (const LabObject* other : LabObject::Present()) {
    if (other != &lab && IsOptic(*other) && other->Station == lab.Station &&
        Distance(other->node().position(), lab.node().position()) < Together)
      things.push_back(LabParts::BoundsOf(other->node()));
  }
  return things;
}

// Several things need more room than one. The nearest of them would still be cut at the lower edge: the view moves back
// along the bench until it has as much room below them as between the farthest and the bars above.
void ShowWhole(std::span<const Bounds> things) {
  constexpr float Bars = 0.07f;  // how far the middle lies lower for them, at a metre
  Before& state = before;
  if (!state.active || things.size() < 2) return;
  constexpr float BesideCard = 1.25f;  // times further away: there is less room
  state.closeness *= state.orbit->Further() * (LabCard::ShareBeside() > 0 ? BesideCard : 1);
  state.orbit->SetDesiredDistance(state.closeness);
  const Quaternion turn = Quaternion::Euler({state.orbit->yDeg, state.orbit->xDeg, 0});
  const Vector3 ahead = turn * Forward, up = turn * Up, along = Vector3{ahead.x, 0, ahead.z}.Unit();
  for (int step = 0; step < 4; ++step) {  // each comes closer to it
    const Vector3 eye = state.middle - ahead * state.closeness;
    float lowest = 1, highest = -1;
    for (const Bounds& thing : things) {
      for (int corner = 0; corner < 8; ++corner) {
        const Vector3 way = Vector3{(corner & 1 ? thing.max : thing.min).x, (corner & 2 ? thing.max : thing.min).y,
                                    (corner & 4 ? thing.max : thing.min).z} -
                            eye;
        const float high = Dot(way, up) / std::max(Dot(way, ahead), 0.1f);
        lowest = std::min(lowest, high);
        highest = std::max(highest, high);
      }
    }
    state.middle += along * (((lowest + highest) / 2 + Bars) * state.closeness / Dot(up, along));
  }
  StandAboveCard();
}

// The card of a tablet covers much of its width: all of them stand between the buttons at the left and the card.
void ShowBesideCard(std::span<const Bounds> things) {
  constexpr float Buttons = 0.15f;  // of the screen's width
  Before& state = before;
  const float card = LabCard::ShareBeside();
  const Camera* camera = QueltViewer::Camera();
  if (!state.active || things.size() < 2 || card <= 0 || !camera) return;
  const Quaternion turn = Quaternion::Euler({state.orbit->yDeg, state.orbit->xDeg, 0});
  const Vector3 ahead = turn * Forward, aside = turn * Right, eye = state.middle - ahead * state.closeness;
  float left = INFINITY, right = -INFINITY;
  for (const Bounds& thing : things) {
    const Vector3 way = thing.center() - eye;
    const float at = Dot(way, aside) / std::max(Dot(way, ahead), 0.1f);
    left = std::min(left, at);
    right = std::max(right, at);
  }
  const auto steep = [](float degrees) { return std::tan(degrees / 2 * ToRadians); };
  const float lens = state.orbit->lens > 0 ? state.orbit->lens : camera->fieldOfView,  // once the view has come there
      half = steep(lens) / (steep(camera->fieldOfView) * camera->ProjectionMatrix()(0, 0));
  const float free = (Buttons - card) * half;  // the middle of what is free
  state.middle += aside * (((left + right) / 2 - free) * state.closeness);
  StandAboveCard();
}

// Where on the screen the things of a bench are.
void AddWork(std::vector<Rect>& work) {
  constexpr float Reach = 2.5f;  // metres
  const Camera* camera = QueltViewer::Camera();
  for (const LabObject* lab : LabObject::Present()) {
    auto* input = lab->node().Get<LabInput>();
    const bool isThing = lab->kind != "bench" && lab->kind != "station";
    if (!camera || !input || !isThing || Distance(lab->node().position(), camera->node().position()) > Reach) continue;
    Bounds area;
    input->Area(area);
    const Rect seen = QueltSight::OnScreen(*camera, area);
    if (seen.width > 0 && seen.height > 0) work.push_back(seen);
  }
}

// Also without a card: whoever stands at a bench, and looks down at it with their own eyes.
bool LooksClosely() {
  constexpr float Close = 1.6f, Middle = 30;  // metres, and degrees from the middle of the picture
  constexpr double Still = 0.4;               // seconds; others pass by
  if (LabCloseUp::Active()) return true;
  const Node* eye = DeviceManager::IsHeadset() ? nullptr : QueltViewer::Eye();
  return eye && UI::WordsInRoom::StandsFor() > Still &&
         std::ranges::any_of(LabObject::Present(), [&](const LabObject* lab) {
           const Vector3 place = lab->node().position();
           return Distance(place, eye->position()) < Close && ViewAngle::To(*eye, place) < Middle;
         });
}

}  // namespace

bool LabCloseUp::Active() { return before->active; }

void LabCloseUp::Begin(LabObject& lab) {
  constexpr float Sizes = 4;  // as far away as four times its largest side
  const std::vector<Bounds> things = Experiment(lab);
  Bounds area;
  for (const Bounds& thing : things) area.Add(thing);
  Look(area, std::clamp(Sizes * LargestSide(area), Nearest, Farthest));
  ShowWhole(things);
  ShowBesideCard(things);
}

void LabCloseUp::Around(const std::vector<LabObject*>& things) {
  constexpr float Sizes = 2;
  Bounds area;
  for (const LabObject* thing : things) area.Add(LabParts::BoundsOf(thing->node()));
  Look(area, std::clamp(Sizes * LargestSide(area), Nearest, Farthest));
}

void LabCloseUp::OnDrops(LabObject& lab) {
  constexpr float Sizes = 3.5f, AsNearAsOneGets = 0.3f;
  const Bounds area = LabParts::BoundsOf(lab.node());
  Look(area, std::clamp(Sizes * LargestSide(area), AsNearAsOneGets, Nearest));
}

void LabCloseUp::End() {
  Before& state = before;
  if (!std::exchange(state.active, false) || !state.orbit) return;
  if (CameraManager* views = CameraManager::Instance.Get()) {
    if (state.target)
      views->Set3RDCameraTarget(state.target.Get());
    else
      views->resetCameras();
  }
  state.orbit->targetHeight = state.height;
  state.orbit->overHead = state.overHead;
  state.orbit->aside = state.aside;
  state.orbit->SetDesiredDistance(state.distance);
  state.orbit->yDeg = state.pitch;
  state.orbit->xDeg = state.yaw;
  if (state.zoom) state.zoom->SetEnabled(true);
  state.orbit = nullptr;
}

void LabCloseUp::Boot() {
  UI::MeantInRoom::Asked->Listen(Action<UI::MeantInRoom&>([](UI::MeantInRoom& meant) {
    if (!LooksClosely()) return;
    meant.isCloseWork = true;
    AddWork(meant.work);
  }));
  LabCard::Opened->Listen(&LabCloseUp::Begin);
  LabCard::Fitted->Listen(&StandAboveCard);
  LabCard::Closed->Listen([] {
    if (!(*stays)()) End();
  });
}

}  // namespace Quelt::Interactables
