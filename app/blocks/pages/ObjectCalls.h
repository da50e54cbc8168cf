#pragma once
#include "app/network/NetView.h"

// Calls about things by the number of their view, from programs that send them in place of the things' own calls. They
// do what those do, as play: nothing of it is saved.
class ObjectCalls final : public Component {
 public:
  void OnCreate() override;

 private:
  template <class... Args>
  static void Play(int32_t viewId, std::string_view call, const Args&... args);
  void RPC_SetGravity(int32_t viewId, bool useGravity);
  void RPC_SetKinematic(int32_t viewId, bool isKinematic);
  void RPC_SetSolid(int32_t viewId, bool solid);
  void RPC_SetParent(int32_t childViewId, int32_t parentViewId);
  void RPC_MediaPlayerCommand(int32_t viewId, const std::string& action);
  void RPC_AnimationCommand(int32_t viewId, const std::string& action, const std::string& animationName);
};
