#pragma once
#include "app/entry/rooms/NetView.h"
#include "base/Event.h"
#include "base/PerRun.h"
#include "base/Task.h"
#include "engine/interface/graphics/Label.h"
#include "engine/render/Camera.h"

// A person in the room: the one who plays here, or somebody else's copy. Wears an avatar, and is found by all who
// look for people.
class PlayerNetworkSetup final : public Component, public SpawnHandler {
 public:
  static inline PerRun<Ref<PlayerNetworkSetup>> Instance;         // who plays here
  static inline PerRun<std::vector<Ref<PlayerNetworkSetup>>> Live;  // everybody who is here

  bool mine = false;      // played on this device
  bool isFrozen = false;  // by a moderator: neither moves nor falls
  bool avatarLoaded = false;
  Ref<Camera> cam;
  Ref<Node> avatarUI;  // the board with the name, above the head
  Ref<Label> PlayerName_Text;
  Event<Node&> onPlayerLoaded;  // with the top of the head, each time an avatar is worn

  const std::string& AvatarUrl() const { return url_; }
  Node* model() const { return model_.Get(); }
  Node* head() const { return head_.Get(); }
  void LoadAvatar(std::string url);  // the newest wish counts; what can't be had leaves what is worn
  void Wear(Node& model);
  void TakeOff();

  void OnSpawned(NetView& view) override;
  void OnCreate() override;
  void OnEnable() override;
  void OnDisable() override;

 private:
  Task<> Dress(std::string url, int ask);
  void OnLeft(RoomPlayer& player);
  void Go();
  void OnProperties(RoomPlayer& player, const RoomTable& changes);
  Ref<RoomPlayer> owner_;
  Ref<Node> model_, head_;
  std::string url_, worn_;
  int ask_ = 0;
};
