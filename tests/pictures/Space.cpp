#include <cstdio>

#include "base/Workers.h"
#include "engine/animation/motions/OnFeet.h"
#include "engine/bundles/Resources.h"
#include "engine/interface/Screen.h"
#include "engine/models/Model.h"
#include "engine/people/PersonBody.h"
#include "engine/render/Camera.h"
#include "engine/render/Quality.h"
#include "engine/render/Renderer.h"
#include "engine/spaces/FurnishedSpace.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/engine/Stage.h"

namespace {

void PutPeople(Stage& stage, const std::vector<FurnishedSpace::Place>& places, uint32_t number = 0) {
  Own<Material> spot = Resources::Get<Material>("QUELT/BlobShadow");
  for (const FurnishedSpace::Place& place : places) {
    bool sits = place.what == "sit";
    PersonBody body{PersonModel(number ? PersonLook::Number(number) : PersonLook{})};
    ++number;
    Node& person = stage.Add("Person");
    person.SetLocalPose(place.position, Quaternion::Around(Up, place.heading), One);
    Node& root = body.Stand(person);
    Animator& animator = *root.Get<Animator>();
    Own<BodyMotion> motion = MotionNamed(sits ? "seated" : place.what);
    if (!motion) motion = MotionNamed("idle");
    float time = place.what == "wave" ? motion->length * 0.4f : place.what.starts_with("talk") ? 0.95f : static_cast<float>(number) * 1.3f;
    PoseHandler(animator.body(), root).Write(motion->At({time, 0, *animator.body(), animator, {}}, nullptr));
    if (sits) {  // who sits down steps back to the seat; these sit already
      Vector3 off = place.position - animator.Bone(HumanBone::Hips)->position();
      person.SetLocalPosition(place.position + Vector3{off.x, 0, off.z});
      continue;
    }
    Node& under = person.AddChild("Spot");
    under.SetLocalPose({0, 0.008f, 0}, Quaternion::Around(Right, 90), {0.66f, 0.56f, 1});
    under.Add<MeshRenderer>([&](MeshRenderer& renderer) {
      renderer.SetMesh(Mesh::Quad());
      renderer.SetMaterial(spot);
      renderer.shadows = Shadows::Off;
    });
  }
}

}  // namespace

PICTURE("space") {
  Stage stage;
  Quality::Set("Desktop High");
  Screen::Set({1920, 1080});
  FurnishedSpace space;
  std::string wrong = FurnishedSpace::Read("studio", space);
  if (!wrong.empty()) {
    std::printf("%s\n", wrong.c_str());
    return;
  }
  Node& home = stage.Add("Space");
  space.Show(home);
  PutPeople(stage, space.Places("people in the title picture"));
  Camera& camera = stage.Add("Camera").Add<Camera>();
  for (const char* name : {"title", "sofa", "terrace", "above", "table", "back", "gallery", "garden"}) {
    FurnishedSpace::View view = space.GetView(name);
    camera.node().SetLocalPosition(view.eye);
    camera.node().SetLocalRotation(Quaternion::Looking(view.target - view.eye));
    camera.fieldOfView = view.angle;
    for (Node* group : home.children()) {
      group->SetActive(std::find(view.without.begin(), view.without.end(), group->name) == view.without.end());
    }
    stage.Frame();
    Frames::Picture().SavePng(Picture::Path(std::string("space-") + name + ".png"));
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
  people.erase(people.begin(), people.begin() + 2);
  people[0] = {{-2.75f, 0, 0.9f}, 74, "talk3"};
  people[1] = {{0.2f, 0, 6.9f}, 200, "idle"};
  PutPeople(stage, people, 2);
  Camera& camera = stage.Add("Camera").Add<Camera>();
  camera.node().SetLocalPose({-0.2f, 1.45f, -1.7f}, Quaternion::Looking(Vector3{-0.55f, -0.35f, 5.7f}), One);
  stage.Frame();
  Frames::Picture().SavePng(Picture::Path("backdrop.png"));
}

// Visitors from model files, in front of the sofa.
PICTURE("models") {
  Stage stage;
  Screen::Set({1920, 1080});
  FurnishedSpace space;
  if (!FurnishedSpace::Read("studio", space).empty()) return;
  space.Show(stage.Add("Space"));
  FurnishedSpace::View view = space.GetView("sofa");
  Vector3 ahead = (view.target - view.eye) * Vector3{1, 0, 1};
  for (int i = 0; i < 4; ++i) {
    PersonModel person(PersonLook::Number(static_cast<uint32_t>(i + 40)));
    Own<Model> model = Model::Load(person.Glb());
    while (!model->Done()) Workers::Finish(), stage.Frame();
    Node& body = *model->Place(stage.Add("Visitor"));
    std::vector<NamedBone> names;
    for (size_t bone = 0; bone < HumanBoneCount; ++bone) {
      names.push_back({PersonModel::JointName(static_cast<HumanBone>(bone)), NameOf(static_cast<HumanBone>(bone))});
    }
    Animator& animator = body.Add<Animator>([&](Animator& made) { made.SetBody(Humanoid::Build(body, names)); });
    body.SetActive(true);
    Own<BodyMotion> idle = MotionNamed("idle");
    PoseHandler(animator.body(), body).Write(idle->At({static_cast<float>(i), 0, *animator.body(), animator, {}}, nullptr));
    Quaternion facing = Quaternion::Looking(-ahead);
    Vector3 place = view.eye * Vector3{1, 0, 1} + ahead.Unit() * 3.2f + facing * Right * (0.8f * static_cast<float>(i) - 1.2f);
    body.parent()->SetLocalPose(place, facing, One);
  }
  Camera& camera = stage.Add("Camera").Add<Camera>();
  camera.node().SetLocalPose(view.eye, Quaternion::Looking(view.target - view.eye), One);
  camera.fieldOfView = view.angle;
  stage.Frame();
  Frames::Picture().SavePng(Picture::Path("models.png"));
}
