#pragma once
#include "app/people/headset/BetweenRooms.h"
#include "app/people/headset/QueltXRRig.h"
#include "base/Task.h"
#include "engine/scene/Scene.h"

class Light;
class QueltLoungeAvatar;
class QueltLoungeContent;
class QueltLoungeHands;

// Who wears a headset never stands in the void: between rooms they are in a furnished hall. It opens as soon as they
// are in no room, and hands them over once the next room is ready. It stands far below the rooms, so both are there at
// the same time.
class QueltLounge final : public BetweenRooms {
 public:
  static constexpr std::string_view SceneName = "QueltLounge", Plan = "home/lounge";
  static constexpr double RoomReadyTimeout = 150, DarkTimeout = 1.5, ReopenTimeout = 10;  // seconds
  static constexpr float Below = 1000;                                                    // metres
  static inline Only<QueltLounge> Instance;
  static inline PerRun<Event<QueltLoungeContent&>> Opened;
  static inline PerRun<Event<>> Closing;

  static void Boot();                           // if this is a headset
  static QueltLounge* Create(QueltXRRig& rig);  // none where this program has no hall
  static bool IsShown() { return Instance && Instance->content_; }
  static bool IsHoldingForRoom() { return Instance && Instance->waitingForRoom_; }
  QueltLoungeContent* Content() const { return content_.Get(); }
  QueltLoungeAvatar* Avatar() const { return avatar_.Get(); }

  bool Shown() const override { return static_cast<bool>(content_); }
  bool Enter(std::function<bool()> stillWanted, std::function<void()> enter) override;

  void OnCreate() override;
  void OnStart() override;
  void OnFrame() override;
  void OnDestroy() override;

 private:
  Routine Open();
  Routine Switch(std::function<Task<>()> activate);
  Routine EnterRoom(std::function<bool()> stillWanted, std::function<void()> enter);
  Routine UntilDark();
  void Close();
  void StandInHall();
  void People();
  void DropHands();
  void QuietOtherLights();
  void OnSceneLoaded(Scene& scene, SceneMode mode);
  void OnActiveSceneChanged(Scene& scene);
  static bool RoomReady();

  Ref<QueltXRRig> rig_;
  Ref<QueltLoungeContent> content_;
  Ref<QueltLoungeAvatar> avatar_, incoming_;
  Ref<QueltLoungeHands> hands_[2];
  Live<std::vector<std::pair<Ref<Light>, uint32_t>>> quieted_;  // and what they lit
  bool opening_ = false, waitingForRoom_ = false;
  double nextLook_ = 0;
};
