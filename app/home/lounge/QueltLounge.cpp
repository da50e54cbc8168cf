/*
 * Opens the hall when the wearer is in no room, looks after it while they are there, and closes it
 * when a room takes over. The plan is read on a worker, then the hall is built in one go; content_
 * says that it stands, opening_ that the reading is still under way. Scene changes pass through a
 * gate set on the BundleLoader, and rooms are entered through Enter; both darken the view first,
 * with a hold that has to be released at the end. Twice a second the avatar and foreign lights are
 * looked at again.
 */
#include "app/home/lounge/QueltLounge.h"

#include "app/backend/session/UserData.h"
#include "app/files/downloads/BundleLoader.h"
#include "app/home/lounge/LoungeHall.h"
#include "app/home/lounge/QueltLoungeAvatar.h"
#include "app/home/lounge/QueltLoungeContent.h"
#include "app/home/lounge/QueltLoungeHands.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/cover/RoomOpening.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/avatars/QueltAvatarLoader.h"
#include "app/people/headset/QueltComfortEffects.h"
#include "app/people/headset/QueltVirtualScreen.h"
#include "app/people/headset/QueltXRSession.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "base/Workers.h"
#include "base/data/Assets.h"
#include "base/data/Files.h"
#include "engine/bundles/Resources.h"
#include "engine/render/Light.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

void QueltLounge::Boot() {
  const QueltXRSession* session = DeviceManager::IsHeadset() ? QueltXRSession::Instance.Get() : nullptr;
  if (session && session->Rig()) Create(*session->Rig());
}

QueltLounge* QueltLounge::Create(QueltXRRig& rig) {
  if (Instance) return Instance.Get();
  if (!Files::Exists(Assets::Path("worlds/" + std::string(Plan) + ".json"))) {
    Log::Warning("[QueltLounge] This build has no lounge scene (QueltLounge); the lobby stays empty.");
    return nullptr;
  }
  auto& made = Scenes::Kept().Add(std::string(SceneName)).Add<QueltLounge>();
  // The rig arrives only after the component has been added, so OnCreate must not count on it;
  // OnStart is the first to use it.
  made.rig_ = rig;
  return &made;
}

void QueltLounge::OnCreate() {
  Instance = this;
  Here = this;
  Scenes::loaded().Listen(this, &QueltLounge::OnSceneLoaded);
  Scenes::activeChanged().Listen(this, &QueltLounge::OnActiveSceneChanged);
  const Ref<QueltLounge> self(this);
  // The gate is static and can be called when this lounge is gone or switched off. It therefore
  // checks its reference each time and otherwise activates the scene directly, so loading never
  // hangs on the lounge.
  BundleLoader::SceneActivationGate = [self](BundleLoader::Activate activate) {
    if (self && self->ActiveAndEnabled())
      self->Run(self->Switch(std::move(activate)));
    else
      activate().Forget();
  };
}

void QueltLounge::OnStart() {
  // Keeps the view dark while the first hall is put together. Open releases it, also when the plan
  // can't be read.
  if (rig_) rig_->Effects().Hold(this);
  Run(Open());
}

void QueltLounge::OnDestroy() {
  // Only the current lounge clears the gate, so one that is no longer the instance can't remove
  // the gate of another.
  if (Instance == this) BundleLoader::SceneActivationGate = nullptr;
}

// ---- opening and closing

Routine QueltLounge::Open() {
  if (content_ || opening_) co_return;
  // Set before the wait, as content_ stays empty until the plan is read and a second call in
  // between would build a second hall.
  opening_ = true;
  // Shared with the worker, so the plan stays alive for as long as it is being read, even if this
  // routine ends first.
  auto plan = std::make_shared<FurnishedSpace>();
  const std::string wrong = co_await Workers::Run([plan] { return FurnishedSpace::Read(std::string(Plan), *plan); });
  opening_ = false;
  if (!wrong.empty()) {
    Log::Warning("[QueltLounge] " + wrong + "; the lobby stays empty.");
    if (rig_) rig_->Effects().Release(this);
    co_return;
  }
  content_ = LoungeHall::Build(Scenes::Kept().Add("QueltLoungeHall"), *plan, -Up * Below);
  // Building left the room's surroundings in force, so the hall's are switched on here; Close
  // restores them.
  content_->lighting->Apply();
  StandInHall();
  People();
  QuietOtherLights();
  content_->Opened();
  (*Opened)(*content_);
  co_await NextFrame();
  if (rig_) rig_->Effects().Release(this);
}

// Listeners are told while the hall still stands, so they can let go of what is in it. Then
// surroundings, hands and foreign lights are put back, and the hall itself goes last.
void QueltLounge::Close() {
  if (!content_) return;
  content_->Closing();
  (*Closing)();
  content_->lighting->Restore();
  DropHands();
  // Taking the list out leaves it empty for the next opening. Lights that were destroyed meanwhile
  // are passed over.
  for (const auto& [light, layers] : std::exchange(*quieted_, {})) {
    if (light) light->layers = layers;
  }
  avatar_ = incoming_ = nullptr;
  Destroy(content_->node());
  content_ = nullptr;
}

void QueltLounge::StandInHall() {
  if (!rig_ || !content_) return;
  const Node& spot = content_->spawn ? *content_->spawn : content_->node();
  rig_->SetInRoom(true);
  // Only the heading of the spot is used, so the wearer stays upright however it is tilted.
  rig_->TeleportTo(spot.position(), spot.rotation().ToEuler().y);
  if (QueltVirtualScreen* screen = QueltVirtualScreen::Instance.Get()) screen->Recenter();
}

// ---- who stands in the hall

void QueltLounge::OnFrame() {
  if (!content_ || Clock::RealTime() < nextLook_) return;
  nextLook_ = Clock::RealTime() + 0.5;
  People();
  QuietOtherLights();
}

void QueltLounge::People() {
  if (!rig_ || !content_) return;
  const UserData* user = UserData::Instance.Get();
  const std::string link = QueltAvatarDefaults::OrDefault(user && user->isLoggedIn ? user->avatarLink : "");
  // Spawns only if neither the avatar on show nor the one on its way has this link. A new one
  // loads beside the old, which stays visible until then; if the link changes again, the
  // unfinished one is replaced.
  if (!(avatar_ && avatar_->Url() == link) && !(incoming_ && incoming_->Url() == link)) {
    if (incoming_) Destroy(incoming_->node());
    incoming_ = QueltLoungeAvatar::Spawn(*rig_, *content_, link);
  }
  if (incoming_ && incoming_->Ready()) {
    if (avatar_) Destroy(avatar_->node());
    avatar_ = std::exchange(incoming_, nullptr);
    avatar_->Reveal();
  }
  // Plain hands stand in only until there is an avatar. They are made as a pair, so looking at the
  // first is enough.
  if (avatar_) {
    DropHands();
  } else if (!hands_[0] && rig_->LeftHand() && rig_->RightHand()) {
    for (Hand side : {Hand::Left, Hand::Right})
      hands_[static_cast<int>(side)] =
          QueltLoungeHands::Create(*rig_->HandOf(side), side, content_->glove, content_->cuff);
  }
  rig_->ShowControllerModels(false);
}

void QueltLounge::DropHands() {
  for (Ref<QueltLoungeHands>& hand : hands_) {
    if (hand) Destroy(hand->node());
    hand = nullptr;
  }
}

// The sun of a room that is being put together above would shine in here, too. What lights only some layers, as in a
// preview, doesn't reach the hall. They stay on: others may switch them off meanwhile.
void QueltLounge::QuietOtherLights() {
  if (!content_) return;
  const std::vector<Light*> all(Light::All().begin(), Light::All().end());
  for (Light* light : all) {
    const Node& lamp = light->node();
    // A quieted light has no layers left and is skipped next time, so its old mask isn't
    // overwritten by 0: a light with 5 is noted once as 5. The hall's own lights and those on the
    // rig stay as they are.
    if (!(light->layers & 1) || lamp.IsBelow(content_->node()) || (rig_ && lamp.IsBelow(rig_->node()))) continue;
    quieted_->emplace_back(Ref<Light>(light), std::exchange(light->layers, 0));
  }
}

// ---- between rooms

void QueltLounge::OnSceneLoaded(Scene& scene, SceneMode mode) {
  const BundleLoader* loader = BundleLoader::Instance.Get();
  if (content_) {
    QuietOtherLights();
  } else if (!opening_ && !PlayerNetworkSetup::Instance.Get() &&
             (loader ? loader->ReplacedEverything(scene, mode) : mode == SceneMode::Alone)) {
    Run(Open());
  }
}

void QueltLounge::OnActiveSceneChanged(Scene&) { QuietOtherLights(); }

Routine QueltLounge::UntilDark() {
  // Gives up after 1.5 seconds of real time, so a fade that never finishes can't block a change of
  // rooms.
  const double deadline = Clock::RealTime() + DarkTimeout;
  while (rig_ && !rig_->Effects().IsDark() && Clock::RealTime() < deadline) co_await NextFrame();
}

// Nobody sees how one scene takes the place of another: that holds up a frame.
Routine QueltLounge::Switch(std::function<Task<>()> activate) {
  // A fresh object for each call serves as the key of its hold, so a switch and an entry that
  // overlap don't release each other's.
  const Own<Object> hold = Make<Object>();
  if (rig_) rig_->Effects().Hold(hold.Get());
  co_await UntilDark();
  co_await activate();
  double deadline = Clock::RealTime() + ReopenTimeout;
  while (BundleLoader::Instance && BundleLoader::Instance->Switching && Clock::RealTime() < deadline)
    co_await NextFrame();
  // The new scene may make OnSceneLoaded open the hall again. Two frames give that time to begin,
  // and the loop after them waits until the plan is read, so the view doesn't brighten on a void.
  for (int i = 0; i < 2; ++i) co_await NextFrame();
  deadline = Clock::RealTime() + ReopenTimeout;
  while (opening_ && Clock::RealTime() < deadline) co_await NextFrame();
  if (rig_) rig_->Effects().Release(hold.Get());
}

bool QueltLounge::Enter(std::function<bool()> stillWanted, std::function<void()> enter) {
  // False means that the lounge won't call enter: with no hall open or opening, the caller has to
  // go in by itself.
  if (!content_ && !opening_) return false;
  Run(EnterRoom(std::move(stillWanted), std::move(enter)));
  return true;
}

Routine QueltLounge::EnterRoom(std::function<bool()> stillWanted, std::function<void()> enter) {
  waitingForRoom_ = true;
  // When the 150 seconds are over, the wearer is let in even if the room doesn't report ready,
  // provided it is still wanted.
  const double deadline = Clock::RealTime() + RoomReadyTimeout;
  while (Clock::RealTime() < deadline && stillWanted() && (opening_ || !RoomReady())) co_await NextFrame();
  if (!stillWanted()) {
    waitingForRoom_ = false;
    co_return;
  }
  const Own<Object> hold = Make<Object>();
  if (rig_) rig_->Effects().Hold(hold.Get());
  co_await UntilDark();
  waitingForRoom_ = false;
  // Asked again, as the wish may have been withdrawn while the view went dark. In that case the
  // hall stays open and the view comes back.
  if (stillWanted()) {
    // Closes first, so the room's surroundings and lights are back in force before enter runs.
    Close();
    enter();
    for (int i = 0; i < 2; ++i) co_await NextFrame();
    Resources::Sweep();
  }
  if (rig_) rig_->Effects().Release(hold.Get());
}

bool QueltLounge::RoomReady() {
  const SceneMaker* maker = SceneMaker::Instance.Get();
  // Without a SceneMaker, a loading cover that is no longer showing counts as loaded. RoomOpening
  // has to agree in both cases.
  return (maker ? maker->IsSceneFullyLoaded : !*Quelt::UI::QueltLoadingCover::IsShowing) && RoomOpening::Ready();
}
