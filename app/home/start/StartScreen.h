#pragma once
#include "app/backend/client/ApiConnection.h"
#include "app/files/downloads/BundleLoader.h"
#include "app/interface/kit/ProgressBar.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "base/data/Record.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/graphics/Label.h"

class Scene;
void BuildStartScene(Scene& scene);

struct VersionModel {
  bool isUpdates = false;  // an update is needed
  std::string version, linkMobile, linkPc, linkVr, description;
  FIELDS(isUpdates, version, linkMobile, linkPc, linkVr, description)
};

// Says that the program is too old, and where the new one is.
class VersionUiManager final : public Component {
 public:
  Ref<Node> vrButton, pcButton, mobileButton;
  Ref<Label> description;
  void Show(const VersionModel& version);
  void OnClickVr() { Open(links_.linkVr); }
  void OnClickPc() { Open(links_.linkPc); }
  void OnClickMobile() { Open(links_.linkMobile); }
  void onClickLeave();

 private:
  static void Open(const std::string& link);
  VersionModel links_;
};

// The terms of use, and whether this version may still be used.
class UpdatesManager final : public Component {
 public:
  static constexpr std::string_view AgreedTerms = "AgreedTerms", AllowedDownload = "AllowedDownload";
  static constexpr int Retries = 5;
  Event<bool> onGetVersion;  // false: an update is needed first
  Ref<Node> termsWindow, downloadWindow, loadingLine, progress;
  Ref<ScrollView> termsText;
  Ref<Button> acceptTerms, acceptDownload, again;
  Ref<Label> title, status, downloadTitle, downloadMessage;
  Ref<VersionUiManager> updatePanel;

  void OnCheckReadTerms(bool read) { acceptTerms->SetInteractable(read); }
  void OnAcceptTermsAndConditions();
  void OnAcceptDownloadPermission();
  void OnRefuseDownloadPermission();
  void OnTryAgain();  // once it has given up

  void OnStart() override;

 private:
  Routine Begin();
  Routine CheckVersion();
  void OfferToTryAgain(bool offer);
  void Say(std::string_view key, Quelt::UI::QueltLoc::Arguments arguments = {});
};

// Brings the first content onto this device, and opens the sign-in screen.
class QueltIntiliazer final : public Component {
 public:
  Ref<UpdatesManager> updates;
  Ref<Label> status;
  Ref<Quelt::UI::ProgressBar> bar;
  Ref<Quelt::UI::QueltIndeterminateBar> sweep;  // until there is something to count
  void OnStart() override;

 private:
  static std::vector<std::string> StartKeys();
  void SetStatus(std::string_view key, Quelt::UI::QueltLoc::Arguments arguments = {});
  void SetBar(float share);
  void OnVersion(bool mayGoOn);
  void OnSize(int64_t bytes, const std::string& manifest);
  void Ask(std::string_view titleKey, std::string_view key, Quelt::UI::QueltLoc::Arguments arguments = {});
  void Fetch();
  void OnProgress(int64_t total, float percent);
  void OnFailed(const std::string& reason);
  void OnComplete();
  Routine SignInSoon();
  void SignIn();
  int64_t announced_ = 0;
  std::string manifest_;  // of what is fetched, where only that tells later that it is here
};
