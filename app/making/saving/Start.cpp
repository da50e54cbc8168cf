/*
 * Hooks saving into the start of the program: rooms get one node with both savers and the chip,
 * while `RoomBaseline` sits on the longer-lived node of `QueltSceneChanges`. An editor is given
 * its listener when it is made, so that the end of editing leads to a save.
 */
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/saving/QueltSceneChanges.h"
#include "app/making/saving/QueltSceneChip.h"
#include "app/making/saving/RoomBaseline.h"
#include "app/making/saving/SceneSaver.h"
#include "app/making/saving/WindowSaver.h"
#include "app/room/WorldScene.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

namespace {

// Whoever is done with editing has saved, too, unless they save by hand.
void SaveOnceDone(QueltEditPresenter& editor) {
  editor.Session().EditingChanged.Listen(&editor, [](bool editing) {
    const SceneSaver* saver = SceneSaver::Instance.Get();
    // The saver is looked up when editing ends, not when the listener is added, as it belongs to a
    // room.
    if (!editing && saver && saver->AutoSaves() && RoomBaseline::Instance->HasOwn()) WindowSaver::SaveSoon();
  });
}

}  // namespace

void StartMakingSaving(Start& start) {
  start.Loaded([] {
    AddToRooms([](Scene& scene) {
      Node& saver = scene.Add("SceneSaver");
      saver.Add<SceneSaver>();
      saver.Add<WindowSaver>();
      saver.Add<QueltSceneChip>();
    });
  });
  start.BeforeFirstScene([] { QueltSceneChanges::Ensure().node().Add<RoomBaseline>(); });
  start.BeforeFirstScene(QueltSceneChip::AddToBar);
  start.BeforeFirstScene([] { QueltEditPresenter::Made->Listen(Action<QueltEditPresenter&>(&SaveOnceDone)); });
  start.Loaded(&QueltSceneChip::Boot);
}
