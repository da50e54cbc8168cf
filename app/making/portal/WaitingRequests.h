#pragma once
#include <vector>

#include "app/interface/panels/CreatorModal.h"
#include "base/Task.h"
#include "base/data/Record.h"
#include "engine/scene/Component.h"

// A button in the top bar of the home screen, for administrators: how many scenes wait to be listed for everybody. It
// opens the dialog in which they decide, and is hidden while there are none.
class WaitingRequests final : public Component {
 public:
  static void AddTo(Node& topBar);
  void OnStart() override { Follow().Forget(); }

 private:
  struct Request {
    std::string Id, SceneId, Titre, TitreTp, Owner, Message;
    FIELDS(Id, SceneId, Titre, TitreTp, Owner, Message)
  };
  struct Decision {
    std::string Id;
    bool Accepted = false;
    std::string Reason;
    FIELDS(Id, Accepted, Reason)
  };
  using Requests = std::vector<Request>;
  Task<> Follow();
  void Learn(Requests waiting);
  void Open();
  void Close() { modal_ = nullptr; }
  void Fill();
  void AddRequest(Node& list, const Request& request);
  void AskWhy(const Request& request);
  Task<> Decide(Decision decision);
  Ref<Node> button_;
  Requests waiting_;
  Own<Quelt::Creator::CreatorModal> modal_;
};
