#pragma once
#include <vector>

#include "base/Record.h"
#include "base/Task.h"
#include "engine/scene/Component.h"

// A button in the top bar of the home screen, for administrators: how many scenes wait to be listed for everybody. It
// leads to the page on which they decide, and is hidden while there are none.
class WaitingRequests final : public Component {
 public:
  static void AddTo(Node& topBar);
  void OnStart() override { Follow().Forget(); }

 private:
  struct Request {
    std::string Id, Titre;
    FIELDS(Id, Titre)
  };
  struct Page {
    std::string Link;
    FIELDS(Link)
  };
  Task<> Follow();
  void Show();
  void Press();
  static Task<> Decide(std::string id);
  Ref<Node> button_;
  std::vector<Request> waiting_;
};
