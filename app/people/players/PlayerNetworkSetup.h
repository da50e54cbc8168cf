#pragma once
#include "app/interface/cover/RoomOpening.h"
#include "app/network/NetView.h"
#include "base/Event.h"
#include "base/Only.h"
#include "base/PerRun.h"
#include "base/Task.h"
#include "engine/interface/graphics/Label.h"
#include "engine/render/Camera.h"
#include "engine/sound/SoundSource.h"

class Animator;

// A person in the room: the one who plays here, or somebody else's copy. Wears an avatar, and is found by all who
// look for people.
class PlayerNetworkSetup final : public Component, public SpawnHandler {
 public:
  static constexpr std::string_view RangeCall = "RPC_ChangePlayerAudioRange";
  static inline Only<PlayerNetworkSetup> Instance;                  // who plays here
  static inline PerRun<std::vector<Ref<PlayerNetworkSetup>>> Live;  // everybody who is here

  bool mine = false;                       // played on this device
  bool isFrozen = false, isMuted = false;  // by a moderator: neither moves nor falls; can't speak
  bool avatarLoaded = false;
  Ref<Camera> cam;
  Ref<Node> avatarUI;  // the board with the name, above the head
  Ref<Label> PlayerName_Text;
  Ref<Node> LoggedInTick;              // shown with administrators
  Ref<SoundSource> avatarAudioSource;  // their voice
  Event<Node&> onPlayerLoaded;         // with the top of the head, each time an avatar is worn

  // What an animator shows, as it is told to those who come later.
  struct AnimatorSnapshot {
    Ints ids;
    RoomList values;
    Floats weights;  // of the layers
    static AnimatorSnapshot Take(const Animator& animator);
    void Apply(Animator& animator) const;
    static void SetIfPresent(Animator& animator, int32_t id, const RoomValue& value);
  };

  const std::string& AvatarUrl() const { return url_; }
  RoomPlayer* owner() const { return owner_.Get(); }
  Node* model() const { return model_.Get(); }
  Node* head() const { return head_.Get(); }
  void LoadAvatar(std::string url);  // the newest wish counts; what can't be had leaves what is worn
  void Wear(Node& model);
  void TakeOff();
  void HoldEntryUntilDressed();  // the loading cover stays until who plays here wears something, or never will
  void StepAside();              // from those who came in at the same place

  void OnSpawned(NetView& view) override;
  void OnCreate() override;
  void OnEnable() override;
  void OnStart() override;
  void OnDisable() override;
  void OnDestroy() override { undressed_.End(); }

 private:
  Task<> Dress(std::string url, int ask);
  Task<> WearAnotherMeanwhile();
  void WearAsMine(Node& model);
  void CatchUpAnimator(Animator& animator);
  void OnLeft(RoomPlayer& player);
  void Go();
  void OnProperties(RoomPlayer& player, const RoomTable& changes);
  bool FromOwner(const SentBy& by) const { return by.sender && owner_ == by.sender; }
  void InitTickForOthers(bool tickStatus, const SentBy& by);
  void RPC_SendAnimatorState(const SentBy& by);
  void RPC_AnimatorState(const Ints& ids, const RoomList& values, const Floats& weights, const SentBy& by);
  void RPC_ChangePlayerAudioRange(float range);

  Ref<RoomPlayer> owner_;
  Ref<Node> model_, head_;
  std::string url_, worn_;
  int ask_ = 0;
  RoomOpening::Wait undressed_;
};
