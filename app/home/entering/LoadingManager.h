#pragma once
#include "app/backend/records/SceneDocument.h"
#include "base/Only.h"
#include "base/PerRun.h"
#include "engine/scene/Component.h"

// Brings what a scene needs onto this device, then asks for its room. Lives as long as the entry.
class LoadingManager final : public Component {
 public:
  static constexpr int MaxFailures = 6;
  static inline Only<LoadingManager> Instance;

  bool isLoading = true, hasJoined = false;
  std::optional<TP> myTP;  // what the scene consists of

  void loadScene();  // once everything is here
  Routine loadSceneDelayed();
  void returnHome();
  void startLoadingWindow();  // once more, with what is known of the scene

  void OnCreate() override;
  void OnStart() override;
  void OnFrame() override;

 private:
  Routine GetSceneData();
  static void AskForPassword(int id);  // and begin anew
  void downloadDocuments(const TP& scene);
  void onFinishDownloadingDocuments();
  void OnFailedToDownloadObject(const std::string& reason);
  void Report();
  static void Say(const std::string& text);
  void stopLoading();  // the bar is full; who needs no files joins
  Routine JoinSoon();
  bool stopped_ = false;
};
