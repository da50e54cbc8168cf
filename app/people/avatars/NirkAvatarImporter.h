#pragma once
#include "base/Cancel.h"
#include "base/Event.h"
#include "base/Task.h"
#include "engine/scene/Node.h"

// Brings an avatar by its link, and places it in the scene. The newest wish counts.
class NirkAvatarImporter final : public Component {
 public:
  Ref<Node> spawnPoint;  // none: its own node
  bool destroyPrevious = true;
  Vector3 spawnEulerAngles{0, 180, 0};

  Event<Node&> AvatarInstantiated;
  Event<const std::string&> Logged;

  Task<> Import(std::string glbUrl);
  Node* CurrentAvatar() const { return current_.Get(); }

  void OnDestroy() override { cancellation_.Request(); }

 private:
  void Log(const std::string& line);
  Ref<Node> current_;
  CancelSource cancellation_;
};
