/*
 * Counts down from a start time and a length kept in the room's properties, so that each device
 * reaches zero by the same clock. The master writes them on start and the others read them;
 * OnFrame does nothing until both are known. The end of the count or a press on the skip button
 * leads once to Finish, which has LoadingManager load the scene: at once on the master, by the
 * delayed routine elsewhere.
 */
#include "app/home/entering/LoadingTimer.h"

#include "app/home/entering/LoadingManager.h"
#include "app/interface/kit/ClockText.h"
#include "app/network/Multiplayer.h"
#include "engine/scene/Waits.h"

namespace {
constexpr const char *StartKey = "startTime", *DurationKey = "duration";
constexpr float SkipOfferedAfter = 2;  // seconds
}  // namespace

void LoadingTimer::OnCreate() {
  if (!Instance.Get()) Instance = this;
}

void LoadingTimer::OnEnable() {
  Multiplayer::Client().RoomPropertiesChanged.Listen(this, &LoadingTimer::Hear);
  if (!skipLoadSceneBtn) return;
  skipLoadSceneBtn->clicked.Listen(this, &LoadingTimer::Skip);
  skipLoadSceneBtn->node().SetActive(false);
}

void LoadingTimer::OnDisable() { Multiplayer::Client().RoomPropertiesChanged.Stop(this); }

void LoadingTimer::OnStart() {
  if (!Multiplayer::InRoom()) return;
  if (Multiplayer::Client().IsMaster())
    Write();
  else
    Read(Multiplayer::Client().room()->properties);
  Run(FixLater());
}

void LoadingTimer::Write() {
  Multiplayer::Client().SetRoomProperties({{StartKey, Multiplayer::Client().Milliseconds()}, {DurationKey, duration}});
}

void LoadingTimer::Read(const RoomTable& properties) {
  if (const int32_t* started = properties.Get<int32_t>(StartKey)) storedStartTime = *started;
  if (const int32_t* length = properties.Get<int32_t>(DurationKey)) storedDuration = *length;
}

void LoadingTimer::Hear(const RoomTable& changes) {
  // Changes without both keys are passed over, so a new start is never paired with an old length.
  if (changes.Get<int32_t>(StartKey) && changes.Get<int32_t>(DurationKey)) Read(changes);
}

Routine LoadingTimer::FixLater() {
  co_await Seconds(timerToFix);
  if ((storedStartTime && storedDuration) || !Multiplayer::InRoom()) co_return;
  Read(Multiplayer::Client().room()->properties);
  // Reading first keeps a countdown that was not heard of; only if there is still none does this
  // device begin one, master or not.
  if (!storedStartTime) Write();
}

int LoadingTimer::Left(int duration, int started, int now) {
  // Subtracting unsigned survives the wrap of the room's clock: from 2147483000 to -2147483296 is
  // 1000 ms, so 60 s become 59.
  auto elapsed = static_cast<int32_t>(static_cast<uint32_t>(now) - static_cast<uint32_t>(started));
  return duration - elapsed / 1000;
}

void LoadingTimer::OnFrame() {
  if (finished || !storedStartTime || !storedDuration) return;
  if (!isStillCounting() || skip) return Finish();
  LoadingManager* loader = LoadingManager::Instance.Get();
  if (loader && !loader->isLoading && skipLoadSceneBtn && !skipLoadSceneBtn->node().active() && !offeringSkip_)
    Run(OfferSkip());
  currentTimer = Left(storedDuration, storedStartTime, Multiplayer::Client().Milliseconds());
  Show(std::max(currentTimer + 1, 0));
}

Routine LoadingTimer::OfferSkip() {
  // Keeps OnFrame from running this again on each frame while the button is still hidden.
  offeringSkip_ = true;
  co_await Seconds(SkipOfferedAfter);
  offeringSkip_ = false;
  if (!finished && skipLoadSceneBtn) skipLoadSceneBtn->node().SetActive(true);
}

void LoadingTimer::Show(int seconds) {
  const std::string text = ClockText::TwoDigit(seconds);
  for (Label* label : {timeText.Get(), timeText2.Get()}) {
    if (label) label->SetText(text);
  }
}

void LoadingTimer::Finish() {
  finished = true;
  currentTimer = -1;
  Show(0);
  if (skipLoadSceneBtn) skipLoadSceneBtn->node().SetActive(false);
  LoadingManager* loader = LoadingManager::Instance.Get();
  if (!loader) return;
  if (Multiplayer::Client().IsMaster())
    loader->loadScene();
  else
    loader->Run(loader->loadSceneDelayed());
}
