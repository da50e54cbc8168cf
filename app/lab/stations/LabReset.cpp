/*
 * Resets lab objects in two steps, first their state through a deed and then their place. Ask
 * sends the deed, which Boot must have added under the same name; MayResetAll allows or refuses
 * it, and Reset goes through its objects. If the answer isn't null, done runs, and AskForAll uses
 * that to call BringHome. MayReset holds the rule for a single object.
 */
#include "app/lab/stations/LabReset.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/blocks/language/SceneTargets.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/lab/core/LabClaims.h"
#include "app/lab/core/LabDeeds.h"
#include "app/lab/stations/LabStation.h"
#include "app/room/RoomTool.h"
#include "app/space/carrying/HeadsetGrab.h"
#include "app/space/carrying/QueltFlatGrab.h"

namespace Quelt::Interactables {

using UI::QueltLoc;

namespace {

constexpr const char* Name = "lab.reset";

Json Reset(LabDeed& deed) {
  for (LabObject* thing : deed.things) thing->ResetToSetup();
  return true;
}

// Where there is more than boards, counters and dice, which one also finds elsewhere.
bool MayResetLab() {
  return Creator::QueltCreatorNet::Online() && Creator::QueltPlayers::HostsHere() &&
         std::ranges::any_of(LabObject::Present(),
                             [](const LabObject* one) { return one->Def() && one->Def()->listed; });
}

bool MayResetAll(const LabDeed& deed) {
  // One object that may not be reset is enough to refuse the whole deed.
  return std::ranges::all_of(deed.things, [&](const LabObject* thing) { return LabReset::MayReset(*thing, deed.by); });
}

}  // namespace

bool LabReset::MayReset(const LabObject& lab, LabObject::Player player) {
  using Creator::QueltPlayers;
  if (QueltPlayers::HostsHere(player)) return true;
  // Edit mode counts only where no player is named.
  if (!player && EditMode::IsOn()) return true;
  const auto lets = [player](const LabObject* station) {
    return station && station->Bool("selfReset") && LabClaims::MayUse(*station, player);
  };
  // A station is judged by its own setting, any other thing by that of the station it stands on.
  if (lets(lab.kind == LabStation::KindId ? &lab : lab.Station.Get())) return true;
  // For things that were carried off: the station where they were set up can allow it too,
  // wherever they are now.
  return std::ranges::any_of(LabStation::Present(),
                             [&](const LabStation* one) { return one->IsHomeOf(lab) && lets(&one->Lab()); });
}

void LabReset::Ask(const std::vector<LabObject*>& things, Action<> done) {
  LabDeeds::Ask(things, Name, {}, [done](const Json& answer) {
    if (!answer.is_null()) done();
  });
}

void LabReset::BringHome(const std::vector<Ref<LabObject>>& things) {
  for (const Ref<LabObject>& thing : things) {
    // Objects may have gone between the asking and the answer.
    if (!thing) continue;
    Node& node = thing->node();
    // Let go first, so that no hand still holds the thing while it is brought home.
    if (QueltFlatGrab::Held() == &node) QueltFlatGrab::Instance->Drop();
    HeadsetGrab::Release(node);
    SceneTargets::BringHome(Ref(node)).Forget();
  }
}

Task<> LabReset::AskForAll() {
  const auto answer = co_await UI::QueltPopup::Ask({.title = QueltLoc::Get("lab.resetAll.title"),
                                                    .message = QueltLoc::Get("lab.resetAll.body"),
                                                    .confirm = QueltLoc::Get("lab.resetAll.confirm"),
                                                    .cancel = QueltLoc::Get("common.cancel"),
                                                    .destructive = true});
  if (answer != UI::Answer::Yes) co_return;
  // Gathered only once the question is answered, as objects may come and go while it is open.
  const std::vector<LabObject*> things = LabObject::Present();
  for (const LabObject* thing : things) {
    if (!LabClaims::ClaimOf(thing->Id()).empty()) LabClaims::Free(thing->Id());
  }
  // Keeps Refs and not the plain pointers, because this runs later, when some of the objects may
  // no longer exist.
  Ask(things, Action<>([things = std::vector<Ref<LabObject>>(things.begin(), things.end())] {
        BringHome(things);
        UI::QueltToasts::ShowKey("lab.resetAll.done", UI::ToastKind::Success);
      }));
}

void LabReset::Boot() {
  LabDeeds::Add(Name, &Reset, {.may = &MayResetAll, .uses = false});
  RoomTools::Add({.id = "labReset",
                  .group = RoomTool::Group::Leading,
                  .order = 8,
                  .icon = "science",
                  .label = "lab.resetAll",
                  .tip = "lab.resetAll.tip",
                  .press = [] { AskForAll().Forget(); },
                  .shown = &MayResetLab});
}

}  // namespace Quelt::Interactables
