#include "app/interface/focus/EditMode.h"
#include "app/interface/notices/RoomForWork.h"
#include "app/making/editing/LineRendererManager.h"
#include "app/making/editing/ObjectsEditor.h"
#include "app/making/editing/OwnBodyAside.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditRecorder.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/panels/ObjectPanel.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/room/WorldScene.h"
#include "app/space/elements/ElementTemplates.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

void StartMakingEditing(Start& start) {
  start.Loaded([] { Templates::Extend("PC/Player", [](Node& player) { player.Add<LineRendererManager>(); }); });
  start.Loaded(ElementTemplates::AddToAll<QueltEditTarget>);
  start.Loaded([] { AddToRooms([](Scene& scene) { ObjectsEditor::Build(scene.Add("ObjectsEditor")); }); });
  start.BeforeFirstScene([] { Scenes::Kept().Add("OwnBodyAside").Add<OwnBodyAside>(); });
  start.BeforeFirstScene(ObjectsEditor::AddButton);
  start.BeforeFirstScene(ObjectsEditor::AddChips);
  start.BeforeFirstScene([] { Scenes::Kept().Add("QueltEditRecorder").Add<QueltEditRecorder>(); });
  start.Loaded([] {
    EditMode::editors->Add(&QueltEditPresenter::IsEditing);
    QueltNetworkTransform::EditingNow = &QueltEditPresenter::IsEditing;
    const auto input = [] {
      const QueltEditPresenter* editing = QueltEditPresenter::Instance.Get();
      return editing ? &editing->Input() : nullptr;
    };
    Quelt::Creator::ObjectPanel::Waits->Add([input] { return input() && input()->IsPressed(); });
    Quelt::UI::RoomForWork::Drags->Add([input] { return input() && input()->HoldsThing() && !input()->MayTap(); });
  });
}
