#pragma once
#include <map>
#include <span>
#include <string>
#include <vector>

#include "base/Math.h"
#include "base/PerRun.h"

namespace Quelt::Creator {

// A line through stops, in metres. It is made once, when they change, and then only read.
class PathLine {
 public:
  struct Place {
    Vector3 position, heading = Forward;  // the heading is level
  };

  class Span {  // from one stop to the next
   public:
    explicit Span(std::vector<Vector3> points);
    const std::vector<Vector3>& points() const { return points_; }
    float Length() const { return along_.empty() ? 0 : along_.back(); }
    Place At(float along) const;

   private:
    std::vector<Vector3> points_;
    std::vector<float> along_;  // how far each of them is from the first
  };

  // How a line bends: adds the points from one stop to the next, both included. Whatever has no name here is smooth.
  using Shape = void (*)(std::span<const Vector3> stops, size_t from, bool closed, std::vector<Vector3>& points);
  static void Straight(std::span<const Vector3> stops, size_t from, bool closed, std::vector<Vector3>& points);
  static void Smooth(std::span<const Vector3> stops, size_t from, bool closed, std::vector<Vector3>& points);
  static inline PerRun<std::map<std::string, Shape, std::less<>>> shapes{
      std::map<std::string, Shape, std::less<>>{{"straight", &Straight}, {"smooth", &Smooth}}};

  // Two stops make no closed line.
  static PathLine Build(std::vector<Vector3> stops, std::string_view shape, bool closed);
  const std::vector<Vector3>& stops() const { return stops_; }
  const std::vector<Span>& spans() const { return spans_; }
  bool closed() const { return closed_; }
  float Length() const;
  Vector3 PositionAt(float along) const;
  std::vector<Vector3> Drawn() const;

 private:
  std::vector<Vector3> stops_;
  std::vector<Span> spans_;
  bool closed_ = false;
};

}  // namespace Quelt::Creator
