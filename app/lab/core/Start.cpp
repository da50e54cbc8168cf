/*
 * Ties the lab to the rest of the program at two moments: once things are loaded, and again after
 * the first scene. Much of it gives other modules questions to ask about a thing. Those look for a
 * LabObject on its node and answer no if there is none, so other things keep their usual
 * behaviour.
 */
#include "app/activity/controls/OwnUse.h"
#include "app/activity/results/NewSession.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/lab/core/LabClaims.h"
#include "app/lab/core/LabDeeds.h"
#include "app/lab/core/LabEvents.h"
#include "app/lab/core/LabNet.h"
#include "app/lab/core/LabPlaces.h"
#include "app/lab/core/LabScene.h"
#include "app/lab/core/LabState.h"
#include "app/lab/core/LabTurn.h"
#include "app/lab/core/LabWear.h"
#include "app/lab/core/LabWearOutfit.h"
#include "app/network/hub/PlayValues.h"
#include "app/space/carrying/CarryRules.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/ApiObjectGrabbable.h"
#include "engine/scene/Program.h"

using namespace Quelt::Interactables;

namespace {

// Hands the stored record of an element to the lab object on the same node, when there is one.
class LabRecord final : public ElementFeature<LabBlock> {
 public:
  void OnBlock() override {
    if (auto* lab = node().Get<LabObject>()) lab->Adopt(block());
  }
};

// Without a record, a lab object is as its kind has it.
void OnRecordChanged(std::string_view kind, RuntimeMadeObject& element) {
  auto* lab = kind == LabBlock::Kind && !element.beingDeleted ? element.node().Get<LabObject>() : nullptr;
  // A record that can still be read is left alone here, as LabRecord passes that on. An element
  // that is being deleted was ruled out above, so it isn't reset on its way out.
  if (lab && !QueltRecords::Read(element, kind)) lab->Adopt({});
}

}  // namespace

void StartLabCore(Start& start) {
  start.Loaded([] {
    Quelt::Creator::PlayValues::SceneKeeps->Add([] { return LabScene::Settings().keepState; });
    QueltRecords::Add<LabRecord>(LabBlock::Kind);
    QueltRecords::Changed->Listen(&OnRecordChanged);
    Quelt::Creator::OwnUse::Has->Add([](const Node& thing) {
      const auto* lab = thing.Get<LabObject>();
      return lab && lab->kind != "bench" && lab->kind != "station";  // one works there
    });
    LabEvents::Used->Listen(Action<LabObject&>([](LabObject& lab) { (*Quelt::Creator::OwnUse::Used)(lab.Id()); }));
    LabScene::Boot();
    LabClaims::Boot();
    LabTurn::Boot();
    LabWearOutfit::Boot();
  });
  start.AfterFirstScene([] {
    Quelt::Creator::NewSession::RoomBegins->Listen([] {
      if (!LabScene::Settings().keepState) return;  // the room has forgotten all of it
      // The loop runs over a copy of the list, so it holds even if the list of present objects
      // changes meanwhile.
      for (LabObject* lab : std::vector(LabObject::Present())) lab->ForgetAllowed();
    });
    // Elements of the lab say nothing of that themselves. Boards, counters and dice do: one also finds them elsewhere.
    ApiObjectGrabbable::Free->Add([](const Node& thing) {
      const auto* lab = thing.Get<LabObject>();
      // PickUp() must hold in any case, and then either the object's own block or a listed kind
      // has to say so. An object with PickUp() but neither of these is not Free, and not Fixed
      // below either.
      return lab && lab->PickUp() && (lab->Block().pickUp || (lab->Def() && lab->Def()->listed));
    });
    ApiObjectGrabbable::Fixed->Add([](const Node& thing) {
      const auto* lab = thing.Get<LabObject>();
      return lab && !lab->PickUp();
    });
    CarryRules::Names->Listen(Action<const Node&, std::string&>([](const Node& thing, std::string& name) {
      if (const auto* lab = thing.Get<LabObject>()) name = lab->Shown();
    }));
    CarryRules::Refuses->Add([](const Node& thing) {
      const auto* lab = thing.Get<LabObject>();
      // False lets others decide: it stands for things outside the lab and for those that this
      // person may use. A refusal also shows its reason, so asking has a visible effect.
      if (!lab || lab->MayUse()) return false;
      Quelt::UI::PlayNotice::ShowKey("lab.toast.notAllowed", Quelt::UI::ToastKind::Warning);
      return true;
    });
    LabDeeds::Boot();
    LabNet::Boot();
    LabState::Boot();
    LabPlaces::Boot();
  });
}
