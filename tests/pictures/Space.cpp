/*
 * Photographs furnished spaces that are read by name, with people put into them. The usual path is
 * to read the space, show it under a node, place the people and then move one camera from view to
 * view, with a frame run before each shot so that the picture has the new state. Eye, target,
 * angle and the groups to hide come from the views stored with the space, except for the backdrop,
 * which sets its own eye. If a space cannot be read, the picture ends before anything is drawn.
 */
#include <cstdio>

#include "base/Workers.h"
#include "content/motions/OnFeet.h"
#include "content/people/PersonBody.h"
#include "content/spaces/FurnishedSpace.h"
#include "engine/models/Model.h"
#include "engine/render/Camera.h"
#include "engine/render/Quality.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Screen.h"
#include "tests/pictures/Pictures.h"
#include "tests/pictures/PutPeople.h"
#include "tests/support/engine/Stage.h"

namespace {

// With the chairs as they usually stand.
void ShowGroups(const FurnishedSpace& space, const Node& home, std::vector<std::string> without) {
  // The first arrangement is the usual one and stays; the later ones join the groups to hide. With
  // A, B and C, only B and C are added, and A is shown unless the view itself leaves it out.
  const std::vector<std::string> arrangements = space.Arrangements();
  // With no arrangements, begin() + 1 would lie beyond the end, hence the test.
  if (!arrangements.empty()) without.insert(without.end(), arrangements.begin() + 1, arrangements.end());
  for (Node* group : home.children())
    group->SetActive(std::find(without.begin(), without.end(), group->name) == without.end());
}

}  // namespace

PICTURE("space") {
  Stage stage;
  Quality::Set("Desktop High");
  Picture::SetSize({1920, 1080});
  FurnishedSpace space;
  // Read fills the space and returns what went wrong; an empty text means that it worked.
  std::string wrong = FurnishedSpace::Read("studio", space);
  if (!wrong.empty()) {
    std::printf("%s\n", wrong.c_str());
    return;
  }
  Node& home = stage.Add("Space");
  space.Show(home);
  PutPeople(stage, space, space.Places("people in the title picture"));
  Camera& camera = stage.Add("Camera").Add<Camera>();
  for (const char* name : {"title", "sofa", "terrace", "above", "table", "back", "gallery", "garden"}) {
    FurnishedSpace::View view = space.GetView(name);
    camera.node().SetLocalPosition(view.eye);
    camera.node().SetLocalRotation(Quaternion::Looking(view.target - view.eye));
    camera.fieldOfView = view.angle;
    // Switches groups on as well as off, so a group hidden for one view is back for the next that
    // does not name it.
    ShowGroups(space, home, view.without);
    stage.Frame();
    Picture::Shoot(std::string("space-") + name + ".png");
  }
}

// The island of the tour: what one sees from each of its places.
PICTURE("island") {
  Stage stage;
  Quality::Set("Desktop High");
  Picture::SetSize({1280, 720});
  FurnishedSpace space;
  const std::string wrong = FurnishedSpace::Read("TutorialIsland", space);
  if (!wrong.empty()) {
    std::printf("%s\n", wrong.c_str());
    return;
  }
  space.Show(stage.Add("Space"));
  PutPeople(stage, space, space.Places("people in the pictures"));
  Camera& camera = stage.Add("Camera").Add<Camera>();
  for (const char* name : {"title", "arrival", "ring1", "ring2", "platform", "chair", "painting", "table", "stand",
                           "hud", "square", "switch", "gate", "map"}) {
    const FurnishedSpace::View view = space.GetView(name);
    camera.node().SetLocalPose(view.eye, Quaternion::Looking(view.target - view.eye), One);
    camera.fieldOfView = view.angle;
    stage.Frame();
    Picture::Shoot(std::string("island-") + name + ".png");
  }
}

// What stands behind the loading screen, as assets/QUELT/Pictures/Studio.webp.
PICTURE("backdrop") {
  Stage stage;
  Screen::Set({2560, 1440});
  FurnishedSpace space;
  if (!FurnishedSpace::Read("studio", space).empty()) return;
  space.Show(stage.Add("Space"));
  std::vector<FurnishedSpace::Place> people = space.Places("people in the title picture");
  // Needs at least four places: two are dropped here and the next two are overwritten below. Those
  // after them stay as the space has them.
  people.erase(people.begin(), people.begin() + 2);
  people[0] = {{-2.75f, 0, 0.9f}, 74, "talk3"};
  people[1] = {{0.2f, 0, 6.9f}, 200, "idle"};
  PutPeople(stage, space, people, 2);
  Camera& camera = stage.Add("Camera").Add<Camera>();
  // Looking takes a direction, not a point. This one goes down 0.35 over about 5.7, a tilt of some
  // 3.5 degrees.
  camera.node().SetLocalPose({-0.2f, 1.45f, -1.7f}, Quaternion::Looking(Vector3{-0.55f, -0.35f, 5.7f}), One);
  stage.Frame();
  Picture::Shoot("backdrop.png");
}

// Visitors from model files, in front of the sofa.
PICTURE("models") {
  Stage stage;
  Picture::SetSize({1920, 1080});
  FurnishedSpace space;
  if (!FurnishedSpace::Read("studio", space).empty()) return;
  space.Show(stage.Add("Space"));
  FurnishedSpace::View view = space.GetView("sofa");
  // Without its height the way ahead runs along the ground, so the people stand upright and the
  // distance below is measured on the floor.
  Vector3 ahead = (view.target - view.eye) * Vector3{1, 0, 1};
  for (int i = 0; i < 4; ++i) {
    PersonModel person(PersonLook::Number(static_cast<uint32_t>(i + 40)));
    Own<Model> model = Model::Load(person.Glb());
    // Loading needs both the workers and the frames of the stage, so both are driven until the
    // model is done; Place comes only after that.
    while (!model->Done()) {
      Workers::Finish();
      stage.Frame();
    }
    Node& body = *model->Place(stage.Add("Visitor"));
    std::vector<NamedBone> names;
    for (size_t bone = 0; bone < HumanBoneCount; ++bone) {
      // Pairs the name of the joint in the model with the name of the same bone in the engine;
      // Humanoid::Build gets these pairs to make the body.
      names.push_back({PersonModel::JointName(static_cast<HumanBone>(bone)), NameOf(static_cast<HumanBone>(bone))});
    }
    // The body is set while the animator is being added, because the pose written below
    // dereferences animator.body().
    Animator& animator = body.Add<Animator>([&](Animator& made) { made.SetBody(Humanoid::Build(body, names)); });
    body.SetActive(true);
    Own<BodyMotion> idle = MotionNamed("idle");
    PoseHandler(animator.body(), body)
        .Write(idle->At({static_cast<float>(i), 0, *animator.body(), animator, {}}, nullptr));
    Quaternion facing = Quaternion::Looking(-ahead);
    // Starts on the floor under the eye, goes 3.2 ahead and then sideways by -1.2, -0.4, 0.4 or
    // 1.2, which keeps the row centred. Sideways is the person's own right, and they face the eye,
    // so the first one stands on the right of the picture.
    Vector3 place =
        view.eye * Vector3{1, 0, 1} + ahead.Unit() * 3.2f + facing * Right * (0.8f * static_cast<float>(i) - 1.2f);
    // The parent is moved rather than the body, whose pose has just been written.
    body.parent()->SetLocalPose(place, facing, One);
  }
  Camera& camera = stage.Add("Camera").Add<Camera>();
  camera.node().SetLocalPose(view.eye, Quaternion::Looking(view.target - view.eye), One);
  camera.fieldOfView = view.angle;
  stage.Frame();
  Picture::Shoot("models.png");
}
