#pragma once
#include "app/activity/talkers/NPC_Data.h"
#include "app/network/NetView.h"
#include "base/Task.h"

namespace Quelt::Creator {

class QueltCharacterPlate;

// Somebody who stands in a room and says what they were given, with gestures and expressions, to whoever comes near.
// Everybody in the room gets them, also those who come later.
class NPC_Creator final : public Component, public SpawnHandler {
 public:
  static constexpr const char* Template = "NPC/Talker";
  static constexpr float Height = 1.7f;  // metres
  static constexpr size_t LongestName = 60, LongestMessage = 500;
  NPC_Data npcData;

  // Puts one there for the room; none where it can't be done.
  static Task<Ref<Node>> Place(NPC_Data data, Vector3 place, float heading);
  static void Build(Node& node);  // the template

  Node* Body() const { return avatar_.Get(); }
  bool IsTalking() const { return talking_; }

  void OnSpawned(NetView& view) override;
  void OnFrame() override;
  void OnDisable() override;

 private:
  Task<> SetupAvatar();
  Task<> TalkQueue();
  Task<bool> Talk(NPC_Message message);  // false: nobody listens any more
  float Away() const;                    // of the person here, in metres
  Ref<Node> avatar_;
  Ref<QueltCharacterPlate> plate_;
  bool talking_ = false, near_ = false;
};

}  // namespace Quelt::Creator
