/*
 * Measures what particles add to a frame: the bare scene is timed first, then again with the
 * effects in it, and the difference is returned in milliseconds. Scenery starts the engine with a
 * screen and a camera, and both timings go through its Frame with the same number of frames.
 */
#include "app/space/effects/ReadyEffects.h"
#include "engine/Start.h"
#include "engine/device/Device.h"
#include "engine/device/RenderTarget.h"
#include "engine/files/Pixels.h"
#include "engine/render/Camera.h"
#include "engine/render/ParticleRenderer.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Screen.h"
#include "tests/bench/Bench.h"

namespace {

// A bare scene, drawn in software at 1280 x 720.
struct Scenery {
  Program program{StartEngine, ""};
  Scenery() {
    Screen::Set({1280, 720});
    Device::SetScreenSize(1280, 720);
    Node& eye = Scenes::Active().Add("Camera");
    eye.SetLocalPosition({0, 1.6f, -8});
    eye.Add<Camera>([](Camera& made) { made.clear = Camera::Clear::Color; });
    Frames::SetDrawsScreen(true);
    program.Frame(1.0 / 60);
  }
  // Of one frame, with all that the device does for it.
  double Frame(int frames) {
    // The quickest of eight rounds, split over its frames: 0.05 s for 20 frames gives 2.5 ms.
    return 1000 / static_cast<double>(frames) * Quickest(8, [&] {
             for (int i = 0; i < frames; ++i) {
               Device::NoteChange();
               program.Frame(1.0 / 60);
             }
             // Reading the picture back belongs to the timed part, so drawing that is still under
             // way is waited for and counted.
             Device::Read(Device::Screen());
           });
  }
};

}  // namespace

// What 10,000 sparks in view add to a frame.
MEASURE("effects.draw", "ms", Alone) {
  Scenery scenery;
  const double without = scenery.Frame(20);
  for (int i = 0; i < 10; ++i) {
    Node& node = Scenes::Active().Add("Sparks");
    node.SetLocalPosition({static_cast<float>(i) - 4.5f, 0, 0});
    node.Add<ParticleRenderer>([](ParticleRenderer& made) {
      made.SetMaterial(ParticleRenderer::Surface(ParticleRenderer::Shape::Soft));
      // At 500 a second and a life of 2 s, a source holds 1000 sparks, which is also its limit.
      // Ten sources make the 10,000.
      made.SetLook({.rate = 500,
                    .begun = true,
                    .most = 1000,
                    .radius = 0.5f,
                    .slant = 20,
                    .life = {2, 2},
                    .speed = {0.5f, 2},
                    .size = {0.03f, 0.06f},
                    .sway = 0.1f});
    });
  }
  return scenery.Frame(20) - without;
}

// What 100 fires behind one's back add to a frame.
MEASURE("effects.rest", "ms") {
  Scenery scenery;
  const double without = scenery.Frame(400);
  for (int i = 0; i < 100; ++i) {
    Node& node = Scenes::Active().Add("Fire");
    // The camera stands at z = -8 and the fires begin at -20. Fire 37 is at x = 7 and z = -23.7.
    node.SetLocalPosition({static_cast<float>(i % 10), 0, -20 - static_cast<float>(i) / 10});
    ReadyEffects::Named("Fire")->build(node);
  }
  return scenery.Frame(400) - without;
}
