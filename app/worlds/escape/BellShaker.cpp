/*
 * Lets a person ring the bell by using it or by swinging it, and shows how far the ringing has
 * come. A swing is only reported to the LevelManager; lights, sound and wheel change in Follow,
 * when the new state arrives. So devices that merely watch show the same as the one that holds the
 * bell.
 */
#include "app/worlds/escape/BellShaker.h"

#include "app/classroom/props/QueltSceneProp.h"
#include "app/people/headset/QueltXRRig.h"
#include "app/worlds/WorldPlan.h"
#include "app/worlds/escape/LevelManager.h"
#include "engine/animation/Tween.h"
#include "engine/sound/SoundSource.h"

namespace {

// A small brass bell: its partials fade one after the other.
std::shared_ptr<const SoundData> Ring() {
  constexpr int Rate = 44100, Count = Rate;
  struct {
    float pitch, loud, fades;
  } constexpr partials[] = {{1046, 0.2f, 4}, {2093, 0.25f, 5}, {2510, 0.15f, 7}, {3140, 0.12f, 8}, {4186, 0.1f, 11}};
  auto sound = std::make_shared<SoundData>(SoundData{1, Rate, std::vector<float>(Count)});
  for (int i = 0; i < Count; ++i) {
    const float time = static_cast<float>(i) / Rate;
    // The loudness values add up to 0.82, so the sum stays within -1 and 1.
    for (const auto& one : partials)
      sound->samples[static_cast<size_t>(i)] +=
          one.loud * std::exp(-one.fades * time) * std::sin(2 * Pi * one.pitch * time);
  }
  return sound;
}

}  // namespace

void BellShaker::OnCreate() {
  Node& bell = WorldPlan::Piece("bell");
  bell_ = CarriedPiece::Make(bell);
  bell_->Prop().pickUpKey = "interact.pickUp.bell";
  bell_->Prop().useHintKey = "escape.bell";
  bell_->Prop().Used.Listen(this, &BellShaker::Shake);
  sound_ = bell.Add<SoundSource>([](SoundSource& made) {
    made.clip = SoundClip::Made("EscapeBell", Ring);
    made.spatial = 1;
    made.maxDistance = 15;
  });
  wheel_ = WorldPlan::Moved(WorldPlan::Piece("stone wheel"));
  for (Node* lit : WorldPlan::Pieces("lit bell")) lit_.emplace_back(lit);
  LevelManager::Instance->Looks.Listen(this, &BellShaker::Follow);
}

void BellShaker::Shake() {
  // Once the bell has rung through, swings no longer count and only sound on this device. Before
  // that Follow plays the sound, when the count has grown.
  if (LevelManager::Instance->Game().BellRang()) return sound_->Play();
  LevelManager::Instance->Say("shake");
}

// Seen from the person: walking with the bell in one's hand is no swing.
void BellShaker::OnFrame() {
  const QueltXRRig* rig = QueltXRRig::Current.Get();
  if (!rig || !bell_->HeldHere()) return swing_.End();
  const Vector3 place = bell_->node().position() - rig->Feet();
  if (!swing_.held()) swing_.Begin(place);
  if (swing_.Swings(place)) Shake();
}

void BellShaker::Follow(const EscapeState& game, bool atOnce) {
  constexpr float RotateSpeed = 1, MoveSpeed = 1.5f;  // seconds
  for (size_t i = 0; i < lit_.size(); ++i) lit_[i]->SetActive(static_cast<int>(i) < game.shakes);
  // The shown count is replaced even when nothing sounds. Going from 3 to 4 rings once; a reset to
  // 0, or a state taken over at once, is silent.
  if (game.shakes > std::exchange(shown_, game.shakes) && !atOnce) sound_->Play();
  if (game.Level() == Levels::notStarted) bell_->ResetObject();

  const Vector3 aside = WorldPlan::Place("wheel", "aside").position;
  constexpr float Turned = 90, Rolls = 180;  // degrees: it rolls on as it goes aside
  const Quaternion home = wheel_->originalRotation;
  // The later stage is tested first, as its count also fulfils the earlier one. Both angles start
  // from the original rotation: 90 degrees when it turns, 270 when it lies aside. Follow may
  // repeat a stage, since GoTo ignores a goal it already has.
  if (game.shakes >= EscapeState::BellMoves)
    wheel_->GoTo(aside, home * Quaternion::Around(Forward, Turned + Rolls), atOnce ? 0 : MoveSpeed);
  else if (game.shakes >= EscapeState::BellTurns)
    wheel_->GoTo(wheel_->originalPosition, home * Quaternion::Around(Forward, Turned), atOnce ? 0 : RotateSpeed);
  else
    wheel_->ResetObject();
}
