/*
 * Plays a scene with tasks on a computer, as on a phone and with a headset, and saves what
 * learners see of the tasks. Visit brings somebody into the scene and waits for the pinned tasks,
 * which the pictures then use without asking again. The longest one goes through the list, the
 * ways to two points and the finished tasks, and opens the makers' windows last, since those need
 * the scene in editing.
 */
#include "app/activity/guides/QueltGuide.h"
#include "app/activity/objectives/ObjectivesTab.h"
#include "app/activity/objectives/ObjectivesWindows.h"
#include "app/activity/objectives/TaskWindow.h"
#include "app/activity/paths/QueltPoint.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/people/pointing/QueltViewer.h"
#include "engine/device/Device.h"
#include "tests/pictures/Pictures.h"
#include "tests/pictures/Stand.h"
#include "tests/support/app/Wearer.h"

using namespace Quelt::Creator;

namespace {

// Somebody who does not arrive or appear only causes a printed line. The answer depends on the
// pinned tasks alone, since callers dereference them right afterwards.
bool Visit(Visitor& who, const char* scene) {
  who.Row(who.FindScene(scene)).startOnlineDirectly();
  if (!who.Arrive() || !who.Appear()) std::printf("  nobody arrives in \"%s\"\n", scene);
  const bool shown = who.Until([] { return QueltObjectives::Pinned() != nullptr; }, 20);
  if (!shown) std::printf("  no tasks in \"%s\"\n", scene);
  return shown;
}

}  // namespace

// First aid: three things in this order, the way to each, and how its makers write them.
PICTURE("objectives") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  if (!Visit(mila, "What comes first")) return;
  QueltPointerMode::SetFreeCursor(true);
  Picture::Save(mila, "objectives-banner", 0.6);
  Picture::Save(mila, "objectives-card", 5);
  QueltObjectives& list = *QueltObjectives::Pinned();
  ObjectivesWindows::ShowList(list);
  Picture::Save(mila, "objectives-list");
  // The list stays open while the language changes, so both pictures show the same state. English
  // comes back before the next steps.
  Quelt::UI::QueltLoc::SetLanguage("fr");
  Picture::Save(mila, "objectives-list-french");
  Quelt::UI::QueltLoc::SetLanguage("en");
  ObjectivesWindows::ToggleList(nullptr);

  // Dots that go around a corner, and up the stairs.
  struct {
    const char* name;
    Vector3 from, to;
    float heading;
  } ways[]{{"corner", {1.5f, 0, 8}, {3, 0, -2}, 180}, {"stairs", {3.6f, 0, -1.6f}, {-4.2f, 2.55f, -3.2f}, 235}};
  for (const auto& [name, from, to, heading] : ways) {
    // A point is made at the end of the way, and the visitor stands at its beginning. If the point
    // does not come in time, only this way's picture is missing.
    auto made = QueltRecords::Create(QueltPoint::Kind, Json{{"name", name}}, name, to);
    if (!mila.Until([&] { return made.Done(); }, 10) || !made.Result()) continue;
    Stand(mila, from, heading);
    // The handle belongs to this turn of the loop: it is held until the picture is saved and let
    // go before the next way.
    const Own<GuideHandle> guide =
        QueltGuide::Show("point:" + made.Result()->objectApiID, {QueltGuide::Line, QueltGuide::Arrow}, {}, "picture");
    Picture::Save(mila, std::string("objectives-") + name, 5);
  }
  // Walks over a copy of the leaves, so that completing a task cannot disturb the loop.
  for (const TaskDef* task : std::vector(list.View().leaves)) list.Complete(task->id);
  Picture::Save(mila, "objectives-finished", 3);
  mila.stage.Click("QueltObjectivesDone/Card/Footer/common.close");

  Picture::Edit(mila);
  mila.Run(1);
  (*CreatorEdit::choose)(list.element(), false);
  Picture::Save(mila, "objectives-tab", 2);
  TaskWindow::Open(list, list.block().tasks[0].id);
  Picture::Save(mila, "objectives-task");
}

PICTURE("objectives-phone") {
  Visitor mila;
  Picture::SetSize({1200, 540});
  Picture::OnDevice(true);
  if (!Visit(mila, "What comes first")) return;
  Picture::Save(mila, "objectives-phone-banner", 0.6);
  Picture::Save(mila, "objectives-phone", 5);
  ObjectivesWindows::ShowList(*QueltObjectives::Pinned());
  Picture::Save(mila, "objectives-phone-list");
  ObjectivesWindows::ToggleList(nullptr);
  mila.stage.Click("UpperMenu/Home");
  Picture::Save(mila, "objectives-phone-leaving");
}

// The card over the right hand.
PICTURE("objectives-headset") {
  Wearer mila;
  Picture::SetSize({1280, 720});
  if (!Visit(mila, "What comes first")) return;
  const Vector3 eye = QueltViewer::Eye()->position(), ahead = QueltViewer::Eye()->forward();
  // Both places lie 0.1 below the eye, at 0.45 and at 2 ahead, so the line between them runs
  // parallel to the gaze.
  mila.Reach(Hand::Right, eye + ahead * 0.45f - Up * 0.1f, eye + ahead * 2 - Up * 0.1f);
  mila.Run(6);
  mila.headset.ShowEyes(900, 900);
  for (int i = 0; i < 3; ++i) mila.stage.Frame();
  // Reads what the headset's first eye shows, not the window. This has to happen before the eyes
  // are set back to no size.
  Device::Read(*mila.headset.picture(0)).SavePng(Picture::Path("objectives-headset.png"));
  mila.headset.ShowEyes(0, 0);
}
