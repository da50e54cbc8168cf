#pragma once
#include "app/backend/records/Spaces.h"
#include "app/home/lists/QueltSpaceScene.h"
#include "app/making/sharing/DeepLinkRequest.h"
#include "base/Only.h"
#include "base/Task.h"
#include "engine/scene/Component.h"

// Goes into what was chosen elsewhere than in the lists of the home screen: by a link, a code, an invitation, or among
// the scenes that one has made.
class SceneJoiner final : public Component {
 public:
  static inline Only<SceneJoiner> instance;
  void JoinValidatedTp(const TPMinified& scene, const DeepLinkRequest& request);
  void JoinValidatedSpace(const Own<QueltSpaceScene>& space, bool solo = false);
  void JoinOwnScene(const std::string& scene, bool together);
  void JoinScene(DeepLinkRequest::Mode mode, const std::string& scene);
  void OnCreate() override;

 private:
  Task<> FindAndJoin(int scene, std::string mode, bool solo);
  void Join(const TPMinified& scene, std::string_view mode, bool solo, const std::string& room);
  int asked_ = 0;  // only what was asked for last is entered
};
