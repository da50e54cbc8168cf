#pragma once
#include <string>
#include <vector>

#include "base/Math.h"
#include "base/Object.h"

class Node;
struct ModelData;

// A value over time, between keys: straight, in steps, or as a curve with the slopes given.
struct Curve {
  enum Kind : uint8_t { Linear, Steps, Smooth };
  struct Key {
    float time, value, in = 0, out = 0;  // slopes, per second
  };
  Kind kind = Smooth;
  std::vector<Key> keys;
  float At(float time) const;
};

// Movements of the nodes of a model: which value of which node changes how. Shared, and changed by nobody once it
// plays.
class AnimationClip final : public Object {
 public:
  enum Property : uint8_t { PositionX, PositionY, PositionZ, AngleX, AngleY, AngleZ, ScaleX, ScaleY, ScaleZ };
  enum class End : uint8_t { Stop, Hold, Repeat };  // what happens at its end

  // The clips of a model file, for a root whose children are the nodes at the top of the file.
  static std::vector<Own<AnimationClip>> Of(const ModelData& model);

  std::string name;
  float length = 0;
  End end = End::Stop;

  // Paths lead from the model's root: "Frame/Door"; empty is the root itself.
  void Add(std::string path, Property property, Curve curve);
  // Whole vectors, as model files hold them: three or four numbers for each time; with Smooth, three such groups:
  // the slope that comes in, the value, the slope that goes out. Weights are those of all shapes, 0 to 1.
  enum Vector : uint8_t { Position, Rotation, Scale, Weights };
  void Add(std::string path, Vector what, Curve::Kind kind, std::vector<float> times, std::vector<float> values);

  struct Event {
    float time;
    std::string name;  // told to those who listen to the player
  };
  std::vector<Event> events;

  // The nodes that it moves, found once for each model.
  using Bound = std::vector<Ref<Node>>;
  Bound Bind(Node& root) const;
  // Writes its pose; with less than the whole weight, between what is there and what it says.
  void Apply(const Bound& nodes, float time, float weight = 1) const;

 private:
  struct Track {
    size_t node;
    Property property;
    Curve curve;
  };
  struct VectorTrack {
    size_t node;
    Vector what;
    Curve::Kind kind;
    std::vector<float> times, values;
    size_t width;
  };
  size_t NodeAt(std::string path);
  void Read(const VectorTrack& track, float time, float* into) const;

  std::vector<std::string> paths_;
  std::vector<Track> tracks_;
  std::vector<VectorTrack> vectors_;
};
