/*
 * Builds the inspector page on which makers choose a collision shape and set its measures. AddRows
 * ties the controls to reads and writes; a write to the props goes through Change, which is given
 * a function to run on a thing and its props, and Only shows a row while its condition holds. The
 * props keep centre and size in the thing's own units while the fields show metres. Across gives
 * the factor between the two, and Shape and Take read and store the box.
 */
#include "app/making/inspector/HullTab.h"

#include "app/interface/kit/LocalizedText.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/FieldName.h"
#include "app/making/inspector/HullOutline.h"
#include "app/making/inspector/StateSwitches.h"
#include "app/making/panels/InspectorTab.h"
#include "app/making/panels/ObjectKind.h"
#include "app/space/nodes/EditPivotAnchor.h"
#include "app/space/physics/QueltHull.h"
#include "engine/interface/controls/Control.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Kind = UI::QueltObjectKinds::Kind;

namespace {

// The place in this list is the number of the choice: the labels of the row, its reading and
// Choose all count by it. The empty first entry stands for the shape as built.
constexpr std::array<std::string_view, 6> Shapes{"", "box", "sphere", "capsule", "exact", "ramp"};
constexpr std::string_view Sized = "box sphere capsule ramp";
constexpr std::string_view Letters[]{"X", "Y", "Z"};

std::string KeyOf(std::string_view before, std::string_view shape) {
  return std::string(before) + std::string(shape.empty() ? "asBuilt" : shape);
}

Vector3 Times(Vector3 a, Vector3 b) { return {a.x * b.x, a.y * b.y, a.z * b.z}; }
float LongestSide(Vector3 value) { return std::max({value.x, value.y, value.z}); }
float Wide(Vector3 value) { return std::max(value.x, value.z); }

}  // namespace

bool HullTab::Applies(const RuntimeMadeObject& object) const {
  const Kind kind = KindOf(object);
  return kind != Kind::Light && kind != Kind::SpawnPoint && kind != Kind::Point && kind != Kind::Path &&
         kind != Kind::Skybox && kind != Kind::Camera;
}

// ---- the shape

bool HullTab::Is(std::string_view shapes) const {
  // The search is for plain text, and empty text would be found anywhere, so the shape as built is
  // ruled out first.
  const std::string shape = Props::ShapeOf(props().hull);
  return !shape.empty() && shapes.find(shape) != std::string_view::npos;
}

// The stored box if there is one, else the measured one, else an empty box at the origin. A stored
// centre (0, 1, 0) with size (2, 2, 2) gives (-1, 0, -1) to (1, 2, 1).
Bounds HullTab::Shape(const Thing& thing) {
  const Props& props = thing.props;
  if (props.HullSized()) {
    const Vector3 middle{props.hullCx, props.hullCy, props.hullCz},
        half = Vector3{props.hullSx, props.hullSy, props.hullSz} / 2;
    return {middle - half, middle + half};
  }
  return thing.element ? QueltHull::Measure(thing.element->node()).value_or(Bounds{{}, {}}) : Bounds{{}, {}};
}

// Signs are dropped and each side is at least 0.0001, since the number fields divide by it.
Vector3 HullTab::Across(const Thing& thing) {
  const Vector3 scale = thing.element ? thing.element->node().worldScale() : One;
  return Max({std::abs(scale.x), std::abs(scale.y), std::abs(scale.z)}, One * 0.0001f);
}

// Alters only the props it is given, so it belongs inside a Change.
void HullTab::Take(Props& props, const Bounds& box) {
  const Vector3 middle = box.center(), size = box.size();
  std::tie(props.hullCx, props.hullCy, props.hullCz) = std::tie(middle.x, middle.y, middle.z);
  std::tie(props.hullSx, props.hullSy, props.hullSz) = std::tie(size.x, size.y, size.z);
}

// ---- what the controls do

void HullTab::Choose(int shape) {
  const std::string chosen(Shapes[static_cast<size_t>(shape)]);
  Change([&](const Thing& thing, Props& props) {
    // The direction is detected only on the way into ramp, so this has to look at hull before it
    // is overwritten. Choosing ramp again keeps a direction set by Turn.
    if (chosen == "ramp" && props.hull != "ramp") props.hullRampDir = QueltHull::DetectRamp(thing.element->node());
    // A sized shape needs a box to start from; one that is stored already survives the change from
    // one sized shape to another.
    if (QueltHull::IsSized(chosen) && !props.HullSized()) Take(props, Shape(thing));
    props.hull = chosen;
  });
  Fill();
}

void HullTab::Turn() {
  // Steps through 0 to 3 and brings stray values back into that range: 3 gives (3 + 5) % 4 = 0,
  // and -1 gives (-1 + 5) % 4 = 0.
  Change([](const Thing&, Props& props) { props.hullRampDir = (props.hullRampDir % 4 + 5) % 4; });
}

void HullTab::Fit() {
  Change([](const Thing& thing, Props& props) {
    // If nothing can be measured, the old box stays.
    if (const auto now = QueltHull::MeasureNow(thing.element->node())) Take(props, *now);
  });
  Fill();
}

void HullTab::Reset() {
  Change([](const Thing&, Props& props) {
    props.hull.clear();
    props.hullRampDir = 0;
    Take(props, {{}, {}});
  });
  Fill();
}

// ---- the page

void HullTab::AddRows() {
  StateSwitches::Add(*this, StateSwitches::Solid);
  Only(CreatorUI::Hint(page(), "object.hull.hint.through").node(),
       [this] { return object()->isTrigger && !Props::ShapeOf(props().hull).empty(); });
  StateSwitches::Add(*this, StateSwitches::Visible);
  static const std::vector<std::string> keys = [] {
    std::vector<std::string> all;
    for (std::string_view shape : Shapes) all.push_back(KeyOf("object.hull.", shape));
    return all;
  }();
  SelectionRows::Choose(
      "object.hullShape", {keys.begin(), keys.end()},
      {[](const Thing& thing) { return CreatorLists::PlaceIn(Shapes, Props::ShapeOf(thing.props.hull)); },
       [this](int shape, bool) { Choose(shape); }});
  ::Label& hint = CreatorUI::Hint(page(), "object.hull.hint.asBuilt");
  // The last key is kept so that the text is set only when it changes. A shape that is not in
  // Shapes gets the hint for the one as built.
  OnFill([this, &hint, said = std::string()]() mutable {
    const std::string shape = Props::ShapeOf(props().hull);
    const bool known = std::ranges::find(Shapes, shape) != Shapes.end();
    std::string key = KeyOf("object.hull.hint.", known ? shape : "");
    if (std::exchange(said, key) != key) UI::LocalizedText::Say(&hint, key);
  });

  Box& actions = CreatorUI::Row(page(), "HullActions", 8, 34);
  auto button = [&](const char* key, const char* icon, void (HullTab::*press)()) -> Node& {
    QueltButton& made = CreatorUI::Button(actions, key, ButtonVariant::Secondary, icon, {this, press},
                                          ControlSize::Small, std::string(key) + ".tip");
    Factory::FillWidth(made);
    Factory::Size(made, -1, 32);
    return made;
  };
  Only(button("object.hullTurn", "rotate_right", &HullTab::Turn), [this] { return Is("ramp"); });
  Only(button("object.hullFit", "fit_screen", &HullTab::Fit), [this] { return Is(Sized); });
  button("object.hullReset", "restart_alt", &HullTab::Reset);
  Only(actions, [this] { return !props().hull.empty(); });

  // This switch alters no props: it adds or removes the outline on each selected node, and its
  // reading asks for that component.
  SelectionRows::Turn("object.hullShow",
                      {[](const Thing& thing) { return thing.element && HullOutline::Shown(thing.element->node()); },
                       [this](bool on, bool) {
                         for (const Thing& thing : things()) {
                           if (thing.element) HullOutline::Show(thing.element->node(), on);
                         }
                       }});

  Box& numbers = CreatorUI::Column(page(), "HullNumbers", 6);
  Only(numbers, [this] { return Is(Sized); });
  Box& exact = CreatorUI::Foldout(numbers, "hull", "object.hullExact", 6);
  auto axes = [](Vector3 value) { return Axes{value.x, value.y, value.z}; };
  // Shown in metres, kept in own units: under scale 2 a stored 0.5 reads as 1, and typing 3 stores
  // 1.5.
  AddNumbers(
      exact, "object.hullCentre", Sized, 3,
      [axes](const Thing& thing) { return axes(Times(Shape(thing).center(), Across(thing))); },
      [](const Thing& thing, Props& props, const Axes& to) {
        const Vector3 unit = Across(thing);
        props.hullCx = to[0] / unit.x;
        props.hullCy = to[1] / unit.y;
        props.hullCz = to[2] / unit.z;
      });
  AddNumbers(
      exact, "object.hullSize", "box ramp", 3,
      [axes](const Thing& thing) { return axes(Times(Shape(thing).size(), Across(thing))); },
      [](const Thing& thing, Props& props, const Axes& to) {
        const Vector3 unit = Across(thing);
        props.hullSx = std::max(to[0], 0.0f) / unit.x;
        props.hullSy = std::max(to[1], 0.0f) / unit.y;
        props.hullSz = std::max(to[2], 0.0f) / unit.z;
      });
  // A sphere has one measure, so the longest side and the longest scale count, and all three sides
  // are written alike. Under scale (1, 2, 1) typing 3 stores 1.5 in each.
  AddNumbers(
      exact, "object.hullDiameter", "sphere", 1,
      [](const Thing& thing) { return Axes{LongestSide(Shape(thing).size()) * LongestSide(Across(thing))}; },
      [](const Thing& thing, Props& props, const Axes& to) {
        props.hullSx = props.hullSy = props.hullSz = std::max(to[0], 0.0f) / LongestSide(Across(thing));
      });
  // The width comes from x and z alone. Under scale (2, 5, 1) a radius of 3 stores 2 * 3 / 2 = 3
  // in both.
  AddNumbers(
      exact, "object.hullRadius", "capsule", 1,
      [](const Thing& thing) { return Axes{Wide(Shape(thing).size()) / 2 * Wide(Across(thing))}; },
      [](const Thing& thing, Props& props, const Axes& to) {
        props.hullSx = props.hullSz = 2 * std::max(to[0], 0.0f) / Wide(Across(thing));
      });
  AddNumbers(
      exact, "object.hullHeight", "capsule", 1,
      [](const Thing& thing) { return Axes{Shape(thing).size().y * Across(thing).y}; },
      [](const Thing& thing, Props& props, const Axes& to) { props.hullSy = std::max(to[0], 0.0f) / Across(thing).y; });
}

// Adds one to three fields that share a read and a write. The closures keep shapes as a view, so
// callers must pass text that lasts, such as a literal.
void HullTab::AddNumbers(Node& parent, std::string_view key, std::string_view shapes, int count,
                         std::function<Axes(const Thing&)> read,
                         std::function<void(const Thing&, Props&, const Axes&)> write) {
  // Three fields need the whole width, below their name.
  const auto shown = [this, shapes] { return Is(shapes); };
  if (count > 1) Only(FieldName(parent, key).node(), shown);
  Box& row = count > 1 ? CreatorUI::Row(parent, std::string(key), 8)
                       : CreatorUI::LabelledRow(parent, key, InspectorTab::LabelWidth);
  Only(row, shown);
  for (int axis = 0; axis < count; ++axis) {
    const auto at = static_cast<size_t>(axis);
    TextField& field = Number(row, {[read, at](const Thing& thing) { return read(thing)[at]; },
                                    [this, read, write, at](float value, bool) {
                                      // The read is done anew for each thing, so with several
                                      // selected the other axes keep their own values. Without a
                                      // stored box the one from Shape is taken first, because a
                                      // write may set only some of the sides, as the height does.
                                      Change([&](const Thing& thing, Props& props) {
                                        Axes all = read(thing);
                                        all[at] = value;
                                        if (!props.HullSized()) Take(props, Shape(thing));
                                        write(thing, props, all);
                                      });
                                    }});
    CreatorUI::FieldBoxOf(field).name = count > 1 ? Letters[axis] : "Value";
  }
}

}  // namespace Quelt::Creator
