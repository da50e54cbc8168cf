#pragma once
#include "app/network/NetView.h"
#include "base/Only.h"
#include "engine/bundles/Contents.h"
#include "rooms/RoomClient.h"

// Says of which content an object was made, and keeps that content as long as the object stands.
class BundleObjectTag final : public Component {
 public:
  std::string contentPath;  // the key, and a new id of 36 characters
  std::string key;          // as others know it
  bool extension = false;
  Own<Content> handle;
  static std::vector<BundleObjectTag*> All();
  void OnCreate() override;
  void OnDestroy() override;
};

// Puts objects made from templates into the room, for everybody who is there and who comes later.
class BundleSpawner final : public Component {
 public:
  static constexpr uint8_t ManualInstantiationCodePhoton = 22, ManualDestroyCodePhoton = 23, ReplayDoneCode = 24;
  static inline Only<BundleSpawner> Instance;

  // None where the template can't be had, or the room was left meanwhile.
  Task<Ref<Node>> SpawnObject(std::string key, Vector3 position, Quaternion rotation, RoomList data = {},
                              bool extension = false);
  // One's own, for everybody; while the line is down: any, and they hear of it later. What play takes, its makers keep.
  void DeleteObject(Node& object, bool byPlay = false);
  // Only here, and asleep.
  Task<Ref<Node>> Instantiate(std::string key, Vector3 position, Quaternion rotation, bool extension = false);
  static void ClearAll();
  static bool Busy() { return Instance.Get() && Instance->spawnsLoading; }  // what others made is on its way
  // The line was down, and the room still tells what happened meanwhile.
  static bool CatchesUp() { return Instance.Get() && Instance->replayWindowOpen; }
  // Ends when all that the room has said until now was heard here, or when the room is left.
  Task<> HearAll();

  // After a dropped line the room tells everything again. What is still here is not made twice, calls that ran do not
  // run again, and what others deleted meanwhile goes. What the room never heard from here is said again.
  void BeginReplayWindow();

  void OnCreate() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnFrame() override;

 private:
  void OnEvent(const RoomEvent& event);
  Task<> LoadAsyncObject(RoomTable table);
  void Announce(const BundleObjectTag& tag);
  static void ForgetSpawn(int32_t id);
  void DeleteAgain(int32_t id);
  void EndReplayWindow(bool replayed);
  bool SayAgain(const BundleObjectTag& tag);
  static void Wake(NetView& root, const RoomTable& table);
  static void PutChildsIds(Node& object, const Ints& ids);

  // Sends a question to this device itself, through the room: the answer comes after everything that anybody said
  // before.
  int32_t AskRoom();
  void OnAnswer(int32_t number);
  int32_t asked_ = 0, answered_ = 0;

  class Loading;
  int spawnsLoading = 0;
  std::map<int32_t, bool> deleted_;  // the numbers of what was deleted from here, and whether play took it
  bool replayWindowOpen = false;
  int32_t replayDone_ = 0;
  double replayWindowUntil = 0;
  std::vector<int32_t> survivingViews, reannounced;
  int droppedReplays = 0;
};
