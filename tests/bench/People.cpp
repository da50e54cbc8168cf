/*
 * Measures what a crowd costs before it is drawn, and what making one person costs. WalkingCrowd
 * starts the engine, places twenty people and a camera and runs sixty frames, so that a measured
 * frame isn't a first one. The crowd's measure then moves the people, animates them and fills,
 * packs and gives the draw list, in this order, as each step uses what the one before it left.
 */
#include "content/motions/BodyPlans.h"
#include "content/people/PersonBody.h"
#include "engine/Start.h"
#include "engine/render/Camera.h"
#include "engine/render/DrawList.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Screen.h"
#include "tests/bench/Bench.h"

namespace {

// Twenty people who walk about in sight of a camera.
struct WalkingCrowd {
  // Declared first, so that the engine runs before the constructor uses a scene, and goes last.
  Program program{StartEngine, ""};
  std::vector<Animator*> people;
  Camera* camera = nullptr;
  float time = 0;

  WalkingCrowd() {
    Scene& scene = Scenes::Active();
    Screen::Set({1280, 720});
    std::vector<PersonBody> bodies;
    // Four bodies are shared by twenty people, so each is used five times.
    for (uint32_t i = 0; i < 4; ++i) bodies.emplace_back(PersonModel(PersonLook::Number(i)));
    for (size_t i = 0; i < 20; ++i) {
      Node& player = scene.Add("Player");
      Animator& animator = *bodies[i % 4].Stand(player).Get<Animator>();
      people.push_back(&player.Add<Animator>([&](Animator& made) {
        made.SetPlan(BodyPlans::Player());
        made.SetBody(animator.body());
      }));
      // The player's own animator has taken over the body, and with this one still on, two would
      // move the same bones.
      animator.SetEnabled(false);
    }
    Node& eye = scene.Add("Camera");
    eye.SetLocalPosition({0, 1.5f, -12});
    camera = &eye.Add<Camera>();
    for (int i = 0; i < 60; ++i) {
      Walk();
      program.Frame(1 / 60.0);
    }
  }
  void Walk() {
    time += 1 / 60.0f;
    for (size_t i = 0; i < people.size(); ++i) {
      // The speed fits the circle: person 5 has radius 2 and moves at 0.7 * 2 = 1.4.
      float turn = time * 0.7f + static_cast<float>(i), radius = 1 + 0.2f * static_cast<float>(i);
      people[i]->SetFloat("MoveSpeed", i % 4 ? 0.7f * radius : 0);
      // Every fourth person stands, with speed 0 and no new place.
      if (i % 4 == 0) continue;
      people[i]->node().SetLocalPose({radius * std::sin(turn), 0, radius * std::cos(turn)},
                                     Quaternion::Around(Up, turn * ToDegrees + 90), One);
    }
  }
};

}  // namespace

// All of a frame that people cost before the device draws them: their motion, their bones, and what is sent of them.
MEASURE("motion.people", "ms") {
  WalkingCrowd crowd;
  return 1000 * Quickest(200, [&] {
           crowd.Walk();
           Loop::Now().animate();
           DrawList& list = DrawList::Take();
           list.Begin(crowd.camera->sight(), {});
           list.Collect();
           list.Pack();
           list.Give();
         });
}

// Builds the model of a default look from nothing in each run. No engine is started for it.
MEASURE("people.make", "ms") {
  return 1000 * Quickest(3, [] { PersonModel(PersonLook{}).Glb(); });
}
