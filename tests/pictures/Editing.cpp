/*
 * Photographs the editing tools at work in the studio: the handles of a selected thing, the
 * inspector's pages, the toolbox, a new sign and the layout on a phone. The pictures share one
 * pattern: a visitor enters the studio, Picture::Edit begins editing, and a thing is selected
 * through the edit session or placed by the visitor. Time is run between a change and its picture,
 * so that panels and camera can settle. A picture ends early when the studio can't be entered.
 */
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/ThingNames.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Editing;

// Something in the studio that is selected, with each tool.
PICTURE("handles") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  if (!mila.EnterStudio()) return;
  const RuntimeMadeObject* thing = nullptr;
  for (const RuntimeMadeObject* element : RuntimeMadeObject::All.Get()) {
    if (element->myName == "Globe") thing = element;
  }
  const Vector3 there = thing->node().position();
  // The visitor stands on the floor, 1 to the side of the globe and 2.5 in front of it along z, so
  // that the handles are seen from near by. A globe at x 2, z 1 puts the visitor at x 3, z 3.5.
  PlayerMovement::Instance()->changeMyPosition({there.x + 1, 0, there.z + 2.5f});
  CameraOrbit::Current()->xDeg = 200;
  mila.stage.Run(1);
  Picture::Edit(mila);
  EditSession& session = QueltEditPresenter::Ensure().Session();
  // The session selects edit targets, not elements, so the target is taken from the node that both
  // sit on.
  session.Select(thing->node().Get<QueltEditTarget>(), Clock::RealTime());
  session.Focus();
  mila.stage.Run(1);
  const std::pair<const char*, EditTool> tools[] = {
      {"move", EditTool::Move}, {"turn", EditTool::Rotate}, {"size", EditTool::Scale}, {"all", EditTool::All}};
  // The selection stays the same through the loop; the tool alone changes between the pictures.
  for (const auto& [name, tool] : tools) {
    session.SetTool(tool);
    Picture::Save(mila.stage, std::string("handles-") + name);
  }
}

namespace {

// Gives the first target whose element has this name, or null if there is none, as may be while
// things are still loading.
QueltEditTarget* Named(std::string_view name) {
  for (QueltEditTarget* target : QueltEditTarget::All()) {
    if (IsCalled(target->element().myName, name)) return target;
  }
  return nullptr;
}

}  // namespace

// A creator in the studio, with things of several kinds and the pages of their panel, in a large window, a small one
// and on a phone.
PICTURE("editing-room") {
  struct Screen {
    const char* name;
    Vector2 size;
    bool phone, larger;
  };
  // The first screen has an empty name and so adds nothing to the file names. The small window
  // also gets the larger interface, the tightest fit for the panels.
  for (const Screen& screen : {Screen{"", {1920, 1080}, false, false}, Screen{"-small", {1280, 720}, false, true},
                               Screen{"-phone", {1200, 540}, true, false}}) {
    Visitor mila;
    Picture::SetSize(screen.size);
    if (screen.larger) Quelt::UI::QueltUiScale::Set(Quelt::UI::QueltUiScale::Size::Larger);
    if (!mila.EnterStudio()) return;
    mila.Run(4);
    Picture::Edit(mila);
    EditSession& session = QueltEditPresenter::Ensure().Session();
    const std::pair<const char*, const char*> pages[]{{"Globe", "place"},
                                                      {"Hills in the morning", "physics"},
                                                      {"Welcome to the studio", "look"},
                                                      {"Reading lamp", "look"}};
    for (const auto& [name, page] : pages) {
      QueltEditTarget* target = Named(name);
      // A thing that isn't there costs its own picture, not the rest of the series.
      if (!target) continue;
      session.Select(target, Clock::RealTime());
      // Pictures are seen from before, a lamp from the middle of the room.
      const Vector3 lamp = target->node().position() - Vector3{0, 1.6f, 0};
      const bool isLamp = IsCalled(name, "Reading lamp");
      Camera::Main()->node().SetRotation(Quaternion::Looking(isLamp ? lamp : target->node().forward()));
      session.Focus();
      mila.Run(1);
      Quelt::Creator::QueltInspectorTabs::Open(page);
      mila.Run(1);
      // Four letters of the name are enough to tell the things apart: the globe in the small
      // window becomes editing-small-Glob-place.png.
      Picture::Shoot("editing" + std::string(screen.name) + "-" + std::string(name).substr(0, 4) + "-" + page + ".png");
      // On the phone, the first thing that is found is enough.
      if (screen.phone) break;
    }
    // The scale is set for the whole interface, not for this visitor, so it goes back to normal
    // before the next screen.
    Quelt::UI::QueltUiScale::Set(Quelt::UI::QueltUiScale::Size::Normal);
    mila.GoHome();
  }
}

// Things from the toolbox, placed in the studio.
PICTURE("toolbox") {
  Visitor mila;
  Picture::SetSize({1920, 1080});
  if (!mila.EnterStudio()) return;
  Picture::Edit(mila);
  mila.Run(1);
  // Places are given as shares of the screen, so they hold at other sizes: (0.5, 0.22) at 1920 by
  // 1080 is the point (960, 237.6).
  const auto at = [](float across, float up) { return Screen::Size() * Vector2{across, up}; };
  mila.AddThing("Cube", at(0.5f, 0.22f));
  mila.AddThing("Sphere", at(0.43f, 0.45f));
  mila.AddThing("Armchair", at(0.35f, 0.2f));
  Picture::Shoot("toolbox.png");
  if (DeviceManager::IsMobile()) return;  // under fingers, what one places isn't selected
  mila.Run(5);
  mila.stage.Click("Tab_collider");  // who turns to the thing wants to see it
  mila.Run(0.5);
  Picture::Shoot("toolbox-folded.png");
  // The value is the position in the list, counted from 0, so 3 is the fourth entry.
  mila.stage.Find("colliderContainer/object.hullShape").Below<DropDown>()->SetValue(3);
  mila.Run(0.5);
  mila.stage.Click("colliderContainer/object.hullShow/Switch");
  mila.stage.Click("colliderContainer/HullNumbers/Fold_hull");
  mila.Run(1);
  Picture::Shoot("shape.png");
  mila.stage.Click("colliderContainer/object.hullShow/Switch");  // it would stay while other things are chosen
  mila.stage.Click("ToolRail/Objects");
  mila.Run(1);
  Picture::Shoot("objects.png");
  mila.stage.Click("ToolRail/Objects");
  mila.Run(0.5);
  for (const std::string& id :
       std::vector<std::string>{"Light", "Text", "Armchair", "Sunrise", "Welcome", "Morning melody"}) {
    // Elements that have no object data yet are passed over, even if the name fits.
    auto named = [&](const RuntimeMadeObject* element) { return element->objectData && IsCalled(element->myName, id); };
    mila.Run(0.5);
    // A light and a text are placed fresh from the toolbox; the others are looked up among the
    // things that the studio already has and are selected through the session.
    if (id == "Light" || id == "Text") {
      mila.AddThing(id, at(0.5f, 0.5f));
    } else {
      const auto found = std::ranges::find_if(*RuntimeMadeObject::All, named);
      QueltEditPresenter::Ensure().Session().Select((*found)->node().Get<QueltEditTarget>(), Clock::RealTime());
      mila.Run(1);
    }
    // Clicked for each thing again, so that its picture shows this tab whichever one was open
    // before.
    mila.stage.Click("Tab_look");
    mila.Run(1);
    Picture::Shoot("look-" + id + ".png");
  }
}

// As it comes from the toolbox.
PICTURE("new-sign") {
  Visitor mila;
  if (!mila.EnterStudio()) return;
  Picture::Edit(mila);
  mila.Run(1);
  mila.AddThing("Sign", Screen::Size() * Vector2{0.5f, 0.3f});
  if (!DeviceManager::IsMobile()) Picture::TurnToThing(mila);  // under fingers, what one places isn't selected
  Picture::Shoot("new-sign.png");
}

// The toolbox and the list of things on a phone, in French.
PICTURE("toolbox-phone") {
  Visitor mila;
  // The language is set before the studio is entered, so the panels that open later are already in
  // French.
  Quelt::UI::QueltLoc::SetLanguage("fr");
  Picture::SetSize({2400, 1080});
  if (!mila.EnterStudio()) return;
  mila.Run(1);
  Picture::Edit(mila);
  mila.Run(2);
  Picture::Shoot("toolbox-phone.png");
  mila.stage.Click("ToolRail/Objects");
  mila.Run(1);
  Picture::Shoot("objects-phone.png");
  QueltEditPresenter::Ensure().Session().Select(Named("Globe"), Clock::RealTime());
  mila.Run(0.5);
  // The button for more tools belongs to the phone's layout, so elsewhere the series ends here.
  if (!Quelt::UI::QueltPhoneSize::IsPhone()) return;
  mila.stage.Click("ToolsPanel/MoreTools");
  mila.Run(1);
  Picture::Shoot("tools-phone.png");
}
