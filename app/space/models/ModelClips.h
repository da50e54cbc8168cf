#pragma once
#include "engine/scene/Node.h"

class ClipPlayer;
struct SentBy;

// Plays the clips that came with a model for everybody in the room: one after another and again from the first, or a
// single one by name. What is said before the model is here waits for it.
class ModelClips final : public Component {
 public:
  static constexpr const char *Call = "RPC_Set_Object_Animation", *Command = "RPC_Animation_Command";
  bool Any() const { return !Clips().empty(); }
  bool Playing() const { return playing_; }
  void BeginAnew();  // as the model stood before anything played, for the whole room
  void OnCreate() override;
  void OnEnable() override;

 private:
  ClipPlayer* Player() const;
  std::vector<std::string> Clips() const;
  void RPC_Set_Object_Animation(bool playing);
  Routine PlayAll();
  void RPC_Animation_Command(const std::string& action, const std::string& name, const SentBy& by);
  void Obey();
  void RememberPose();
  void Remember(const Node& of);
  void Rest();
  struct Order {
    std::string action, name;
    double sent;  // by the room's clock
  };
  struct Part {
    Ref<Node> node;
    Vector3 place;
    Quaternion turn;
    Vector3 size;
  };
  Live<std::optional<Order>> held_;
  Live<std::vector<Part>> before_;  // the first clip
  bool playing_ = false;
  Ref<RunningRoutine> running_;
};
