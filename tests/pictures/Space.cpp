#include <cstdio>

#include "app/people/avatars/QueltBlobShadow.h"
#include "base/Workers.h"
#include "content/motions/OnFeet.h"
#include "content/people/FaceExpression.h"
#include "content/people/PersonBody.h"
#include "content/spaces/FurnishedSpace.h"
#include "engine/models/Model.h"
#include "engine/render/Camera.h"
#include "engine/render/Quality.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Screen.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/engine/Stage.h"

namespace {

// With the chairs as they usually stand.
void ShowGroups(const FurnishedSpace& space, const Node& home, std::vector<std::string> without) {
  const std::vector<std::string> arrangements = space.Arrangements();
  if (!arrangements.empty()) without.insert(without.end(), arrangements.begin() + 1, arrangements.end());
  for (Node* group : home.children())
    group->SetActive(std::find(without.begin(), without.end(), group->name) == without.end());
}

// Where the hips go of somebody who sits there: on the seat next to them, or on the floor.
Vector3 SeatAt(const std::vector<FurnishedSpace::Thing>& furniture, Vector3 place) {
  constexpr float Near = 0.3f;  // metres aside
  for (const FurnishedSpace::Thing& thing : furniture) {
    for (const Vector3 seat : thing.seats) {
      if (std::hypot(seat.x - place.x, seat.z - place.z) < Near) return seat;
    }
  }
  return place;
}

void PutPeople(Stage& stage, const FurnishedSpace& space, const std::vector<FurnishedSpace::Place>& places,
               uint32_t number = 0) {
  const std::vector<FurnishedSpace::Thing> furniture = space.Furniture();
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
    float time = place.what == "wave"             ? motion->length * 0.4f
                 : place.what.starts_with("talk") ? 0.95f
                                                  : static_cast<float>(number) * 1.3f;
    PoseHandler(animator.body(), root).Write(motion->At({time, 0, *animator.body(), animator, {}}, nullptr));
    FaceExpression::GoWith(root, place.what);
    constexpr float Rug = 0.02f;  // metres; under a roof they would seem to float without a shade
    QueltBlobShadow::Lay(stage.Add("Shade"), place.position + Up * Rug);
    if (!sits) continue;  // who sits down steps back to the seat; these sit already
    const Vector3 up = SeatAt(furniture, place.position) - animator.Bone(HumanBone::Hips)->position();
    person.SetLocalPosition(place.position + Vector3{up.x, std::max(up.y, 0.0f), up.z});
  }
  for (int i = 0; i < 6; ++i) stage.Frame(0.1);  // until their faces show it
}

}  // namespace

PICTURE("space") {
  Stage stage;
  Quality::Set("Desktop High");
  Picture::SetSize({1920, 1080});
  FurnishedSpace space;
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

// What the cards of the first spaces show, as assets/catalogue/covers/*.webp. In the plan's axes.
PICTURE("covers") {
  struct Cover {
    const char* name;
    Vector3 eye, target;
    float angle;
    std::vector<FurnishedSpace::Place> people;
    uint32_t look = 1;
    std::vector<std::string> without;
    const char* space = "studio";
  };
  const std::vector<Cover> covers{
      {"welcome",
       {-5.5f, 1.55f, 0.9f},
       {2, 1.25f, -0.2f},
       50,
       {{{-1.9f, 0, -0.1f}, -80, "wave"},
        {{0.42f, 0, -2.62f}, 8, "sit"},
        {{4.25f, 0, -0.42f}, -82, "talk"},
        {{-1.14f, 0, 1.9f}, 49, "sit"}},
       0},
      {"reading",
       {2.3f, 1.45f, 0.9f},
       {0.75f, 0.62f, -2.5f},
       46,
       {{{0.42f, 0, -2.62f}, 8, "sit"}, {{1.3f, 0, -2.62f}, -8, "sit"}, {{2.7f, 0, -1.2f}, -72, "sit"}},
       21},
      {"planets", {-1.3f, 1.5f, 2.3f}, {1.4f, 2.9f, -0.4f}, 48, {}},
      {"board", {2.5f, 1.55f, -1.5f}, {5.95f, 1.42f, -0.35f}, 52, {{{5.0f, 0, -0.1f}, -100, "talk"}}, 33},
      {"table",
       {1.15f, 1.35f, 1.75f},
       {-0.85f, 0.86f, 2.45f},
       46,
       {{{-1.14f, 0, 1.9f}, 49, "sit"}, {{-1.07f, 0, 3.06f}, 143, "sit"}},
       8},
      {"terrace",
       {0.9f, 1.6f, 8.1f},
       {-1.9f, 1.1f, 2.5f},
       58,
       {{{-1.2f, 0, 6.2f}, 60, "talk2"}, {{-0.2f, 0, 6.6f}, -100, "idle"}},
       14},
      {"garden", {-0.9f, 1.6f, 5.3f}, {2.1f, 1.15f, 11}, 56, {}},
      {"above",
       {-9, 13.6f, 14.2f},
       {0.3f, 0.2f, 1.2f},
       38,
       {{{-1.55f, 0, -0.3f}, -72, "wave"},
        {{0.42f, 0, -2.62f}, 8, "sit"},
        {{4.25f, 0, -0.42f}, -82, "talk"},
        {{-1.6f, 0, 6.6f}, -150, "idle"},
        {{-3.6f, 0, 7.2f}, 150, "idle"},
        {{-3.1f, 0, 0.5f}, 90, "walk"}},
       40,
       {"overhead", "lamps"}},
      {"gallery",
       {5.5f, 4.1f, -2.3f},
       {-2.5f, 0.5f, 1.6f},
       60,
       {{{-1.55f, 0, -0.3f}, 60, "idle"}, {{-0.7f, 0, 0.4f}, -140, "talk"}},
       17},
      {"nook", {2.95f, 3.95f, -2.1f}, {5.1f, 3.05f, -3.7f}, 62, {}},
      {"parasol", {1.3f, 1.6f, 7.3f}, {4.1f, 1.05f, 6.0f}, 54, {}},
      {"library", {-0.6f, 1.5f, 0.4f}, {3.0f, 1.5f, -4.4f}, 50, {{{2.15f, 0, -3.3f}, 170, "idle"}}, 26},
      {"film",
       {1.9f, 1.75f, 0.1f},
       {5.95f, 1.25f, 1.5f},
       50,
       {{{3.7f, 0, 0.85f}, 80, "idle"}, {{3.5f, 0, 1.75f}, 88, "idle"}, {{3.8f, 0, 2.5f}, 98, "idle"}},
       52},
      {"arrival",
       {-0.4f, 1.55f, 1.3f},
       {-5.6f, 1.0f, 0.1f},
       44,
       {{{-4.1f, 0, 1.1f}, 84, "wave"}, {{-4.4f, 0, 0.2f}, 88, "idle"}, {{-3.9f, 0, -0.7f}, 75, "talk2"}},
       61},
      {"laboratory",
       {-6.6f, 1.66f, 1.2f},
       {2, 1.28f, -0.9f},
       56,
       {{{-2.2f, 0, 0.1f}, -100, "wave"},
        {{-3.35f, 0, -0.5f}, 150, "idle"},
        {{1.35f, 0, -3.05f}, 10, "idle"},
        {{0.42f, 0, 1.62f}, -30, "idle"}},
       5,
       {},
       "laboratory"},
      {"escape",
       {-8.55f, 1.75f, 2.45f},
       {-2.2f, 1.3f, -0.8f},
       64,
       {{{-6.75f, 0, -2.1f}, -140, "talk"},
        {{-5.3f, 0, 0.55f}, -70, "wave"},
        {{-3.2f, 0, -2.1f}, -160, "idle"},
        {{-3.9f, 0, 2.35f}, 15, "talk2"}},
       8,
       {},
       "escape"},
      {"museum",
       {-7.9f, 1.95f, 1.15f},
       {1.6f, 1.32f, -1.75f},
       64,
       {{{-5.9f, 0, -3.3f}, 80, "idle"},
        {{-4, 0, 0.35f}, -72, "wave"},
        {{0.9f, 0, 2.75f}, -10, "talk"},
        {{-0.75f, 0, 2.5f}, 20, "idle"},
        {{2.4f, 0, -0.3f}, -140, "talk"}},
       12,
       {},
       "museum"},
  };
  for (const Cover& cover : covers) {
    Stage stage;
    Quality::Set("Desktop High");
    Picture::SetSize({1280, 720});
    FurnishedSpace space;
    if (!FurnishedSpace::Read(cover.space, space).empty()) return;
    Node& home = stage.Add("Space");
    space.Show(home);
    ShowGroups(space, home, cover.without);
    std::vector<FurnishedSpace::Place> people = cover.people;
    for (FurnishedSpace::Place& person : people) {
      person.position.x *= -1;
      person.heading *= -1;
    }
    PutPeople(stage, space, people, cover.look);
    Vector3 turned{-1, 1, 1};
    Camera& camera = stage.Add("Camera").Add<Camera>();
    camera.fieldOfView = cover.angle;
    camera.node().SetLocalPose(cover.eye * turned, Quaternion::Looking((cover.target - cover.eye) * turned), One);
    stage.Frame();
    Picture::Shoot(std::string("cover-") + cover.name + ".png");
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
  PutPeople(stage, space, people, 2);
  Camera& camera = stage.Add("Camera").Add<Camera>();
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
  Vector3 ahead = (view.target - view.eye) * Vector3{1, 0, 1};
  for (int i = 0; i < 4; ++i) {
    PersonModel person(PersonLook::Number(static_cast<uint32_t>(i + 40)));
    Own<Model> model = Model::Load(person.Glb());
    while (!model->Done()) {
      Workers::Finish();
      stage.Frame();
    }
    Node& body = *model->Place(stage.Add("Visitor"));
    std::vector<NamedBone> names;
    for (size_t bone = 0; bone < HumanBoneCount; ++bone) {
      names.push_back({PersonModel::JointName(static_cast<HumanBone>(bone)), NameOf(static_cast<HumanBone>(bone))});
    }
    Animator& animator = body.Add<Animator>([&](Animator& made) { made.SetBody(Humanoid::Build(body, names)); });
    body.SetActive(true);
    Own<BodyMotion> idle = MotionNamed("idle");
    PoseHandler(animator.body(), body)
        .Write(idle->At({static_cast<float>(i), 0, *animator.body(), animator, {}}, nullptr));
    Quaternion facing = Quaternion::Looking(-ahead);
    Vector3 place =
        view.eye * Vector3{1, 0, 1} + ahead.Unit() * 3.2f + facing * Right * (0.8f * static_cast<float>(i) - 1.2f);
    body.parent()->SetLocalPose(place, facing, One);
  }
  Camera& camera = stage.Add("Camera").Add<Camera>();
  camera.node().SetLocalPose(view.eye, Quaternion::Looking(view.target - view.eye), One);
  camera.fieldOfView = view.angle;
  stage.Frame();
  Picture::Shoot("models.png");
}
