/*
 * Tells whether light of the accepted colour reaches a target, lets it glow and counts hits. In
 * each frame BeginFrame clears the touches, the tracer calls Touch for light that arrives, and
 * EndFrame settles the targets. Each device works out touched_, lit_ and the glow for itself, but
 * only the deciding one goes on to Judge, which writes "hits" and "lit" into the object's state.
 * OnLab brings "lit" back into counted_ on all devices and starts the celebration.
 */
#include "app/lab/optics/LabTarget.h"

#include "app/interface/notices/PlayNotice.h"
#include "app/lab/core/LabDeeds.h"
#include "app/lab/core/LabLight.h"
#include "app/lab/core/LabParts.h"
#include "app/lab/core/LabResults.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/players/MyFeet.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/space/effects/ReadyEffects.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Interactables {

namespace {

Json DoReset(LabDeed& deed) {
  // "lit" is reset along with the number. OnLab then lowers counted_, so light that still falls on
  // the target can count again.
  deed.lab().SetStates({{"hits", 0}, {"lit", false}});
  return true;
}

}  // namespace

void LabTarget::Boot() { LabDeeds::Add("target.reset", &DoReset); }

void LabTarget::ResetHits(LabObject& lab) { LabDeeds::Ask(lab, "target.reset"); }

void LabTarget::OnCreate() {
  lab_ = node().Get<LabObject>();
  if (const Node* piece = glow ? nullptr : LabParts::Find(&node(), "_Glow")) glow = piece->Get<Renderer>();
  if (const Node* piece = rim ? nullptr : LabParts::Find(&node(), "_Rim")) rim = piece->Get<Renderer>();
  if (const Node* piece = lamp ? nullptr : LabParts::Find(&node(), "_Lamp")) lamp = piece->Get<Renderer>();
}

void LabTarget::OnLab(LabObject& lab, const LabChange& change) {
  accepts_ = lab.Text("accept");
  hold_ = lab.Number("hold", 0.5f);
  const bool isHit = lab.State("lit") == Json(true), before = std::exchange(*counted_, isHit);
  // Only the step from not hit to hit is celebrated. When everything is delivered at once, "lit"
  // may tell of an old hit, so that stays quiet.
  if (isHit && !before && !change.Everything()) Run(Celebrate());
}

// For all who see it, right there.
Routine LabTarget::Celebrate() {
  constexpr float Lasts = 5, Small = 0.2f, Near = 6, Around = 2.5f, Above = 0.2f;  // seconds; of a room full; metres
  const Ref<Node> cheer(node().AddChild("Cheer"));
  cheer->SetLocalPosition(Up * Above);
  const std::optional<Vector3> me = MyFeet();
  if (me && Distance(*me, node().position()) < Near) UI::PlayNotice::ShowKey("lab.toast.hit", UI::ToastKind::Success);
  QueltInteractable::Rest(node().position(), Around, Lasts);
  if (const ReadyEffects::Effect* confetti = ReadyEffects::Named("Confetti")) {
    Node& fountain = cheer->AddChild("Confetti");
    fountain.SetLocalScale(One * Small);
    confetti->build(fountain);
  }
  co_await Seconds(Lasts);
  // The node may have gone with its target during the wait. From here on just this local reference
  // is used, no member of the target.
  if (cheer) Destroy(*cheer);
}

int LabTarget::Hits() const {
  const Json& hits = lab_ ? lab_->State("hits") : Json();
  return hits.is_number() ? hits.get<int>() : 0;
}

void LabTarget::Readouts(std::vector<Reading>& into) {
  into.push_back(
      {"lab.read.hits", [target = Ref<LabTarget>(this)] { return std::to_string(target ? target->Hits() : 0); }});
}

// ---- light

void LabTarget::BeginFrame() {
  for (LabTarget* target : Present()) target->touched_ = false;
}

void LabTarget::Touch(std::string_view colour) {
  // Light of a wrong colour leaves no trace at all; it doesn't even replace the colour of light
  // that counted.
  if (accepts_ != "any" && accepts_ != colour) return;
  touched_ = true;
  if (*colour_ != colour) colour_ = std::string(colour);
}

void LabTarget::EndFrame() {
  // The list is read anew at each step because Settle can raise Hit and Lost, and a listener might
  // change which targets are present.
  for (size_t i = 0; i < Present().size(); ++i) Present()[i]->Settle();
}

void LabTarget::Settle() {
  lit_ = *touched_;
  Glow(Clock::Delta());
  if (lab_ && Creator::QueltCreatorNet::Decides()) Judge();
}

void LabTarget::Glow(float time) {
  constexpr float Speed = 6;  // of the way, in a second
  // shown_ starts at -1, which means not coloured yet. It counts as 0 for the distance, but the
  // test below lets it through once, so that an unlit target gets its resting colour too.
  const float goal = *touched_ ? 1 : 0, left = goal - std::max(*shown_, 0.0f);
  if (left == 0 && *shown_ >= 0) return;
  // Moves by at most 6 a second and lands exactly on the goal. With frames of 0.02 s a step is
  // 0.12, so from 0 it reaches 0.96 after eight frames and 1 in the ninth.
  shown_ = std::abs(left) <= Speed * time ? goal : std::max(*shown_, 0.0f) + std::copysign(Speed * time, left);
  if (!glow) return;
  if (!*own_) {
    own_ = glow->material() ? glow->material()->Copy() : nullptr;
    glow->SetMaterial(*own_);
    for (Renderer* piece : {rim.Get(), lamp.Get()}) {
      if (piece) piece->SetMaterial(*own_);
    }
  }
  if (!*own_) return;
  constexpr Color Rest{0.12f, 0.3f, 0.12f, 1}, Fading{0.15f, 0.4f, 0.15f, 1};
  // Once the light is gone, it fades through a dim green instead of the light's colour.
  const Color colour = Lerp(Rest, *touched_ ? LabLight::Tint(*colour_) : Fading, *shown_);
  const float bright = *shown_ * 4;
  (*own_)->SetColor(colour);
  (*own_)->SetKeyword("_EMISSION", true);
  (*own_)->Set("_EmissionColor", Color{colour.r * bright, colour.g * bright, colour.b * bright, colour.a * bright});
}

// Whether a hit was counted stands in the room's values: when another device begins to decide, it goes on from there.
void LabTarget::Judge() {
  const SceneMaker* maker = SceneMaker::Instance.Get();
  // Returning before anything is touched keeps a counted hit; otherwise the missing light would
  // clear "lit", and its return would count a second time.
  if (maker && !maker->IsSceneFullyLoaded) return;  // what sends light here may still be on its way
  const double now = Clock::Time();
  if (!*touched_) {
    // One frame without light starts the hold time over. A single laser blinking at rate 2 shines
    // for 0.1 s at a time and so never fills a hold of 0.5 s.
    since_ = -1.0;
    if (!*counted_) return;
    lab_->SetState("lit", false);
    counted_ = false;
    (*Lost)(*this);
    return;
  }
  if (*since_ < 0) since_ = now;
  // While counted_ is set, steady light adds no more hits; the light has to go, or "lit" be reset,
  // before the next one.
  if (*counted_ || now - *since_ < hold_) return;
  const int hits = Hits() + 1;
  // Both values go out in one call, so the number and the mark that it was counted belong to the
  // same change.
  lab_->SetStates({{"hits", hits}, {"lit", true}});
  counted_ = true;
  (*Hit)(*this, *colour_);
  LabResults::RecordForOwner(*lab_, "target", {{"colour", *colour_}, {"hits", hits}});
}

}  // namespace Quelt::Interactables
