#pragma once
#include "app/interface/notices/RoomLabel.h"
#include "app/people/pointing/QueltWorldPrompt.h"
#include "base/PerRun.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::Creator {

// The plate above a drop spot.
class SpotLabel final : public Component {
 public:
  static constexpr int Order = QueltWorldPrompt::Order + 1;
  static SpotLabel& Make(Node& parent, Node& thing);
  static inline PerRun<Ref<Node>> Prompted;  // the thing whose prompt says the same: its plate gives way
  void Say(const std::string& text, bool complete);
  void Place(Vector3 at) { at_ = at; }
  void OnLateFrame() override;

 private:
  const std::vector<Rect>& Taken(const Camera& eye) const;
  bool IsPointedAt(const Camera& eye) const;

  Ref<Node> thing_;
  Ref<Image> plate_, icon_;
  Ref<Label> words_;
  std::optional<bool> complete_;
  Vector3 at_;
  Rect seen_;           // where its plate is in the picture, in pixels
  float away_ = 0;      // metres from the eye
  double restsAt_ = 0;  // when only its sign is left
  UI::RoomLabel place_{UI::RoomLabel::Rank::Count};
};

}  // namespace Quelt::Creator
