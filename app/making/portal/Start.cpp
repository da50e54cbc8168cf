#include "app/home/lists/HomePanels.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/portal/MyTpLister.h"
#include "app/making/portal/PortalPages.h"
#include "app/making/portal/QueltOpenInAllSpaces.h"
#include "app/making/portal/TPAllInterfacesManager.h"
#include "app/making/portal/WaitingRequests.h"
#include "engine/scene/Program.h"

using namespace Quelt::UI;

namespace {

// The list of one's own spaces has this button, too, and it is the next step there.
struct OneToCreate final : Component {
  Ref<Node> button, list;
  void OnLateFrame() override {
    if (const bool wanted = !list || !list->shown(); button && button->active() != wanted) button->SetActive(wanted);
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
    one.button = button;
    one.list = menus.Below<TPAllInterfacesManager>()->tpLister->createSceneBTN->node().parent()->parent();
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
