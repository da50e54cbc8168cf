#pragma once
#include "app/interface/panels/CreatorUI.h"
#include "app/making/editing/EditSession.h"

class TextField;
class Toggle;

namespace Quelt::Creator {

// On the place page: the point about which a thing turns and grows, chosen from a grid or placed freely, and the steps
// in which the handles move and turn.
class PivotSection final : public Component {
 public:
  static PivotSection& Add(Node& page);
  void OnCreate() override;
  void OnLateFrame() override;

 private:
  void AddGrid(Node& body);
  void AddDepths(Node& body);
  void AddSteps();
  void Choose(const std::function<void(Vector3&)>& change);
  void ShowPivot();
  void SetSteps();

  std::array<Ref<Node>, 9> cells_;  // what marks the chosen one
  std::array<Ref<QueltButton>, 3> depths_;
  Ref<Toggle> free_;
  Ref<TextField> position_, angle_;
  std::optional<Vector3> shown_;
};

}  // namespace Quelt::Creator
