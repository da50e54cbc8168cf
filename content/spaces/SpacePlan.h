#pragma once
#include <map>
#include <string>

#include "content/spaces/Shapes.h"

// A furnished space as a plan: objects made of lines of numbers, and where they stand. Works on any thread.
// The axes are the plan's own, see Patch.
class SpacePlan {
 public:
  struct Corner {
    Vector3 place, normal, color;  // linear
  };
  // All triangles of one group that share a material.
  struct Surface {
    std::string group, material;
    std::vector<Corner> corners;
    std::vector<std::array<uint32_t, 3>> faces;
    std::vector<std::array<uint32_t, 2>> objects;  // the first face of each, and which one it is of all in the plan
  };

  explicit SpacePlan(const Json& plan) : plan_(plan) {}
  std::vector<Surface> Build();

  static Vector3 Light(const std::string& hex);  // "#DDB787" as linear light
  static double Chance(double key);              // 0 to 1, always the same for a key

 private:
  using Swaps = std::map<std::string, std::string>;
  struct Part {
    Patch patch;
    std::string material;
  };
  struct Object {
    std::map<std::string, Surface> surfaces;  // by material
  };

  std::vector<Part> Parts(const Json& lines, const Swaps& swaps);
  void AddLine(const Json& line, const Swaps& swaps, std::vector<Part>& into);
  Patch Row(const Json& line, int copy, const Swaps& swaps);
  Vector3 Color(const Json& name, const Swaps& swaps) const;
  Json Palette(const Json& name) const;
  const Object& Finished(const std::string& name, const Swaps& swaps, bool large);

  const Json& plan_;
  std::map<std::string, Object> finished_;
};
