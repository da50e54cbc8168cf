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
  if (LevelManager::Instance->Game().BellRang()) return sound_->Play();
  LevelManager::Instance->Say("shake");
}

void BellShaker::OnFrame() {
  if (bell_->HeldHere() && QueltXRRig::Current)
    CountSwings();
  else
    swing_.held = false;
}

// A swing is a way from one turning point of the hand to the next. Walking with the bell in one's hand is none.
void BellShaker::CountSwings() {
  const Vector3 now = bell_->node().position() - QueltXRRig::Current->Feet();
  if (!std::exchange(swing_.held, true)) swing_ = {now, now, false, true};
  const Vector3 step = now - swing_.last;
  if (Dot(step, swing_.last - swing_.from) < 0) {  // it comes back
    swing_.from = swing_.last;
    swing_.counted = false;
  }
  swing_.last = now;
  if (swing_.counted || Distance(now, swing_.from) <= MoveThreshold) return;
  swing_.counted = true;
  Shake();
}

void BellShaker::Follow(const EscapeState& game, bool atOnce) {
  constexpr float RotateSpeed = 1, MoveSpeed = 1.5f;  // seconds
  for (size_t i = 0; i < lit_.size(); ++i) lit_[i]->SetActive(static_cast<int>(i) < game.shakes);
  if (game.shakes > std::exchange(shown_, game.shakes) && !atOnce) sound_->Play();
  if (game.Level() == Levels::notStarted) bell_->ResetObject();

  const Vector3 aside = WorldPlan::Place("wheel", "aside").position;
  constexpr float Turned = 90, Rolls = 180;  // degrees: it rolls on as it goes aside
  const Quaternion home = wheel_->originalRotation;
  if (game.shakes >= EscapeState::BellMoves)
    wheel_->GoTo(aside, home * Quaternion::Around(Forward, Turned + Rolls), atOnce ? 0 : MoveSpeed);
  else if (game.shakes >= EscapeState::BellTurns)
    wheel_->GoTo(wheel_->originalPosition, home * Quaternion::Around(Forward, Turned), atOnce ? 0 : RotateSpeed);
  else
    wheel_->ResetObject();
}
