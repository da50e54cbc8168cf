/*
 * On F3 it starts a coroutine that asks for playersCount people one by one, pausing in real time
 * after each, even without a SpawnManager.
 */
#include "app/classroom/props/PlayersSimulator.h"

#include "app/people/arriving/SpawnManager.h"
#include "engine/input/Keyboard.h"
#include "engine/scene/Waits.h"

void PlayersSimulator::OnFrame() {
  if (Keyboard::WentDown(Key::F3)) StartSimulation();
}

Routine PlayersSimulator::Simulate() {
  for (int i = 0; i < playersCount; ++i) {
    if (SpawnManager::Instance) SpawnManager::Instance->SpawnPlayer();
    co_await RealSeconds(avatarSpawnDelay);
  }
}
