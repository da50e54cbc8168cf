/*
 * Adds the components for targets and practice to rooms and offers their actions as room tools.
 * Each tool pairs a `press` with a `shown` that decides whether it is offered, and both go to
 * static methods or to the component's Instance.
 */
#include "app/older/training/TargetsCreator.h"
#include "app/older/training/TargetsUiLoader.h"
#include "app/older/training/TrainingModeLoading.h"
#include "app/older/training/TrainningModeSaver.h"
#include "app/room/RoomTool.h"
#include "app/room/WorldScene.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

void StartOlderTraining(Start& start) {
  start.Loaded([] {
    AddToRooms([](Scene& scene) {
      // The window for writing targets isn't added here: onClickCreateTarget gets it from this
      // same node by Need.
      scene.Add("TrainingTargets").Add<TargetsCreator>();
      scene.Add("TrainingTargetList").Add<TargetsUiLoader>();
      Node& practice = scene.Add("PracticeSession");
      practice.Add<TrainningModeSaver>();
      practice.Add<TrainingModeLoading>();
    });
    // The tools are added outside AddToRooms, so they don't belong to one room. Those that need a
    // component look up its Instance at each press.
    RoomTools::Add({.id = "KeepArrangement",
                    .icon = "save",
                    .label = "training.save",
                    .press = &TrainningModeSaver::OnClickSaveBtn,
                    .shown = &TrainningModeSaver::IsTraining});
    RoomTools::Add({.id = "LoadArrangement",
                    .icon = "history",
                    .label = "training.load",
                    .press = [] { TrainingModeLoading::Instance->OnClickLoadAll(); },
                    .shown = &TrainingModeLoading::IsOffered});
    RoomTools::Add({.id = "WriteTargets",
                    .icon = "flag",
                    .label = "targets.write",
                    .press = [] { TargetsCreator::Instance->onClickCreateTarget(); },
                    .shown = &TargetsCreator::MayWrite});
    RoomTools::Add({.id = "ShowTargets",
                    .icon = "campaign",
                    .label = "targets.show",
                    .press = [] { TargetsCreator::Instance->onClickLoadObjects(); },
                    .shown = &TargetsCreator::MayShow});
    // Instance is tested before HasTargets, as there may be no such component when this is asked.
    RoomTools::Add({.id = "TargetList",
                    .icon = "checklist",
                    .label = "targets.list.title",
                    .press = [] { TargetsUiLoader::Instance->Open(); },
                    .shown = [] { return TargetsUiLoader::Instance && TargetsUiLoader::Instance->HasTargets(); }});
  });
}
