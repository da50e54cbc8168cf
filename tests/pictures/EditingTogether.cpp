/*
 * Photographs two people editing the same studio and joins six moments into one strip. Mila acts
 * through the stage, the edit session and a transform writer, while Jonas is a simulated colleague
 * who moves when he is pumped; the local until and pass do both at once. The steps depend on each
 * other: he must have arrived before the scene starts, she must let go of the globe before he
 * takes it, and her turn must be recorded before it can be undone.
 */
#include "app/making/editing/EditTransformWriter.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/scene/Clock.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Colleague.h"
#include "tests/support/app/Meanwhile.h"
#include "tests/support/app/ThingNames.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Editing;

namespace {

// None before it is loaded.
QueltEditTarget* Named(std::string_view name) {
  // Kept in a local list, so that the search and the comparison with end() use the same one.
  const std::vector<QueltEditTarget*> all = QueltEditTarget::All();
  const auto found = std::ranges::find_if(all, [&](auto* one) { return IsCalled(one->element().myName, name); });
  return found == all.end() ? nullptr : *found;
}

}  // namespace

// Mila and Jonas furnish the studio together, as she sees it: she lifts the globe, he takes it over and carries it
// away, she turns what stands on the board meanwhile, and takes that back.
PICTURE("editing-together") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  if (!mila.EnterStudio()) return;
  auto jonas = Make<Colleague>("jonas", 12);
  jonas->person->avatar = Visitor::Service().address() + "/outputs/jonas.glb";
  jonas->person->pose = {.position = {-1.5f, 0, 0.05f}, .heading = 160};
  jonas->Follow();
  // From here on, waiting goes through this and not through the visitor alone: otherwise Jonas
  // would stand still, and what depends on him would not happen.
  const auto until = [&](const std::function<bool()>& holds, double seconds = 20) {
    Meanwhile(mila, [&] { jonas->Pump(); }, holds, seconds);
  };
  const auto pass = [&](double seconds) { until([] { return false; }, seconds); };
  // The size is asked first, so the second entry is not touched before it exists.
  until([] { return PlayerNetworkSetup::Live->size() == 2 && PlayerNetworkSetup::Live.Get()[1]->avatarLoaded; });
  Picture::Edit(mila);
  pass(5);  // until his arrival is no longer news
  Node& eye = QueltViewer::Camera()->node();
  eye.SetPosition({1.1f, 1.5f, -0.9f});
  // The direction is the target point minus the eye, here (-2.5, -0.75, 0): straight along x and a
  // little down.
  eye.SetRotation(Quaternion::Looking(Vector3{-1.4f, 0.75f, -0.9f} - eye.position()));

  std::vector<Pixels> moments;
  // Exactly half the window's size each way, so the proportions stay.
  const auto keep = [&] { moments.push_back(Frames::Picture().Resized(640, 360)); };
  EditSession& session = QueltEditPresenter::Ensure().Session();
  constexpr std::string_view Lifted = "Globe", Turned = "Welcome to the studio";
  until([&] { return Named(Lifted) && Named(Turned); });
  // The wait can also end because its time is up, so both are looked for again before they are
  // dereferenced.
  if (!Named(Lifted) || !Named(Turned)) throw std::runtime_error("the things of the studio aren't loaded");
  QueltEditTarget &globe = *Named(Lifted), &picture = *Named(Turned);
  jonas->Watch(*globe.node().Get<NetView>(), globe.Pose());
  // Where a point of the thing, moved by away, appears on the screen, for the mouse to aim at.
  const auto on = [&](const QueltEditTarget& thing, Vector3 away) {
    const Vector3 point = QueltViewer::Camera()->ToScreen(thing.Pose().Position + away);
    return Vector2{point.x, point.y};
  };
  session.Select(&globe, Clock::RealTime());
  pass(0.6);
  keep();
  // Both ends are worked out before the drag, as the globe's pose changes while it is dragged. The
  // mouse goes from 0.15 to 0.55 above its position, which is 0.4 upwards.
  const Vector2 from = on(globe, Up * 0.15f), to = on(globe, Up * 0.55f);
  mila.stage.MoveMouse(from);
  mila.stage.HoldMouse(true);
  // Ten small steps make a drag that passes through the places between, not one jump.
  for (int step = 1; step <= 10; ++step) mila.stage.MoveMouse(Lerp(from, to, static_cast<float>(step) / 10));
  pass(0.3);
  keep();
  mila.stage.HoldMouse(false);
  pass(0.5);
  jonas->Take();
  until([&] { return jonas->Has(); });
  // Twenty steps bring the globe 0.2 down and 0.5 along z in about a second, with a pause after
  // each so that Mila sees it move.
  for (int step = 0; step < 20; ++step) {
    jonas->pose.Position += Vector3{0, -0.01f, 0.025f};
    pass(0.05);
  }
  keep();
  session.Select(&picture, Clock::RealTime());
  session.SetTool(EditTool::All);
  pass(0.8);
  keep();
  EditPose turned = picture.Pose();
  // The axis is the picture's own forward direction, expressed in the world, so the turn is
  // multiplied from the left: the picture tilts by 12 degrees but still faces the same way.
  turned.Rotation = Quaternion::Around(turned.Rotation * Forward, 12) * turned.Rotation;
  EditTransformWriter hand;
  hand.Begin(&picture);
  // Read after Begin, which is given the target, and before Apply changes the pose: it is what
  // undo returns to.
  const EditPose before = hand.Grabbed;
  hand.Apply(turned);
  hand.End();
  // The writer moves the picture; the command gives the session the poses before and after, so
  // that the click on Undo has a step to take back.
  session.Record(
      Make<EditTransformCommand>(std::vector{EditTransformStep{Ref<IEditTarget>(&picture), before, turned}}));
  pass(0.5);
  keep();
  mila.stage.Click("ToolsPanel/Undo");
  pass(0.8);
  keep();
  Picture::SaveStrip("editing-together.png", moments, 3);
  mila.GoHome();
}
