#pragma once
#include "app/interface/notices/RoomLabel.h"
#include "app/interface/widgets/PlateTail.h"
#include "app/people/pointing/QueltWorldPrompt.h"
#include "base/PerRun.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::Creator {

// The plate above a drop spot. Its words are for those who carry something, stand close to it, point at it or have just
// seen it change. Others see a small sign, and nothing while they talk with somebody or don't see the thing.
class SpotLabel final : public Component {
 public:
  static constexpr int Order = QueltWorldPrompt::Order + 1;
  static SpotLabel& Make(Node& parent, Node& thing);
  static inline PerRun<Ref<Node>> Prompted;  // the thing whose prompt says the same: its plate gives way
  void Say(const std::string& text, bool complete);
  void Place(Vector3 top, const Bounds& thing) {  // of the thing, with all that lies on it
    top_ = top;
    area_ = thing;
  }
  void OnLateFrame() override;

 private:
  enum Look : uint8_t { None, Sign, Words };
  const std::vector<Rect>& Taken(const Camera& eye) const;
  Look Wanted(const Camera* eye) const;
  bool IsThingSeen(const Camera& eye) const;
  bool IsClose() const;
  void Turn(Look wanted);  // into it; it fades between two of them
  void ShowIcon();
  void Stand(Look look, const Camera* eye);

  Ref<Node> thing_;
  Ref<Image> plate_, icon_;
  Ref<Label> words_;
  Ref<Group> fade_;
  std::optional<bool> complete_;
  Look look_ = None;
  Ref<UI::PlateTail> tail_;
  Vector3 top_;
  Bounds area_;         // of the thing
  Rect seen_;           // where its plate is in the picture, in pixels
  float away_ = 0;      // metres from the eye
  double restsAt_ = 0;  // until then, what has changed is told
  UI::RoomLabel place_{UI::RoomLabel::Rank::Count};
};

}  // namespace Quelt::Creator
