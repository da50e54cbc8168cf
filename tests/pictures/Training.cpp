/*
 * Puts two targets into the store, then works the administrator's editor and the learner's list
 * over them, saving a picture after each stage. One visitor lasts through the whole run, so each
 * picture shows what the calls before it have left behind, and their order matters.
 */
#include "app/backend/session/SceneData.h"
#include "app/backend/session/UserData.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/older/training/TargetsCreator.h"
#include "app/older/training/TargetsUIManager.h"
#include "app/older/training/TargetsUiLoader.h"
#include "app/room/QueltToolsPanel.h"
#include "engine/render/Camera.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

// An administrator writes a target and shows it to everybody.
PICTURE("training") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  if (!mila.EnterStudio() || !mila.Appear()) std::printf("  nobody arrives\n");
  UserData::Instance->isAdmin = true;
  SceneData::instance->modeName = "Trainning Mode";
  QueltPointerMode::SetFreeCursor(true);
  QueltToolsPanel::Toggle();
  Picture::Save(mila, "training-tools", 1);
  QueltToolsPanel::Toggle();
  TargetsCreator& store = *TargetsCreator::Instance;
  const auto step = &TargetsCreator::makeStep;
  store.SaveTarget(TargetsCreator::makeTarget(
      "Light the burner", 5,
      {step("Open the tap", "Turn the yellow lever to the left.", 0.5f, ""),
       step("Strike a match", "Hold it away from you, and bring it to the burner from the side.", 1, "")}));
  store.SaveTarget(TargetsCreator::makeTarget("Put it out", 2, {step("Close the tap", "Turn it back.", 0.5f, "")}));
  store.onClickCreateTarget();
  // The editor is a component on the store's own node, so it is looked up there and not through an
  // instance of its own.
  TargetsUIManager& editor = store.node().Need<TargetsUIManager>();
  editor.onClickAddTarget();
  editor.onClickSaveTarget();
  Picture::Save(mila, "training-target", 1);
  editor.onClickAddStep();
  Picture::Save(mila, "training-step", 1);
  editor.closeMenu();
  SceneData::instance->modeName = "Learning Mode";
  store.onClickLoadObjects();
  // The answer is ignored: after 10 seconds at the latest the picture is taken, with or without
  // the list.
  mila.Until([] { return TargetsUiLoader::IsShown(); }, 10);
  Picture::Save(mila, "training-list", 1);
}
