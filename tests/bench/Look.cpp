#include <cstdio>

#include "app/interface/screen/QueltGraphicsTier.h"
#include "app/space/surroundings/DayNightManager.h"
#include "app/space/surroundings/QueltAtmosphere.h"
#include "app/space/surroundings/QueltAutoLighting.h"
#include "app/space/surroundings/QueltGround.h"
#include "content/people/PersonBody.h"
#include "engine/device/Device.h"
#include "engine/device/RenderTarget.h"
#include "engine/files/Pixels.h"
#include "engine/render/Camera.h"
#include "engine/render/Light.h"
#include "engine/scene/Screen.h"
#include "tests/bench/Bench.h"
#include "tests/support/app/Visitor.h"

namespace {

double Frame(Stage& stage) {
  constexpr int Block = 20;
  return Quickest(6,
                  [&] {
                    for (int i = 0; i < Block; ++i) {
                      Device::NoteChange();  // or a picture that stays the same is not drawn again
                      stage.Frame();
                      Device::Present();
                    }
                    Device::Read(Device::Screen());  // waits for the last of them
                  }) *
         1000 / Block;
}

}  // namespace

// Open ground with 10 people under thin clouds, on water, drawn in software at 1280 x 720.
MEASURE("look.draw", "ms", Alone) {
  Stage stage(StartQuelt);
  Screen::Set({1280, 720});
  QueltGraphicsTier::Set(QueltGraphicsTier::Low);
  const SceneLookBlock look{.sky = "sunset", .ground = "water"};
  QueltGround& ground = stage.Add("EmptyScene").Add<QueltGround>();
  ground.Apply(look);
  QueltAtmosphere::Apply(look);
  stage.Add("Camera").Add<Camera>().node().SetLocalPose(Up * 1.6f, Quaternion::Euler({0, 20, 0}), One);
  for (uint32_t i = 0; i < 10; ++i) {
    Node& person = stage.Add("Person");
    person.SetLocalPosition({static_cast<float>(i) * 0.9f - 4, 0, 6});
    PersonBody body{PersonModel(PersonLook::Number(i + 1))};
    body.Stand(person);
  }
  while (!ground.skin()->material() || ground.skin()->material()->name != "Open ground water") stage.Run(0.1);
  Frames::SetDrawsScreen(true);
  return Frame(stage);
}

// What 30 lamps add to a frame of the Studio.
MEASURE("look.lamps", "ms", Alone) {
  Visitor mila;
  if (!mila.EnterStudio()) return 1e9;
  Screen::Set({1280, 720});
  QueltGraphicsTier::Set(QueltGraphicsTier::Low);
  Frames::SetDrawsScreen(true);
  mila.Run(2);
  const double without = Frame(mila.stage);
  for (int i = 0; i < 30; ++i) {
    Node& lamp = mila.stage.Add("Lamp");
    lamp.SetLocalPosition({static_cast<float>(i % 6) * 2 - 5, 1.8f, static_cast<float>(i / 6) * 2 - 4});
    lamp.Add<Light>([](Light& light) { light.range = 4; });
  }
  mila.Run(0.5);
  const double with = Frame(mila.stage);
  std::fprintf(stderr, "%.1f ms without, %.1f ms with them\n", without, with);
  return with - without;
}

// The most that a frame of the Studio grows by while its reflections are made anew.
MEASURE("look.probes", "ms", Alone) {
  Visitor mila;
  if (!mila.EnterStudio()) return 1e9;
  Screen::Set({1280, 720});
  QueltGraphicsTier::Set(QueltGraphicsTier::Low);
  Frames::SetDrawsScreen(true);
  mila.Run(3);
  const double calm = Frame(mila.stage);
  double least = 1e9;
  for (int pass = 0; pass < 3; ++pass) {
    QueltAutoLighting::Invalidate();
    double most = 0;
    for (int frame = 0; frame < 240; ++frame) {
      most = std::max(most, Quickest(1, [&] {
                        Device::NoteChange();
                        mila.stage.Frame();
                        Device::Read(Device::Screen());
                      }));
    }
    least = std::min(least, most * 1000);
  }
  std::fprintf(stderr, "%zu probes, %.1f ms in a calm frame, %.1f ms in the longest\n", QueltAutoLighting::ProbeCount(),
               calm, least);
  return least - calm;
}

// How much longer than on a calm frame the main thread works on the longest one as night falls in the Studio for the
// first time. The screen is drawn from the start, as in a window: much is made ready before one sees the room.
MEASURE("look.night", "ms", Alone) {
  Visitor mila;
  Screen::Set({1280, 720});
  QueltGraphicsTier::Set(QueltGraphicsTier::Low);
  Frames::SetDrawsScreen(true);
  if (!mila.EnterStudio()) return 1e9;
  mila.Run(4);
  const auto longest = [&](int frames) {
    double most = 0;
    for (int frame = 0; frame < frames; ++frame) {
      const double before = Worked();
      Device::NoteChange();
      mila.stage.Frame();
      most = std::max(most, Worked() - before);
      Device::Read(Device::Screen());
    }
    return most * 1000;
  };
  const double calm = longest(60), before = Worked();
  DayNightManager::ChangeTime();
  const double change = (Worked() - before) * 1000, night = std::max(change, longest(180));
  std::fprintf(stderr, "%.1f ms in a calm frame, %.1f ms in the longest\n", calm, night);
  return night - calm;
}

// A look that was never shown here: from its choice until ground and sky are there.
MEASURE("look.enter", "s", Alone) {
  Stage stage(StartQuelt);
  QueltGround& ground = stage.Add("EmptyScene").Add<QueltGround>();
  stage.Run(0.2);
  const SceneLookBlock look{.sky = "golden", .ground = "marble"};
  return Quickest(1, [&] {
    ground.Apply(look);
    QueltAtmosphere::Apply(look);
    while (!ground.skin()->material() || ground.skin()->material()->name != "Open ground marble") stage.Frame();
    Device::Read(Device::Screen());
  });
}
