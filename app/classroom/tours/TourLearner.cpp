/*
 * Works out where somebody on the island is and what they have done there. Position, lantern and
 * lamp are read afresh from the scene at each question. Looking and running are sums instead: a
 * Begin call clears them, then Look or Watch must run in each frame to add to them. Messages and
 * reactions are counted by events, so those counts stay still until Listen has been called.
 */
#include "app/classroom/tours/TourLearner.h"

#include "app/classroom/tours/TourIsland.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/headset/QueltXRMoves.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/MyFeet.h"
#include "app/room/InteractionsManager.h"
#include "app/space/carrying/QueltFlatGrab.h"
#include "app/together/chat/ChatPhotonManager.h"
#include "base/AlongGround.h"
#include "engine/input/Keyboard.h"
#include "engine/physics/Mover.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"
#include "engine/sound/Microphone.h"

namespace Quelt::Tutorial {

void TourLearner::Listen() {
  ChatPhotonManager::MessageArrived->Listen(this, &TourLearner::OnMessage);
  InteractionsManager::ReactionPlayed->Listen(this, &TourLearner::OnReaction);
}

void TourLearner::Begin(float spoken) {
  spoken_ = spoken;
  began_ = Clock::RealTime();
}

double TourLearner::Since() const { return Clock::RealTime() - began_; }

// ---- where they are

bool TourLearner::Near(std::string_view anchor, float radius) {
  const auto place = TourIsland::Anchor(anchor);
  const std::optional<Vector3> feet = MyFeet();
  return place && feet && FlatDistance(*feet, place->position) < radius;
}

// Height alone would let a jump through, so they must stand on the ground too. The rig answers
// that if there is one, otherwise the body of the legs; with neither, height and place decide.
bool TourLearner::OnPodium() {
  constexpr float High = 0.8f;  // metres
  const std::optional<Vector3> feet = MyFeet();
  const QueltXRRig* rig = QueltXRRig::Current.Get();
  const PlayerMovement* legs = PlayerMovement::Instance();
  const Mover* body = legs ? legs->node().Get<Mover>() : nullptr;
  if (rig ? !rig->Moves().Grounded() : body && !body->onGround()) return false;  // a jump beside it is as high
  return feet && feet->y > High && (Near("Platform", 5.5f) || Near("Nook", 9));
}

void TourLearner::JumpHigher(bool higher) {
  static PerRun<std::optional<float>> usual, usualInHeadset;
  PlayerMovement* legs = PlayerMovement::Instance();
  const auto set = [higher](float& height, std::optional<float>& before) {
    constexpr float High = 1.3f;  // metres
    // The usual height is kept just once: a second call to raise it would otherwise save 1.3 as
    // the usual one. Going back empties the memory, so lowering twice changes nothing.
    if (higher && !before) before = std::exchange(height, High);
    if (!higher && before) height = *std::exchange(before, std::nullopt);
  };
  set(*QueltXRMoves::JumpHeight, *usualInHeadset);
  if (legs) set(legs->jumpHeight, *usual);
}

// ---- looking around and running

float TourLearner::Yaw() {
  const Camera* view = Camera::Main();
  return view ? view->node().rotation().ToEuler().y : 0;
}

void TourLearner::BeginLooking() {
  turned_ = 0;
  yaw_ = Yaw();
}

// A jump is no look around: somebody was put elsewhere.
void TourLearner::Look() {
  constexpr float Jump = 45;  // degrees
  // The remainder takes the short way round: from 350 to 10 degrees the difference is -340, which
  // becomes 20.
  const float now = Yaw(), by = std::abs(std::remainder(now - yaw_, 360.0f));
  if (by < Jump) turned_ += by;
  // Also after a jump, so that the next frame is measured from the new direction.
  yaw_ = now;
}

void TourLearner::BeginRunning() {
  ran_ = 0;
  stood_ = MyFeet().value_or(Vector3());
}

void TourLearner::Watch(float seconds) {
  const PlayerMovement* legs = PlayerMovement::Instance();
  if (!legs) return;
  // Halfway between the two speeds: with 2 and 4, they must be faster than 3. Holding Shift
  // against a wall adds nothing.
  const float fast = (legs->walkSpeed + legs->runSpeed) / 2;
  const bool runs = DeviceManager::IsMobile() ? legs->isRunning : Keyboard::Shift();
  // Without feet the last place stands in, so the distance is 0 and nothing is added.
  const Vector3 feet = MyFeet().value_or(stood_);
  if (seconds > 0 && runs && FlatDistance(stood_, feet) / seconds > fast) ran_ += seconds;
  stood_ = feet;
}

// ---- the lantern and the lamp

bool TourLearner::LanternHeld() {
  const RuntimeMadeObject* lantern = TourIsland::Piece("TUT_Lantern");
  if (!lantern) return false;
  // With a rig either hand will do, and the flat grab isn't asked.
  if (const QueltXRRig* rig = QueltXRRig::Current.Get())
    return rig->Holds(Hand::Left) == &lantern->node() || rig->Holds(Hand::Right) == &lantern->node();
  return QueltFlatGrab::Held() == &lantern->node();
}

bool TourLearner::LanternOnStand() {
  constexpr float Close = 0.55f, High = 0.75f;  // metres
  const RuntimeMadeObject* lantern = TourIsland::Piece("TUT_Lantern");
  const auto stand = TourIsland::Anchor("Stand");
  // A lantern held above the stand is not on it yet; they have to let go.
  if (!lantern || !stand || LanternHeld()) return false;
  const Vector3 place = lantern->node().position();
  return FlatDistance(place, stand->position) < Close && place.y - stand->position.y > High;
}

bool TourLearner::LampShown() {
  const RuntimeMadeObject* lamp = TourIsland::Piece("TUT_LampPost");
  return lamp && lamp->isMeshVisible;
}

int TourLearner::Microphones() { return static_cast<int>(::Microphones::Names().size()); }

}  // namespace Quelt::Tutorial
