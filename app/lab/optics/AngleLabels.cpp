#include "app/lab/optics/AngleLabels.h"

#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/LettersInRoom.h"
#include "app/people/pointing/QueltViewer.h"
#include "base/Rects.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/graphics/OverWorld.h"
#include "engine/render/Camera.h"
#include "engine/scene/Scene.h"

namespace Quelt::Interactables {

namespace {

// Small letters have round edges only on a canvas with many units to the metre.
constexpr float Finer = 0.1f, LetterSize = 0.18f, LetterHeight = LetterSize / 10;  // the last one in metres

// On the bench, outside the glass or behind the mirror, as far from the light as it gets.
Vector3 PlaceFor(const BeamPaths::Mark& mark, const std::vector<const BeamPaths*>& light) {
  constexpr float Away = 0.13f;  // metres
  constexpr std::array Turns{40.0f, -40.0f, 75.0f, -75.0f, 0.0f};
  const Vector3 out = mark.refracted ? mark.normal : -mark.normal;
  Vector3 best = mark.point;
  float free = -1;
  for (const float turn : Turns) {
    const Vector3 place = mark.point + Quaternion::Around(Up, turn) * out * Away;
    float nearest = Away;
    for (const BeamPaths* paths : light) {
      for (const BeamPaths::Segment& piece : paths->segments) {
        const Vector3 way = piece.b - piece.a;
        const float share = Clamp01(Dot(place - piece.a, way) / std::max(way.LengthSquared(), 1e-9f));
        nearest = std::min(nearest, Distance(place, piece.a + way * share));
      }
    }
    if (nearest > free + 0.001f) best = place;
    free = std::max(free, nearest);
  }
  return best;
}

}  // namespace

void AngleLabels::Show(const std::vector<const BeamPaths*>& light) {
  const bool any = std::ranges::any_of(
      light, [](const BeamPaths* paths) { return std::ranges::any_of(paths->marks, &BeamPaths::Mark::show); });
  if (!Instance && !any) return;
  if (!Instance) Instance = Scenes::Active().Add("Angles").Add<AngleLabels>();
  Instance->Fill(light);
}

AngleLabels::AngleLabel* AngleLabels::Said(const BeamPaths::Mark& mark, const std::string& words) {
  constexpr float SameSurface = 0.04f;
  for (AngleLabel& one : std::span(labels_).first(count_)) {
    if (Distance(one.at, mark.point) < SameSurface && one.text->label->text() == words) return &one;
  }
  return nullptr;
}

void AngleLabels::Fill(const std::vector<const BeamPaths*>& light) {
  count_ = 0;
  for (const BeamPaths* paths : light) {
    for (const BeamPaths::Mark& mark : paths->marks) {
      if (!mark.show) continue;
      const std::string words = mark.Words();
      const size_t colour = paths->beam().colour;
      if (const AngleLabel* same = Said(mark, words)) {
        if (same->colour != colour) same->edge->SetColor({1, 1, 1, 1});  // it speaks for all of them
        continue;
      }
      AngleLabel& label = NeedLabel(count_++);
      label.colour = colour;
      label.edge->SetColor(LabLight::Tint(LabLight::Colours[colour]));
      label.at = mark.point;
      label.beside = PlaceFor(mark, light);
      label.text->SetText(words);
    }
  }
  for (size_t i = 0; i < labels_.size(); ++i) labels_[i].text->node().parent()->SetActive(i < count_);
  seenFrom_ = {};
  Wake();
}

AngleLabels::AngleLabel& AngleLabels::NeedLabel(size_t number) {
  while (labels_.size() <= number) {
    constexpr int OverLight = 2, Edge = 3;
    constexpr float OnBench = 0.6f;  // metres: mirrors and glass before it don't hide it, but walls do
    Node& holder = node().AddChild("Angle");
    holder.SetLocalScale(One * Finer);
    ElementText& text = ElementText::Build(holder);
    text.node().Get<Canvas>()->SetOrder(OverLight);
    text.node().Add<OverWorld>().within = OnBench;
    text.SetSize(LetterSize / Finer);
    text.SetColor({1, 1, 1, 1});
    text.label->SetTags(false).SetWrap(false);
    Image& plate = UI::QueltUIFactory::Panel(text.node(), "Plate", UI::ColorRole::Surface, 10);
    Destroy(*plate.node().Get<UI::QueltThemedImage>());
    plate.SetColor({0.09f, 0.14f, 0.18f, 0.85f});
    plate.pointerTarget = false;
    plate.node().SetIndex(0);
    Image& edge = UI::QueltUIFactory::Outline(plate.node(), "Edge", UI::ColorRole::Border, 10, Edge);
    Destroy(*edge.node().Get<UI::QueltThemedImage>());
    edge.pointerTarget = false;
    edge.box().Fill();
    Image& line = UI::QueltUIFactory::Rect(text, "Line").node().Add<Image>();
    line.SetColor(plate.color());
    line.pointerTarget = false;
    line.box().SetPivot({0, 0.5f});
    line.node().SetIndex(0);
    labels_.push_back({text, plate, edge, line, {}, {}});
  }
  return labels_[number];
}

void AngleLabels::OnLateFrame() {
  if (count_ == 0) return Rest();
  const Camera* eye = QueltViewer::Camera();
  if (!eye || eye->node().world() == seenFrom_) return;
  seenFrom_ = eye->node().world();
  Arrange(*eye);
}

// Before whatever stands there: a little closer to who looks, and as large as they read it. A thin line leads from each
// to its point.
void AngleLabels::Arrange(const Camera& camera) {
  constexpr float Closer = 0.12f, Farthest = 5;  // metres: from farther away, they would be a heap of figures
  constexpr float High = 0.034f, Wide = 0.13f;   // of a label, with some room
  const Node& eye = camera.node();
  const Vector3 right = eye.rotation() * Right, up = eye.rotation() * Up;
  std::vector<Rect> taken;
  for (AngleLabel& label : std::span(labels_).first(count_)) {
    const bool isNear = Distance(eye.position(), label.at) < Farthest;
    label.text->node().parent()->SetActive(isNear);
    if (!isNear) continue;
    const float growth = UI::LettersInRoom::GrowthAt(camera, label.beside, up, LetterHeight);
    const Vector3 beside = label.at + (label.beside - label.at) * std::lerp(1.0f, growth, 0.5f),
                  towards = eye.position() - beside;
    Vector3 place = beside + towards.Unit() * std::min(Closer, towards.Length() / 4);
    const float high = High * growth, wide = Wide * growth;
    Rect seen{Dot(place, right) - wide / 2, Dot(place, up) - high / 2, wide, high};
    while (std::ranges::any_of(taken, [&](const Rect& other) { return Overlap(other, seen); })) {
      seen.y += high / 4;
      place += up * (high / 4);
    }
    taken.push_back(seen);
    Node& holder = *label.text->node().parent();
    holder.SetLocalScale(One * (Finer * growth));
    holder.SetPosition(place);
    holder.SetRotation(Quaternion::Looking(place - eye.position(), up));
    label.plate->box().SetSize(label.text->label->Preferred(1000) + Vector2{16, 6});
    PointBack(label, eye.position());
  }
  // Where several hang together, the nearest one points there for them all: no line runs through words.
  size_t shown = 0;
  for (const AngleLabel& label : std::span(labels_).first(count_)) {
    const Node& holder = *label.text->node().parent();
    if (!holder.active()) continue;
    const size_t own = shown++;
    const Vector3 way = holder.position() - eye.position(), there = label.at - eye.position();
    const Vector3 end = eye.position() + there * (way.Length() / std::max(Dot(there, way.Unit()), 0.01f));
    const Vector2 from = taken[own].center(), to{Dot(end, right), Dot(end, up)};
    for (size_t i = 0; i < taken.size(); ++i) {
      if (i != own && RunsThrough(taken[i], from, to)) label.line->node().SetActive(false);
    }
  }
}

// From the label's edge to where the point is seen behind its plane.
void AngleLabels::PointBack(const AngleLabel& label, Vector3 eye) {
  constexpr float Thick = 3;
  const Node& text = label.text->node();
  const Vector3 way = text.position() - eye, there = label.at - eye;
  const float depth = Dot(there, way.Unit());
  label.line->node().SetActive(depth > 0);
  if (depth <= 0) return;
  const Vector3 end = text.world().Inverse().Point(eye + there * (way.Length() / depth));
  const Vector2 half = label.plate->box().size() / 2;
  const float covered = 1 / std::max({std::abs(end.x) / half.x, std::abs(end.y) / half.y, 1.0f});  // of the way
  label.line->box().SetAnchoredPosition(Vector2{end.x, end.y} * covered);
  label.line->box().SetSize({std::hypot(end.x, end.y) * (1 - covered), Thick});
  label.line->node().SetLocalRotation(Quaternion::Around(Forward, std::atan2(end.y, end.x) * ToDegrees));
}

}  // namespace Quelt::Interactables
