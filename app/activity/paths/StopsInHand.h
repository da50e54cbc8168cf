#pragma once
#include "app/making/editing/state/MovedByHand.h"
#include "app/network/poses/EditPose.h"

namespace Quelt::Creator {

struct PathBlock;

// Takes the stops of a path along when its maker moves, turns or stretches it. Those at points stay there.
class StopsInHand final : public Component, public MovedByHand {
 public:
  using EditPose = Quelt::Editing::EditPose;
  static void Boot();  // copies and templates, too
  void BeforeMove() override;
  void OnLateFrame() override;

 private:
  static void Move(PathBlock& path, const EditPose& from, const EditPose& to);
  std::optional<EditPose> from_;  // while it is in somebody's hand
};

}  // namespace Quelt::Creator
