#include "app/lab/card/LabInput.h"

#include "app/interface/focus/EditMode.h"
#include "app/lab/card/LabCard.h"
#include "app/lab/core/LabParts.h"
#include "engine/scene/Clock.h"

namespace Quelt::Interactables {

namespace {
constexpr float Near = 1.6f, Above = 0.06f;  // metres
constexpr double MeasuredFor = 5;            // seconds
}  // namespace

void LabInput::OnStart() {
  const auto* lab = node().Get<LabObject>();
  if (!lab || lab->kind == "bench" || lab->kind == "whiteboard") return;  // they are used in their own ways
  if (lab->kind != "station") {
    spot_ = node().AddChild("LabPromptSpot");
    prompt_ = node().Add<QueltInteractable>([&](QueltInteractable& made) {
      made.promptKey = "lab.prompt.use";
      made.icon = lab->Def() ? lab->Def()->icon : "science";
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

void LabInput::Available(bool& may) {
  may = !EditMode::IsOn() && !QueltWorldClicks::Blocked() && !LabCard::Showing();
  if (!may) return;
  Bounds area;
  Area(area);
  spot_->SetPosition({area.center().x, area.max.y + Above, area.center().z});
}

void LabInput::Use() {
  auto* lab = node().Get<LabObject>();
  if (!lab || EditMode::IsOn() || (*taken)(*lab)) return;
  LabCard::Open(*lab);
}

}  // namespace Quelt::Interactables
