/*
 * Handles the jars, the lamps and the crocodile that becomes a bridge. OnFrame only reports that a
 * jar held here is near an empty lamp; the jar is fixed there once Follow receives a state that
 * says so. When the third level is reached, Follow tips the crocodile and swaps the water for the
 * bridge that OnCreate prepared and hid.
 */
#include "app/worlds/escape/CrocodileStandManager.h"

#include "app/classroom/props/QueltSceneProp.h"
#include "app/worlds/WorldPlan.h"
#include "app/worlds/escape/LevelManager.h"
#include "app/worlds/escape/LightAnimator.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace {

// A slope or a level path whose upper side runs from one point to another.
void AddPath(Node& parent, Vector3 from, Vector3 to) {
  constexpr float Wide = 0.9f, Thick = 0.1f;  // metres
  Node& node = parent.AddChild("Path");
  node.SetPosition((from + to) / 2);
  node.SetRotation(Quaternion::Looking(to - from));
  // The box hangs half its thickness below the node, so that its top lies on the line between the
  // two points.
  node.Add<Collider>([&](Collider& made) { made.SetBox(Up * (-Thick / 2), {Wide, Thick, Distance(from, to)}); });
}

}  // namespace

void CrocodileStandManager::OnCreate() {
  for (Node* jar : WorldPlan::Pieces("oil jar")) {
    jars_.emplace_back(CarriedPiece::Make(*jar));
    jars_.back()->Prop().pickUpKey = "interact.pickUp.jar";
    jars_.back()->mayTake = [] { return LevelManager::Instance->Game().shakes >= EscapeState::BellMoves; };
  }
  oil_ = WorldPlan::Places("oil");
  // Zeros, meaning that no lamp has shown a jar yet.
  shown_.resize(oil_.size());
  for (Node* flame : WorldPlan::Pieces("flame")) flames_.emplace_back(flame);
  stand_ = WorldPlan::Moved(WorldPlan::Piece("crocodile"));
  crown_ = WorldPlan::Piece("crown");
  tunnel_ = WorldPlan::Piece("tunnel");
  DestroyNow(*tunnel_->Get<Collider>());  // one walks into it
  AddBridge();
  LevelManager::Instance->Looks.Listen(this, &CrocodileStandManager::Follow);
}

// The back of the fallen crocodile, with a slope at both ends, instead of the water between its banks.
void CrocodileStandManager::AddBridge() {
  constexpr float Back = 0.39f, Slope = 0.7f;  // metres: how high it lies, and how long the slopes are
  Vector3 foot = WorldPlan::Place("crocodile down", "foot").position,
          nose = WorldPlan::Place("crocodile down", "nose").position;
  // With both ends at one height, the direction between them is level. Each slope then covers 0.7
  // metres along the ground and drops by 0.39, which ends it at height 0.
  foot.y = nose.y = Back;
  const Vector3 out = (nose - foot).Unit() * Slope;
  bridge_ = node().AddChild("Bridge");
  AddPath(*bridge_, foot - out - Up * Back, foot);
  AddPath(*bridge_, foot, nose);
  AddPath(*bridge_, nose, nose + out - Up * Back);
  bridge_->SetActive(false);
  water_ = Scenes::Find("water, middle");
}

// The person who carries a jar to an empty lamp has filled it: their device says so.
void CrocodileStandManager::OnFrame() {
  constexpr float Near = 0.45f;  // metres
  constexpr double SayAgain = 1;
  const EscapeState& game = LevelManager::Instance->Game();
  // A jar stays near its lamp for many frames until the answer comes, so the report is repeated at
  // most once a second. The start value of -1 lets the first one through at once.
  if (!game.BellRang() || game.lampsFull || Clock::RealTime() - saidAt_ < SayAgain) return;
  for (size_t jar = 0; jar < jars_.size(); ++jar) {
    if (!jars_[jar]->HeldHere()) continue;
    for (size_t lamp = 0; lamp < oil_.size(); ++lamp) {
      if (game.lamps[lamp] || Distance(jars_[jar]->node().position(), oil_[lamp].position) > Near) continue;
      saidAt_ = Clock::RealTime();
      // Jars count from 1, because 0 in the lamps means empty; lamps count from 0. The first jar
      // at the third lamp is sent as 1 and 2.
      return LevelManager::Instance->Say("oil", static_cast<int>(jar) + 1, static_cast<int>(lamp));
    }
  }
}

void CrocodileStandManager::Follow(const EscapeState& game, bool atOnce) {
  constexpr float RotationSeconds = 2;
  PlaceJars(game);
  const bool over = game.Level() >= Levels::level3;
  if (over)
    stand_->GoTo(stand_->originalPosition, Quaternion::Euler({-90, stand_->originalRotation.ToEuler().y + 90, 0}),
                 atOnce ? 0 : RotationSeconds);
  else
    stand_->ResetObject();
  // What follows happens only when the third level is reached or left again. The jars and the
  // crocodile come before it, as they must follow every state.
  if (over == std::exchange(over_, over)) return;
  crown_->SetActive(over);
  tunnel_->SetActive(over);
  bridge_->SetActive(over);
  stand_->node().Get<Collider>()->SetEnabled(!over);
  if (water_) water_->SetActive(!over);
  for (size_t i = 0; i < flames_.size(); ++i) {
    auto& flame = flames_[i]->Need<LightAnimator>();
    // The first flame waits until the crocodile has come down, after 2 seconds, and each further
    // one starts GrowSeconds after the one before.
    if (over)
      flame.StartLightAnimation(atOnce ? 0 : RotationSeconds + static_cast<float>(i) * LightAnimator::GrowSeconds);
    else
      flame.ResetLight();
  }
}

void CrocodileStandManager::PlaceJars(const EscapeState& game) {
  for (size_t jar = 0; jar < jars_.size(); ++jar) {
    const int number = static_cast<int>(jar) + 1;
    const auto lamp = std::ranges::find(game.lamps, number);
    // Fixes a jar only when it is new in the lamps. If they hold 0, 2, 0 and shown_ has no 2 yet,
    // the second jar goes to the second oil place; the next call finds the 2 in shown_ and leaves
    // it.
    if (lamp != game.lamps.end() && std::ranges::count(shown_, number) == 0)
      jars_[jar]->Fix(oil_[static_cast<size_t>(lamp - game.lamps.begin())].position, {});
    if (game.Level() == Levels::notStarted) jars_[jar]->ResetObject();
  }
  // Must come after the loop, which compares with the state shown before.
  shown_ = game.lamps;
}
