#pragma once
#include "engine/scene/Node.h"

class ClipPlayer;

// Plays the clips that came with a model, one after another and again from the first, for everybody in the room.
class ModelClips final : public Component {
 public:
  static constexpr const char* Call = "RPC_Set_Object_Animation";
  bool Any() const { return !Clips().empty(); }
  bool Playing() const { return playing_; }
  void OnCreate() override;

 private:
  ClipPlayer* Player() const;
  std::vector<std::string> Clips() const;
  void RPC_Set_Object_Animation(bool playing);
  Routine PlayAll();
  bool playing_ = false;
  Ref<RunningRoutine> running_;
};
