/*
 * Each look compares where the player's feet are now with where they were at the look before, and
 * sends the player out of a zone that is closed to them. Return moves a headset rig at once;
 * without one it starts a glide that OnFrame carries out, and Look rests until that is over. The
 * same test of what is closed is given to Passage, so a way into such a zone can be barred
 * beforehand.
 */
#include "app/activity/zones/ZoneKeepOut.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/zones/GateState.h"
#include "app/activity/zones/QueltZoneEffects.h"
#include "app/activity/zones/QueltZoneHud.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/focus/EditMode.h"
#include "app/people/headset/QueltXRRig.h"
#include "app/people/moving/FreeFloor.h"
#include "app/people/moving/Passage.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/MyFeet.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

bool ZoneKeepOut::Allowed(const QueltZone& zone) {
  const KeepOutEffect& rule = zone.block().effects.keepOut;
  // Any value of admins but Same lets hosts through a shut gate.
  return GateState::IsOpenFor(zone.Id(), nullptr, rule.starts == KeepOutEffect::Open) ||
         (rule.admins != KeepOutEffect::Same && QueltPlayers::HostsHere());
}

bool ZoneKeepOut::Closed(const QueltZone& zone) {
  return ZoneState::EffectOn(&zone, ZoneState::KeepOut) && !Allowed(zone);
}

// People who are inside already may leave.
bool ZoneKeepOut::Bars(Vector3 from, Vector3 to) {
  return std::ranges::any_of(QueltZone::Present(), [&](const QueltZone* zone) {
    return ZoneState::EffectOn(zone, ZoneState::KeepOut) && !zone->Contains(from) && zone->Crossed(from, to) &&
           Closed(*zone);
  });
}

const QueltZone* ZoneKeepOut::ClosedAt(Vector3 place) {
  const auto& all = QueltZone::Present();
  const auto found = std::ranges::find_if(all, [&](const QueltZone* zone) {
    return ZoneState::EffectOn(zone, ZoneState::KeepOut) && zone->Contains(place) && Closed(*zone);
  });
  return found == all.end() ? nullptr : *found;
}

void ZoneKeepOut::OnCreate() {
  Passage::BeforeMove->Listen(this, &ZoneKeepOut::ForgetWay);
  Passage::Barred->Add(&ZoneKeepOut::Bars);
}

void ZoneKeepOut::Look() {
  // The glide itself may lead through the closed zone, and looking now would start another return.
  if (glide_) return;
  const bool paused = EditMode::IsOn() || *UI::QueltLoadingCover::IsShowing;
  const std::optional<Vector3> now = paused ? std::nullopt : MyFeet();
  // A pause empties feet_, so a move made meanwhile isn't taken for a run through a zone.
  const std::optional<Vector3> before = std::exchange(feet_, now);
  if (!now) return void(allowed_ = std::nullopt);
  for (QueltZone* zone : QueltZone::Present()) {
    if (!ZoneState::EffectOn(zone, ZoneState::KeepOut)) continue;
    // Catches a zone so thin that both looks fall outside it, one on either side.
    const bool ranThrough = before && *before != *now && !zone->Contains(*before) && zone->Crossed(*before, *now);
    if ((!ranThrough && !zone->Contains(*now)) || !Closed(*zone)) continue;
    std::optional<Vector3> back = allowed_;
    // The last allowed place may have been closed since, so it is tested again before use.
    if (!back || ClosedAt(*back)) back = FreeFloor::Near(*now, [](Vector3 place) { return !ClosedAt(place); });
    return Return(*zone, *now, back.value_or(zone->NearestOutside(*now, 0.45f)));
  }
  allowed_ = now;
}

void ZoneKeepOut::Return(QueltZone& zone, Vector3 from, Vector3 to) {
  const double now = Clock::RealTime();
  if (now - saidAt_ >= MessageEvery) {
    saidAt_ = now;
    QueltZoneHud::Blocked(zone.Name(), zone.block().effects.keepOut.message.Get());
  }
  (*QueltZoneEffects::KeptOut)(zone);
  if (QueltXRRig* rig = QueltXRRig::Current.Get()) return rig->TeleportTo(to, rig->Yaw());
  (*Passage::BeforeMove)();  // who sits there gets up
  if (PlayerMovement::Instance()) {
    const Vector3 body = PlayerMovement::Instance()->node().position();
    // The body moves by the same offset as the feet: from x 2 to x 5 adds 3, wherever its own
    // origin is.
    glide_ = {body, body + to - from, now};
  }
}

void ZoneKeepOut::OnFrame() {
  if (!glide_) return;
  PlayerMovement* body = PlayerMovement::Instance();
  const double share = (Clock::RealTime() - glide_->since) / Glide;
  if (body) body->PlaceAt(Lerp(glide_->from, glide_->to, SmoothStep(0, 1, static_cast<float>(share))));
  if (body && share < 1) return;
  glide_ = std::nullopt;
  // Starts from the new place, or the glide would count as a walk.
  feet_ = MyFeet();
}

}  // namespace Quelt::Creator
