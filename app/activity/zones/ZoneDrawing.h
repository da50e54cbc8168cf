#pragma once
#include "base/Math.h"
#include "engine/scene/Node.h"

namespace Quelt::Creator {

class QueltZone;

// Draws a zone: its makers see all of it, with its name and size, players what the zone says.
class ZoneDrawing final : public Object {
 public:
  explicit ZoneDrawing(QueltZone& zone);
  ~ZoneDrawing() override;
  void Redraw() { redraw_ = true; }
  void Update();  // each frame

 private:
  struct Look {
    bool editing = false, selected = false, standsInIt = false;  // the last: who plays here
    Color colour;
    std::string_view shown;
    bool operator==(const Look&) const = default;
  };
  Look Wanted() const;
  void DrawForMakers(const Look& look);
  void DrawForPlayers(const Look& look);
  void DrawEdges(float height, Color colour);
  void DrawLoop(float height, Color colour);
  void DrawFilled(const char* name, float from, float to, Color colour);
  void Place();

  QueltZone& zone_;
  Ref<Node> drawing_;
  Look look_;
  bool redraw_ = true;
};

}  // namespace Quelt::Creator
