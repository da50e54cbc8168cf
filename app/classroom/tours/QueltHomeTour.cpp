/*
 * Leads a person through the home screen, one card and one spoken line at a time. Begin or GoOn
 * adds the component to the active scene, OnStart ties it to the coach's buttons and to events
 * that end it, and Tour then runs as a routine: it waits for a quiet home screen, greets, goes
 * through the steps and says goodbye. The button handlers mostly set flags that these routines
 * read on the next frame. Finish and OnDestroy both end the tour, and leaving_ lets only the first
 * of them do the work. The place reached is kept in left, outside the component, so that GoOn can
 * take it up again.
 */
#include "app/classroom/tours/QueltHomeTour.h"

#include "app/backend/client/QueltTutorialAccount.h"
#include "app/backend/session/UserData.h"
#include "app/classroom/tours/QueltCoach.h"
#include "app/classroom/tours/QueltTutorialVoice.h"
#include "app/classroom/tours/QueltWorldTourEntry.h"
#include "app/home/entering/QueltEntry.h"
#include "app/home/lists/HomeUIDisabler.h"
#include "app/home/lists/QueltProfileMenu.h"
#include "app/home/lists/spaces/TPSLoader.h"
#include "app/home/lounge/QueltLounge.h"
#include "app/interface/cover/PersistentLoadingCamera.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltScreen.h"
#include "app/interface/sound/QueltUISound.h"
#include "app/making/portal/MySceneCreator.h"
#include "app/people/headset/QueltVirtualScreen.h"
#include "app/settings/QueltSettingsPanel.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

using namespace Quelt::UI;

namespace Quelt::Tutorial {

namespace {

constexpr const char* HomeName = "HomeScene";

TPSLoader* Spaces() { return TPSLoader::Instance.Get(); }
// The questions below build on this one, so they may use Spaces() without asking again whether it
// is there.
bool SpacesShown() { return Spaces() && Spaces()->node().shown(); }
bool InScenes() { return SpacesShown() && Spaces()->InScenes(); }
bool DetailsOpen() { return SpacesShown() && Spaces()->sceneDetailsMenu && Spaces()->sceneDetailsMenu->shown(); }
bool SceneChosen() { return InScenes() && Spaces()->waysIn && Spaces()->waysIn->shown(); }
bool SettingsOpen() { return QueltSettingsPanel::IsOpen(); }

// One that can be opened without a password.
Box* FirstCard(const Ref<Node>& list) {
  // Takes the first shown child that has a Button and no visible lock. The result is null when the
  // list is hidden or no child fits, and callers treat that as a target that isn't there yet.
  if (!list || !list->shown()) return nullptr;
  for (const Node* card : list->children()) {
    const Node* lock = card->Child("Lock");
    if (card->shown() && card->Get<Button>() && !(lock && lock->shown())) return card->Get<Box>();
  }
  return nullptr;
}
Box* FirstSpace() { return SpacesShown() ? FirstCard(Spaces()->tpSpawnContent) : nullptr; }
// Opening a space takes two presses. Once its details are open, the light moves from the card in
// the list to the button that enters, within the same step.
Box* WayIntoSpace() { return DetailsOpen() ? TourTargets::FindUi("SingleWayIn/Enter") : FirstSpace(); }
Box* FirstScene() { return InScenes() ? FirstCard(Spaces()->sceneTpContent) : nullptr; }

void CloseDetails() {
  if (DetailsOpen()) Spaces()->CloseDetails();
}
void BackToSpaces() {
  // Closes the details first, then leaves the scenes, so the list of spaces is what remains in
  // sight.
  CloseDetails();
  if (InScenes()) Spaces()->OnClickReturn();
}
void ShowSpaces() {
  if (HomeUIDisabler* menus = SpacesShown() ? nullptr : HomeUIDisabler::Instance.Get()) menus->ShowLearningMode();
  BackToSpaces();
}
void ForgetSearch() {
  if (SpacesShown() && Spaces()->Searching()) Spaces()->searchField->SetText("");
}

// Somebody may have searched for what isn't there.
Box* SpaceToOpen() {
  Box* way = WayIntoSpace();
  // The search is emptied only when the list has finished loading, neither details nor scenes are
  // open and still no card fits. A search that finds something is left alone.
  if (!way && !DetailsOpen() && !InScenes() && SpacesShown() && !Spaces()->Loading()) ForgetSearch();
  return way;
}

// Forms, menus and windows that people have opened are theirs until they close them. The details of a space or scene
// belong to the page: the tour speaks of them.
bool IsElsewhere(const QueltHomeTour::Step& step) {
  if (QueltPopup::IsOpen()) return false;  // the card knows
  for (const char* own : {"SpaceForm", "SceneForm", "LanguageMenu"}) {
    if (TourTargets::FindUi(own)) return true;
  }
  const QueltHoldsFocus* window = QueltHoldsFocus::Current();
  // A window doesn't count as elsewhere when the target of the step lies in it. That is why the
  // steps inside the settings can go on while the settings hold the focus.
  if (!window || window->node().name == "Details") return false;
  const Box* target = step.target ? step.target() : nullptr;
  return !target || !target->node().IsBelow(window->node());
}

auto Named(std::string_view path) {
  // The path is kept as a view that doesn't own its text, so it must outlive the step. String
  // literals do.
  return [path] { return TourTargets::FindUi(path); };
}

}  // namespace

// ---- its life

bool QueltHomeTour::IsHomeReady() {
  const HomeUIDisabler* menus = HomeUIDisabler::Instance.Get();
  if (Scenes::Active().name != HomeName || !UserData::Instance || !UserData::Instance->isLoggedIn) return false;
  if (PersistentLoadingCamera::CoverUp() || *QueltLoadingCover::IsShowing || *QueltEntry::IsEntering) return false;
  if (QueltPopup::IsOpen() || SettingsOpen() || !QueltProfileMenu::Shown) return false;
  if (!menus || !menus->AllUis || !menus->AllUis->node().shown()) return false;
  // With a headset the virtual screen must also be showing, and the lounge must not be holding for
  // the room.
  if (!DeviceManager::IsHeadset()) return true;
  return QueltVirtualScreen::Instance && QueltVirtualScreen::Instance->IsShowing() && !QueltLounge::IsHoldingForRoom();
}

void QueltHomeTour::Begin() {
  if (IsRunning()) return;
  // A fresh start drops the remembered place. GoOn therefore takes it out before it calls this.
  left->reset();
  running = Scenes::Active().Add("QueltHomeTour").Add<QueltHomeTour>();
}

bool QueltHomeTour::GoOn() {
  // The place is used up even if the checks then fail, for example because another person has
  // signed in.
  const std::optional<Left> stood = std::exchange(left.Get(), std::nullopt);
  if (!stood || !UserData::Instance || stood->person != UserData::Instance->id || IsRunning()) return false;
  Begin();
  // Tour looks at step_ only after its wait for a quiet screen, so setting it after Begin is early
  // enough.
  running->step_ = stood->step;
  return true;
}

void QueltHomeTour::Abort() {
  if (IsRunning()) running->Finish(false);
}

void QueltHomeTour::OnStart() {
  QueltCoach& coach = QueltCoach::Instance();
  coach.SkipRequested.Listen(this, &QueltHomeTour::AskToLeave);
  coach.ReplayRequested.Listen(this, &QueltHomeTour::Replay);
  coach.StepSkipRequested.Listen(this, &QueltHomeTour::SkipStep);
  Scenes::activeChanged().Listen(this, &QueltHomeTour::SceneChanged);
  QueltEntry::Began->Listen(Action<>(this, [this] { Finish(false); }));
  MySceneCreator::Made->Listen(Action<>(this, [this] { Finish(false); }));  // they go on with that
  Run(Tour());
}

// The home screen goes before the next scene is the active one: nobody tells of that in time.
void QueltHomeTour::OnDestroy() {
  if (running == this) running = nullptr;
  // Finish has already remembered and cleared if it ran first. Otherwise the node went together
  // with its scene, and both are done here.
  if (std::exchange(leaving_, true)) return;
  Remember();
  Clear();
}

void QueltHomeTour::SceneChanged(Scene& scene) {
  if (scene.name != HomeName) Finish(false);
}

void QueltHomeTour::Finish(bool seen) {
  // Several events can ask for the end at once, and clearing can have effects of its own; only the
  // first call gets past this line.
  if (std::exchange(leaving_, true)) return;
  if (seen)
    QueltTutorialAccount::MarkDone(QueltTutorialAccount::Current(), true);
  else
    Remember();
  Clear();
  Destroy(node());
}

void QueltHomeTour::Remember() {
  // A step whose target was pressed counts as understood: leaving in step 3 after such a press
  // stores 4, without it 3. During the welcome step_ is empty and nothing is stored.
  if (step_ && UserData::Instance) left = Left{UserData::Instance->id, *step_ + (used_ ? 1 : 0)};
}

void QueltHomeTour::Clear() {
  QueltTutorialVoice::Hush();
  // Asks Exists first, since Instance would make a coach just to hide it.
  if (QueltCoach::Exists()) QueltCoach::Instance().Hide();
}

void QueltHomeTour::AskToLeave() {
  if (leaving_ || QueltPopup::IsOpen()) return;
  // Leaving on purpose counts as having seen the tour, so Finish marks it done and keeps no place
  // to go on from.
  QueltPopup::Ask(QueltLoc::Get("tutorial.ui.leaveTitle"), QueltLoc::Get("tutorial.ui.leaveBody"),
                  QueltLoc::Get("tutorial.ui.leaveConfirm"), QueltLoc::Get("tutorial.ui.keepGoing"),
                  {this, [this] { Finish(true); }});
}

// ---- what it shows

std::vector<QueltHomeTour::Step> QueltHomeTour::Steps() {
  const auto no = [](bool (*holds)()) { return [holds] { return !holds(); }; };
  std::vector<Step> steps;
  if (DeviceManager::IsHeadset()) steps.push_back({.line = "tut_home_vr_screen", .icon = "view_in_ar"});
  // The order matters, as steps rely on what earlier ones opened. If the person skips the card
  // step, no scenes are open: the scene and ways steps drop out through skipIf, and the close and
  // back steps find their done already true. Each step with onSkip uses it to bring about the
  // state that the next ones expect.
  const std::vector<Step> all{
      {.line = "tut_home_07_mine",  // first: many come to make one
       .icon = "folder",
       .target = Named("Tabs/PortalPanel"),
       .then = Named("TopBar/home.createSpace")},
      {.line = "tut_home_02_spaces", .icon = "public", .target = Named("Tabs/SpacesPanel"), .enter = &ShowSpaces},
      {.line = "tut_home_03_browse", .icon = "search", .target = Named("Head/Search"), .enter = &ShowSpaces},
      {.line = "tut_home_04_card",
       .icon = "touch_app",
       .target = &SpaceToOpen,
       .done = &InScenes,
       .enter =
           [] {
             // ShowSpaces would also close details and leave scenes. Somebody who went ahead
             // during the step before keeps what they opened.
             if (!SpacesShown()) ShowSpaces();
           },
       .onSkip = &CloseDetails},
      {.line = "tut_home_04b_scene",
       .icon = "touch_app",
       .target = &FirstScene,
       .done = &SceneChosen,
       .skipIf = no(&InScenes)},
      {.line = "tut_home_05_ways", .icon = "directions_walk", .target = Named("WaysIn"), .skipIf = no(&SceneChosen)},
      {.line = "tut_home_06_close",
       .icon = "touch_app",
       .target = Named("Details/Close"),
       .done = no(&DetailsOpen),
       .onSkip = &CloseDetails},
      {.line = "tut_home_08_back",
       .icon = "home",
       .target = Named("Head/Back"),
       .done = no(&InScenes),
       .onSkip = &BackToSpaces},
      {.line = "tut_home_09_quelt",
       .icon = "explore",
       .target = Named("Tabs/WorldsPanel"),
       .enter =
           [] {
             ShowSpaces();
             // Comes second because ForgetSearch does nothing while the spaces are hidden.
             ForgetSearch();
           }},
      {.line = "tut_home_11_online", .icon = "person", .target = Named("TopBar/Online")},
      {.line = "tut_home_12_language", .icon = "language", .target = Named("TopBar/Language")},
      {.line = "tut_home_13_settings", .icon = "settings", .target = Named("TopBar/Settings"), .done = &SettingsOpen},
      {.line = "tut_home_14_tours",
       .icon = "replay",
       .target = [] { return TourTargets::Under("QueltSettings", "Tours"); },
       .skipIf = no(&SettingsOpen),
       .dim = false},
      {.line = "tut_home_14b_close",
       .icon = "settings",
       .target = [] { return TourTargets::Under("QueltSettings", "Done"); },
       .done = no(&SettingsOpen),
       .onSkip = &QueltSettingsPanel::Close,
       .dim = false},
      {.line = "tut_home_15_account", .icon = "person", .target = Named("TopBar/Profile")},
  };
  steps.insert(steps.end(), all.begin(), all.end());
  return steps;
}

Routine QueltHomeTour::Tour() {
  constexpr double Settled = 0.8;  // seconds
  // Any frame that isn't ready starts the count again: a cover that appears after 0.5 seconds
  // costs the full 0.8 once it has gone.
  for (double since = Clock::RealTime(); Clock::RealTime() - since <= Settled; co_await NextFrame()) {
    if (!IsHomeReady()) since = Clock::RealTime();
  }
  if (leaving_) co_return;
  const std::vector<Step> steps = Steps();
  // The welcome and the goodbye count too. With 15 steps the total is 17: the welcome is 1, the
  // steps are 2 to 16, the goodbye is 17.
  const int total = static_cast<int>(steps.size()) + 2;
  if (!step_) co_await Welcome(total);
  // The member itself is the counter, so Remember knows the place at any moment. After GoOn it
  // already has a value, which also leaves out the welcome.
  for (step_ = step_.value_or(0); *step_ < steps.size(); ++*step_) {
    if (leaving_) co_return;
    const size_t i = *step_;
    if (i + 1 < steps.size()) QueltTutorialVoice::Prefetch(steps[i + 1].line);
    co_await Show(steps[i], static_cast<int>(i) + 2, total);
  }
  if (leaving_) co_return;
  // From here on nothing is left to remember. The tour is marked done before the goodbye, so
  // closing the app or leaving during that card doesn't bring it back.
  step_.reset();
  QueltTutorialAccount::MarkDone(QueltTutorialAccount::Current(), true);
  co_await Goodbye(total);
  // Read before Finish, which destroys the node that this component belongs to.
  const bool goes = toIsland_;
  Finish(false);
  if (goes) QueltWorldTourEntry::Enter();
}

// One chooses the language in which the rest is told.
Routine QueltHomeTour::Welcome(int total) {
  nextPressed_ = false;
  CoachCard card{.lineId = "tut_home_01_welcome", .icon = "waving_hand", .step = 1, .total = total};
  for (const auto& language : QueltLoc::Available) {
    card.choices.push_back({std::string(language.code),
                            std::string(language.nativeName),
                            language.code == QueltLoc::Language(),
                            {this, [this, code = language.code] {
                               // The language changes before the welcome ends, so the steps that
                               // follow are told in it.
                               QueltLoc::SetLanguage(code);
                               Next();
                             }}});
  }
  QueltCoach::Instance().Show(card, {}, true, true);
  Say(card.lineId);
  while (!nextPressed_) {
    Remind(false);
    co_await NextFrame();
  }
  QueltTutorialVoice::Hush();
}

Routine QueltHomeTour::Show(Step step, int number, int total) {
  constexpr double Patience = 4;     // seconds
  constexpr int64_t LookEvery = 15;  // frames
  used_ = false;
  if (step.skipIf && step.skipIf()) co_return;
  if (step.enter) step.enter();
  // There are two kinds of step. With done, the person has to do something and the step waits for
  // the result; without it, they read on and press next or the target itself.
  const bool acts = bool(step.done), reads = !acts;
  Box* target = step.target ? step.target() : nullptr;
  // Waits up to 4 seconds for a target that is still loading, then leaves the step out without a
  // card. A step that has no target, or whose done comes true meanwhile, doesn't wait.
  for (const double until = Clock::RealTime() + Patience; !(acts && step.done()) && step.target && !target;
       target = step.target()) {
    if (Clock::RealTime() > until) co_return;
    co_await NextFrame();
  }
  if (acts && step.done()) co_return;
  // Cleared only now, so that a press from before this card can't end it.
  nextPressed_ = skipPressed_ = false;
  QueltCoach& coach = QueltCoach::Instance();
  ShowCard(step, number, total);
  Say(step.line);
  const double began = Clock::RealTime();
  bool moved = false;
  const auto isGone = [&] { return step.skipIf && step.skipIf(); };
  while (!skipPressed_ && !(acts && step.done()) && !(reads && (nextPressed_ || used_ || isGone()))) {
    if (IsElsewhere(step)) {
      coach.Hide();
      co_await UntilBack(step);
      // The card returns without its line being spoken again.
      ShowCard(step, number, total);
    }
    // A step with a second target moves the light halfway through the line: if it lasts 6 seconds,
    // after 3.
    const bool moves = step.then && Clock::RealTime() > began + spoken_ / 2;
    Box* lit = !step.target ? nullptr : moves ? step.then() : step.target();
    // The target is looked up every frame, but the coach hears of it only every 15 frames, or at
    // once when the light moves on.
    if (Clock::Frame() % LookEvery == 0 || moves != moved) coach.Retarget(TourTargets::One(lit));
    moved = moves;
    if (acts) Remind(true);
    if (reads) HearPress(lit);
    co_await NextFrame();
  }
  QueltTutorialVoice::Hush();
  // Skipping is asked first, so it gets no celebration even if done came true in the same frame. A
  // reading step ended by next or by skipIf passes through all branches and goes straight on.
  if (skipPressed_) {
    if (step.onSkip) step.onSkip();
    co_await RealSeconds(0.25f);
  } else if (acts) {
    coach.Celebrate();
    QueltUISound::Play(QueltUICue::Success);
    co_await RealSeconds(0.45f);
  } else if (used_) {
    co_await UntilBack(step);
  }
}

void QueltHomeTour::ShowCard(const Step& step, int number, int total) {
  const bool acts = bool(step.done);
  // Only steps that ask for an action block clicks outside, and only where they darken. Those have
  // no next button but offer to skip the step.
  QueltCoach::Instance().Show({.lineId = step.line,
                               .icon = step.icon,
                               .primaryKey = acts ? "" : "common.next",
                               .onPrimary = {this, &QueltHomeTour::Next},
                               .showSkipStep = acts,
                               .step = number,
                               .total = total},
                              TourTargets::One(step.target ? step.target() : nullptr), step.dim, acts && step.dim,
                              step.dim ? CoachPlacement::Auto : CoachPlacement::Side);
}

// Whoever presses what is pointed at has understood the step, also where it is no button. In a field, they still write.
void QueltHomeTour::HearPress(const Box* lit) {
  if (!lit || !QueltScreen::PointerPressedThisFrame() || !QueltScreen::PointerOver(lit)) return;
  // A target with a text field leaves used_ false, so typing doesn't end the step.
  used_ = !lit->node().Below<TextField>();
}

// What a press opens is there once the button was let go.
Routine QueltHomeTour::UntilBack(Step step) {
  constexpr float Opens = 0.3f;  // seconds
  while (QueltScreen::PointerHeld()) co_await NextFrame();
  co_await RealSeconds(Opens);
  if (IsElsewhere(step)) QueltCoach::Instance().Hide();
  while (IsElsewhere(step)) co_await NextFrame();
}

Routine QueltHomeTour::Goodbye(int total) {
  nextPressed_ = false;
  QueltCoach& coach = QueltCoach::Instance();
  coach.Show({.lineId = "tut_home_16_done",
              .icon = "celebration",
              .primaryKey = "tutorial.ui.start3d",
              .primaryIcon = "view_in_ar",
              .onPrimary = {this,
                            [this] {
                              // Set before Next, since Tour reads it once this card is over. The
                              // other button calls Next alone and leaves it as it was.
                              toIsland_ = true;
                              Next();
                            }},
              .secondaryKey = "tutorial.ui.later",
              .onSecondary = {this, &QueltHomeTour::Next},
              .showSkip = false,
              .stackButtons = true,
              .step = total,
              .total = total},
             {}, true, true);
  Say("tut_home_16_done");
  QueltUISound::Play(QueltUICue::Success);
  coach.Confetti();
  while (!nextPressed_) co_await NextFrame();
}

// ---- what it says

void QueltHomeTour::Say(const std::string& line) {
  constexpr double Thinks = 12, AtLeast = 18;
  line_ = line;
  spoken_ = QueltTutorialVoice::Say(line);
  // The first reminder comes 12 seconds after the end of the line, but not before 18 in all: a
  // line of 3 seconds gives 18, one of 10 gives 22.
  remindAt_ = Clock::RealTime() + std::max(spoken_ + Thinks, AtLeast);
  reminders_ = 0;
}

void QueltHomeTour::Replay() {
  // Leaves the time and count of reminders as they are, so hearing the line again doesn't delay
  // the next one.
  if (!line_.empty()) QueltTutorialVoice::Say(line_);
}

// Twice; then it is quiet until somebody is there again.
void QueltHomeTour::Remind(bool nudges) {
  constexpr double Again = 25;
  constexpr int Most = 2;
  if (Clock::RealTime() < remindAt_) return;
  const Vector2 pointer = QueltScreen::PointerPosition();
  if (reminders_ >= Most && pointer == pointer_) return;
  // The count runs 1, 2 and then rests. When the pointer has moved since the last reminder, it
  // goes on at 1, so one more can follow after 25 seconds even if nothing moves.
  reminders_ = reminders_ >= Most ? 1 : reminders_ + 1;
  pointer_ = pointer;
  remindAt_ = Clock::RealTime() + Again;
  Replay();
  if (nudges) QueltMotion::Nudge(&QueltCoach::Instance().Card());
}

}  // namespace Quelt::Tutorial
