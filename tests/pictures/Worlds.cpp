/*
 * Plays the escape game from start to garden and photographs its places on the way. Each step
 * first tells the game what a player would have done, through Say, and then lets save put the
 * visitor somewhere, wait and shoot. The order matters: every picture shows the state that the
 * steps before it have left.
 */
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/worlds/escape/LevelManager.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"
#include "tests/support/engine/HiddenDisplay.h"

// The escape game, as somebody sees it who plays it through.
PICTURE("escape") {
  const HiddenDisplay display;
  Visitor mila;
  Picture::OnDevice(false);
  if (!mila.EnterReadyMade("Escape") || !mila.Appear()) return;
  if (!mila.Until([] { return LevelManager::Instance && LevelManager::Instance->node().Find("Countdown"); })) return;
  LevelManager& game = *LevelManager::Instance;
  // From a place of the plan, towards another.
  const auto save = [&](const std::string& name, Vector3 from, Vector3 to, double seconds) {
    // For "start" the plan's (-12.2, 0.3) becomes x 12.2, z 0.3, and the look towards (-9, 0)
    // becomes (-3.2, 0, -0.3): x changes its sign, z doesn't.
    const Vector3 way{from.x - to.x, 0, to.z - from.z};  // the plan's axes are the other way round
    PlayerMovement::Stand({-from.x, 0.05f, from.z}, Quaternion::Looking(way).ToEuler().y);
    if (CameraOrbit* camera = CameraOrbit::Current()) camera->yDeg = 6;
    // A condition that is never true makes this wait the whole time.
    mila.Until([] { return false; }, seconds);
    Picture::Shoot("escape-" + name + ".png");
  };
  save("start", {-12.2f, 0, 0.3f}, {-9, 0, 0}, 3);
  game.Say("start");
  mila.Run(1);
  game.SetCurrentLevel(Levels::notStarted);  // as if time were up
  save("lost", {-13.6f, 0, 0.4f}, {-9, 0, 0}, 2);
  game.Say("start");
  mila.Run(6);  // until its words have gone
  save("crows", {-7.8f, 0, 1.9f}, {-2.2f, 0, -1.6f}, 2);
  game.Say("panels");
  // The remainder goes round the crows, so that each is named twelve times, in turns and not
  // twelve times in a row.
  for (int turn = 0; turn < 12 * EscapeState::Crows; ++turn) game.Say("crow", turn % EscapeState::Crows);
  save("panels", {-4.6f, 0, -0.6f}, {-4.6f, 0, 3.9f}, 9);
  save("words", {-4.4f, 0, 1.8f}, {-4.4f, 0, -4}, 1);
  game.Say("sun");
  save("door", {-3.2f, 0, 0.9f}, {0, 0, 0.4f}, 5);
  for (int shake = 0; shake < EscapeState::BellMoves; ++shake) game.Say("shake");
  save("pool", {2.2f, 0, 0.9f}, {2.9f, 0, -4}, 3);
  game.Say("shake");
  for (int jar = 1; jar <= EscapeState::Lamps; ++jar) game.Say("oil", jar, jar - 1);
  save("bridge", {2.6f, 0, 0.4f}, {6.4f, 0, -1.2f}, 12);
  save("stars", {14.6f, 0, 0.9f}, {12.2f, 0, -3.9f}, 3);
  game.Say("lever", 0);
  for (const int lever : {1, 3, 5}) game.Say("lever", lever);
  save("gate", {12.2f, 0, -1.2f}, {13.3f, 0, 4.3f}, 7);
  game.Say("out");
  save("garden", {13.2f, 0, 3.6f}, {13.2f, 0, 8}, 2);
}
