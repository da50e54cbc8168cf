/*
 * Runs the tour of the island from the loaded room to the way home. Tour() prepares the place,
 * then ShowAround() takes the steps in turn: Begin() sets up beacon, card and voice, and Watch()
 * is asked each frame how the step has ended. The buttons don't end a step themselves; they lead
 * to skipPressed_ or leaving_, which Watch() reads. What a step changed is put back by exit_,
 * after the step or, when one leaves in the middle, in OnDestroy().
 */
#include "app/classroom/tours/QueltWorldTour.h"

#include "app/classroom/tours/QueltCoach.h"
#include "app/classroom/tours/QueltTourBeacon.h"
#include "app/classroom/tours/QueltTourCardVR.h"
#include "app/classroom/tours/QueltTourSwitch.h"
#include "app/classroom/tours/QueltTutorialVoice.h"
#include "app/classroom/tours/TourIsland.h"
#include "app/classroom/tours/steps/SharedSteps.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/sound/QueltAudio.h"
#include "app/interface/sound/QueltUISound.h"
#include "app/network/VirtualWorldManager.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/MyFeet.h"
#include "app/room/wrist/QueltWristMenu.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "app/space/surroundings/Surroundings.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

using namespace Quelt::UI;

namespace Quelt::Tutorial {

namespace {

constexpr double Patience = 60, RemindAgain = 25;  // seconds
constexpr int Reminders = 2;                       // then it waits until somebody moves

bool RoomIsReady() {
  return SceneMaker::Instance && SceneMaker::Instance->IsSceneFullyLoaded && PlayerMovement::Instance();
}

TourStep::Boxes Ask(const std::function<TourStep::Boxes()>& boxes) { return boxes ? boxes() : TourStep::Boxes{}; }
void Do(const std::function<void()>& deed) {
  if (deed) deed();
}

// Three notes of a small bell; the middle one comes a little later.
std::shared_ptr<const SoundData> Bell() {
  // 39690 samples at 44100 a second are 0.9 s. The notes start at no more than 0.35, 0.3 and 0.25
  // * 0.35 = 0.0875 and fade, so their sum stays below 0.74 and within the range of -1 to 1.
  constexpr int Rate = 44100, Count = 39690;
  constexpr float Low = 1318.5f, Middle = 1975.5f, High = 2637, Later = 0.09f;
  auto sound = std::make_shared<SoundData>(SoundData{1, Rate, std::vector<float>(Count)});
  for (int i = 0; i < Count; ++i) {
    const float time = static_cast<float>(i) / Rate, first = 0.35f * std::exp(-5 * time),
                second = time <= Later ? 0 : 0.3f * std::exp(-4.5f * (time - Later));
    sound->samples[static_cast<size_t>(i)] = first * std::sin(2 * Pi * Low * time) +
                                             second * std::sin(2 * Pi * Middle * time) +
                                             0.25f * first * std::sin(2 * Pi * High * time);
  }
  return sound;
}

// Sounds once, and is gone.
class TourChime final : public Component {
 public:
  float pitch = 1;
  void OnStart() override { Run(Sound()); }

 private:
  Routine Sound() {
    constexpr float Length = 1.2f;  // seconds
    static PerRun<Own<SoundClip>> bell;
    if (!*bell) bell = SoundClip::Made("TourChime", Bell);
    SoundSource& source = node().Add<SoundSource>();
    source.clip = *bell;
    source.pitch = pitch;
    source.volume = 0.8f * QueltAudio::Effective(QueltAudioBus::Sfx);
    source.Play();
    co_await RealSeconds(Length);
    Destroy(node());
  }
};

}  // namespace

void QueltWorldTour::Create() {
  if (!IsRunning()) Scenes::Active().Add("QueltWorldTour").Add<QueltWorldTour>();
}

void QueltWorldTour::Chime(Vector3 at, float pitch) {
  Node& node = Scenes::Active().Add("TourChime");
  node.SetPosition(at);
  node.Add<TourChime>([&](TourChime& made) { made.pitch = pitch; });
}

std::vector<TourStep> QueltWorldTour::Steps(TourLearner& learner) {
  if (DeviceManager::IsHeadset()) return SharedSteps::Headset(learner);
  return DeviceManager::IsMobile() ? SharedSteps::Phone(learner) : SharedSteps::Computer(learner);
}

// ---- its life

void QueltWorldTour::OnCreate() {
  instance = this;
  learner_->Listen();
  QueltTourSwitch::SelfToggle = false;
}

void QueltWorldTour::OnDestroy() {
  // If another tour has taken over instance, its CurrentLine must stay.
  if (instance == this) {
    instance = nullptr;
    CurrentLine->clear();
  }
  // Leaving in the middle of a step passes over the exit in ShowAround(), so it is made up for
  // here. After a completed step exit_ is empty, and nothing is put back twice.
  Do(std::exchange(exit_, nullptr));
  FreePointer(false);
  QueltTutorialVoice::Hush();
  HideCard();
  QueltTourSwitch::SelfToggle = false;
}

Routine QueltWorldTour::Tour() {
  const double giveUp = Clock::RealTime() + Patience;
  while (!RoomIsReady() && Clock::RealTime() < giveUp) co_await NextFrame();
  co_await Seconds(0.6f);
  // The wait may also have ended because Patience ran out. Without the island the tour stops here
  // with begun_ still false, so OnFrame() doesn't try to rescue anybody.
  if (!Surroundings::Here) {
    Log::Error("[QueltWorldTour] The island did not load: ");
    QueltToasts::ShowKey("common.offline", ToastKind::Error);
    co_return;
  }
  TourIsland::NamePieces();
  QueltLoc::Changed().Listen(Action<>(this, [] { TourIsland::NamePieces(); }));  // one of the steps opens the settings
  TourIsland::HangPicture(node());
  TourIsland::PutPlayerAtStart(false);
  beacon_ = QueltTourBeacon::Create(node());
  Listen();
  begun_ = true;
  co_await ShowAround();
  // ShowAround() also returns when somebody has left; Finish() would then show a card again that
  // Leave() has just hidden.
  if (leaving_) co_return;
  Finish();
  co_await RealSeconds(2.8f);
  Leave();
}

void QueltWorldTour::Listen() {
  if (DeviceManager::IsHeadset()) {
    vrCard_ = QueltTourCardVR::Create();
    vrCard_->LeaveRequested.Listen(this, &QueltWorldTour::AskToLeave);
    vrCard_->StepSkipRequested.Listen(this, &QueltWorldTour::OnSkipStep);
    return;
  }
  QueltCoach& coach = QueltCoach::Instance();
  coach.SkipRequested.Listen(this, &QueltWorldTour::AskToLeave);
  coach.ReplayRequested.Listen(this, &QueltWorldTour::Replay);
  coach.StepSkipRequested.Listen(this, &QueltWorldTour::OnSkipStep);
}

Routine QueltWorldTour::ShowAround() {
  const std::vector<TourStep> steps = Steps(*learner_);
  for (size_t i = 0; i < steps.size(); ++i) {
    const TourStep& step = steps[i];
    // Asked when the step's turn comes, so what happened before can decide it. The number isn't
    // adjusted: if the third of ten is passed over, the card goes from 2 to 4 of 10.
    if (step.skipIf && step.skipIf()) continue;
    Begin(step, i + 1, steps.size());
    // Begin() has already asked for this step's line, and the voice keeps that while it plays or
    // is awaited, so loading the next one can't push it out.
    if (i + 1 < steps.size()) QueltTutorialVoice::Prefetch(steps[i + 1].line);
    Ending ending;
    while ((ending = Watch(step)) == Ending::None) co_await NextFrame();
    if (ending == Ending::Left) co_return;
    QueltTutorialVoice::Hush();
    if (ending == Ending::Skipped) {
      // onSkip comes before exit, while what the step has set up is still in place.
      Do(step.onSkip);
      Do(std::exchange(exit_, nullptr));
      beacon_->Hide();
      co_await RealSeconds(0.3f);
    } else {
      Do(std::exchange(exit_, nullptr));
      beacon_->Burst();
      Chime(MyFeet().value_or(Vector3()), 1);
      if (vrCard_)
        vrCard_->Celebrate();
      else
        QueltCoach::Instance().Celebrate();
      co_await RealSeconds(0.55f);
    }
    // Leaving may be confirmed during the pause. Another Begin() would then bring back the card
    // and the voice.
    if (leaving_) co_return;
  }
}

void QueltWorldTour::OnFrame() {
  // nextRescue_ leaves at least two seconds between rescues, so one fall doesn't chime in frame
  // after frame.
  if (!begun_ || leaving_ || Clock::RealTime() < nextRescue_ || !TourIsland::PlayerFell()) return;
  nextRescue_ = Clock::RealTime() + 2;
  TourIsland::PutPlayerAtStart(true);
  Chime(MyFeet().value_or(Vector3()), 0.8f);
}

// ---- a step

void QueltWorldTour::Begin(const TourStep& step, size_t number, size_t total) {
  Do(step.enter);
  exit_ = step.exit;
  // The button can still be pressed in the pause after the last step; without this the new step
  // would be skipped at once.
  skipPressed_ = false;
  CurrentLine = step.line;
  ShowBeacon(step);
  ShowCard(step, number, total);
  // Only a computer has its pointer freed, and only where the step has a guard or parts of the
  // interface to show.
  FreePointer(!DeviceManager::IsMobile() && !vrCard_ && (step.guard || step.hud));
  spoken_ = QueltTutorialVoice::Say(step.line);
  learner_->Begin(spoken_);
  began_ = Clock::RealTime();
  // After a line of 3 s the first reminder comes at 20 s, after one of 7 s at 21.
  remindAt_ = began_ + std::max(spoken_ + 14, 20.0f);
  reminders_ = 0;
}

void QueltWorldTour::ShowBeacon(const TourStep& step) {
  const auto place = TourIsland::Anchor(step.beacon);
  if (place)
    beacon_->ShowAt(place->position + step.beaconOffset, step.beaconRadius, TourIsland::ThingAt(step.beacon));
  else
    beacon_->Hide();
}

void QueltWorldTour::ShowCard(const TourStep& step, size_t number, size_t total) {
  constexpr float Dim = 0.8f;
  const CoachCard card{.lineId = step.line,
                       .eyebrowKey = "tutorial.ui.worldTour",
                       .icon = step.icon,
                       .keys = step.keys,
                       .escSkips = false,
                       .showSkipStep = !step.afterVoice,
                       .step = static_cast<int>(number),
                       .total = static_cast<int>(total)};
  const auto place = TourIsland::Anchor(step.beacon);
  if (vrCard_) {
    // A step that one only reads speaks of all of them.
    const std::set<std::string> tiles(step.tiles.begin(), step.tiles.end());
    // nullopt and an empty set differ here: a step without afterVoice that names no tiles passes
    // the empty set.
    QueltWristMenu::OnlyTiles(step.afterVoice ? std::nullopt : std::optional(tiles));
    vrCard_->Show(card);
    if (place) vrCard_->LeaveInSight(place->position);  // the thing itself, not where one stands before it
    return;
  }
  QueltCoach& coach = QueltCoach::Instance();
  coach.Show(card, Ask(step.hud), step.guard, step.guard, step.where, Dim);
  if (place) coach.LeaveInSight(place->position + step.beaconOffset);
  coach.Allow(Ask(step.allow));
  coach.Avoid(Ask(step.avoid));
}

void QueltWorldTour::HideCard() {
  QueltWristMenu::OnlyTiles({});
  if (vrCard_) vrCard_->Hide();
  if (QueltCoach::Exists()) QueltCoach::Instance().Hide();
}

QueltWorldTour::Ending QueltWorldTour::Watch(const TourStep& step) {
  constexpr int64_t LookEvery = 12;                  // frames: looking for parts of the interface takes a while
  constexpr double AtLeast = 0.6, AfterWords = 0.8;  // seconds
  if (leaving_) return Ending::Left;
  if (step.tick) step.tick(Clock::RealDelta());
  // At 60 frames a second this looks five times a second. The parts that ShowCard() was given may
  // have changed since the step began.
  if (!vrCard_ && Clock::Frame() % LookEvery == 0) {
    QueltCoach& coach = QueltCoach::Instance();
    if (step.hud) coach.Retarget(step.hud());
    if (step.allow) coach.Allow(step.allow());
    if (step.avoid) coach.Avoid(step.avoid());
    if (step.guard && step.guardIf) coach.Focus(step.guardIf());
  }
  const double since = Clock::RealTime() - began_;
  if (skipPressed_) return Ending::Skipped;
  if (since > AtLeast && step.done && step.done()) return Ending::Done;
  if (step.afterVoice && since > spoken_ + AfterWords) return Ending::Done;
  Remind(step);
  return Ending::None;
}

// Nobody is talked to all night by a program that they have left open.
void QueltWorldTour::Remind(const TourStep& step) {
  // With a line of 3 s the reminders come 20 s and 45 s after the step began. From 70 s on the
  // feet are compared in each frame with where they were at 45 s; half a metre starts a new count,
  // and the next words come 25 s later.
  constexpr float Moved = 0.5f;  // metres
  const double now = Clock::RealTime();
  if (now < remindAt_) return;
  const Vector3 feet = MyFeet().value_or(stoodAt_);
  if (reminders_ >= Reminders) {
    if (Distance(feet, stoodAt_) < Moved) return;
    reminders_ = 0;
  } else {
    ++reminders_;
    if (step.walking)
      QueltTutorialVoice::Say("tut_all_nudge");
    else
      Replay();
  }
  stoodAt_ = feet;
  remindAt_ = now + RemindAgain;
}

void QueltWorldTour::FreePointer(bool free) {
  // The same state is asked for repeatedly, by one step after the other and again at the end. The
  // exchange pairs one Drop with each Hold.
  if (std::exchange(holdsPointer_, free) == free) return;
  if (free)
    QueltPointerMode::Hold(this);
  else
    QueltPointerMode::Drop(this);
}

void QueltWorldTour::Replay() {
  if (!CurrentLine->empty()) QueltTutorialVoice::Say(*CurrentLine);
}

void QueltWorldTour::OnSkipStep() {
  if (!leaving_ && !CurrentLine->empty()) skipPressed_ = true;
}

// ---- its end

void QueltWorldTour::Finish() {
  FreePointer(false);
  beacon_->Hide();
  const CoachCard card{.lineId = "ui.tourDoneLine",
                       .eyebrowKey = "tutorial.ui.tourComplete",
                       .icon = "celebration",
                       .showSkip = false,
                       .escSkips = false};
  if (vrCard_) {
    vrCard_->Show(card);
    vrCard_->Celebrate();
  } else {
    QueltCoach::Instance().Show(card, {}, false, false, CoachPlacement::Top);
    QueltCoach::Instance().Confetti();
  }
  QueltUISound::Play(QueltUICue::Success);
}

void QueltWorldTour::AskToLeave() {
  if (leaving_ || QueltPopup::IsOpen()) return;
  QueltPopup::Ask(QueltLoc::Get("tutorial.ui.leaveTitle"), QueltLoc::Get("tutorial.ui.leaveBody"),
                  QueltLoc::Get("tutorial.ui.leaveConfirm"), QueltLoc::Get("tutorial.ui.keepGoing"),
                  {this, &QueltWorldTour::Leave});
}

void QueltWorldTour::Leave() {
  // Both the end of Tour() and the popup lead here, and the exchange lets the room be left once.
  // It also makes Watch() answer Left, which ends ShowAround().
  if (std::exchange(leaving_, true)) return;
  QueltTutorialVoice::Hush();
  HideCard();
  VirtualWorldManager::LeaveRoomAndLoadHomeScene();
}

}  // namespace Quelt::Tutorial
