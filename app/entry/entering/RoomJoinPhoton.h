#pragma once
#include "app/entry/content/BundleLoader.h"
#include "app/entry/home/TPDefiner.h"
#include "engine/interface/graphics/Label.h"

// Makes a row of the home screen an entrance. One click tells about the scene or space, a second one within a moment
// goes in; so does the start button beside it.
class RoomJoinPhoton final : public Component {
 public:
  static constexpr float ClickSeconds = 0.4f;
  static inline PerRun<Ref<RoomJoinPhoton>> Selected;          // told about last
  static inline PerRun<std::vector<RoomJoinPhoton*>> All;

  int clicks = 0;
  bool started = false;
  int64_t announcedBytes = 0;            // still to be fetched, as the question says
  std::vector<std::string> pendingKeys;  // of a ready-made space
  Own<DownloadTicket> downloading;

  void onClickJoinRoom() { Click(false); }        // with everybody else who picks the scene
  void onClickJoinOfflineRoom() { Click(true); }  // alone
  void startOnlineDirectly() { clicks = 2, onClickJoinRoom(); }
  void startOfflineDirectly() { clicks = 2, onClickJoinOfflineRoom(); }
  void Describe(TPSceneDefiner& row);
  void ResetJoin();
  static void Forget() { Selected = nullptr; }

  void OnCreate() override;
  void OnDestroy() override;

 private:
  void Click(bool alone);
  void Enter(bool alone);
  bool Twice();
  Routine ResetSoon();
};
