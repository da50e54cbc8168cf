/*
 * Joins the toolbox to the rest of the program at its start: its panels take turns with others at
 * the right, its buttons join the tools and the rail, and rooms get the node that holds the
 * built-in objects. Much of it is registered as small questions, such as whether a panel is open,
 * so the answer is read when it is asked for. Elements of the kind "default" come back through
 * PutInBuiltIn, which looks them up in the ToolsGenerator of the room.
 */
#include "app/interface/focus/EditMode.h"
#include "app/interface/notices/RoomForWork.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/making/editing/EditBar.h"
#include "app/making/editing/RightEdge.h"
#include "app/making/panels/CreatorPanel.h"
#include "app/making/panels/FoldsForThing.h"
#include "app/making/panels/GoesOnPlacing.h"
#include "app/making/panels/QueltEditRail.h"
#include "app/making/saving/QueltSceneChangesPanel.h"
#include "app/making/toolbox/ObjectsLister.h"
#include "app/making/toolbox/QueltSpawnDock.h"
#include "app/making/toolbox/QueltSpawnGhost.h"
#include "app/making/toolbox/ToolsGenerator.h"
#include "app/room/QueltOnePanel.h"
#include "app/room/WorldScene.h"
#include "app/space/elements/ElementKind.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Log.h"
#include "base/Numbers.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

namespace {

// Elements that come with the program are named by their place in the tool box.
void PutInBuiltIn(RuntimeMadeObject& element) {
  // An element made from a template has no file, so a link it held before must not stay.
  element.spawnedLink.clear();
  ToolsGenerator* box = ToolsGenerator::Instance.Get();
  const auto known = box ? box->defaultObjects : std::vector<ToolsGenerator::defaultObj>();
  // A name that is no number becomes -1, which as size_t is the largest value there is. So one
  // comparison catches it, negative numbers and places past the end. Without a box the list is
  // empty and no place passes.
  auto place = static_cast<size_t>(Numbers::ParseLong(element.myName).value_or(-1));
  if (place >= known.size())
    return Log::Warning("[ToolsGenerator] The tool box has no object '" + element.myName + "'.");
  element.ShowName(known[place].name);
  const std::string file = ToolsGenerator::LinkOf(known[place]);
  // A file goes before a template. Where there is neither, the element has just its name.
  if (!file.empty()) {
    element.spawnedLink = file;
    element.StartContent({file});
  } else if (Node* inside = Templates::Make(known[place].prefab, &element.node())) {
    inside->SetActive(true);
  }
}

// Once it has folded, there is only its title.
bool ShowsTiles() {
  // IsOpen has to come first, since Instance is dereferenced here without a check of its own.
  return QueltSpawnDock::IsOpen() && !Quelt::Creator::FoldsForThing::IsFolded(QueltSpawnDock::Instance->node());
}

}  // namespace

void StartMakingToolbox(Start& start) {
  start.BeforeFirstScene([] {
    using Changes = QueltSceneChangesPanel;
    Changes::ClearAsked->Listen(Action<>([] {
      if (ToolsGenerator* box = ToolsGenerator::Instance.Get()) box->ClearAllObjects();
    }));
    const std::string right(QueltOnePanel::Right);
    QueltOnePanel::Add({"ObjectsLister", &ObjectsLister::IsOpen, Action<>([] { ObjectsLister::Toggle(); }), right});
    // Only small windows have no room for it beside the others.
    QueltOnePanel::Add({"Changes", [] { return RightEdge::HoldsOne() && Changes::IsOpen(); }, &Changes::Close, right});
    using Quelt::Creator::CreatorPanel, Quelt::Creator::QueltEditRail;
    // This goes with the end of SpawnGameObject, which on a phone leaves the new thing unselected.
    Quelt::Creator::GoesOnPlacing::Now->Add([] { return DeviceManager::IsMobile() && QueltSpawnDock::IsOpen(); });
    // That a ghost exists is the whole test for a drag.
    Quelt::UI::RoomForWork::Drags->Add([] { return bool(QueltSpawnGhost::Instance); });
    QueltSpawnDock::Covered->Add([] { return RightEdge::HoldsOne() && QueltEditRail::IsLauncherShown(); });
    QueltOnePanel::Add({"OfTool", [] { return RightEdge::HoldsOne() && CreatorPanel::AnyOpen(); },
                        Action<>(&CreatorPanel::CloseAny), right});
  });
  start.BeforeFirstScene([] {
    using Group = RoomTool::Group;
    RoomTools::Add({.id = "MoreModels",
                    .group = Group::Toolbox,
                    .icon = "add_box",
                    .label = "toolbox.open",
                    .press = &QueltSpawnDock::Toggle,
                    .shown = &Quelt::Editing::EditBar::ForSpace,
                    .lit = &ShowsTiles});
    RoomTools::Add({.id = "Objects",
                    .group = Group::Rail,
                    .icon = "category",
                    .tip = "objects.tip",
                    .press = &ObjectsLister::Press,
                    .shown = &EditMode::IsOn,
                    .lit = &ObjectsLister::IsOpen,
                    .wrist = {.row = RoomTool::OnWrist::Row::None, .label = "objects.word"}});
    Quelt::Creator::QueltEditRail::Add({.id = "objects",
                                        .group = Group::Content,
                                        .order = 6,
                                        .icon = "category",
                                        .label = "objects.title",
                                        .press = &ObjectsLister::Press,
                                        .close =
                                            [] {
                                              // Toggle would open a list that is closed, so
                                              // closing asks first.
                                              if (ObjectsLister::IsOpen()) ObjectsLister::Toggle();
                                            },
                                        .lit = &ObjectsLister::IsOpen});
  });
  // PutInBuiltIn and the clearing above find this one through ToolsGenerator::Instance, and both
  // check for null in case there is none.
  start.Loaded([] { AddToRooms([](Scene& scene) { scene.Add("Toolbox").Add<ToolsGenerator>(); }); });
  start.Loaded(
      [] { ElementKind::Show("default", PutInBuiltIn, [](RuntimeMadeObject& element) { element.CreateModel(); }); });
}
