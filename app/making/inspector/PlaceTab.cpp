/*
 * Shows the pose of the selected things as nine number fields and writes back what is typed. Show
 * reads the poses of all targets into the fields; it runs at each tick, on a drag and after a
 * change. A typed number goes through Type, which wraps With into a change, and Put applies that
 * change to every target it may write and records one undo step for them together. The reset
 * buttons use Put as well. Both directions read rotations through Angles, which leans on the
 * angles last typed, so Type has to store these after a write.
 */
#include "app/making/inspector/PlaceTab.h"

#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/editing/EditTransformWriter.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/inspector/PivotSection.h"
#include "app/making/inspector/SelectionRows.h"
#include "app/space/nodes/EditBounds.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using namespace Quelt::Editing;
using UI::QueltNumbers;

namespace {

struct Row {
  std::string_view name, key, icon;
};
// Indexed by Group, so the order has to be that of the enum: position, rotation, size.
constexpr Row Rows[]{{"PositionController", "object.position", "open_with"},
                     {"RotationController", "object.rotation", "rotate_right"},
                     {"ScaleController", "object.scale", "open_in_full"}};
constexpr const char* AxisLetters[]{"X", "Y", "Z"};
constexpr float Press = 30;  // the side of a small button beside a heading

}  // namespace

// The same rotation can be said in two ways: as it was typed, or else the one that turns less. Whoever tips a thing
// over by 180° about X reads that, and not 0, 180 and 180: another 0 there would change nothing.
Vector3 PlaceTab::Angles(Quaternion rotation) const {
  // What is left after undoing the typed angles. Its vector part is the sine of half the angle, so
  // 1e-4 lets about 0.011 degrees pass as the same rotation. This keeps numbers as they were typed
  // even where a rotation has many readings: at X 90, Y and Z turn about one line, and a Y of 30
  // could otherwise come back shared out between them.
  const Quaternion rest = Quaternion::Euler(typed_).Inverse() * rotation;
  if (Vector3{rest.x, rest.y, rest.z}.Length() < 1e-4f) return typed_;
  // Both triples give the same rotation. For 0, 180, 180 the other is 180, 0, 0: the turns add up
  // to 360 against 180, so the other is taken.
  const Vector3 one = rotation.ToEuler(),
                other{PositiveDegrees(180 - one.x), PositiveDegrees(one.y + 180), PositiveDegrees(one.z + 180)};
  const auto turning = [](Vector3 angles) {
    return std::abs(WrapDegrees(angles.x)) + std::abs(WrapDegrees(angles.y)) + std::abs(WrapDegrees(angles.z));
  };
  // It has to win by more than one degree, so that rounding does not make the fields jump between
  // two readings that turn about equally far.
  return turning(other) < turning(one) - 1 ? other : one;
}

Vector3 PlaceTab::Read(const EditPose& pose, Group group) const {
  return group == Position ? pose.Position : group == Rotation ? Angles(pose.Rotation) : pose.Scale;
}

EditPose PlaceTab::With(EditPose pose, Group group, int axis, float value) const {
  Vector3 changed = Read(pose, group);
  // One typed number scales all three axes by the same factor: with 1, 2, 4 and a 2 typed for X,
  // the factor is 2 and the result 2, 4, 8. An axis at 0 has no proportion to keep and would mean
  // dividing by zero, so there only that axis is set. Each target goes through here with its own
  // pose, and so keeps its own proportions.
  if (group == Size && *keepsShape_ && changed[axis] > 0 && value > 0)
    changed *= value / changed[axis];
  else
    changed[axis] = value;
  if (group == Position) pose.Position = EditTransformBounds::ClampPosition(changed);
  if (group == Rotation) pose.Rotation = Quaternion::Euler(changed);
  if (group == Size) pose.Scale = EditTransformBounds::ClampScale(changed);
  return pose;
}

void PlaceTab::Build(Node& page, RuntimeMadeObject& object) {
  target_ = Ref<QueltEditTarget>(object.node().Get<QueltEditTarget>());
  many_ = SelectionRows::AddMany(page);
  for (Group group : {Position, Rotation, Size}) AddRow(page, group);
  PivotSection::Add(page);
  Show();
  QueltEditPresenter::Ensure().Input().DragMoved.Listen(this, &PlaceTab::HearDrag);  // once, however many were shown
}

// The one whose page it is comes first, then what is selected with it.
std::vector<Ref<IEditTarget>> PlaceTab::Targets() const {
  std::vector<Ref<IEditTarget>> all{target_.Get()};
  const EditSession& session = QueltEditPresenter::Ensure().Session();
  if (!target_ || !session.IsSelected(*target_)) return all;
  for (const Ref<IEditTarget>& one : session.Selections()) {
    if (IEditTarget::Lives(one) && one != target_.Get()) all.push_back(one);
  }
  return all;
}

void PlaceTab::AddRow(Node& page, Group group) {
  const Row& row = Rows[group];
  Box& column = CreatorUI::Column(page, std::string(row.name), 2);
  Box& head = CreatorUI::Row(column, "Head", 8, Press);
  CreatorUI::Icon(head, row.icon, 16);
  CreatorUI::Label(head, row.key, TextRole::Caption, ColorRole::TextSecondary);
  AddRepairs(head, group);
  Box& fields = CreatorUI::Row(column, "Fields", 8);
  for (int axis = 0; axis < 3; ++axis) {
    TextField& field = CreatorUI::Field(
        fields, "inspector.varies.number", "",
        Action<const std::string&>(this, [this, group, axis](const std::string&) { Type(group, axis); }), -1, true);
    CreatorUI::FieldBoxOf(field).name = AxisLetters[axis];
    const std::string tip = std::string(row.key) + ".axis.tip";
    if (auto* target = UI::QueltTooltipTarget::Explain(&field, tip)) target->SetKey(tip, {AxisLetters[axis]});
    if (Node* inner = field.node().Child("Row")) {
      CreatorUI::Words(*inner, AxisLetters[axis], TextRole::Caption, ColorRole::TextSecondary).node().SetIndex(0);
    }
    fields_[group][axis] = field;
  }
}

// A field in which the selected things differ is empty but for a dash.
void PlaceTab::Show() {
  if (!target_) return;
  const std::vector<Ref<IEditTarget>> all = Targets();
  ShowMeasures();
  // Also called while the line is still visible, so that it hears when the selection has shrunk to
  // one.
  if (const bool several = all.size() > 1; many_ && (several || many_->node().active()))
    SelectionRows::SayMany(*many_, all.size(), all.size());
  for (Group group : {Position, Rotation, Size}) {
    for (int axis = 0; axis < 3; ++axis) {
      TextField* field = fields_[group][axis].Get();
      if (!field || field->typing()) continue;
      const auto said = [&](const Ref<IEditTarget>& one) {
        const Vector3 now = Read(one->Pose(), group);
        const float number = axis == 0 ? now.x : axis == 1 ? now.y : now.z;
        // A thing that has fallen and lies still may be turned by 359.999 degrees: that reads 0.
        const bool whole = group == Rotation && 360 - number < 0.01f;
        return QueltNumbers::Say(whole ? 0 : number, "0.###");
      };
      std::string text = said(all[0]);
      // Texts are compared, not numbers: 1.0001 and 1.0002 both read 1 and so count as equal.
      if (std::ranges::any_of(all, [&](const auto& one) { return one != all[0].Get() && said(one) != text; }))
        text.clear();
      if (field->text() != text) field->SetQuietly(text);
    }
  }
}

// Lost things come back to the middle of the room, and fallen ones are put upright.
void PlaceTab::AddRepairs(Node& head, Group group) {
  CreatorUI::Spring(head);
  if (group == Size) return AddMeasures(head);
  const auto add = [&](std::string name, std::string_view icon, std::string_view tip,
                       const Action<>& press) -> QueltButton& {
    QueltButton& button =
        CreatorUI::IconButton(head, std::move(name), icon, tip, press, ControlSize::Small, ButtonVariant::Ghost);
    UI::QueltUIFactory::Size(button, Press, Press, 0, 0);
    return button;
  };
  if (group == Position) {
    // They keep their places to one another.
    add("Reset", "restart_alt", "object.position.reset.tip", Action<>(this, [this] {
          if (!target_) return;
          // The way is measured once, from the first target, and added to each. With the first at
          // 4, 1, 0 and another at 5, 1, 0 it is -4, -0.5, 0, and the other one lands at 1, 0.5,
          // 0.
          const Vector3 way = Vector3{0, 0.5f, 0} - target_->Pose().Position;
          Put([way](EditPose pose) { return EditPose{pose.Position + way, pose.Rotation, pose.Scale}; });
        }));
  } else {
    add("Reset", "restart_alt", "object.rotation.reset.tip",
        Action<>(this, [this] { Put([](EditPose pose) { return EditPose{pose.Position, {}, pose.Scale}; }); }));
  }
}

// Nobody knows how much 0.1 is of a picture.
void PlaceTab::AddMeasures(Node& head) {
  metres_ = CreatorUI::Words(head, "", TextRole::Caption, ColorRole::TextSecondary);
  metres_->SetWrap(false);
  // The label is new and empty, so the remembered size is dropped and ShowMeasures fills it again.
  measured_ = {};
  QueltButton& keeps =
      CreatorUI::IconButton(head, "Keep", "link", "object.size.keep.tip", {}, ControlSize::Small, ButtonVariant::Ghost);
  UI::QueltUIFactory::Size(keeps, Press, Press, 0, 0);
  keeps.SetSelected(*keepsShape_);
  keeps.clicked.Listen(Action<>(&keeps, [&keeps] {
    // The choice is static and so holds for the next thing shown too. Nothing is resized here;
    // With reads it when a size is typed.
    keepsShape_ = !*keepsShape_;
    keeps.SetSelected(*keepsShape_);
  }));
}

void PlaceTab::ShowMeasures() {
  const Vector3 size = target_->node().worldScale();
  if (!metres_ || size == measured_) return;
  const EditPose pose = target_->Pose();
  // The box is taken in a frame with the thing's position and rotation but a scale of one, so the
  // lengths run along its own axes and still include its scale.
  const Bounds box = EditBounds::Exact(Matrix4::Pose(pose.Position, pose.Rotation, One).Inverse(), target_->node());
  // The size is not remembered here, so the next Show measures again.
  if (box.Empty()) return;
  measured_ = size;
  const auto say = [&](float metres) { return QueltNumbers::Say(metres, "0.##"); };
  metres_->SetText(QueltLoc::Get("object.size.metres", {say(box.size().x), say(box.size().y), say(box.size().z)}));
}

void PlaceTab::Type(Group group, int axis) {
  TextField& field = *fields_[group][axis];
  float value = 0;
  if (!target_ || field.cancelled() || !QueltNumbers::TryParse(field.text(), value)) return;
  if (group == Size && value <= 0) return Show();  // nobody could see it, or take hold of it again
  // Read before Put turns the thing, because afterwards the same rotation might be read the other
  // way. The typed axis then replaces its number and the triple becomes typed_. If the write did
  // not happen, typed_ does not match the rotation and Angles passes it over. The second Show is
  // needed because the one in Put still used the old typed_.
  Vector3 angles = Angles(target_->Pose().Rotation);
  Put([=, this](const EditPose& pose) { return With(pose, group, axis, value); }, true);
  if (group != Rotation) return;
  angles[axis] = PositiveDegrees(value);
  typed_ = angles;
  Show();
}

void PlaceTab::Put(const std::function<EditPose(const EditPose&)>& change, bool isOneNumber) {
  if (!target_ || !target_->IsAlive()) return;
  std::vector<EditTransformStep> steps;
  for (const Ref<IEditTarget>& one : Targets()) {
    auto* target = dynamic_cast<QueltEditTarget*>(one.Get());
    if (!target || target->IsLocked()) continue;
    const EditPose now = one->Pose(), home = EditTransformStep::Home(*one), next = change(now);
    // Two poses may change: the present one, and the home that undo goes by. With home at 0, 1, 0
    // and a script holding the thing at 3, 1, 0, a 2 typed for Y gives 3, 2, 0 now and 0, 2, 0 at
    // home. Either difference is enough to go on, as the script may already have brought Y to 2
    // while home still says 1.
    const std::vector<EditTransformStep> changes{{one, now, next}, {one, home, isOneNumber ? change(home) : home}};
    if (!EditTransformCommand::IsWorthRecording(changes)) continue;
    if (!one->CanWrite()) {  // somebody else has it: the fields go back to what is
      one->Claim();
      continue;
    }
    EditTransformWriter writer;
    writer.Begin(one.Get());
    // Of a thing that a script moves, the other numbers are those of this moment.
    isOneNumber ? writer.Apply(next, change(writer.Home)) : writer.Apply(next);
    writer.End();
    steps.push_back({one, writer.Home, writer.Belongs()});
  }
  // One command for all targets, so a single undo takes the whole change back.
  if (!steps.empty()) QueltEditPresenter::Ensure().Session().Record(Make<EditTransformCommand>(std::move(steps)));
  Show();
}

}  // namespace Quelt::Creator
