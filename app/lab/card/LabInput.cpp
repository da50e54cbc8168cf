#include "app/lab/card/LabInput.h"

#include "app/interface/focus/EditMode.h"
#include "app/lab/card/LabCard.h"
#include "app/lab/core/LabEvents.h"
#include "app/lab/core/LabParts.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/people/pointing/QueltWorldPrompt.h"
#include "app/space/carrying/QueltFlatGrab.h"
#include "app/space/nodes/ApiObjectGrabbable.h"
#include "app/space/nodes/UseWords.h"
#include "engine/input/Mouse.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/scene/Clock.h"

namespace Quelt::Interactables {

namespace {
constexpr float Near = 1.6f, Above = 0.06f;  // metres
constexpr double MeasuredFor = 5;            // seconds

// Prompts grow with the distance. So much higher, one's lower edge doesn't lie over the thing.
float HalfAPrompt(Vector3 at) {
  constexpr float HeightOfWidth = 0.24f;
  const Node* eye = QueltViewer::Eye();
  return eye ? QueltWorldPrompt::WidthAt(Distance(at, eye->position())) * HeightOfWidth / 2 : 0;
}
}  // namespace

void LabInput::OnStart() {
  const auto* lab = node().Get<LabObject>();
  if (!lab || lab->kind == "bench" || lab->kind == "whiteboard") return;  // they are used in their own ways
  const KindDef* kind = lab->Def();
  const auto changes = [](const ParamDef& param) { return param.live; };
  onlyStands_ = kind && kind->actions.empty() && std::ranges::none_of(kind->parameters, changes);
  if (lab->kind != "station") {
    spot_ = node().AddChild("LabPromptSpot");
    prompt_ = node().Add<QueltInteractable>([&](QueltInteractable& made) {
      made.promptKey = "lab.prompt.use";
      made.icon = kind ? kind->icon : "science";
      made.comesLast = onlyStands_;  // among mirrors, nobody means the obstacle
      made.distance = Near;
      made.anchor = spot_;
      made.height = 0;
      made.targetArea = {this, &LabInput::Area};
      made.available = {this, &LabInput::Available};
      made.Interacted.Listen(this, &LabInput::Use);
    });
  }
  click_ = WorldPointerListener::Acquire(node());
  click_->Clicked.Listen(this, &LabInput::Use);
  ++click_->OwnPrompts;
}

void LabInput::OnDestroy() {
  if (prompt_) Destroy(*prompt_);
  if (spot_) Destroy(*spot_);
  if (!click_) return;
  click_->Clicked.Stop(this);
  --click_->OwnPrompts;
  click_->Release();
}

void LabInput::Area(Bounds& area) {
  Measured& last = *measured_;
  const Vector3 at = node().position();
  const Quaternion turn = node().rotation();
  const bool moved = (at - last.at).LengthSquared() >= 1e-10f || std::abs(Dot(turn, last.turn)) <= 0.999999f;
  if (moved || Clock::RealTime() >= last.until)
    last = {LabParts::BoundsOf(node()), at, turn, Clock::RealTime() + MeasuredFor};
  area = last.area;
}

// While something can be taken, the key is for that, and no label of another thing lies over it. A click still opens
// the card of each thing, and so does the key where one points at what can't be taken.
bool LabInput::GivesWay() const {
  if (!QueltFlatGrab::Offers()) return false;
  const auto* hold = node().Get<ApiObjectGrabbable>();
  if (hold && hold->MayCarry()) return true;
  const Node* label = prompt_->IsShowing() ? prompt_->PromptTransform() : nullptr;
  const Hit hit = label ? Hits::First(Mouse::Pointer()) : Hit();
  return !QueltInteractable::PointedAt(node()) && !(hit && hit.node->IsBelow(*label));
}

void LabInput::Available(bool& may) {
  may = !EditMode::IsOn() && !QueltWorldClicks::Blocked() && !LabCard::Showing() && !GivesWay() &&
        !(*idle)(*node().Get<LabObject>());
  if (!may) return;
  Bounds area;
  Area(area);
  const Vector3 top{area.center().x, area.max.y + Above, area.center().z};
  spot_->SetPosition(top + Up * HalfAPrompt(top));
  Say();
}

// Who set it up may have called it something else, and a bottle is called by what it holds.
void LabInput::Say() {
  constexpr double Every = 0.5;  // seconds
  if (Clock::RealTime() < *nextSay_) return;
  *nextSay_ = Clock::RealTime() + Every;
  const auto& lab = *node().Get<LabObject>();
  const std::array<std::string_view, 1> kind{lab.kind};
  prompt_->SetPrompt("lab.prompt.use", prompt_->icon, {UseWords::Of(lab.Shown(), kind)});
}

void LabInput::Use() {
  auto* lab = node().Get<LabObject>();
  if (!lab || EditMode::IsOn() || (*taken)(*lab)) return;
  LabCard::Open(*lab);
  if (onlyStands_) (*LabEvents::Used)(*lab);
}

}  // namespace Quelt::Interactables
