/*
 * Measures the physics: a step over resting boxes, rays, the cooking of a large mesh while frames
 * go on, and a walking mover. BallRoom starts the engine for all of them and gives the random
 * places, and Hills makes the ground for all but the mover. The boxes must have come to rest
 * before the clock starts, so FillWithBoxes runs eight seconds of frames itself. Cooking happens
 * on a worker, while the mesh is given to its collider on the main thread once that is done.
 */
#include "engine/physics/Physics.h"

#include <random>
#include <thread>

#include "base/Workers.h"
#include "engine/Start.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Mover.h"
#include "engine/render/Mesh.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Scene.h"
#include "engine/shapes/MeshShape.h"
#include "tests/bench/Bench.h"

namespace {

// Gentle hills of two triangles a square, one square a metre.
Own<Mesh> Hills(int side) {
  std::vector<Vector3> corners;
  std::vector<uint32_t> indices;
  // One corner more than squares in each direction, hence the <= here and the < below.
  for (int z = 0; z <= side; ++z) {
    for (int x = 0; x <= side; ++x) {
      auto at = [](int number) { return static_cast<float>(number); };
      corners.push_back({at(x), std::sin(at(x) * 0.11f) * std::cos(at(z) * 0.13f) * 0.8f, at(z)});
    }
  }
  for (int z = 0; z < side; ++z) {
    for (int x = 0; x < side; ++x) {
      // A row has side + 1 corners, and b lies one row behind a. With side 224, the square at x 2,
      // z 1 has a = 227 and b = 452, which gives the triangles 227, 452, 453 and 227, 453, 228.
      auto a = static_cast<uint32_t>(z * (side + 1) + x), b = a + static_cast<uint32_t>(side) + 1;
      indices.insert(indices.end(), {a, b, b + 1, a, b + 1, a + 1});
    }
  }
  auto mesh = Make<Mesh>();
  mesh->positions = std::move(corners);
  mesh->SetTriangles(std::move(indices));
  mesh->Changed();
  return mesh;
}

// The seed is fixed, so each run of a measure gets the same places and rays.
struct BallRoom {
  Program program{StartEngine, ""};
  std::mt19937 random{5};
  float Dice(float from, float to) { return std::uniform_real_distribution<float>(from, to)(random); }

  // A thousand boxes on a hundred thousand triangles.
  void FillWithBoxes() {
    // 224 * 224 squares of two triangles are 100,352.
    Scenes::Active().Add("Hills").Add<Collider>().SetMesh(Hills(224)->Solid(), false);
    for (int i = 0; i < 1000; ++i) {
      Node& node = Scenes::Active().Add("Box");
      // Rows of 32 with 6 between them: box 33 stands at x 16, z 16. The last ones are at 196,
      // still on the hills.
      node.SetPosition({static_cast<float>(i % 32) * 6 + 10, 2, static_cast<float>(i / 32) * 6 + 10});
      node.Add<Collider>().SetBox({}, {0.8f, 0.5f, 0.6f});
      node.Add<Body>();
    }
    for (int i = 0; i < 60 * 8; ++i) program.Frame(1.0 / 60);
  }
};

}  // namespace

// One more body keeps swinging, so that the step can't be left out.
MEASURE("physics.rest", "ms") {
  BallRoom room;
  room.FillWithBoxes();
  Node& awake = Scenes::Active().Add("Awake");
  awake.SetPosition({-20, 0, 0});
  awake.Add<Collider>().SetBall({}, 0.5f);
  Body& body = awake.Add<Body>();
  // It hangs beside the hills, which begin at x 0, and would fall forever with gravity on.
  body.SetGravity(false);
  return 1000 * Quickest(2000, [&] {
           // The direction changes with each step, so the ball stays near its place and never
           // comes to rest.
           body.SetVelocity({body.velocity().x > 0 ? -1.0f : 1.0f, 0, 0});
           Loop::Now().step();
         });
}

MEASURE("physics.rays", "M/s") {
  BallRoom room;
  room.FillWithBoxes();
  constexpr int Count = 100'000;
  std::vector<Ray> rays(Count);
  for (Ray& ray : rays) {
    ray = {{room.Dice(10, 210), room.Dice(2, 6), room.Dice(10, 210)},
           {room.Dice(-1, 1), room.Dice(-0.6f, 0), room.Dice(-1, 1)}};
  }
  int met = 0;
  double seconds = Quickest(40, [&] {
    Physics::Hit hit;
    for (const Ray& ray : rays) met += Physics::Cast(ray, hit, 100);
  });
  // The hits add up over 40 rounds, so this asks that more than one ray in eight meets something.
  Expect(met > Count * 5, "The rays meet nothing");
  return Count / seconds / 1e6;
}

namespace {
// The whole time until the mesh is in its collider, and the longest that the main thread was held
// up on the way.
struct Cooked {
  double seconds = 0, longestFrame = 0;
};
Cooked CookWhileFramesGoOn() {
  BallRoom room;
  // 1118 * 1118 squares make about 2.5 million triangles.
  auto mesh = Hills(1118);
  Collider& collider = Scenes::Active().Add("Hills").Add<Collider>();
  Cooked cooked;
  double start = Clock::SinceStart();
  std::shared_ptr<MeshShape> shape = mesh->Solid();
  // Solid runs on this thread, so it would hold up a frame and counts as one.
  cooked.longestFrame = Clock::SinceStart() - start;
  // The lambda holds a share of the shape, which keeps it alive for as long as the worker cooks
  // it.
  Task<> done = Workers::Run([shape] { shape->Cook(false); });
  while (collider.kind() == Collider::Kind::None) {
    double before = Clock::SinceStart();
    room.program.Frame(1.0 / 60);
    // Handing over the shape lies within the timed part. After it the kind is no longer None, so
    // this turn is the last.
    if (done.Done()) collider.SetMesh(shape, false);
    Physics::Hit hit;
    // A ray straight down asks the physics in each turn, also right after the hand-over, so that
    // the cost of a first query isn't missed.
    Physics::Cast({{500, 10, 500}, -Up}, hit);
    cooked.longestFrame = std::max(cooked.longestFrame, Clock::SinceStart() - before);
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
  }
  cooked.seconds = Clock::SinceStart() - start;
  return cooked;
}
}  // namespace

// Both measures cook the mesh anew and take one of the two numbers.
MEASURE("physics.cook", "s") { return CookWhileFramesGoOn().seconds; }
MEASURE("physics.cook.frame", "ms") { return CookWhileFramesGoOn().longestFrame * 1000; }

MEASURE("walk.mover", "us") {
  BallRoom room;
  Scenes::Active().Add("Floor").Add<Collider>().SetBox({0, -0.5f, 0}, {60, 1, 60});
  for (int i = 0; i < 200; ++i) {
    Node& node = Scenes::Active().Add("Box");
    node.SetPosition({room.Dice(-12, 12), room.Dice(0, 0.4f), room.Dice(-12, 12)});
    node.SetRotation(Quaternion::Euler({0, room.Dice(0, 360), 0}));
    node.Add<Collider>().SetBox({}, {room.Dice(0.2f, 2), room.Dice(0.1f, 2), room.Dice(0.2f, 2)});
  }
  Node& person = Scenes::Active().Add("Person");
  person.SetPosition({0, 3, 0});
  Mover& mover = person.Add<Mover>();
  // One frame before the clock starts, so that the first of it isn't timed with the moves.
  room.program.Frame(1.0 / 60);
  constexpr int Moves = 20'000;
  return 1e6 / Moves * Quickest(5, [&] {
           for (int i = 0; i < Moves; ++i) {
             // The division drops the rest, so the person goes 200 moves or 10 metres one way and
             // then turns by 2.4 radians. The small step down in each move keeps them on what they
             // walk over.
             float way = static_cast<float>(i / 200) * 2.4f;
             mover.Move({std::sin(way) * 0.05f, -0.04f, std::cos(way) * 0.05f});
           }
         });
}
