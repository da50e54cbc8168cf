/*
 * Times the question that the mouse pointer asks in a crowded room: would a click here count, and
 * is the picture in front. All measures share one gallery, whose constructor makes sure that the
 * picture really is hit. Some ask again and again at one point, one moves between questions, and
 * one counts allocations over whole frames instead of time.
 */
#include <ctime>

#include "app/Start.h"
#include "app/interface/screen/QueltCursor.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/people/pointing/QueltSightGpu.h"
#include "app/space/pictures/ViewImageOnClick.h"
#include "engine/device/Texture.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/scene/Screen.h"
#include "tests/bench/Bench.h"
#include "tests/support/engine/Stage.h"

namespace {

// A room with a thousand things, and a picture under the mouse.
struct PointedGallery {
  Stage stage{StartQuelt};
  Vector2 middle = Screen::Size() / 2;
  ViewImageOnClick* picture = nullptr;

  PointedGallery() {
    Node &eye = stage.Add("Eye"), &player = stage.Add("Player"), &wall = stage.Add("Picture");
    player.Add<PlayerNetworkSetup>([](PlayerNetworkSetup& setup) { setup.mine = true; });
    eye.tag = "MainCamera";
    eye.Add<Camera>();
    // Five layers of 40 by 5 things, at z from 3 to 7. The last, i = 999, stands at x = 19, y = 2,
    // z = 7. The picture at z = 2 is nearer than all of them.
    for (int i = 0; i < 1000; ++i) {
      Node& thing = stage.Add("Thing");
      thing.SetLocalPose(
          {static_cast<float>(i % 40) - 20, static_cast<float>(i / 40 % 5) - 2, 3 + static_cast<float>(i / 200)}, {},
          One * 0.2f);
      thing.Add<MeshRenderer>([](MeshRenderer& renderer) {
        renderer.SetMesh(Mesh::Box());
        renderer.SetMaterial(Make<Material>(Shader::Lit()));
      });
      thing.Add<Collider>().SetBox({}, One);
    }
    Pixels white(64, 64);
    std::ranges::fill(white.rgba, uint8_t{255});
    wall.SetPosition({0, 0, 2});
    wall.Add<SpriteRenderer>().SetSprite(Make<Sprite>(Make<Texture>(white)));
    wall.Add<Collider>().SetBox({}, {0.64f, 0.64f, 0.02f});
    picture = &wall.Add<ViewImageOnClick>();
    stage.MoveMouse(middle);
    stage.Run(2);
    // Without a hit here, the measures would time a pointer over nothing.
    Expect(QueltWorldClicks::WouldCount(middle), "The picture under the mouse doesn't open");
  }
};

// Milliseconds for one call, averaged over all of them; times must not be 0. The work is given the
// number of its run.
template <class F>
double Mean(int times, F work) {
  double start = Worked();
  for (int i = 0; i < times; ++i) work(i);
  return 1000 * (Worked() - start) / times;
}

}  // namespace

// What the mouse pointer costs in each frame while it glides over a picture, and while it rests there.
MEASURE("pointing.glide", "ms") {
  PointedGallery gallery;
  double spent = 0;
  for (int i = 0; i < 300; ++i) {
    // The frame is drawn outside Mean, so only the question is timed.
    gallery.stage.Frame();
    // The point switches between the middle and 10 to its right, so it differs from the one before
    // in each frame.
    spent += Mean(
        1, [&](int) { QueltWorldClicks::WouldCount(gallery.middle + Vector2{static_cast<float>(i % 2) * 10, 0}); });
  }
  return spent / 300;
}
MEASURE("pointing.rest", "ms") {
  PointedGallery gallery;
  return Mean(3000, [&](int) { QueltWorldClicks::WouldCount(gallery.middle); });
}
MEASURE("pointing.rest.allocations", "a frame") {
  PointedGallery gallery;
  size_t before = Allocations();
  gallery.stage.Run(5);
  // Five seconds are taken as 300 frames, 60 a second.
  return static_cast<double>(Allocations() - before) / 300;
}
// The question alone, whoever asks it: a click, or a prompt that wants to be seen.
MEASURE("pointing.front", "ms") {
  PointedGallery gallery;
  return Mean(300, [&](int) { QueltSightGpu::FrontAtNow(&gallery.picture->node(), gallery.middle); });
}
