// How one builds: a cube comes, is moved, turned and resized, and goes again.
#include "app/classroom/tours/TourIsland.h"
#include "app/classroom/tours/TourTargets.h"
#include "app/classroom/tours/steps/SharedSteps.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "base/AlongGround.h"
#include "engine/input/Keyboard.h"
#include "engine/render/Camera.h"

namespace Quelt::Tutorial {

namespace {

using Targets = TourTargets;
using Editing::EditTool;

// The things that a newcomer has built so far.
struct Building {
  // What was there when the step of adding began. Anything else that turns up later is taken for
  // theirs.
  std::vector<Ref<RuntimeMadeObject>> before;
  Ref<RuntimeMadeObject> cube;
  // The first two are set by Begin; the last is the scale at the moment when undoing is asked for.
  Vector3 stood, size, resized;  // when a step began
  Quaternion turned;
  bool hasResized = false;

  // The camera as it was in the last frame, and the sums since the step began.
  Vector3 eyes;
  Quaternion look;
  float flown = 0, looked = 0;

  bool Ready() const { return cube && cube->node().shown() && QueltEditPresenter::IsEditing(); }
  // Needs a cube. The tool steps skip themselves unless Ready holds, and TakeAnother looks before
  // it calls.
  void Begin() {
    const Node& now = cube->node();
    stood = now.position();
    turned = now.rotation();
    size = now.localScale();
  }
  // The change as a share of the size at the beginning: from (1, 1, 1) to (1.3, 1.3, 1.3) it is
  // 0.3, and negative when the cube shrinks. Stretching one axis counts for less: 1 to 1.5 gives
  // about 0.19. The lower bound avoids dividing by zero.
  float Grown() const { return cube->node().localScale().Length() / std::max(size.Length(), 0.001f) - 1; }
};
using SharedBuilding = std::shared_ptr<Building>;

bool NotEditing() { return !QueltEditPresenter::IsEditing(); }

float Degrees(Quaternion a, Quaternion b) {
  // A quaternion and its negative are the same rotation, hence the absolute value. A quarter turn
  // gives 0.707, whose arc cosine is 45 degrees, doubled 90. Turns below about 0.16 degrees count
  // as none.
  const float same = std::abs(a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w);
  return same > 0.999999f ? 0 : 2 * std::acos(std::min(same, 1.0f)) / ToRadians;
}

// If several are new, the last in the list wins. If none is, the cube stays what it was, so
// whoever wants a fresh answer must clear it first.
void FindCube(Building& built) {
  for (RuntimeMadeObject* element : *RuntimeMadeObject::All) {
    const bool known = std::ranges::any_of(built.before, [&](const auto& one) { return one.Get() == element; });
    if (!known && element->node().shown() && !element->beingDeleted) built.cube = element;
  }
}

// Whoever deletes the cube and adds another goes on with that.
void TakeAnother(Building& built) {
  built.cube = nullptr;
  FindCube(built);
  // Measures from the new cube, so that it isn't compared with the place and size of the old one.
  if (built.cube) built.Begin();
}

TourStep ToolStep(const SharedBuilding& built, std::string line, std::string icon, EditTool tool,
                  std::string_view button, const char* digit, std::function<bool()> done) {
  return {.line = std::move(line),
          .icon = std::move(icon),
          .keys = {KeyCap::Key(digit), KeyCap::Key("tutorial.ui.or"), KeyCap::Both("mouse", "tutorial.ui.click")},
          .beaconRadius = 1.2f,
          .hud =
              [tool, button] {
                const auto* editor = QueltEditPresenter::Instance.Get();
                // Once the right tool is chosen, nothing is pointed at any more and the cube has
                // their attention.
                return editor && editor->Session().Tool() == tool ? TourStep::Boxes{} : Targets::Ui({button});
              },
          .done =
              [built, done = std::move(done)] {
                // The cube is replaced before the goal is tested, because the goals reach into it
                // without asking whether it is there.
                if (!built->cube || !built->cube->node().shown()) TakeAnother(*built);
                return built->cube && done();
              },
          .skipIf = [built] { return !built->Ready(); },
          .enter = [built] { built->Begin(); }};
}

// Whoever has flown far away would have to find the way back first, or put the cube into the sky.
void SeeSquare() {
  constexpr Vector3 Before{1.5f, 3, 5.5f}, Aim{1.2f, 0.3f, 0};  // metres; the cube comes beside it
  const auto square = TourIsland::Anchor("Square");
  if (!square) return;
  // From here the view goes by (-0.3, -2.7, -5.5): down onto the square and nearly straight along
  // z.
  const Vector3 eye = square->position + Before;
  QueltEditPresenter::Instance->CameraDriver().GoTo(eye, Quaternion::Looking(square->position + Aim - eye));
}

void AddFlying(const SharedBuilding& built, std::vector<TourStep>& steps) {
  const auto begin = [built] {
    const Camera* view = Camera::Main();
    built->eyes = view ? view->node().position() : Vector3();
    built->look = view ? view->node().rotation() : Quaternion();
    built->flown = built->looked = 0;
  };
  const auto watch = [built](bool counts) {
    const Camera* view = Camera::Main();
    if (!view) return;
    // The length of the path counts, not the distance from the start, so flying to and fro adds
    // up.
    if (counts) built->flown += Distance(built->eyes, view->node().position());
    built->looked += Degrees(built->look, view->node().rotation());
    // Kept up to date even when the way doesn't count. Otherwise 5 metres flown without Shift
    // would be added at once in the first frame with it.
    built->eyes = view->node().position();
    built->look = view->node().rotation();
  };
  steps.push_back({.line = "tut_pc_20_fly",
                   .icon = "mouse",
                   .keys = {KeyCap::Both("mouse", "tutorial.ui.rightClick"), SharedSteps::WalkKeys(),
                            KeyCap::Turned("arrow_upward", 0, Keyboard::Label(Key::E)),
                            KeyCap::Turned("arrow_upward", 180, Keyboard::Label(Key::Q))},
                   .done = [built] { return built->looked > 25 && built->flown > 2.5f; },
                   .skipIf = &NotEditing,
                   .enter = begin,
                   .tick = [watch](float) { watch(true); }});
  // Starts again from zero, and only the frames with Shift held add to the 6 metres.
  steps.push_back({.line = "tut_pc_20b_fast",
                   .icon = "bolt",
                   .keys = {KeyCap::Key("tutorial.ui.shift", true), KeyCap::Key("+"), SharedSteps::WalkKeys()},
                   .done = [built] { return built->flown > 6; },
                   .skipIf = &NotEditing,
                   .enter = begin,
                   .tick = [watch](float) { watch(Keyboard::Shift()); }});
}

// It must have moved: whoever let it fall there hasn't learned it yet.
void AddTools(const SharedBuilding& built, std::vector<TourStep>& steps) {
  TourStep move = ToolStep(built, "tut_pc_22_move", "open_with", EditTool::Move, "MoveTool", "2", [built] {
    constexpr float Moved = 0.3f, Close = 1.15f;  // metres
    const Vector3 place = built->cube->node().position();
    const auto square = TourIsland::Anchor("Square");
    // Without a square the way is as long as the limit and so not below it: the step can't end by
    // this test. Height is left out, so a cube held above the square will do.
    const Vector3 way = square ? place - square->position : Vector3{Close, 0, 0};
    return Distance(place, built->stood) > Moved && AlongGround(way).Length() < Close;
  });
  move.beacon = "Square";
  steps.push_back(std::move(move));
  steps.push_back(ToolStep(built, "tut_pc_23_rotate", "rotate_right", EditTool::Rotate, "RotateTool", "3",
                           [built] { return Degrees(built->turned, built->cube->node().rotation()) > 28; }));
  steps.push_back(ToolStep(built, "tut_pc_24_scale", "open_in_full", EditTool::Scale, "ScaleTool", "4", [built] {
    // Kept for the next step, which is skipped if there is no resizing to undo.
    built->hasResized = std::abs(built->Grown()) > 0.22f;
    return built->hasResized;
  }));
  steps.push_back({.line = "tut_pc_25_undo",
                   .icon = "undo",
                   .keys = {KeyCap::Key("Ctrl"), KeyCap::Key("+"), KeyCap::Key("Z")},
                   .hud = [] { return Targets::Ui({"Undo"}); },
                   .done =
                       [built] {
                         // The size is still that from the start of the scaling step, since this
                         // one doesn't call Begin. A cube taken from 1 to 1.3 has to come back
                         // within 8 percent of 1, and must differ from what it was on entering, so
                         // that one which was back already doesn't count.
                         return built->cube && std::abs(built->Grown()) < 0.08f &&
                                Distance(built->cube->node().localScale(), built->resized) > 0.02f;
                       },
                   .skipIf = [built] { return !built->Ready() || !built->hasResized; },
                   .enter = [built] { built->resized = built->cube->node().localScale(); }});
}

}  // namespace

void SharedSteps::AddEditing(std::vector<TourStep>& steps) {
  // Shared, because the steps hold on to it long after this function has returned.
  const SharedBuilding built = std::make_shared<Building>();
  steps.push_back({.line = "tut_pc_19_edit",
                   .icon = "edit",
                   .hud = [] { return Targets::Ui({"ToolRail/EditMode"}); },
                   .guard = true,
                   .done = &QueltEditPresenter::IsEditing});
  AddFlying(built, steps);
  steps.push_back({.line = "tut_pc_21_add",
                   .icon = "add",
                   .beacon = "Square",
                   .beaconRadius = 1.2f,
                   .hud =
                       [] {
                         // The first that is shown wins: the button of the preview, then the cube
                         // in the list, then the button that leads to more models.
                         if (Box* place = Targets::FindUi("Act")) return Targets::One(place);  // of its preview
                         Box* cube = Targets::FindUi("Cube");
                         return cube ? Targets::One(cube) : Targets::Ui({"MoreModels"});
                       },
                   .done =
                       [built] {
                         FindCube(*built);
                         return bool(built->cube);
                       },
                   .skipIf = &NotEditing,
                   .enter =
                       [built] {
                         // Has to be filled before the first search, or the pieces of the island
                         // would pass for new ones. Without a cube from this step Ready stays
                         // false, and the tool steps and the deletion are skipped.
                         built->before.assign(RuntimeMadeObject::All->begin(), RuntimeMadeObject::All->end());
                         built->cube = nullptr;
                         SeeSquare();
                       }});
  AddTools(built, steps);
  steps.push_back({.line = "tut_pc_26_delete",
                   .icon = "delete",
                   .keys = {KeyCap::Key("tutorial.ui.delete", true)},
                   .hud = [] { return Targets::Ui({"Delete"}); },
                   .done = [built] { return !built->cube || !built->cube->node().shown(); },
                   .skipIf = [built] { return !built->Ready(); }});
  // Has no test of its own: whether they saved isn't checked.
  steps.push_back({.line = "tut_pc_27_save",
                   .icon = "save",
                   .hud = [] { return Targets::Ui({"Save"}); },
                   .skipIf = &NotEditing,
                   .afterVoice = true});
  // Skipping has to end the editing as well, because the script steps that follow are left out
  // while it goes on.
  steps.push_back({.line = "tut_pc_28_done",
                   .icon = "check",
                   .hud = [] { return Targets::Ui({"GameMode"}); },
                   .guard = true,
                   .done = &NotEditing,
                   .skipIf = &NotEditing,
                   .onSkip = [] { QueltEditPresenter::Instance->Session().SetEditing(false); }});
}

}  // namespace Quelt::Tutorial
