#pragma once
#include "app/making/portal/PortalStatus.h"
#include "base/Task.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/controls/Control.h"

class TPAllInterfacesManager;

// What the lists of one's spaces and of their scenes share: their cards, their status, and how a card is deleted.
class PortalList : public Component {
 public:
  Ref<Node> spawnContent;  // holds the cards
  Ref<Node> empty;         // shown in their place while there are none
  Ref<PortalStatus> errorTxt;
  Ref<Group> uiGroup;
  Ref<Button> createSceneBTN;
  Ref<TPAllInterfacesManager> windowsManager;

  void EnableCanvas(bool usable);
  void SetError(std::string_view text);

 protected:
  struct Deletion {
    std::string id, name;
    std::string_view titleKey, messageKey, route;
  };
  Task<> Delete(Ref<Node> card, Deletion what);
  void ShowIfEmpty();
};
