#pragma once
#include "app/home/lists/ListMessage.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/portal/PortalStatus.h"
#include "base/Task.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/controls/Control.h"

class TPAllInterfacesManager;

// The base of the lists of one's spaces and of their scenes: their cards, their status, and how a card is deleted.
class PortalList : public Component {
 public:
  Ref<Node> spawnContent;  // holds the cards
  Ref<Node> empty;         // shown in their place while there are none
  Ref<PortalStatus> errorTxt;
  Ref<Group> uiGroup;
  Ref<Button> createSceneBTN;  // beside the heading, or in `empty`
  Ref<TPAllInterfacesManager> windowsManager;
  ListMessage::State problem = ListMessage::Silent;  // why there is no list: said in its place, with a way to try again
  virtual void TryAgain() = 0;

  void EnableCanvas(bool usable);
  void SetError(std::string_view text);

 protected:
  struct Deletion {
    std::string id, name;
    std::string_view titleKey, messageKey, route;
    std::string space;  // of a scene
  };
  Task<> Delete(Ref<Node> card, Deletion what);
  static Task<> SayWhoIsInside(Deletion what, Task<Quelt::UI::Answer> asked);
  void ScrollTo(Vector2 place);  // where one was before the cards were made anew
  void ShowEmpty(bool nothing);
  void ShowIfEmpty();
  void NotListed(const std::string& why, bool scenes = false);
};
