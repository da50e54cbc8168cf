#include "app/making/inspector/PlaceTab.h"

#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/making/editing/EditTransformWriter.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/panels/CreatorUI.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using namespace Quelt::Editing;
using UI::QueltNumbers;

namespace {

struct Row {
  std::string_view name, key, icon;
};
constexpr Row Rows[]{{"PositionController", "object.position", "open_with"},
                     {"RotationController", "object.rotation", "rotate_right"},
                     {"ScaleController", "object.scale", "open_in_full"}};
constexpr const char* Letters[]{"X", "Y", "Z"};

}  // namespace

Vector3 PlaceTab::Read(const EditPose& pose, Group group) {
  return group == Position ? pose.Position : group == Rotation ? pose.Rotation.ToEuler() : pose.Scale;
}

EditPose PlaceTab::With(EditPose pose, Group group, int axis, float value) {
  Vector3 changed = Read(pose, group);
  (axis == 0 ? changed.x : axis == 1 ? changed.y : changed.z) = value;
  if (group == Position) pose.Position = EditTransformBounds::ClampPosition(changed);
  if (group == Rotation) pose.Rotation = Quaternion::Euler(changed);
  if (group == Size) pose.Scale = EditTransformBounds::ClampScale(changed);
  return pose;
}

void PlaceTab::Build(Node& page, RuntimeMadeObject& object) {
  target_ = Ref<QueltEditTarget>(object.node().Get<QueltEditTarget>());
  for (Group group : {Position, Rotation, Size}) AddRow(page, group);
  Show();
  QueltEditPresenter::Ensure().Input().DragMoved.Listen(this, [this](IEditTarget&) { Show(); });
}

void PlaceTab::AddRow(Node& page, Group group) {
  const Row& row = Rows[group];
  Box& column = CreatorUI::Column(page, std::string(row.name), 6);
  Box& head = CreatorUI::Row(column, "Head", 8, 20);
  CreatorUI::Icon(head, row.icon, 16);
  CreatorUI::Label(head, row.key, TextRole::Caption, ColorRole::TextSecondary);
  AddRepairs(head, group);
  Box& fields = CreatorUI::Row(column, "Fields", 8);
  for (int axis = 0; axis < 3; ++axis) {
    TextField& field = CreatorUI::Field(
        fields, "", "",
        Action<const std::string&>(this, [this, group, axis](const std::string&) { Type(group, axis); }), -1, true);
    CreatorUI::FieldBoxOf(field).name = Letters[axis];
    const std::string tip = std::string(row.key) + ".axis.tip";
    if (auto* target = UI::QueltTooltipTarget::Explain(&field, tip)) target->SetKey(tip, {Letters[axis]});
    if (Node* inner = field.node().Child("Row")) {
      CreatorUI::Words(*inner, Letters[axis], TextRole::Caption, ColorRole::TextSecondary).node().SetIndex(0);
    }
    fields_[group][axis] = field;
  }
}

void PlaceTab::Show() {
  if (!target_) return;
  const EditPose pose = target_->Pose();
  for (Group group : {Position, Rotation, Size}) {
    const Vector3 now = Read(pose, group);
    const float values[]{now.x, now.y, now.z};
    for (int axis = 0; axis < 3; ++axis) {
      TextField* field = fields_[group][axis].Get();
      if (!field || field->typing()) continue;
      if (std::string text = QueltNumbers::Format(values[axis], "0.###"); field->text() != text)
        field->SetQuietly(text);
    }
  }
}

// What got lost comes back to the middle of the room, and what fell over is put upright.
void PlaceTab::AddRepairs(Node& head, Group group) {
  if (group == Size) return;
  CreatorUI::Spring(head);
  const auto add = [&](std::string name, std::string_view icon, std::string_view tip,
                       const Action<>& press) -> QueltButton& {
    QueltButton& button =
        CreatorUI::IconButton(head, std::move(name), icon, tip, press, ControlSize::Small, ButtonVariant::Ghost);
    UI::QueltUIFactory::Size(button, 24, 20, 0, 0);
    return button;
  };
  if (group == Position) {
    EditSession& session = QueltEditPresenter::Ensure().Session();
    pivot_ = add("Pivot", "trip_origin", "edit.pivot.free.tip",
                 Action<>(&session, [&session] { session.SetPivotFreeMove(!session.IsPivotFreeMove()); }));
    pivot_->SetSelected(session.IsPivotFreeMove());
    session.PivotFreeMoveChanged.Listen(this, [this](bool on) {
      if (pivot_) pivot_->SetSelected(on);
    });
    add("Reset", "restart_alt", "object.position.reset.tip",
        Action<>(this, [this] { Put({{0, 0.5f, 0}, target_->Pose().Rotation, target_->Pose().Scale}); }));
  } else {
    add("Reset", "restart_alt", "object.rotation.reset.tip",
        Action<>(this, [this] { Put({target_->Pose().Position, {}, target_->Pose().Scale}); }));
  }
}

void PlaceTab::Type(Group group, int axis) {
  TextField& field = *fields_[group][axis];
  float value = 0;
  if (field.cancelled() || !QueltNumbers::TryParse(field.text(), value)) return;
  if (target_ && target_->IsAlive()) Put(With(target_->Pose(), group, axis, value));
}

void PlaceTab::Put(const EditPose& after) {
  if (!target_ || !target_->IsAlive() || target_->IsLocked()) return;
  std::vector<EditTransformStep> steps{{Ref<IEditTarget>(target_.Get()), target_->Pose(), after}};
  if (!EditTransformCommand::IsWorthRecording(steps)) return;
  if (!target_->CanWrite()) return target_->Claim();  // somebody else has it: the fields go back to what is
  EditTransformWriter writer;
  writer.Begin(target_.Get());
  writer.Apply(after);
  writer.End();
  QueltEditPresenter::Ensure().Session().Record(Make<EditTransformCommand>(std::move(steps)));
  Show();
}

}  // namespace Quelt::Creator
