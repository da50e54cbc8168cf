/*
 * Hooks cards, films, calls and their script blocks into three stages of the program's start.
 * Record kinds and blocks are registered on loading, and the parts that listen for news from the
 * room come after the first scene.
 */
#include "app/activity/present/CutscenePlayer.h"
#include "app/activity/present/FilmBlocks.h"
#include "app/activity/present/PresentBlocks.h"
#include "app/activity/present/PresentMusic.h"
#include "app/activity/present/QueltCalls.h"
#include "app/activity/present/QueltCutscene.h"
#include "app/activity/present/QueltPresent.h"
#include "app/activity/present/QueltPresentRecord.h"
#include "app/blocks/language/ScriptEffects.h"
#include "app/interface/notices/ScreenNews.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityPresent(Start& start) {
  start.Loaded([] {
    ScriptEffects::Causes("present_cutscene", {"characters_say", "characters_do", "characters_go_to",
                                               "characters_follow_path", "present_music"});
  });
  start.Loaded(&QueltPresentRecord::Boot);
  start.Loaded(&QueltCutscene::Boot);
  start.Loaded(&RegisterPresentBlocks);
  start.Loaded(&RegisterFilmBlocks);
  // Added before QueltPresent::Boot, whose arriving lines ask FilmPlays whether they have to wait.
  start.BeforeFirstScene(
      [] { Quelt::UI::ScreenNews::FilmPlays->Add([] { return !CutscenePlayer::Watching().empty(); }); });
  start.AfterFirstScene(&QueltPresent::Boot);
  start.AfterFirstScene(&QueltCalls::Boot);
  start.AfterFirstScene(&CutscenePlayer::Boot);
}
