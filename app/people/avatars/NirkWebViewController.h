#pragma once
#include "app/people/avatars/NirkStudioMessage.h"
#include "base/Task.h"
#include "engine/web/WebPage.h"

// Shows the page of the avatar studio in a web view, within a hosted page that passes on what it says, or directly, and
// tells what happens there.
class NirkWebViewController final : public Component {
 public:
  enum class LoadMode : int32_t { HostedShell, DirectUrl };
  static std::string DefaultShellUrl();  // a setting; else that of our backend
  static constexpr std::string_view ShellUrlKey = "QUELT.Nirk.ShellUrl";

  Ref<WebPage> webView;
  LoadMode loadMode = LoadMode::HostedShell;
  std::string hostedShellUrl = DefaultShellUrl();
  bool autoFallbackToDirect = true;
  float fallbackTimeoutSeconds = 45;
  bool enableCameraAndMicrophone = true, forwardConsoleMessages = true;

  Event<> StudioReady;
  Event<const std::string&> StepChanged;
  Event<const NirkAvatar&> AvatarExported;
  Event<> StudioClosed;
  Event<const std::string&> StudioError, Logged;

  void OpenStudio(const std::string& studioUrl);
  void CloseStudio();
  std::string BuildShellUrl(const std::string& studioUrl);
  std::string ResolveAgainstStudio(const std::string& url);
  void OnMessage(const std::string& text);

  void OnDestroy() override;

 private:
  void Load(LoadMode mode);
  void StartWatchdog();
  Task<> FallbackWatchdog(int ticket);
  void StopWatchdog() { ++watchdog_; }
  void HearStudio(const NirkStudioMessage& message);
  void Log(const std::string& line);
  std::string studioUrl_;
  bool receivedStudioMessage_ = false, fellBackToDirect_ = false, subscribed_ = false;
  int watchdog_ = 0;  // rises when the running one no longer counts
};
