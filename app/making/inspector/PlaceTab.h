#pragma once
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/panels/InspectorTab.h"
#include "base/PerRun.h"

class Label;
class TextField;

namespace Quelt::Creator {

// Where a thing stands, how it is turned and its size, as numbers to read and to type. A typed size keeps its
// proportions, unless one asks for something else.
class PlaceTab final : public InspectorTab {
 public:
  std::string_view Id() const override { return "place"; }
  std::string_view TitleKey() const override { return "object.tab.transform"; }
  int Place() const override { return 0; }
  bool Applies(const RuntimeMadeObject& object) const override { return object.node().Get<QueltEditTarget>(); }
  void Build(Node& page, RuntimeMadeObject& object) override;
  void Tick(RuntimeMadeObject& object) override { Show(); }

 private:
  using EditPose = Quelt::Editing::EditPose;
  enum Group { Position, Rotation, Size };
  Vector3 Angles(Quaternion rotation) const;
  Vector3 Read(const EditPose& pose, Group group) const;
  EditPose With(EditPose pose, Group group, int axis, float value) const;
  void AddRow(Node& page, Group group);
  void AddRepairs(Node& head, Group group);
  void AddMeasures(Node& head);
  void ShowMeasures();
  std::vector<Ref<Quelt::Editing::IEditTarget>> Targets() const;
  void Show();
  void HearDrag(Quelt::Editing::IEditTarget&) { Show(); }
  // `isOneNumber`: nothing but that counts, also where play has moved the thing.
  void Put(const std::function<EditPose(const EditPose&)>& change, bool isOneNumber = false);
  void Type(Group group, int axis);

  static inline PerRun<bool> keepsShape_{true};
  Ref<QueltEditTarget> target_;
  Ref<Label> metres_;
  Vector3 measured_;  // its own size when that was last looked at
  Vector3 typed_;     // angles
  Ref<Label> many_;
  std::array<std::array<Ref<TextField>, 3>, 3> fields_;
};

}  // namespace Quelt::Creator
