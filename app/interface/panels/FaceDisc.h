#pragma once
#include <functional>

#include "base/PerRun.h"
#include "base/Task.h"
#include "engine/interface/graphics/Image.h"

namespace Quelt::Creator {

// A round picture of somebody in the space, by their name, lit as in the house. Hidden while nobody has that name.
class FaceDisc final : public Component {
 public:
  using Picture = std::function<Task<Own<Sprite>>()>;
  enum class Looks : uint8_t { Calm, AsInRoom };
  static inline PerRun<std::function<Picture(const std::string& name, Looks)>> FaceOf;  // characters know them

  static constexpr Color Wall{0.925f, 0.882f, 0.816f, 1};  // of the house, behind every portrait
  static FaceDisc& Add(Node& parent, float size);
  void Show(const std::string& name);
  void ShowSpeaking(const std::string& name);  // with the mood that one sees in the room, as it changes
  void Show(Picture face);                     // of somebody who needn't be in the space

  void OnEnable() override;

 private:
  void FollowMood();
  Routine Fetch();
  Ref<Image> picture_;
  Picture face_;
  std::string speaks_;
  int fetches_ = 0;
};

}  // namespace Quelt::Creator
