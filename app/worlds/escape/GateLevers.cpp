/*
 * Builds the levers, the gate and the storm from the world plan, sends each pull as a deed, and
 * moves things only when the answer comes back. A lever's index is its number throughout: the
 * `thing` of the deed, its bit in `game.levers` and its bit in `right_`. Right levers move in
 * Follow, from the shared state. Wrong ones leave no trace in the state, so they move in Storm,
 * from a notice that LevelManager sends.
 */
#include "app/worlds/escape/GateLevers.h"

#include "app/people/pointing/QueltInteractable.h"
#include "app/worlds/WorldPlan.h"
#include "app/worlds/escape/LevelManager.h"
#include "app/worlds/escape/LightningController.h"
#include "engine/animation/Tween.h"

namespace {

constexpr float PullSeconds = 0.4f;

}  // namespace

void GateLevers::OnCreate() {
  const std::vector<FurnishedSpace::Place> places = WorldPlan::Places("levers");
  const std::vector<Node*> sticks = WorldPlan::Pieces("lever stick");
  // Places and sticks are paired by index, so the plan has to list both in the same order.
  for (size_t i = 0; i < places.size(); ++i) AddLever(places[i].what, *sticks[i]);
  for (Node* leaf : WorldPlan::Pieces("gate leaf")) leaves_.emplace_back(WorldPlan::Moved(*leaf));
  storm_ = WorldPlan::AddAt(node(), "Storm", WorldPlan::Place("lightning")).Add<LightningController>();
  Quelt::Creator::QueltCreatorNet::OnNotice(StormNotice, this, &GateLevers::Storm,
                                            &Quelt::Creator::QueltCreatorNet::IsDecider);
  LevelManager::Instance->Looks.Listen(this, &GateLevers::Follow);
}

void GateLevers::AddLever(const std::string& animal, Node& stick) {
  const int number = static_cast<int>(levers_.size());
  Lever lever{WorldPlan::Moved(stick)};
  // A lever is a right one exactly when the plan has a bolt named after its animal. With bolts for
  // levers 1 and 3, `right_` becomes 2 + 8 = 10.
  if (const std::vector<Node*> bolts = WorldPlan::Pieces("bolt " + animal); !bolts.empty()) {
    lever.bolt = WorldPlan::Moved(*bolts.front());
    right_ |= 1 << number;
    // The bolts slide level: each has its own height.
    for (const FurnishedSpace::Place& open : WorldPlan::Places("bolts open")) {
      if (std::abs(open.position.y - bolts.front()->position().y) < 0.1f) lever.open = open.position;
    }
  }
  stick.Add<QueltInteractable>([&](QueltInteractable& use) {
    use.SetPrompt("escape.pull", "swipe_down");
    use.height = 0.75f;
    // The handlers keep the number by value: they run after AddLever has returned, and `levers_`
    // may move its elements as it grows.
    use.available = {this, [number](bool& may) {
                       const EscapeState& game = LevelManager::Instance->Game();
                       may = may && game.Level() == Levels::level3 && !(game.levers & 1 << number);
                     }};
    use.Interacted.Listen(this, [number] { LevelManager::Instance->Say("lever", number); });
  });
  levers_.push_back(std::move(lever));
}

Quaternion GateLevers::Pulled(const Lever& lever) {
  constexpr float Degrees = 55;  // towards whoever pulls it
  return Quaternion::Euler({Degrees, 0, 0}) * lever.stick->originalRotation;
}

// Everybody sees that it was the wrong one.
void GateLevers::Storm(RoomPlayer*, const EscapeDeed& pulled) {
  // The number comes from a message, so it is checked before it serves as an index.
  if (pulled.thing < 0 || static_cast<size_t>(pulled.thing) >= levers_.size()) return;
  storm_->Strike();
  const Lever& lever = levers_[static_cast<size_t>(pulled.thing)];
  lever.stick->GoTo(lever.stick->originalPosition, Pulled(lever), PullSeconds);
  // The way back begins when the way down has ended; started at once, it would replace the pull.
  lever.stick->Arrived = {&*lever.stick, [stick = lever.stick] {
                            stick->GoTo(stick->originalPosition, stick->originalRotation, PullSeconds);
                          }};
}

void GateLevers::Follow(const EscapeState& game, bool atOnce) {
  constexpr float BoltSeconds = 1.2f, GateSeconds = 3;
  for (size_t i = 0; i < levers_.size(); ++i) {
    const Lever& lever = levers_[i];
    // Wrong levers belong to Storm alone, so a change of the state does not disturb their swing.
    if (!lever.bolt) continue;
    if (game.levers & 1 << i) {
      lever.stick->GoTo(lever.stick->originalPosition, Pulled(lever), atOnce ? 0 : PullSeconds);
      // The bolt waits until the stick is down, 0.4 s.
      lever.bolt->GoTo(lever.open, lever.bolt->originalRotation, atOnce ? 0 : BoltSeconds, PullSeconds);
    } else {
      lever.stick->ResetObject();
      lever.bolt->ResetObject();
    }
  }
  const std::vector<FurnishedSpace::Place> open = WorldPlan::Places("gate open");
  for (size_t i = 0; i < leaves_.size(); ++i) {
    // The gate wants exactly the right levers: with `right_` at 10, `levers` at 2 leaves it shut.
    // The leaves wait 0.4 + 1.2 = 1.6 s, until the last bolt is out.
    if (game.levers == right_)
      leaves_[i]->GoTo(open[i].position, WorldPlan::Turn(open[i]), atOnce ? 0 : GateSeconds, PullSeconds + BoltSeconds);
    else
      leaves_[i]->ResetObject();
  }
  storm_->node().SetActive(game.Level() == Levels::level3);
}
