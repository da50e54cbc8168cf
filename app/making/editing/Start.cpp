/*
 * Hooks editing into the program's start: StartMakingEditing hands Start callbacks for two
 * moments, after loading and before the first scene. They add components to templates, rooms and
 * the kept scene, and give other parts of the program functions with which to ask about editing.
 * Rehearse runs later, when QueltShaderWarmup announces a camera, and puts sample marks before it.
 */
#include "app/backend/access/ScenePermissionService.h"
#include "app/files/models/QueltShaderWarmup.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/notices/RoomForWork.h"
#include "app/making/editing/LineRendererManager.h"
#include "app/making/editing/ObjectsEditor.h"
#include "app/making/editing/OwnBodyAside.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditRecorder.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/panels/CreatorMarkers.h"
#include "app/making/panels/ObjectPanel.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/room/WorldScene.h"
#include "app/space/elements/ElementTemplates.h"
#include "engine/render/Camera.h"
#include "engine/render/Material.h"
#include "engine/render/Mesh.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

namespace {

// Marks and handles appear in the very moment in which editing begins.
void Rehearse(Camera& eye) {
  // Whoever may not edit the scene gets no sample marks.
  if (!ScenePermissionService::Instance().MayEditScene()) return;
  // Two materials in two sizes make four marks, all at the same spot 3 m ahead.
  for (const Own<Material>& paint : {Quelt::Creator::CreatorMarkers::Material(), Material::Of("QUELT/Editing/Gizmo")}) {
    for (const Vector3 size : {One, Vector3{1, 1, 2}}) {  // stretched things need a program of their own
      Node& mark = eye.node().AddChild("EditMark");
      mark.SetPosition(eye.node().position() + Forward * 3);  // it looks forward first
      mark.SetLocalScale(size);
      mark.layer = static_cast<uint8_t>(Layers::Number("Ignore Raycast"));  // no mirror of the room shows it
      mark.Add<MeshRenderer>([&](MeshRenderer& made) {
        made.SetMesh(Mesh::Box());
        made.SetMaterial(paint);
        made.shadows = Shadows::Off;
        made.receivesShadows = made.lightFromPlace = made.mirrorsPlace = false;
      });
    }
  }
}

}  // namespace

void StartMakingEditing(Start& start) {
  start.Loaded([] { Templates::Extend("PC/Player", [](Node& player) { player.Add<LineRendererManager>(); }); });
  start.Loaded(ElementTemplates::AddToAll<QueltEditTarget>);
  start.Loaded([] { AddToRooms([](Scene& scene) { ObjectsEditor::Build(scene.Add("ObjectsEditor")); }); });
  start.BeforeFirstScene([] { Scenes::Kept().Add("OwnBodyAside").Add<OwnBodyAside>(); });
  start.BeforeFirstScene([] { QueltShaderWarmup::Begins->Listen(Action<Camera&>(&Rehearse)); });
  start.BeforeFirstScene(ObjectsEditor::AddButton);
  start.BeforeFirstScene(ObjectsEditor::AddChips);
  start.BeforeFirstScene([] { Scenes::Kept().Add("QueltEditRecorder").Add<QueltEditRecorder>(); });
  start.Loaded([] {
    // Both get the same function rather than its present result, so they can ask again whenever
    // they need to.
    EditMode::editors->Add(&QueltEditPresenter::IsEditing);
    QueltNetworkTransform::EditingNow = &QueltEditPresenter::IsEditing;
    // Looks the presenter up at each call, since it may not exist yet or be gone again. The result
    // is null then, which is why both callers below test it before use.
    const auto input = [] {
      const QueltEditPresenter* editing = QueltEditPresenter::Instance.Get();
      return editing ? &editing->Input() : nullptr;
    };
    Quelt::Creator::ObjectPanel::Waits->Add([input] { return input() && input()->IsPressed(); });
    // A press that may still turn out to be a tap doesn't count as dragging, even if it holds a
    // thing already.
    Quelt::UI::RoomForWork::Drags->Add([input] { return input() && input()->HoldsThing() && !input()->MayTap(); });
  });
}
