#pragma once
#include <string_view>

// A mesh whose form can be changed towards others by weights: a face that blinks and smiles. 100 is the whole shape.
class Shaped {
 public:
  virtual ~Shaped() = default;
  virtual int ShapeCount() const = 0;
  virtual std::string_view ShapeName(int shape) const = 0;
  virtual float ShapeWeight(int shape) const = 0;
  virtual void SetShapeWeight(int shape, float weight) = 0;
};
