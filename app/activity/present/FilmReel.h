#pragma once
#include <optional>

#include "app/activity/present/CutsceneBlock.h"
#include "engine/render/Renderer.h"

namespace Quelt::Creator {

// Finds the picture of a film at each moment. It keeps a copy of the film, with every lane in the order of time:
//
//   FilmReel reel(block);
//   if (auto view = reel.At(2.5f)) camera.node().SetPosition(view->position);
//
// Paths, and what the camera looks at, are those of the space as it is now.
class FilmReel {
 public:
  struct View {
    Vector3 position;
    Quaternion rotation;
    float fov = 50;  // degrees, from top to bottom
    int shot = -1;   // in the order of time
  };
  struct Veil {
    Color colour{0, 0, 0, 1};
    float amount = 0;  // 1 covers the picture
  };

  explicit FilmReel(const CutsceneBlock& block);
  const CutsceneBlock& film() const { return film_; }

  std::optional<View> At(float time);  // none before the first shot
  Veil VeilAt(float time) const;
  const CardClip* CardAt(float time) const [[clang::lifetimebound]];

  // A way through all points, from 0 to 1. There is at least one.
  static Vector3 Along(const std::vector<Vector3>& points, float share);

 private:
  // What a shot needs of the space, so that it isn't looked for in each frame.
  struct Found {
    int paths = -1;  // the version that the points are from
    std::vector<Vector3> points;
    double lookedAt = -10;
    std::optional<Vector3> place;
    Ref<Node> person;
    Ref<Renderer> thing;
  };
  View Evaluate(size_t shot, float seconds);
  const std::vector<Vector3>& PointsOf(size_t shot);
  std::optional<Vector3> Aim(size_t shot);
  CutsceneBlock film_;
  std::vector<Found> found_;  // by shot
};

}  // namespace Quelt::Creator
