#include "app/home/lists/HomePanels.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/portal/MyTpLister.h"
#include "app/making/portal/PortalPages.h"
#include "app/making/portal/QueltOpenInAllSpaces.h"
#include "app/making/portal/TPAllInterfacesManager.h"
#include "app/making/portal/WaitingRequests.h"
#include "engine/interface/canvas/Group.h"
#include "engine/scene/Program.h"

using namespace Quelt::UI;

namespace {

// The list of one's own spaces has such a button, too, and it is the next step there: one of them is enough. Its place
// in the bar stays free, or all other buttons would move.
struct OneToCreate final : Component {
  Ref<Group> button;
  Ref<Node> beside, below;  // the others stand beside the list's heading, or below its words while it is empty
  void OnLateFrame() override {
    const bool other = (beside && beside->shown()) || (below && below->shown());
    if (!button || button->interactable() == !other) return;
    button->SetAlpha(other ? 0 : 1);
    button->SetBlocksHits(!other);
    button->SetInteractable(!other);
  }
};

void AddCreateButton(Node& menus, Node& topBar) {
  const Action<> create([] {
    if (TPAllInterfacesManager* portal = TPAllInterfacesManager::Choose())
      portal->LeaveForm({portal, &TPAllInterfacesManager::ShowCreateTPInterface});
  });
  Node& button =
      Quelt::Creator::CreatorUI::Button(topBar, "home.createSpace", ButtonVariant::Secondary, "add", create).node();
  button.SetIndex(0);
  topBar.Add<OneToCreate>([&](OneToCreate& one) {
    Node& beside = menus.Below<TPAllInterfacesManager>()->tpLister->createSceneBTN->node();
    one.button = button.Add<Group>();
    one.beside = beside;
    one.below = beside.parent()->parent()->Child("Empty")->Find(beside.name);
  });
  WaitingRequests::AddTo(topBar);
}

}  // namespace

void StartMakingPortal(Start& start) {
  start.BeforeFirstScene([] {
    MoreHomePanels->push_back({"home.tab.mine", BuildPortal});
    HomeBuilt->Listen(Action<Node&, Node&>(&AddCreateButton));
  });
}
