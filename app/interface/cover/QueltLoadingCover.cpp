/*
 * Raises and drops the cover of PersistentLoadingCamera and drives the status line and the bar on
 * its canvas. Show starts the watchdog routine GiveUp, which hands the screen back when neither
 * text nor bar moves; Hold does without it and relies on an owner calling Keep. Hide undoes both.
 * Downloading and Assembling map their own amounts from 0 to 1 onto two stretches of one bar,
 * split at share. The state lasts for a run and is shared by all calls.
 */
#include "app/interface/cover/QueltLoadingCover.h"

#include <cmath>

#include "app/interface/cover/PersistentLoadingCamera.h"
#include "app/interface/cover/QueltEntryClock.h"
#include "app/interface/cover/QueltLoadingHomeWatch.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/BarWord.h"
#include "app/interface/widgets/QueltTopBar.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::UI {

struct QueltLoadingCover::State {
  Ref<QueltLoadingScreen> screen;
  Ref<RunningRoutine> watchdog;
  bool held = false, quieted = false, assembling = false;
  float share = DownloadShare;  // where downloading ends and assembling begins
};

QueltLoadingCover::State& QueltLoadingCover::Now() {
  static PerRun<State> state;
  return state;
}

static PersistentLoadingCamera* TheCamera() { return PersistentLoadingCamera::Instance.Get(); }

QueltLoadingScreen* QueltLoadingCover::Screen() {
  Ref<QueltLoadingScreen>& screen = Now().screen;
  // Found once and then remembered; null while there is no camera, canvas or screen below it, so
  // callers check.
  if (screen) return screen.Get();
  PersistentLoadingCamera* camera = TheCamera();
  if (!camera || !camera->loadingCanvas) return nullptr;
  screen = camera->loadingCanvas->node().Below<QueltLoadingScreen>();
  if (screen) EnsureBar(screen->node());
  return screen.Get();
}

void QueltLoadingCover::EnsureBar(Node& screen) {
  Node* bar = screen.Child(QueltTopBar::Name);
  if (!bar) {
    QueltTopBar::Built built = QueltTopBar::Build(screen);
    built.quit.clicked.Listen(Action<>(&QueltTopBar::Leave));
    bar = &built.bar.node();
  }
  if (bar->Child("Home")) return;
  Node& home = QueltTopBar::Home(*bar);
  // With six children the button gets index 3.
  home.SetIndex(std::max(static_cast<int>(bar->children().size()) - 3, 0));  // before the line and the way out
  home.Add<QueltLoadingHomeWatch>();
  BarWord::PutBelowQuiet(*bar);  // as at home
}

// ---- up and down

void QueltLoadingCover::Show(std::string_view statusKey) {
  PersistentLoadingCamera* camera = TheCamera();
  if (!camera) return;
  camera->ActivateLoadingCamera();
  IsShowing = true;
  Say(statusKey);
  Progress(-1);
  // Two watchdogs must not count side by side.
  StopWatching();
  Now().watchdog = camera->Run(GiveUp(*camera));
}

void QueltLoadingCover::Hold(std::string_view statusKey) {
  PersistentLoadingCamera* camera = TheCamera();
  if (!camera) return;
  StopWatching();
  Now().held = true;
  IsShowing = true;
  camera->ActivateLoadingCamera();
  Say(statusKey);
}

void QueltLoadingCover::Keep() {
  if (!Now().held) return;
  Quiet(QueltPopup::IsOpen());
  PersistentLoadingCamera* camera = TheCamera();
  // The cover may have been dropped in between, for one by the camera when a scene has loaded;
  // while held it goes up again.
  if (camera && camera->loadingCamera && !camera->CoverUp()) camera->ActivateLoadingCamera();
}

void QueltLoadingCover::Drop() { Hide(); }

void QueltLoadingCover::Hide() {
  IsShowing = false;
  Now().held = false;
  ResetBands();
  Quiet(false);
  StopWatching();
  if (TheCamera()) TheCamera()->DeactivateLoadingCamera();
}

// ---- what it says

void QueltLoadingCover::Say(std::string_view statusKey) {
  QueltLoadingScreen* screen = Screen();
  if (screen) LocalizedText::Say(screen->status.Get(), statusKey);
}

void QueltLoadingCover::SayLeaving() {
  if (QueltLoadingScreen* screen = Screen()) screen->Restart();
  Say("loading.leaving");
}

void QueltLoadingCover::SetCounting(bool counting) {
  if (QueltLoadingScreen* screen = Screen()) screen->SetIndeterminate(!counting);
}

void QueltLoadingCover::Progress(float amount) {
  SetCounting(amount >= 0);
  QueltLoadingScreen* screen = Screen();
  if (amount >= 0 && screen && screen->progress) screen->progress->SetValue(amount);
}

void QueltLoadingCover::ResetBands() {
  Now().share = DownloadShare;
  Now().assembling = false;
}

float QueltLoadingCover::DownloadingValue(float amount) {
  // A fetch widens the first stretch, unless assembling has begun, since moving the split then
  // would make the bar jump. Half of a fetch stands at 0.5 * 0.8 = 0.4.
  if (amount >= 0 && !Now().assembling) Now().share = FetchingShare;
  return Clamp01(amount) * Now().share;
}

void QueltLoadingCover::Downloading(float amount) { Progress(amount < 0 ? amount : DownloadingValue(amount)); }

void QueltLoadingCover::Assembling(float amount) {
  if (amount < 0) return Progress(amount);
  Now().assembling = true;
  // Half assembled gives 0.8 + 0.5 * 0.2 = 0.9 after a fetch, and 0.35 + 0.5 * 0.65 = 0.675
  // without one.
  Progress(Now().share + std::min(amount, 1.0f) * (1 - Now().share));
}

void QueltLoadingCover::Quiet(bool hush) {
  QueltLoadingScreen* screen = Screen();
  // quieted stays unchanged while there is no bar, so a later call tries again.
  if (hush == Now().quieted || !screen || !screen->progress) return;
  Now().quieted = hush;
  screen->progress->node().SetActive(!hush);
  if (screen->status) screen->status->node().SetActive(!hush);  // half of it would look out below the question
}

// ---- watching over it

void QueltLoadingCover::StopWatching() {
  if (Now().watchdog) Now().watchdog->Stop();
  Now().watchdog = nullptr;
}

Routine QueltLoadingCover::GiveUp(PersistentLoadingCamera& camera) {
  constexpr float LongestFrame = 0.5f, Moved = 0.0005f;
  // An amount of -2 stands apart from the -1 of a sweeping bar, so the first round counts as a
  // change.
  float still = 0, amount = -2;
  std::string status;
  while (still < GiveUpAfterSeconds && camera.loadingCamera) {
    Quiet(QueltPopup::IsOpen());
    // An open question stops the count, as the wait is then for an answer.
    if (QueltPopup::IsOpen()) still = 0;
    if (QueltLoadingScreen* screen = Screen()) {
      float newAmount = screen->progress && screen->progress->enabled() ? screen->progress->value() : -1;
      std::string_view newStatus = screen->status ? std::string_view(screen->status->text()) : std::string_view();
      if (std::abs(newAmount - amount) > Moved || newStatus != status) {
        amount = newAmount;
        status = newStatus;
        still = 0;
      }
    }
    if (!camera.CoverUp()) {  // somebody else took it down
      Now().watchdog = nullptr;
      IsShowing = false;
      co_return;
    }
    co_await NextFrame();
    // A single frame of 10 s adds just 0.5 s, so one long stall does not use up the patience.
    still += std::min(Clock::RealDelta(), LongestFrame);
  }
  // Cleared first, as HandBack may lead to Hide, and StopWatching would then stop this very
  // routine.
  Now().watchdog = nullptr;
  if (IsShowing) HandBack();
}

void QueltLoadingCover::HandBack() {
  std::string seconds = std::to_string(static_cast<int>(GiveUpAfterSeconds));
  Log::Warning("[QUELT] Nothing happened for " + seconds + "s after the cover went up — handing the screen back.");
  QueltEntryClock::End("nothing moved for " + seconds + " s; loading screen handed back");
  // True means that the entry is being ended elsewhere, so the cover stays up.
  if ((*giveUpEntry)()) return;
  IsShowing = false;
  if (TheCamera()) TheCamera()->DeactivateLoadingCamera();
}

}  // namespace Quelt::UI
