#pragma once
#include "app/files/downloads/BundleLoader.h"
#include "app/home/lists/spaces/TPDefiner.h"
#include "base/Only.h"

class QueltSpaceIdentifier;
struct QueltSpaceDLC;

// Makes a row of the home screen an entrance. One click tells about the scene or space, a second one within a moment
// goes in; so does the start button beside it. A ready-made space is downloaded first, if people want it.
class RoomJoinPhoton final : public Component {
 public:
  static constexpr float ClickSeconds = 0.4f;
  static inline Only<RoomJoinPhoton> Selected;  // told about last
  static inline PerRun<std::vector<RoomJoinPhoton*>> All;

  int clicks = 0;
  bool started = false;
  bool alone = false;                    // into a ready-made space, but into a room of one's own
  int64_t announcedBytes = 0;            // still to be fetched, as the question says
  std::vector<std::string> pendingKeys;  // of a ready-made space
  std::string pendingManifest;           // to be remembered once they are here
  Own<DownloadTicket> downloading;

  void onClickJoinRoom() { ClickScene(false); }  // with everybody else who picks the scene
  void Choose() {                                // as a click does, but it is no half of a double one
    ClickScene(false);
    ResetJoin();
  }
  void onClickJoinOfflineRoom() { ClickScene(true); }  // alone
  void onClickJoinQueltSpaceRoom();
  void startOnlineDirectly() {
    clicks = 2;
    onClickJoinRoom();
  }
  void startOfflineDirectly() {
    clicks = 2;
    onClickJoinOfflineRoom();
  }
  void startQueltSpaceDirectly() {
    clicks = 2;
    onClickJoinQueltSpaceRoom();
  }
  static bool Enter(const TPScene& scene, bool alone);  // false, and a word about it, when it has no usable number
  void Describe(TPSceneDefiner& row);
  void ResetJoin();
  static void Forget() { Selected = nullptr; }
  static std::string OwnRoom();  // ends the name of a room for this person alone

  void OnCreate() override;
  void OnDestroy() override;

 private:
  bool Twice();
  Routine ResetSoon();
  void ClickScene(bool alone);
  void EnterScene(bool alone);

  // ---- ready-made spaces
  QueltSpaceIdentifier* Card() const;  // none when started from elsewhere
  static std::string CatalogueOf(const QueltSpaceDLC& content);
  Task<> MeasureFrom(std::string catalogue);
  void GetAddressableQueltSpace();
  void OnMeasured(int64_t bytes, const std::string& manifest);
  void OnUpdateFound();
  void OnDeclineUpdate();
  void OnConfirmDownloadUpdate();
  void OnPercentageChanged(int64_t bytes, float percent);
  void OnDownloadComplete();
  void OnDownloadFailed(const std::string& reason);
  void OnCancelDownload();
  enum class Dialog { None, Question, Progress };
  void Show(Dialog dialog);
  void OnNoUpdateFound();
  bool measuring_ = false;
};
