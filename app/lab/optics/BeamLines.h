#pragma once
#include "engine/render/Renderer.h"

namespace Quelt::Interactables {

// Draws many straight lines in the world in one go, each turned to whoever looks.
class BeamLines final : public Renderer {
 public:
  struct Line {
    Vector3 a, b;
    Color colour;
    float width;           // metres
    float leastWidth = 0;  // for each metre to the viewer, so that it is still seen from afar
    bool soft = false;     // fades out towards its sides
  };
  BeamLines();
  const std::vector<Line>& lines() const { return lines_; }
  void SetLines(std::vector<Line>& lines);  // and gets the old ones, whose memory serves the next
  void List(DrawList& list) override;

 protected:
  Bounds ComputeBounds() const override;

 private:
  struct Turned {  // the lines as they are seen from one place
    Own<Mesh> mesh;
    Vector3 eye;
    uint32_t changes = 0;
    int64_t frame = -1;
  };
  void Turn(Turned& into, Vector3 eye) const;
  Live<std::vector<Line>> lines_;
  Live<std::vector<Turned>> turned_;
  uint32_t changes_ = 1;
};

}  // namespace Quelt::Interactables
