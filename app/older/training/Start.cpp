#include "app/older/training/TargetsCreator.h"
#include "app/older/training/TargetsUiLoader.h"
#include "app/older/training/TrainingModeLoading.h"
#include "app/older/training/TrainningModeSaver.h"
#include "app/room/QueltToolsPanel.h"
#include "app/room/WorldScene.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

void StartOlderTraining(Start& start) {
  start.Loaded([] {
    AddToRooms([](Scene& scene) {
      scene.Add("TrainingTargets").Add<TargetsCreator>();
      scene.Add("TrainingTargetList").Add<TargetsUiLoader>();
      Node& practice = scene.Add("PracticeSession");
      practice.Add<TrainningModeSaver>();
      practice.Add<TrainingModeLoading>();
    });
    QueltToolsPanel::Add({"KeepArrangement", "save", "training.save", Action<>(&TrainningModeSaver::OnClickSaveBtn),
                          &TrainningModeSaver::IsTraining});
    QueltToolsPanel::Add({"LoadArrangement", "history", "training.load",
                          Action<>([] { TrainingModeLoading::Instance->OnClickLoadAll(); }),
                          &TrainingModeLoading::IsOffered});
    QueltToolsPanel::Add({"WriteTargets", "flag", "targets.write",
                          Action<>([] { TargetsCreator::Instance->onClickCreateTarget(); }),
                          &TargetsCreator::MayWrite});
    QueltToolsPanel::Add({"ShowTargets", "campaign", "targets.show",
                          Action<>([] { TargetsCreator::Instance->onClickLoadObjects(); }), &TargetsCreator::MayShow});
    QueltToolsPanel::Add({"TargetList", "checklist", "targets.list.title",
                          Action<>([] { TargetsUiLoader::Instance->Open(); }),
                          [] { return TargetsUiLoader::Instance && TargetsUiLoader::Instance->HasTargets(); }});
  });
}
