#pragma once
#include <functional>
#include <span>
#include <string>

#include "app/lab/core/LabLight.h"
#include "app/lab/optics/OpticShape.h"

namespace Quelt::Interactables {

enum class OpticKind : uint8_t { Mirror, Refractor, Target, Filter, Blocker };

// What light can meet, and what it does to it.
struct Optic {
  OpticKind kind = OpticKind::Blocker;
  OpticShape shape;
  size_t colour = 0;   // the only one that a filter lets through, by its place in LabLight::Colours
  float reflects = 1;  // the share of light that a mirror throws back. Below 1 it has no dark back
  std::array<float, 4> indices{1, 1, 1, 1};  // of a block, for each colour
  bool showsReflected = true;                // a block's surfaces also throw back some of the light
  bool showsAngles = false;
};

// Where the light of a laser goes, from plain figures alone: through the air, off mirrors, through blocks and filters.
// Strong light is followed first, so that faint reflections never take the place of a ray that somebody looks for.
class BeamPaths {
 public:
  static constexpr size_t MostSegments = 64, MostMarks = 33;

  struct Beam {
    Vector3 from, direction;  // of length one
    size_t colour = 0;        // its place in LabLight::Colours
    int rays = 1;             // side by side
    float range = 20;         // metres that light goes from the laser
    int bounces = 16;         // reflections on one way, but for those that blocks throw back
    bool showsAngles = false;
  };
  struct Segment {
    Vector3 a, b;
    float intensity;  // 1 at the laser
  };
  struct Mark {  // the angles at a surface
    Vector3 point, normal;
    float angleIn, angleOut;
    bool refracted, total, show;
    std::string Words() const;  // "θi 45°  θr 45°"
  };
  struct Touch {  // light on the front of a target
    size_t optic;
    float intensity;
  };

  std::vector<Segment> segments;
  std::vector<Mark> marks;
  std::vector<Touch> touches;
  const Beam& beam() const { return beam_; }  // that was traced last

  // How far a ray gets before something of the room stops it; at most as far as asked.
  using Room = std::function<float(const Ray& ray, float most)>;
  void Trace(const Beam& beam, std::span<const Optic> optics, const Room& room);
  void Clear();

 private:
  static constexpr int Nothing = -1;
  // Surfaces that a ray has just left, or passed at this very place. It can't meet them again from there.
  struct Left {
    std::array<int, 4> optics{Nothing, Nothing, Nothing, Nothing};
    bool Has(int optic) const { return std::ranges::find(optics, optic) != optics.end(); }
    void Add(int optic);
  };
  struct Way {
    Ray ray;
    float intensity, range;
    int bounces;
    int inside = Nothing;  // the block in which it runs
    Left left = {};
  };
  struct Met {
    int optic = Nothing;
    OpticShape::Crossing at;
  };

  void Follow(Way way);
  Met Nearest(const Way& way, float most) const;
  int BlockBehind(const Way& way) const;  // in which a ray runs on from here
  void Refract(const Way& way, Vector3 normal, int from, int to);
  void Reflect(Way way, Vector3 normal, const Optic& mirror);
  void Queue(Way way, float share);
  void Note(const Way& way, Vector3 normal, Vector3 out, bool refracted, bool total, bool show);
  float IndexOf(int block) const {
    return block == Nothing ? 1 : optics_[static_cast<size_t>(block)].indices[beam_.colour];
  }
  bool Bends(const Optic& optic) const;

  Beam beam_;
  std::span<const Optic> optics_;
  const Room* room_ = nullptr;
  std::vector<Way> waiting_;
};

}  // namespace Quelt::Interactables
