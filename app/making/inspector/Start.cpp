/*
 * Connects the inspector with the rest of the app when the program starts. Tabs, built-in parts
 * and the lamp marker are registered on loading; JoinEditing then sets the hooks before the first
 * scene. Through these hooks the panels ask which object is chosen, how much room is taken and
 * whether the camera flies, and pass selecting and letting go on to the edit session. The hooks
 * look up the presenter when they are called, because it may not exist yet when they are set.
 */
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/making/editing/EditBar.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/editing/RightEdge.h"
#include "app/making/inspector/EnvEditor.h"
#include "app/making/inspector/HullTab.h"
#include "app/making/inspector/LampMarker.h"
#include "app/making/inspector/LookTab.h"
#include "app/making/inspector/PacedChanges.h"
#include "app/making/inspector/PhysicsSummary.h"
#include "app/making/inspector/PhysicsTab.h"
#include "app/making/inspector/PlaceObject.h"
#include "app/making/inspector/PlaceTab.h"
#include "app/making/inspector/QueltBuiltInParts.h"
#include "app/making/inspector/ReplaceTab.h"
#include "app/making/inspector/RolesTab.h"
#include "app/making/inspector/SkyChoice.h"
#include "app/making/inspector/UseWithRow.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/panels/CreatorPanel.h"
#include "app/making/panels/ObjectPanel.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/making/panels/QueltObjectRoles.h"
#include "app/network/VirtualWorldManager.h"
#include "app/room/QueltSharedHud.h"
#include "app/room/RightPanels.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

using namespace Quelt::Creator;

namespace {

// The panel shows the one that was selected last.
RuntimeMadeObject* Chosen() {
  // Instance is used without a check below, so this has to come first.
  if (!QueltEditPresenter::IsEditing()) return nullptr;
  const auto& selected = QueltEditPresenter::Instance->Session().Selections();
  // A target of another kind gives null here, and the panel then has nothing to show, even if
  // objects were selected before it.
  auto* leading = selected.empty() ? nullptr : dynamic_cast<QueltEditTarget*>(selected.back().Get());
  return leading ? &leading->element() : nullptr;
}

// On phones the panel of a thing stands where the toolbox does.
float TakenAtTheRight() {
  return DeviceManager::IsMobile() && QueltInspectorTabs::Selected() ? ObjectPanel::TakenOnPhones()
                                                                     : RightEdge::Taken();
}

void JoinEditing() {
  *QueltInspectorTabs::chosen = &Chosen;
  *QueltInspectorTabs::letGo = Action<>([] {
    // Letting go doesn't create a presenter just to clear its selection, whereas choosing below
    // does, through Ensure.
    if (QueltEditPresenter::Instance) QueltEditPresenter::Instance->Session().Deselect();
  });
  *CreatorEdit::choose = Action<RuntimeMadeObject&, bool>([](RuntimeMadeObject& object, bool frame) {
    auto& session = QueltEditPresenter::Ensure().Session();
    session.Select(object.node().Get<QueltEditTarget>(), Clock::RealTime());
    // Focus works on the session's selection, so it has to follow Select.
    if (frame) session.Focus();
  });
  QueltInspectorTabs::Built->Listen([](std::string_view id, Node& page, RuntimeMadeObject& object) {
    // Built comes when the page has its content already, so the summary is moved to the top.
    if (id == "physics") PhysicsSummary::Add(page, object).node().SetIndex(0);
    // Most of what this hears of may be tabs without a role; those give null and get no extra row.
    const ObjectRole* role = QueltObjectRoles::ForTab(id);
    if (role && role->used) UseWithRow::Add(page, object, role->id);
  });
  SkyChoice::HookUp();
  RuntimeMadeObject::Placed->Listen(Action<RuntimeMadeObject&>(&LookTab::AwaitWords));
  EnvEditor::AddChip();
  // Paced changes may still be waiting to be sent, and have to go out before the world is left.
  VirtualWorldManager::leaving->Listen(Action<>(&PacedChanges::FlushAll));
  CreatorPanel::taken = &TakenAtTheRight;
  // Counts as open if any of the three holds; a taken width of 0 means that nothing stands at the
  // right edge.
  Quelt::UI::RightPanels::Open->Add(
      [] { return QueltInspectorTabs::Selected() || CreatorPanel::AnyOpen() || RightEdge::Taken() > 0; });
  // Phones have a small rail anyway, and desktops the room for it.
  Quelt::UI::QueltSharedHud::MakesWay->Add(
      [] { return Quelt::UI::QueltPhoneSize::IsTablet() && QueltInspectorTabs::Selected(); });
  CreatorPanel::toolsTop = &Quelt::Editing::EditBar::Top;
  *CreatorEdit::move = &PlaceObject;
  // Asked at any time, also before editing has begun, so a missing presenter means not flying.
  CreatorEdit::flying->Add([] {
    return QueltEditPresenter::Instance &&
           QueltEditPresenter::Instance->CameraDriver().Mode() == Quelt::Editing::EditCameraMode::Fly;
  });
}

}  // namespace

void StartMakingInspector(Start& start) {
  start.Loaded([] {
    QueltInspectorTabs::Register<PlaceTab>();
    QueltInspectorTabs::Register<PhysicsTab>();
    QueltInspectorTabs::Register<HullTab>();
    QueltInspectorTabs::Register<LookTab>();
    QueltInspectorTabs::Register<RolesTab>();
    QueltInspectorTabs::Register<ReplaceTab>();
    QueltBuiltInParts::Register();
  });
  // Extends the template itself, so lamps made from it bring their marker along.
  start.Loaded([] { Templates::Extend("SceneMaker/LightPrefab.prefab", [](Node& lamp) { lamp.Add<LampMarker>(); }); });
  start.BeforeFirstScene(JoinEditing);
}
