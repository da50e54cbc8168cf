#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/records/Spaces.h"
#include "app/backend/session/UserData.h"
#include "app/home/lists/HomePanels.h"
#include "app/home/lists/spaces/TPSLoader.h"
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

// Who comes to learn has a code, and who has made spaces makes another one. The brightest button is for that, until a
// space is chosen: then that is the next step.
struct NextStep final : Component {
  Ref<QueltButton> code, create;
  Ref<Node> spaces, details;
  void OnStart() override { Ask().Forget(); }
  void OnLateFrame() override {
    const bool open = spaces && spaces->shown() && !(details && details->shown());
    Brighten(code, open && makes_ == false);
    Brighten(create, open && makes_ == true);
  }

 private:
  static void Brighten(const Ref<QueltButton>& button, bool on) {
    const ButtonVariant wanted = on ? ButtonVariant::Primary : ButtonVariant::Secondary;
    if (button && button->variant != wanted) button->SetVariant(wanted);
  }
  Task<> Ask() {
    const std::string me = UserData::Instance ? UserData::Instance->id : "";
    const auto mine = co_await QueltCreatorApi::Get<SimpleTPTemplate>("/tps/getAll/" + me);
    if (!Ended()) makes_ = mine && mine->data && std::ranges::any_of(*mine->data, &MyTpLister::IsOwn);
  }
  std::optional<bool> makes_;  // none: not known yet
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
  const TPSLoader& list = *menus.Below<TPSLoader>();
  topBar.Add<NextStep>([&](NextStep& next) {
    if (Node* code = topBar.Child("JoinCode")) next.code = code->Get<QueltButton>();
    next.create = button.Get<QueltButton>();
    next.spaces = list.node();
    next.details = list.sceneDetailsMenu;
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
