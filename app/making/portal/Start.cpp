#include "app/home/lists/HomePanels.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/portal/PortalPages.h"
#include "app/making/portal/TPAllInterfacesManager.h"
#include "app/making/portal/WaitingRequests.h"
#include "engine/scene/Program.h"

using namespace Quelt::UI;

namespace {

// The bar is the same over every page, and none of its buttons is the next step: that is one of the page.
void AddCreateButton(Node&, Node& topBar) {
  const Action<> create([] {
    if (TPAllInterfacesManager* portal = TPAllInterfacesManager::Choose())
      portal->LeaveForm({portal, &TPAllInterfacesManager::ShowCreateTPInterface});
  });
  Quelt::Creator::CreatorUI::Button(topBar, "home.createSpace", ButtonVariant::Secondary, "add", create)
      .node()
      .SetIndex(0);
  WaitingRequests::AddTo(topBar);
}

}  // namespace

void StartMakingPortal(Start& start) {
  start.BeforeFirstScene([] {
    MoreHomePanels->push_back({"home.tab.mine", BuildPortal});
    HomeBuilt->Listen(Action<Node&, Node&>(&AddCreateButton));
  });
}
