#include "app/network/Multiplayer.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/worlds/CarriedPiece.h"
#include "app/worlds/escape/LevelManager.h"
#include "tests/bench/Bench.h"
#include "tests/support/app/Learners.h"

namespace {

bool EnterEscape(Visitor& mila) {
  return mila.EnterReadyMade("Escape") &&
         mila.Until([] { return LevelManager::Instance && LevelManager::Instance->node().Find("Countdown"); });
}

}  // namespace

// The last piece of a level is placed, until all 20 people have the next one. Of 100 times the slowest but one.
MEASURE("escape.level", "ms") {
  Visitor mila;
  Learners others{mila};
  if (!EnterEscape(mila) || !others.Come(19)) return 1e9;
  LevelManager& game = *LevelManager::Instance;
  const auto everybodyIn = [&](Levels level) {
    const std::string known = "\"level\":" + std::to_string(static_cast<int>(level));
    return others.Until(
        [&] {
          return game.GetCurrentLevel() == level && std::ranges::all_of(others.guests, [&](const auto& guest) {
                   const auto* now = guest->client->room()->properties.template Get<std::string>("wd.escape");
                   return now && now->find(known) != std::string::npos;
                 });
        },
        10);
  };
  std::vector<double> took;
  for (int time = 0; time < 100; ++time) {
    game.Say("start");
    for (int turn = 0; turn < 12 * EscapeState::Crows; ++turn) game.Say("crow", turn % EscapeState::Crows);
    if (!everybodyIn(Levels::level1)) return 1e9;
    const auto began = std::chrono::steady_clock::now();
    game.Say("sun");
    if (!everybodyIn(Levels::level2)) return 1e9;
    took.push_back(std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - began).count());
    game.SetCurrentLevel(Levels::notStarted);
    if (!everybodyIn(Levels::notStarted)) return 1e9;
  }
  std::ranges::sort(took);
  return took[98];
}

// What the escape game adds to a calm frame of its world.
MEASURE("worlds.frame", "ms") {
  Visitor mila;
  if (!EnterEscape(mila)) return 1e9;
  LevelManager::Instance->Say("start");
  mila.Run(8);
  const auto frame = [&] { return Quickest(300, [&] { mila.stage.Frame(); }); };
  const double with = frame();
  for (const Node* root : Scenes::Active().roots()) {
    for (CarriedPiece* piece : root->AllBelow<CarriedPiece>()) piece->node().SetActive(false);
    for (QueltInteractable* use : root->AllBelow<QueltInteractable>()) use->SetEnabled(false);
  }
  LevelManager::Instance->node().SetActive(false);
  mila.Run(1);
  return (with - frame()) * 1000;
}
