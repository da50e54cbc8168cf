/*
 * Photographs what scenes look like under different skies and on different grounds, both in bare
 * stages and in rooms that a visitor enters. The bare ones hand the same SceneLookBlock to
 * QueltGround and QueltAtmosphere, place the camera and run the stage until the ground wears the
 * material named after its preset; only then do they shoot. The others go through the app itself:
 * they enter a space, change its look or time of day, let some time pass and save what the stage
 * shows.
 */
#include "app/Start.h"
#include "app/backend/access/ScenePermissionService.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/panels/QueltEditRail.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/space/surroundings/DayNightManager.h"
#include "app/space/surroundings/QueltAtmosphere.h"
#include "app/space/surroundings/QueltGround.h"
#include "app/space/surroundings/QueltSceneLook.h"
#include "content/motions/OnFeet.h"
#include "content/people/PersonBody.h"
#include "engine/animation/Animator.h"
#include "engine/animation/PoseHandler.h"
#include "engine/render/Camera.h"
#include "engine/render/Quality.h"
#include "engine/scene/Screen.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/Visitor.h"

// Open spaces under all skies and on all grounds, from the height of one's eyes and from above.
PICTURE("skies") {
  Stage stage(StartQuelt);
  Picture::SetSize({1280, 720});
  QueltGround& ground = stage.Add("EmptyScene").Add<QueltGround>();
  Camera& camera = stage.Add("Camera").Add<Camera>();
  // The same 20 degrees are the default turn of draw, so the people placed along this heading
  // stand in the middle of the view from eye height.
  const Quaternion heading = Quaternion::Around(Up, 20);  // where the eye looks
  Own<BodyMotion> idle = MotionNamed("idle");
  for (int i = 0; i < 5; ++i) {
    PersonBody body{PersonModel(PersonLook::Number(static_cast<uint32_t>(i) + 1))};
    Node& person = stage.Add("Person");
    // Five people 1.1 apart around the middle: x runs -2.2, -1.1, 0, 1.1, 2.2. The outer ones
    // stand further off, at 4.5 + 0.4 * 2.2 = 5.38. The middle one turns 200, which is the heading
    // plus 180 and so straight back at the eye; the 12 degrees per unit turn the others inwards,
    // from 173.6 to 226.4.
    const float x = static_cast<float>(i) * 1.1f - 2.2f;
    person.SetLocalPose(heading * Vector3{x, 0, 4.5f + 0.4f * std::abs(x)}, Quaternion::Around(Up, 200 + 12 * x), One);
    Node& stood = body.Stand(person);
    Animator& animator = *stood.Get<Animator>();
    PoseHandler(animator.body(), stood)
        .Write(idle->At({static_cast<float>(i), 0, *animator.body(), animator, {}}, nullptr));
  }
  const auto draw = [&](const std::string& name, SceneLookBlock look, bool above, float turn = 20) {
    ground.Apply(look);
    QueltAtmosphere::Apply(look);
    // From above, the eye is 14 up and 16 back and looks down by 18 degrees; from a person's
    // height it looks up by 6, which gives the sky more of the picture.
    camera.node().SetLocalPose(above ? Vector3{0, 14, -16} : Vector3{0, 1.6f, 0},
                               Quaternion::Euler({above ? 18.0f : -6.0f, turn, 0}), One);
    camera.fieldOfView = 60;
    // While the skin has no material yet, the name is empty, so the comparison below fails and the
    // stage runs on. That loop ends on nothing but the right name, so the id of a ground preset
    // and the name of its material must agree.
    const auto worn = [&] { return ground.skin()->material() ? ground.skin()->material()->name : ""; };
    while (worn() != "Open ground " + SceneLookPresets::Ground(look.ground).id) stage.Run(0.1);
    stage.Run(0.2);
    Picture::Shoot("skies-" + name + ".png");
  };
  // Naming one field leaves the others at their defaults: these pictures differ in the sky alone,
  // the next ones in the ground alone.
  for (const SkyPreset& sky : SceneLookPresets::Skies()) draw(sky.id, {.sky = sky.id}, false);
  for (const GroundPreset& one : SceneLookPresets::Grounds()) draw("on-" + one.id, {.ground = one.id}, true, 0);
  draw("platform", {.sky = "golden", .ground = "water", .platform = true}, true, 36);
  // Comes after the others because what is drawn from here on is drawn at this level.
  Quality::Set("Desktop Low");
  draw("low", {.ground = "grass"}, false);
  draw("low-dawn", {.sky = "dawn"}, true);
}

// What the panel of the look offers, as assets/SceneLook/Thumb/*.webp.
PICTURE("look-thumbs") {
  Stage stage(StartQuelt);
  Screen::Set({432, 240});
  QueltGround& ground = stage.Add("EmptyScene").Add<QueltGround>();
  Camera& camera = stage.Add("Camera").Add<Camera>();
  const auto draw = [&](const std::string& name, const SceneLookBlock& look, Vector3 eye, Vector3 turn, float angle) {
    ground.Apply(look);
    QueltAtmosphere::Apply(look);
    camera.node().SetLocalPose(eye, Quaternion::Euler(turn), One);
    camera.fieldOfView = angle;
    const auto worn = [&] { return ground.skin()->material() ? ground.skin()->material()->name : ""; };
    while (worn() != "Open ground " + SceneLookPresets::Ground(look.ground).id) stage.Run(0.1);
    stage.Run(0.2);
    Picture::Shoot("thumb-" + name + ".png");
  };
  // A sun lower than 30 degrees is looked at directly by turning to its yaw; for a higher one the
  // turn is 20. The pitch of -16 raises the view to the sky.
  for (const SkyPreset& sky : SceneLookPresets::Skies())
    draw("sky_" + sky.id, {.sky = sky.id}, {0, 1.6f, 0}, {-16, sky.sunPitch < 30 ? sky.sunYaw : 20, 0}, 55);
  // From 3 up and 38 degrees down, the middle of the picture meets the ground about 3 / tan 38 =
  // 3.8 ahead.
  for (const GroundPreset& one : SceneLookPresets::Grounds())
    draw("ground_" + one.id, {.ground = one.id}, {0, 3, 0}, {38, 0, 0}, 50);
}

// What a scene without surroundings shows, as assets/catalogue/covers/empty.webp.
PICTURE("look-empty") {
  Stage stage(StartQuelt);
  Screen::Set({960, 540});
  const SceneLookBlock look{.sky = "golden"};  // the ground is the one that it begins with
  QueltGround& ground = stage.Add("EmptyScene").Add<QueltGround>();
  ground.Apply(look);
  QueltAtmosphere::Apply(look);
  Camera& camera = stage.Add("Camera").Add<Camera>();
  camera.node().SetLocalPose({0, 1.6f, 0}, Quaternion::Euler({-5, 40, 0}), One);
  camera.fieldOfView = 50;
  const auto worn = [&] { return ground.skin()->material() ? ground.skin()->material()->name : ""; };
  while (worn() != "Open ground " + SceneLookPresets::Ground(look.ground).id) stage.Run(0.1);
  stage.Run(0.2);
  Picture::Shoot("look-empty.png");
}

PICTURE("look-panel") {
  OwnSpace space(OwnSpace::Texts(1));
  Picture::SetSize({1280, 720});
  if (!space.Enter()) return;
  // The second that runs first lets the opened tool and the edited look appear before the picture
  // is saved.
  const auto save = [&](const char* name) {
    space.stage.Run(1);
    Picture::Save(space.stage, std::string("look-panel-") + name);
  };
  ScenePermissionService::Instance().allowForMobile = true;  // else only computers show what makers have
  ScenePermissionService::Instance().OnPermissionsResolved();
  QueltEditPresenter::Ensure().Session().SetEditing(true);
  space.stage.Run(0.5);
  Quelt::Creator::QueltEditRail::OpenTool("ground");
  QueltSceneLook::Edit([](SceneLookBlock& look) { look.ground = "water"; });
  save("ground");
  Quelt::Creator::QueltEditRail::OpenTool("atmosphere");
  // Sets sky and platform only; the ground stays as the look handed in has it.
  QueltSceneLook::Edit([](SceneLookBlock& look) {
    look.sky = "golden";
    look.platform = true;
  });
  save("sky");
}

PICTURE("studio-night") {
  for (const char* level : {"Desktop High", "Desktop Low"}) {
    Visitor mila;
    Picture::SetSize({1280, 720});
    if (!mila.EnterStudio()) return;
    Quality::Set(level);
    // ChangeTime is called only by day, so a round that already begins at night does not call it
    // again.
    if (!DayNightManager::IsNight()) DayNightManager::ChangeTime();  // the room is kept
    mila.Run(2);
    // "Desktop " has eight characters, so level[8] is the first letter of the last word: H for
    // High, L for Low. Another level in the list needs another test here, or it would overwrite
    // the picture of Low.
    const std::string name = std::string("studio-night-") + (level[8] == 'H' ? "high" : "low");
    Picture::Save(mila.stage, name);
    PlayerMovement::Instance()->changeMyPosition({1, 0, 9});
    // Turned after the move and before the two seconds, so that the view has time to follow both.
    CameraOrbit::Current()->xDeg = 20;  // over the lawn
    mila.Run(2);
    Picture::Save(mila.stage, name + "-garden");
  }
}

PICTURE("look-pond") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  mila.Row(mila.FindScene("By the pond")).startOnlineDirectly();
  if (!mila.Arrive()) return;
  mila.Run(3);
  Picture::Save(mila.stage, "look-pond");
}
