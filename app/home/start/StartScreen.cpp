/*
 * Builds the first screen and runs it from the terms of use to the loading of LoginScene.
 * UpdatesManager shows the terms unless they were accepted earlier, asks the server about the
 * version and raises onGetVersion. QueltIntiliazer listens to that event, measures the first
 * content, asks before fetching if there is something to fetch, and then opens the next scene.
 * Both write into one status label, and the builders at the end must fill their references before
 * either component runs.
 */
#include "app/home/start/StartScreen.h"

#include "app/backend/client/QueltCreatorApi.h"
#include "app/files/downloads/QueltDownloadLedger.h"
#include "app/home/start/EntryFrame.h"
#include "app/interface/cover/PersistentLoadingCamera.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/interface/widgets/QueltTopBar.h"
#include "base/Log.h"
#include "base/data/Settings.h"
#include "engine/scene/Application.h"
#include "engine/scene/System.h"
#include "engine/scene/Waits.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

// ---- an update

void VersionUiManager::Show(const VersionModel& version) {
  // The links are copied because the buttons can be clicked after the reply is gone: the caller's
  // model lives inside CheckVersion's answer. A platform without a link gets no button.
  links_ = version;
  description->SetText(version.description);
  vrButton->SetActive(!version.linkVr.empty());
  pcButton->SetActive(!version.linkPc.empty());
  mobileButton->SetActive(!version.linkMobile.empty());
  node().SetActive(true);
}

void VersionUiManager::Open(const std::string& link) {
  if (!System::OpenLink(link)) Log::Warning("[VersionUiManager] The link could not be opened: " + link);
}

void VersionUiManager::onClickLeave() { Application::Now().End(); }

// ---- terms and version

void UpdatesManager::OnStart() { Run(Begin()); }

Routine UpdatesManager::Begin() {
  co_await RealSeconds(2);
  // Agreement from an earlier start goes straight to the version check. Otherwise this routine
  // ends with the terms open, and OnAcceptTermsAndConditions carries on from there.
  if (Settings::Int(AgreedTerms) == 1) {
    Run(CheckVersion());
    co_return;
  }
  loadingLine->SetActive(false);
  termsWindow->SetActive(true);
  termsText->SetPosition({0, 1});
}

void UpdatesManager::OnAcceptTermsAndConditions() {
  termsWindow->SetActive(false);
  loadingLine->SetActive(true);
  Settings::SetInt(AgreedTerms, 1);
  Settings::Save();
  Run(CheckVersion());
}

void UpdatesManager::OnAcceptDownloadPermission() {
  // This handler deals with the window and the setting. The download itself is started by
  // QueltIntiliazer::Fetch, which Ask attaches to the same button.
  downloadWindow->SetActive(false);
  loadingLine->SetActive(true);
  Settings::SetInt(AllowedDownload, 1);
  Settings::Save();
}

void UpdatesManager::OnRefuseDownloadPermission() { Application::Now().End(); }

void UpdatesManager::OnTryAgain() {
  Say("loading.checking");
  Run(CheckVersion());
}

void UpdatesManager::OfferToTryAgain(bool offer) {
  again->node().SetActive(offer);
  progress->SetActive(!offer);
  LocalizedText::Say(title.Get(), offer ? "loading.serverGone.title" : "loading.title");
}

Routine UpdatesManager::CheckVersion() {
  OfferToTryAgain(false);
  // Six requests at most: the first and five retries. The pauses double from one second and are
  // capped at eight, so they run 1, 2, 4, 8 and 8 seconds, 23 in all.
  for (int failures = 0;;) {
    Reading<std::optional<VersionModel>> answer =
        co_await QueltCreatorApi::Get<std::optional<VersionModel>>("/tps/update");
    // Two layers are tested: whether the request succeeded, and whether its reply held a version
    // at all. An empty reply is retried like a failed request.
    if (answer && *answer) {
      const VersionModel& wanted = **answer;
      // The versions are compared for equality, not order: with isUpdates set, a program at 1.3 is
      // turned away just like one at 1.1 when the server names 1.2. Without isUpdates any version
      // may go on.
      bool tooOld = wanted.isUpdates && wanted.version != Application::Now().version;
      if (tooOld) {
        loadingLine->SetActive(false);
        updatePanel->Show(wanted);
      }
      // Listeners hear of both outcomes. After false the update panel stays open; when the retries
      // run out, nothing is raised and the start waits for the button.
      onGetVersion(!tooOld);
      co_return;
    }
    Log::Warning("[UpdatesManager] Version check failed: " + (answer ? "empty version reply" : answer.why));
    if (failures == Retries) break;
    ++failures;
    Say("loading.serverRetry", {std::to_string(failures)});
    co_await RealSeconds(std::min(std::exp2f(static_cast<float>(failures - 1)), 8.0f));
  }
  Say("loading.serverGone");
  OfferToTryAgain(true);
}

void UpdatesManager::Say(std::string_view key, QueltLoc::Arguments arguments) {
  LocalizedText::Say(status.Get(), key, std::move(arguments));
}

// ---- the first content

std::vector<std::string> QueltIntiliazer::StartKeys() {
  // Measure and Download both get their keys from here, so the size announced is that of the
  // content fetched. The voices are looked up by label and need no entry in this list.
  std::vector<std::string> keys{"LoginScene",        "HomeScene",       "GeneralScene",
                                "Effects/BlackHole", "Objects/Default", "SceneMaker/GameObject",
                                "PC/Camera"};
  for (std::string& line : Contents::Labelled("TutorialVoice")) keys.push_back(std::move(line));
  return keys;
}

void QueltIntiliazer::OnStart() {
  SetStatus("loading.checking");
  // This must be in place before the version reply arrives, since the event is what moves this
  // component on.
  updates->onGetVersion.Listen(this, &QueltIntiliazer::OnVersion);
}

void QueltIntiliazer::SetStatus(std::string_view key, QueltLoc::Arguments arguments) {
  LocalizedText::Say(status.Get(), key, std::move(arguments));
}

void QueltIntiliazer::SetBar(float share) {
  // The sweep runs while there is nothing to count. The first real share stops it, and nothing
  // here turns it on again.
  sweep->SetEnabled(false);
  bar->Set(share);
}

void QueltIntiliazer::OnVersion(bool mayGoOn) {
  if (!mayGoOn) return;
  SetStatus("loading.looking");
  QueltDownloadLedger::Measure(StartKeys(), {this, &QueltIntiliazer::OnSize}, {this, &QueltIntiliazer::OnFailed});
}

void QueltIntiliazer::OnSize(int64_t bytes, const std::string& manifest) {
  // The manifest is just kept at this point. It goes into the ledger once there is nothing left to
  // fetch, so a download that breaks off isn't recorded as present.
  manifest_ = manifest;
  if (bytes < 1) {
    QueltDownloadLedger::Remember(manifest_);
    SetBar(1);
    return SignIn();
  }
  announced_ = bytes;
  Ask("download.title", "download.message", {QueltNumbers::Bytes(static_cast<double>(bytes))});
}

void QueltIntiliazer::Ask(std::string_view titleKey, std::string_view key, QueltLoc::Arguments arguments) {
  LocalizedText::Say(updates->downloadTitle.Get(), titleKey);
  LocalizedText::Say(updates->downloadMessage.Get(), key, std::move(arguments));
  updates->acceptDownload->clicked.Listen(this, &QueltIntiliazer::Fetch);
  updates->loadingLine->SetActive(false);
  updates->downloadWindow->SetActive(true);
}

void QueltIntiliazer::Fetch() {
  SetStatus("loading.downloading");
  BundleLoader::Instance->Download(StartKeys(), {this, &QueltIntiliazer::OnProgress},
                                   {this, &QueltIntiliazer::OnComplete}, {this, &QueltIntiliazer::OnFailed});
}

void QueltIntiliazer::OnProgress(int64_t total, float percent) {
  // The size announced in the question is preferred, so that the numbers agree with it. It is
  // still 0 when measuring failed, and then the loader's total is used. With 200 MB announced and
  // percent at 25, the label gets 25 and 50 MB, and the bar 0.25.
  double whole = static_cast<double>(announced_ > 0 ? announced_ : total);
  SetStatus("loading.progressSize",
            {std::to_string(static_cast<int>(percent)), QueltNumbers::Bytes(whole * static_cast<double>(percent) / 100),
             QueltNumbers::Bytes(whole)});
  SetBar(percent / 100);
}

void QueltIntiliazer::OnFailed(const std::string& reason) {
  // A failed measuring and a failed download both end here. The download window is used again with
  // other texts, and accepting it starts Fetch with the full list of keys.
  Log::Warning("[QueltIntiliazer] The first content did not come: " + reason);
  SetStatus("loading.failed");
  Ask("loading.failed", "download.failedDetail");
}

void QueltIntiliazer::OnComplete() {
  QueltDownloadLedger::Remember(manifest_);
  SetStatus("loading.complete");
  SetBar(1);
  Run(SignInSoon());
}

Routine QueltIntiliazer::SignInSoon() {
  // Leaves the full bar on the screen for a moment before the scene changes.
  co_await RealSeconds(0.3f);
  SignIn();
}

// The next screen has the same frame: a cover between the two would only flash.
void QueltIntiliazer::SignIn() {
  BundleLoader::Instance->LoadScene("LoginScene");
  PersistentLoadingCamera::Instance->DeactivateLoadingCamera();
}

// ---- the scene

namespace {

QueltButton& MainButton(Node& parent, std::string name, std::string_view key,
                        ButtonVariant variant = ButtonVariant::Primary) {
  QueltButton& button = Factory::Button(parent, std::move(name), key, variant, ControlSize::Large);
  Factory::FillWidth(button.node());
  return button;
}

void AddLoadingLine(Node& column, UpdatesManager& updates, QueltIntiliazer& first) {
  Box& line = Factory::Rect(column, "Loading");
  line.SetAnchors({0, 0.5f}, {1, 0.5f}).SetPivot({0.5f, 0.5f}).SetOffsetMin({0, -120}).SetOffsetMax({0, 120});
  Factory::Column(line.node(), 20, {}, Align::MiddleLeft);
  updates.title = Factory::Text(line.node(), "Title", TextRole::Display, "loading.title");
  Label& status = Factory::Text(line.node(), "Status", TextRole::Body);
  status.node().Get<QueltThemedText>()->SetColor(ColorRole::TextSecondary);
  ProgressBar& bar = ProgressBar::Add(line.node(), "Progress");
  first.sweep = bar.node().Add<QueltIndeterminateBar>([&](QueltIndeterminateBar& sweep) { sweep.band = bar.Band(); });
  QueltButton& again = MainButton(line.node(), "Again", "browse.again");
  again.clicked.Listen(&updates, &UpdatesManager::OnTryAgain);
  again.node().SetActive(false);
  first.status = updates.status = status;
  first.bar = bar;
  updates.again = again;
  updates.progress = bar.node();
  updates.loadingLine = line.node();
}

void AddTerms(Node& column, UpdatesManager& updates) {
  Node& page = EntryFrame::Page(column, "Terms", "terms.title", "terms.intro", TextRole::Title);
  page.Get<Box>()->SetOffsetMin({0, 48}).SetOffsetMax({0, -124});
  page.Get<ColumnLayout>()->SetAlign(Align::UpperLeft);
  Node& place = Factory::Rect(page, "Place").node();
  Factory::Size(place, -1, -1, 1, 1);
  Image& ground = Factory::Panel(place, "Ground", ColorRole::SurfaceSunken, 10);
  ground.box().Fill();
  ScrollView& list = Factory::ScrollView(ground.node(), "Text");
  Factory::Stretch(*list.node().Get<Box>(), 8);
  Node& content = list.content()->node();
  Factory::Column(content, 6, {16, 24, 16, 16});
  // Four sections, each a title and a text: for i = 1 the keys are terms.1.title and terms.1. A
  // gap follows the first three, none the last.
  for (int i = 1; i <= 4; ++i) {
    std::string key = "terms." + std::to_string(i);
    Label& title = Factory::Text(content, "Title", TextRole::BodyStrong, key + ".title");
    title.node().Get<QueltThemedText>()->SetColor(ColorRole::TextPrimary);
    Label& text = Factory::Text(content, "Text", TextRole::Body, key);
    text.node().Get<QueltThemedText>()->SetColor(ColorRole::TextSecondary);
    if (i < 4) Factory::Size(Factory::Rect(content, "Gap").node(), -1, 12);
  }
  Node& row = Factory::Rect(page, "Agree");
  Factory::Row(row, 0);
  Factory::FillWidth(row);
  Toggle& read = Factory::Switch(row, "Read", "terms.read", true);
  QueltButton& accept = MainButton(page, "Accept", "terms.accept");
  // Accepting is locked until the switch is turned on, and locked again if it is turned off.
  accept.SetInteractable(false);
  read.changed.Listen(&updates, &UpdatesManager::OnCheckReadTerms);
  accept.clicked.Listen(&updates, &UpdatesManager::OnAcceptTermsAndConditions);
  updates.termsWindow = page;
  updates.termsText = list;
  updates.acceptTerms = accept;
}

void AddDownload(Node& column, UpdatesManager& updates) {
  Node& page = EntryFrame::Page(column, "Download", "download.title", "", TextRole::Title);
  // Ask rewrites this title later, so the label is looked up inside the finished page. The path
  // must match the nodes that EntryFrame::Page makes, since the label is dereferenced at once.
  updates.downloadTitle = *page.Child("Title/Text")->Get<Label>();
  updates.downloadMessage = Factory::Text(page, "Message", TextRole::Body);
  Factory::Rect(page, "Gap");
  QueltButton& accept = MainButton(page, "Accept", "download.accept");
  QueltButton& refuse = Factory::Button(page, "Refuse", "common.quit", ButtonVariant::Secondary, ControlSize::Large);
  Factory::FillWidth(refuse.node());
  accept.clicked.Listen(&updates, &UpdatesManager::OnAcceptDownloadPermission);
  refuse.clicked.Listen(&updates, &UpdatesManager::OnRefuseDownloadPermission);
  updates.downloadWindow = page;
  updates.acceptDownload = accept;
}

void AddUpdate(Node& column, UpdatesManager& updates) {
  Node& page = EntryFrame::Page(column, "Update", "update.title", "update.body", TextRole::Title);
  VersionUiManager& panel = page.Add<VersionUiManager>();
  panel.description = Factory::Text(page, "Description", TextRole::Body);
  Factory::Rect(page, "Gap");
  auto link = [&](std::string name, std::string_view key, void (VersionUiManager::*open)(),
                  ButtonVariant variant) -> Node& {
    QueltButton& button = MainButton(page, std::move(name), key, variant);
    button.clicked.Listen(&panel, open);
    return button.node();
  };
  // The link for the device in use is the prominent one: on a phone Mobile is primary and Pc
  // secondary, elsewhere the other way round. All three buttons are made, and Show later hides
  // those without a link.
  const bool phone = DeviceManager::IsMobile();
  panel.pcButton = link("Pc", phone ? "update.otherPc" : "update.pc", &VersionUiManager::OnClickPc,
                        phone ? ButtonVariant::Secondary : ButtonVariant::Primary);
  panel.mobileButton = link("Mobile", phone ? "update.thisDevice" : "update.mobile", &VersionUiManager::OnClickMobile,
                            phone ? ButtonVariant::Primary : ButtonVariant::Secondary);
  panel.vrButton = link("Vr", "update.vr", &VersionUiManager::OnClickVr, ButtonVariant::Secondary);
  QueltButton& leave = Factory::Button(page, "Leave", "common.quit", ButtonVariant::Secondary, ControlSize::Large);
  Factory::FillWidth(leave.node());
  leave.clicked.Listen(&panel, &VersionUiManager::onClickLeave);
  QueltTopBar::HideIfCannotClose(leave.node());
  updates.updatePanel = panel;
}

}  // namespace

void BuildStartScene(Scene& scene) {
  scene.Add("Device").Add<DeviceManager>();
  Node& column = EntryFrame::Build(scene);
  Node& start = scene.Add("Start");
  UpdatesManager& updates = start.Add<UpdatesManager>();
  // OnStart reads updates, so the reference is set while the component is being added and not
  // afterwards.
  QueltIntiliazer& first = start.Add<QueltIntiliazer>([&](QueltIntiliazer& made) { made.updates = updates; });
  AddLoadingLine(column, updates, first);
  AddTerms(column, updates);
  AddDownload(column, updates);
  AddUpdate(column, updates);
}
