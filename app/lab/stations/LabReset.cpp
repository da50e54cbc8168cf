#include "app/lab/stations/LabReset.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/blocks/language/SceneTargets.h"
#include "app/interface/focus/EditMode.h"
#include "app/lab/core/LabClaims.h"
#include "app/lab/core/LabDeeds.h"
#include "app/lab/stations/LabStation.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/space/carrying/HeadsetGrab.h"
#include "app/space/carrying/QueltFlatGrab.h"

namespace Quelt::Interactables {

namespace {

constexpr const char* Name = "lab.reset";

Json Reset(LabDeed& deed) {
  for (LabObject* thing : deed.things) thing->ResetToSetup();
  return true;
}

bool MayResetAll(const LabDeed& deed) {
  return std::ranges::all_of(deed.things, [&](const LabObject* thing) { return LabReset::MayReset(*thing, deed.by); });
}

}  // namespace

bool LabReset::MayReset(const LabObject& lab, LabObject::Player player) {
  using Creator::QueltPlayers;
  if (QueltPlayers::HostsHere(player)) return true;
  if (!player && EditMode::IsOn()) return true;
  const auto lets = [player](const LabObject* station) {
    return station && station->Bool("selfReset") && LabClaims::MayUse(*station, player);
  };
  if (lets(lab.kind == LabStation::KindId ? &lab : lab.Station.Get())) return true;
  return std::ranges::any_of(LabStation::Present(),
                             [&](const LabStation* one) { return one->IsHomeOf(lab) && lets(&one->Lab()); });
}

void LabReset::Ask(const std::vector<LabObject*>& things, Action<> done) {
  LabDeeds::Ask(things, Name, {}, [done](const Json& answer) {
    if (!answer.is_null()) done();
  });
}

namespace {

Task<> GoHome(Ref<Node> thing) {
  const bool ours = co_await SceneTargets::TakeOwnership(thing, {});
  if (ours && thing) thing->Get<QueltNetworkTransform>()->GoHome();
}

}  // namespace

void LabReset::BringHome(const std::vector<Ref<LabObject>>& things) {
  for (const Ref<LabObject>& thing : things) {
    if (!thing) continue;
    Node& node = thing->node();
    if (QueltFlatGrab::Held() == &node) QueltFlatGrab::Instance->Drop();
    HeadsetGrab::Release(node);
    const auto* pose = node.Get<QueltNetworkTransform>();
    if (pose && pose->IsDisplaced() && !pose->IsHeld()) GoHome(Ref(node)).Forget();
  }
}

void LabReset::Boot() { LabDeeds::Add(Name, &Reset, {.may = &MayResetAll}); }

}  // namespace Quelt::Interactables
