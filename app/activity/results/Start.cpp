/*
 * Hooks scores and results into the program's start: score blocks are registered through Loaded,
 * the rest is booted by one callback through AfterFirstScene.
 */
#include "app/activity/results/EventWords.h"
#include "app/activity/results/Leaderboard.h"
#include "app/activity/results/NewSession.h"
#include "app/activity/results/QueltGauges.h"
#include "app/activity/results/ScoreBlocks.h"
#include "app/activity/results/ScoreHost.h"
#include "app/activity/results/ScoreHud.h"
#include "app/activity/results/ScoreResults.h"
#include "app/activity/results/ScoreSetupPanel.h"
#include "app/activity/results/ScoreSources.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityResults(Start& start) {
  start.Loaded(&RegisterScoreBlocks);
  // The callback captures nothing, so it doesn't depend on start or this function still being
  // there.
  start.AfterFirstScene([] {
    RegisterLeaderboard();
    ScoreSources::Boot();
    ScoreHud::Boot();
    ScoreResults::Boot();
    ScoreHost::Boot();
    NewSession::Boot();
    EventWords::Boot();
    QueltGauges::Boot();
    ScoreSetupPanel::Boot();
  });
}
