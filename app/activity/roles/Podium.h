#pragma once
#include "app/activity/roles/OwnFigure.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/graphics/Label.h"

class RoomPlayer;

namespace Quelt::Creator {

// The first three of a ranking, as themselves, on steps that rise from the floor, the third one first. Who passes
// somebody later goes to the other step before one's eyes.
class Podium final : public Component {
 public:
  static constexpr std::array<Color, 3> Medals{Color{0.984f, 0.749f, 0.141f, 1}, Color{0.796f, 0.835f, 0.882f, 1},
                                               Color{0.851f, 0.584f, 0.388f, 1}};
  struct Winner {
    int32_t actor = 0;
    size_t rank = 1;  // equal ones share it, and stand equally high
    std::string points;
    bool operator==(const Winner&) const = default;
  };
  using Winners = std::vector<Winner>;  // the best first

  static Podium& Make(Node& place);
  void Show(const Winners& all, Vector2 size);  // the first three of them, on a stage of that size

 private:
  struct Stand {
    int32_t actor = 0;
    Ref<Box> place, top, front;  // of the step
    Ref<Group> words;
    Ref<Label> rank, points;
    Ref<OwnFigure> figure;
  };
  Stand Raise(const Winner& winner);
  void Put(const Stand& stand, const Winner& winner, size_t at, bool begins);
  Winners shown_;
  Vector2 size_;
  std::vector<Stand> stands_;
};

}  // namespace Quelt::Creator
