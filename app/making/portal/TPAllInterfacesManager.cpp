/*
 * Switches the pages on which spaces and scenes are made, and remembers which scene list to come
 * home to. The methods for forms, scenes and files hide all pages and activate the one wanted,
 * while ShowTpListInterface leaves that to the lister. Ways out that may cost somebody their input
 * go through LeaveForm, which asks the open page first. opened_ keeps the space listed last, for
 * the heading, the owner and the form for a new scene.
 */
#include "app/making/portal/TPAllInterfacesManager.h"

#include "app/backend/access/QueltSceneVisibility.h"
#include "app/home/lists/ComingHome.h"
#include "app/home/lists/QueltPanelTabs.h"
#include "app/making/portal/MySceneCreator.h"
#include "app/making/portal/MySceneDocumentsUpload.h"
#include "app/making/portal/MySceneLister.h"
#include "app/making/portal/MyTPCreator.h"
#include "app/making/portal/MyTpLister.h"
#include "app/network/UnsavedForm.h"

using Quelt::Approval::QueltSceneVisibility;
using Quelt::UI::QueltPanelTabs;

// All five references must be set before this is called, as none is tested.
std::vector<Node*> TPAllInterfacesManager::Panels() const {
  return {&createTpInterface->node(), &tpLister->node(), &createSceneInterface->node(), &SceneLister->node(),
          &sceneUploadDocuments->node()};
}

void TPAllInterfacesManager::OnCreate() {
  QueltPanelTabs::ChosenAgain->Listen(this, &TPAllInterfacesManager::ChosenAgain);
}

// The tab leads back to the list, as the arrow of each page does; not while a form is being sent.
void TPAllInterfacesManager::ChosenAgain(Node& panel) {
  // A page counts as sending while it is active and its Group does not take input; one without a
  // Group never does.
  const bool sending = std::ranges::any_of(Panels(), [](const Node* page) {
    const Group* group = page->active() ? page->Get<Group>() : nullptr;
    return group && !group->interactable();
  });
  if (&panel == &node() && !sending && !tpLister->node().active())
    LeaveForm({this, &TPAllInterfacesManager::ShowTpListInterface});
}

// Asks the active pages one after another and gives up at the first refusal. go comes by value,
// because it has to last through the waiting, when the caller's own may be gone.
Task<> TPAllInterfacesManager::GoOnceAsked(Action<> go) {
  for (const Node* page : Panels()) {
    UnsavedForm* form = page->active() ? page->Get<UnsavedForm>() : nullptr;
    if (form && !co_await form->MayClose()) co_return;
  }
  // The component may have ended while somebody was making up their mind.
  if (!Ended()) go();
}

// People who come back from another tab find what they left, also a half-filled form.
void TPAllInterfacesManager::OnEnable() {
  if (std::ranges::none_of(Panels(), &Node::active)) ShowTpListInterface();
  // Another tab has remembered its own meanwhile. The list of spaces lies on the same page.
  if (SceneLister->node().active() && SceneLister->view->onLevels) RememberScenes();
}

void TPAllInterfacesManager::RememberScenes() {
  *ComingHome::to = Action<>([opened = opened_] {
    // Looks the manager up anew instead of holding this one, and brings its tab to the front. The
    // copied space brings its name along for the heading.
    if (TPAllInterfacesManager* portal = Choose()) portal->ShowSceneList(opened);
  });
}

void TPAllInterfacesManager::HideInterfaces() {
  if (errorTxt) errorTxt->Clear();
  for (Node* panel : Panels()) panel->SetActive(false);
}

void TPAllInterfacesManager::ShowTpListInterface() {
  *ComingHome::to = {};
  tpLister->Activate();
}

// Stops at the first panel with a manager, and chooses its tab on the way: calling this changes
// what is on the screen.
TPAllInterfacesManager* TPAllInterfacesManager::Choose() {
  for (QueltPanelTabs* tabs : std::vector(*QueltPanelTabs::Live)) {
    for (const QueltPanelTabs::Entry& entry : tabs->entries) {
      auto* portal = entry.panel ? entry.panel->Get<TPAllInterfacesManager>() : nullptr;
      if (!portal) continue;
      tabs->Choose(entry.panel.Get());
      return portal;
    }
  }
  return nullptr;
}

void TPAllInterfacesManager::ShowSceneList(int space) {
  SimpleTP wanted;
  wanted.Id = std::to_string(space);
  ShowSceneList(wanted);
}

void TPAllInterfacesManager::ShowSceneList(const SimpleTP& space) {
  HideInterfaces();
  SceneLister->node().SetActive(true);
  // A call with a bare number must not wipe out what is known of the same space. If opened_ is
  // space 7 with its name, a call with 7 alone keeps it; a call with 8 alone replaces it, and the
  // name is then unknown.
  if (space.Id != opened_.Id || !space.Titre.empty()) opened_ = space;
  SimpleTP listed = space;
  listed.OwnerId = opened_.OwnerId;  // forms know no more than its number
  SceneLister->OnClickListScenes(listed);
  // After opened_ is settled, as it is copied here.
  RememberScenes();
}

void TPAllInterfacesManager::ShowCreateTPInterface() {
  HideInterfaces();
  createTpInterface->ClearAllFields();
  createTpInterface->ActivateCreate();
}

void TPAllInterfacesManager::ShowUpdateTPInterface(const std::shared_ptr<SimpleTP>& space) {
  HideInterfaces();
  createTpInterface->ClearAllFields();
  createTpInterface->ActivateUpdate(space);
}

void TPAllInterfacesManager::ShowCreateSceneInterface(int space) {
  HideInterfaces();
  createSceneInterface->ClearAllFields();
  // Whether the space is hidden is known only if it is the one listed last and its See is filled;
  // otherwise the form is told false.
  const bool isHidden = opened_.Id == std::to_string(space) && !opened_.See.empty() &&
                        QueltSceneVisibility::OfSpace(opened_) == QueltSceneVisibility::Unlisted;
  createSceneInterface->ActivateCreate(space, isHidden);
}

void TPAllInterfacesManager::ShowUpdateSceneInterface(const std::shared_ptr<TPScene>& scene) {
  createSceneInterface->ClearAllFields();
  HideInterfaces();
  createSceneInterface->ActivateUpdate(scene);
}

void TPAllInterfacesManager::ShowSceneUploadDocuments(const std::shared_ptr<TPScene>& scene) {
  HideInterfaces();
  sceneUploadDocuments->Activate(scene);
}
