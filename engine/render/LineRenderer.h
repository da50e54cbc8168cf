#pragma once
#include "engine/render/Renderer.h"

// Draws a line through points: as wide as it says, in a colour that runs along it. It is turned to whoever looks, or
// lies flat as its node does.
class LineRenderer final : public Renderer {
 public:
  struct Look {
    float startWidth = 0.1f, endWidth = 0.1f;  // metres
    Color startColor{1, 1, 1, 1}, endColor{1, 1, 1, 1};
    int corners = 0, caps = 0;  // pieces that round its bends and its ends
    bool closed = false;        // runs back to its first point
    bool inWorld = true;        // its points are places in the world, or in its node
    bool facesViewer = true;
    bool repeats = false;  // its texture, each time as long as the line is wide; or it is stretched over the whole
    bool operator==(const Look&) const = default;
  };
  LineRenderer() { shadows = Shadows::Off; }

  const Look& look() const { return look_; }
  void SetLook(const Look& look);
  const std::vector<Vector3>& points() const { return points_; }
  void SetPoints(std::vector<Vector3> points);
  void SetPoint(size_t index, Vector3 place);

  void List(DrawList& list) override;

 protected:
  Bounds ComputeBounds() const override;

 private:
  std::vector<Vector3> Places() const;  // in the world, no two in a row the same
  void Changed();
  Look look_;
  std::vector<Vector3> points_;
  uint32_t changes_ = 0;
  struct Turned {  // the line as it is seen from one place
    Own<Mesh> mesh;
    Vector3 eye;
    Matrix4 world;
    uint32_t changes = 0;
    int64_t frame = -1;
  };
  Live<std::vector<Turned>> turned_;
};
