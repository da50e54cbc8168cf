/*
 * Goes the whole way of a creator who makes places: a point, then a path drawn and recorded around
 * it, then one of its stops, and at last the list that visitors get. It works through the same
 * buttons that people press, so each step builds on what the one before left open. The stop and
 * the path are also shown in French.
 */
#include "app/activity/paths/QueltMoves.h"
#include "app/activity/paths/QueltPath.h"
#include "app/activity/paths/QueltPathDrawer.h"
#include "app/activity/paths/QueltPlaces.h"
#include "app/activity/paths/QueltPoint.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/render/Camera.h"
#include "engine/scene/Screen.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Creator;

// A creator makes a point and a path, opens a stop, and visitors see the list of places.
PICTURE("paths") {
  Visitor mila;
  Picture::SetSize({1920, 1080});
  if (!mila.EnterStudio()) return;
  mila.Appear();
  Picture::Edit(mila);
  mila.Run(1);
  mila.stage.Click("ToolRail/Creator_tools");
  mila.Run(0.5);
  Picture::Press(mila, "Tool_points");  // on phones, it may lie further down in the list
  mila.Until([&] { return mila.stage.Has("Add/paths.panel.addPoint"); }, 5);
  Picture::Press(mila, "Add/paths.panel.addPoint");
  // The point is made some time after the press. The path is drawn around it further down, where
  // the list of points must not be empty.
  mila.Until([] { return QueltPoints::All().size() > 0; }, 5);
  mila.Run(2);
  Picture::Save(mila, "paths-point");
  if (DeviceManager::IsMobile()) QueltEditPresenter::Ensure().Session().Deselect();  // it has taken the list's place
  mila.Run(0.5);
  Picture::Press(mila, "Add/paths.panel.addPath");
  mila.Until([] { return QueltPathDrawer::Active(); }, 8);
  mila.Run(1);
  const Camera& view = *QueltViewer::Camera();
  for (float aside : {0.6f, -1.0f}) {  // on the floor around the point
    // A click needs a place in the window, so one beside the newest point is projected through the
    // camera: first 0.6 to the right as the viewer sees it, then 1 to the left.
    const Vector3 at = view.ToScreen(QueltPoints::All().back()->Position() + view.node().rotation() * Right * aside);
    mila.stage.ClickAt({at.x, at.y});
    mila.Run(0.4);
  }
  mila.stage.MoveMouse({900, 400});
  Picture::Save(mila, "paths-drawing");
  Picture::Press(mila, "paths.draw.record");
  Picture::Save(mila, "paths-recording");
  Picture::Press(mila, "paths.record.finish");
  Picture::Save(mila, "paths-path");
  Picture::Press(mila, "StopRow2");
  Picture::Save(mila, "paths-stop");
  Quelt::UI::QueltLoc::SetLanguage("fr");
  Picture::Save(mila, "paths-stop-french");
  Picture::Press(mila, "Back");
  Picture::Save(mila, "paths-path-french");
  Quelt::UI::QueltLoc::SetLanguage("en");
  for (QueltPoint* point : QueltPoints::All()) {
    // The block is a copy: changes to it count only once Save hands it back. It is done for each
    // point before play begins and the list of places opens.
    PointBlock block = point->block();
    block.teleport = block.shown = true;
    point->Save(block);
  }
  mila.PressPencil();
  Picture::Save(mila, "paths-play");
  QueltPlaces::Open();
  Picture::Save(mila, "paths-places");
}
