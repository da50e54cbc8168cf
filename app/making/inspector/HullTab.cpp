#include "app/making/inspector/HullTab.h"

#include "app/interface/kit/QueltNumbers.h"
#include "app/making/inspector/HullOutline.h"
#include "app/making/panels/ObjectKind.h"
#include "app/space/elements/EditBounds.h"
#include "app/space/elements/EditPivotAnchor.h"
#include "app/space/physics/QueltHull.h"
#include "base/Text.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"
#include "engine/render/Renderer.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltNumbers;
using Kind = UI::QueltObjectKinds::Kind;

namespace {

constexpr std::array<std::string_view, 6> Shapes{"", "box", "sphere", "capsule", "exact", "ramp"};
constexpr std::string_view Letters[]{"X", "Y", "Z"};

std::string KeyOf(std::string_view before, std::string_view shape) {
  return std::string(before) + std::string(shape.empty() ? "asBuilt" : shape);
}

}  // namespace

bool HullTab::Applies(const RuntimeMadeObject& object) const {
  const Kind kind = KindOf(object);
  return kind != Kind::Light && kind != Kind::SpawnPoint && kind != Kind::Point && kind != Kind::Path &&
         kind != Kind::Skybox && kind != Kind::Camera;
}

// ---- the shape

bool HullTab::Is(std::string_view shapes) const {
  const std::string shape = Props::ShapeOf(props_.hull);
  return !shape.empty() && shapes.find(shape) != std::string_view::npos;
}

Bounds HullTab::Shape() const {
  if (props_.HullSized()) {
    const Vector3 middle{props_.hullCx, props_.hullCy, props_.hullCz},
        half = Vector3{props_.hullSx, props_.hullSy, props_.hullSz} / 2;
    return {middle - half, middle + half};
  }
  auto* anchor = object_ ? object_->node().Get<EditPivotAnchor>() : nullptr;
  return anchor ? anchor->RestBounds().value_or(Bounds{{}, {}}) : Bounds{{}, {}};
}

Vector3 HullTab::Across() const {
  const Vector3 scale = object_ ? object_->node().worldScale() : One;
  return Max({std::abs(scale.x), std::abs(scale.y), std::abs(scale.z)}, One * 0.0001f);
}

void HullTab::Take(Props& props, const Bounds& box) {
  const Vector3 middle = box.center(), size = box.size();
  std::tie(props.hullCx, props.hullCy, props.hullCz) = std::tie(middle.x, middle.y, middle.z);
  std::tie(props.hullSx, props.hullSy, props.hullSz) = std::tie(size.x, size.y, size.z);
}

// Towards the side at which it is higher: z, x, -z or -x.
int HullTab::RampOf(const Node& thing) {
  const Matrix4 inside = thing.world().Inverse();
  float alongX = 0, alongZ = 0;
  for (const Renderer* part : thing.AllBelow<Renderer>()) {
    if (!part->mesh() || !RuntimeMadeObject::Holds(thing, *part)) continue;
    const Matrix4 place = inside * part->node().world();
    const Vector3 middle = place.Point(part->mesh()->bounds.center());
    for (const Vector3& corner : part->mesh()->positions) {
      const Vector3 away = place.Point(corner) - middle;
      alongX += away.x * away.y;
      alongZ += away.z * away.y;
    }
  }
  if (std::abs(alongX) > std::abs(alongZ)) return alongX > 0 ? 1 : 3;
  return alongZ >= 0 ? 0 : 2;
}

// ---- what the controls do

void HullTab::Choose(int shape) {
  const std::string chosen(Shapes[static_cast<size_t>(shape)]);
  const Bounds measured = Shape();
  Change([&](Props& props) {
    if (chosen == "ramp" && props.hull != "ramp") props.hullRampDir = RampOf(object_->node());
    if (!chosen.empty() && !props.HullSized()) Take(props, measured);
    props.hull = chosen;
  });
  Fill();
}

void HullTab::Turn() {
  Change([](Props& props) { props.hullRampDir = (props.hullRampDir % 4 + 5) % 4; });
}

void HullTab::Fit() {
  const auto now = object_ ? EditBounds::TryMeasure(object_->node(), object_->node()) : std::nullopt;
  if (!now) return;
  Change([&](Props& props) { Take(props, *now); });
  Fill();
}

void HullTab::Reset() {
  Change([](Props& props) {
    props.hull.clear();
    props.hullRampDir = 0;
    Take(props, {{}, {}});
  });
  Fill();
}

// ---- the page

void HullTab::AddRows() {
  Box& row = CreatorUI::LabelledRow(*page_, "object.hullShape", 104);
  std::vector<std::string> words;
  for (std::string_view shape : Shapes) words.push_back(QueltLoc::Get(KeyOf("object.hull.", shape)));
  DropDown& list = CreatorUI::Dropdown(row, words, 0, Action<int>(object_.Get(), [this](int shape) { Choose(shape); }));
  ::Label& hint = CreatorUI::Hint(*page_, "object.hull.hint.asBuilt");
  OnFill([this, &list, &hint] {
    const auto shape = std::ranges::find(Shapes, Props::ShapeOf(props_.hull));
    const std::string_view known = shape == Shapes.end() ? Shapes[0] : *shape;
    if (!list.isOpen()) list.SetQuietly(static_cast<int>(shape == Shapes.end() ? 0 : shape - Shapes.begin()));
    hint.SetText(QueltLoc::Get(KeyOf("object.hull.hint.", known)));
  });

  Box& actions = CreatorUI::Row(*page_, "HullActions", 8, 34);
  auto button = [&](const char* key, const char* icon, void (HullTab::*press)()) -> Node& {
    QueltButton& made = CreatorUI::Button(actions, key, ButtonVariant::Secondary, icon, {this, press},
                                          ControlSize::Small, std::string(key) + ".tip");
    Factory::Size(made, -1, 32, 1);
    return made;
  };
  Only(button("object.hullTurn", "rotate_right", &HullTab::Turn), [this] { return Is("ramp"); });
  Only(button("object.hullFit", "center_focus_strong", &HullTab::Fit),
       [this] { return Is("box sphere capsule ramp"); });
  button("object.hullReset", "restart_alt", &HullTab::Reset);
  Only(actions, [this] { return !props_.hull.empty(); });

  Toggle& shown = CreatorUI::SwitchRow(*page_, "object.hullShow", "", HullOutline::Shown(object_->node()),
                                       Action<bool>(object_.Get(), [this](bool on) {
                                         if (object_) HullOutline::Show(object_->node(), on);
                                       }));
  Only(*shown.node().parent(), [this] { return Is("box sphere capsule ramp"); });

  Box& numbers = CreatorUI::Column(*page_, "HullNumbers", 6);
  Only(numbers, [this] { return Is("box sphere capsule ramp"); });
  Box& exact = CreatorUI::Foldout(numbers, "hull", "object.hullExact", 6);
  auto axes = [](Vector3 value) { return Axes{value.x, value.y, value.z}; };
  auto times = [](Vector3 a, Vector3 b) { return Vector3{a.x * b.x, a.y * b.y, a.z * b.z}; };
  AddNumbers(
      exact, "object.hullCentre", "box sphere capsule ramp", 3,
      [=, this] { return axes(times(Shape().center(), Across())); },
      [this](Props& props, Axes to) {
        const Vector3 unit = Across();
        props.hullCx = to[0] / unit.x;
        props.hullCy = to[1] / unit.y;
        props.hullCz = to[2] / unit.z;
      });
  AddNumbers(
      exact, "object.hullSize", "box ramp", 3, [=, this] { return axes(times(Shape().size(), Across())); },
      [this](Props& props, Axes to) {
        const Vector3 unit = Across();
        props.hullSx = std::max(to[0], 0.0f) / unit.x;
        props.hullSy = std::max(to[1], 0.0f) / unit.y;
        props.hullSz = std::max(to[2], 0.0f) / unit.z;
      });
  auto most = [](Vector3 value) { return std::max({value.x, value.y, value.z}); };
  AddNumbers(
      exact, "object.hullDiameter", "sphere", 1, [=, this] { return Axes{most(Shape().size()) * most(Across())}; },
      [=, this](Props& props, Axes to) {
        props.hullSx = props.hullSy = props.hullSz = std::max(to[0], 0.0f) / most(Across());
      });
  auto wide = [](Vector3 value) { return std::max(value.x, value.z); };
  AddNumbers(
      exact, "object.hullRadius", "capsule", 1, [=, this] { return Axes{wide(Shape().size()) / 2 * wide(Across())}; },
      [=, this](Props& props, Axes to) { props.hullSx = props.hullSz = 2 * std::max(to[0], 0.0f) / wide(Across()); });
  AddNumbers(
      exact, "object.hullHeight", "capsule", 1, [=, this] { return Axes{Shape().size().y * Across().y}; },
      [this](Props& props, Axes to) { props.hullSy = std::max(to[0], 0.0f) / Across().y; });
}

void HullTab::AddNumbers(Node& parent, std::string_view key, std::string_view shapes, int count,
                         std::function<Axes()> read, std::function<void(Props&, Axes)> write) {
  Box& row = CreatorUI::LabelledRow(parent, key, 74);
  Only(row, [this, shapes] { return Is(shapes); });
  for (int axis = 0; axis < count; ++axis) {
    TextField& field = CreatorUI::Field(row, "", "", {}, -1, true, 34);
    CreatorUI::FieldBoxOf(field).name = count > 1 ? Letters[axis] : "Value";
    const auto at = static_cast<size_t>(axis);
    // A field that is no number keeps what was.
    field.ended.Listen(Action<const std::string&>(&field, [this, &field, read, write, at](const std::string& typed) {
      float value = 0;
      const Bounds before = Shape();
      if (field.cancelled() || !QueltNumbers::TryParse(typed, value)) return;
      Axes all = read();
      if (QueltNumbers::Format(all[at], "0.###") == typed) return;
      all[at] = value;
      Change([&](Props& props) {
        if (!props.HullSized()) Take(props, before);
        write(props, all);
      });
    }));
    OnFill([&field, read, at] {
      if (field.typing()) return;
      if (std::string text = QueltNumbers::Format(read()[at], "0.###"); field.text() != text) field.SetQuietly(text);
    });
  }
}

}  // namespace Quelt::Creator
