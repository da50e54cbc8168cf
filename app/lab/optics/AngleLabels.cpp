#include "app/lab/optics/AngleLabels.h"

#include "app/interface/kit/CreatorShapes.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/ClearOfCards.h"
#include "app/interface/notices/LettersInRoom.h"
#include "app/lab/card/LabCard.h"
#include "app/people/pointing/QueltViewer.h"
#include "base/Rects.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/graphics/OverWorld.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Interactables {

namespace {

// Small letters have round edges only on a canvas with many units to the metre.
constexpr float Finer = 0.1f, LetterSize = 0.18f, LetterHeight = LetterSize / 10;  // the last one in metres

constexpr float DotSize = 0.56f, DotStep = 0.68f, BesideDots = 0.2f;  // in heights of the letters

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

// Rays that run side by side meet it close to each other.
AngleLabels::AngleLabel& AngleLabels::SignFor(const BeamPaths::Mark& mark, const std::vector<const BeamPaths*>& light) {
  constexpr float SameSurface = 0.04f, SameSide = 0.7f;  // metres, and the cosine between normals
  for (AngleLabel& one : std::span(labels_).first(count_)) {
    if (Distance(one.at, mark.point) < SameSurface && Dot(one.normal, mark.normal) > SameSide) return one;
  }
  if (labels_.size() == count_) Build();
  AngleLabel& label = labels_[count_++];
  label.rows.clear();
  label.at = mark.point;
  label.normal = mark.normal;
  label.beside = PlaceFor(mark, light);
  return label;
}

void AngleLabels::Fill(const std::vector<const BeamPaths*>& light) {
  count_ = 0;
  for (const BeamPaths* paths : light) {
    const size_t colour = paths->beam().colour;
    for (const BeamPaths::Mark& mark : paths->marks) {
      if (!mark.show) continue;
      std::vector<Row>& rows = SignFor(mark, light).rows;
      const std::string words = mark.Words();
      const auto same = std::ranges::find(rows, words, &Row::words);
      if (same == rows.end())
        rows.push_back({words, mark.angleOut, {colour}});
      else if (std::ranges::find(same->colours, colour) == same->colours.end())
        same->colours.push_back(colour);
    }
  }
  for (AngleLabel& label : std::span(labels_).first(count_)) Write(label);
  for (size_t i = count_; i < labels_.size(); ++i) labels_[i].text->node().parent()->SetActive(false);
  seenFrom_ = {};
  Wake();
}

void AngleLabels::Build() {
  constexpr int OverLight = 2;
  constexpr float OnBench = 1.5f;  // metres: what stands on the bench before it doesn't hide it, but walls do
  Node& holder = node().AddChild("Angle");
  ElementText& text = ElementText::Build(holder);
  text.node().Get<Canvas>()->SetOrder(OverLight);
  text.node().Add<OverWorld>().within = OnBench;
  text.SetSize(LetterSize / Finer);
  text.label->SetWrap(false).SetAlign(AlignX::Left, AlignY::Middle);
  // Paper, as all that things say of themselves: it is read before the white bench and before a dark board.
  text.node().Add<UI::QueltPaper>().window = true;
  text.SetColor(UI::QueltPaper::At(text.node(), UI::ColorRole::TextPrimary));
  Image& plate = UI::QueltUIFactory::Panel(text.node(), "Plate", UI::ColorRole::Background, 14);
  plate.pointerTarget = false;
  plate.node().SetIndex(0);
  Image& line = UI::QueltUIFactory::Rect(text, "Line").node().Add<Image>();
  line.SetColor(UI::QueltPaper::At(text.node(), UI::ColorRole::TextSecondary));
  line.pointerTarget = false;
  line.box().SetPivot({0, 0.5f});
  line.node().SetIndex(0);
  labels_.push_back({text, plate, line});
}

void AngleLabels::Write(AngleLabel& label) {
  std::ranges::sort(label.rows, {}, &Row::angle);
  std::string words;
  size_t dots = 0;  // of the row that has most of them
  for (const Row& row : label.rows) {
    if (!words.empty()) words += '\n';
    words += row.words;
    dots = std::max(dots, row.colours.size());
  }
  const float letters = label.text->label->format().size;
  label.text->label->SetMargins({.left = letters * (DotStep * static_cast<float>(dots) + BesideDots)});
  label.text->SetText(words);
  const Vector2 size = label.text->label->Preferred();
  label.text->node().Get<Box>()->SetSize(size);
  label.plate->box().SetSize(size + Vector2{30, 10});
  AddDots(label, size);
}

// Before the words of each row; the last ones stand below each other.
void AngleLabels::AddDots(AngleLabel& label, Vector2 size) {
  const float letters = label.text->label->format().size, line = size.y / static_cast<float>(label.rows.size());
  const float last = label.text->label->margins().left - letters * (BesideDots + DotStep / 2) - size.x / 2;
  size_t count = 0;
  for (size_t i = 0; i < label.rows.size(); ++i) {
    const std::vector<size_t>& colours = label.rows[i].colours;
    for (size_t k = 0; k < colours.size(); ++k, ++count) {
      if (count == label.dots.size()) {
        Image& made = UI::QueltUIFactory::Rect(*label.text, "Dot").node().Add<Image>();
        made.SetSprite(Creator::CreatorShapes::Disc());
        made.pointerTarget = false;
        made.box().SetSize(Vector2{1, 1} * (letters * DotSize));
        label.dots.emplace_back(made);
      }
      Image& dot = *label.dots[count];
      dot.SetColor(LabLight::Tint(LabLight::Colours[colours[k]]));
      dot.box().SetAnchoredPosition({last - letters * DotStep * static_cast<float>(colours.size() - 1 - k),
                                     size.y / 2 - line * (static_cast<float>(i) + 0.5f)});
      dot.node().SetActive(true);
    }
  }
  for (; count < label.dots.size(); ++count) label.dots[count]->node().SetActive(false);
}

void AngleLabels::OnLateFrame() {
  constexpr double LookEvery = 0.25;  // seconds: cards come and go
  if (count_ == 0) return Rest();
  const Camera* eye = QueltViewer::Camera();
  if (!eye || (eye->node().world() == seenFrom_ && Clock::RealTime() < nextLook_)) return;
  seenFrom_ = eye->node().world();
  nextLook_ = Clock::RealTime() + LookEvery;
  const LabObject* used = LabCard::Showing();
  const Vector3 first = (used ? used->node() : eye->node()).position();
  const auto shown = std::span(labels_).first(count_);
  std::ranges::sort(shown, {}, [first](const AngleLabel& label) { return (label.at - first).LengthSquared(); });
  taken_.clear();
  for (const AngleLabel& label : shown) {
    constexpr float Point = 0.03f;  // of the picture's height
    const Vector3 at = eye->ToScreen(label.at);
    const Rect picture = eye->Area();
    const float size = Point * picture.height;
    if (at.z > 0) taken_.push_back(ShareOf({at.x - size / 2, at.y - size / 2, size, size}, picture));
  }
  constexpr size_t Both = 2;  // sides of a block
  for (size_t i = 0; i < shown.size(); ++i) shown[i].text->node().parent()->SetActive(Place(shown[i], *eye, i < Both));
}

// Before whatever stands there: a little closer to who looks, and as large as they read it. A thin line leads from each
// to its point. Where there is no room, it has no place: only those that matter most look for another one nearby.
bool AngleLabels::Place(AngleLabel& label, const Camera& camera, bool mayMove) {
  constexpr float Closer = 0.12f, Farthest = 4;  // metres: from farther away, they would be a heap of figures
  const Node& eye = camera.node();
  const Vector3 point = camera.ToScreen(label.at);
  const bool isInPicture = point.z > 0 && camera.Area().Contains({point.x, point.y});
  if (!isInPicture || Distance(eye.position(), label.at) >= Farthest) return false;
  const float growth = UI::LettersInRoom::GrowthAt(camera, label.beside, eye.rotation() * Up, LetterHeight);
  const Vector3 beside = label.at + (label.beside - label.at) * std::lerp(1.0f, growth, 0.5f),
                towards = eye.position() - beside;
  Node& holder = *label.text->node().parent();
  holder.SetLocalScale(One * (Finer * growth));
  holder.SetPosition(beside + towards.Unit() * std::min(Closer, towards.Length() / 4));
  holder.SetRotation(eye.rotation());

  const Box& plate = label.plate->box();
  const std::optional<Rect> seen = UI::ClearOfCards::AreaOf(plate, camera);
  if (!seen) return false;
  const int steps = mayMove ? 3 : 0;
  const std::optional<Vector2> way = UI::ClearOfCards::WayOut(*seen, {.aside = mayMove ? 1.0f : 0.0f,
                                                                      .down = steps,
                                                                      .up = steps,
                                                                      .notOn = taken_,
                                                                      .orNone = true,
                                                                      .offWords = true,
                                                                      .last = label.aside});
  if (!way) return false;
  label.aside = *way;
  taken_.push_back({seen->x + way->x * seen->width, seen->y + way->y * seen->height, seen->width, seen->height});
  holder.SetPosition(label.text->node().world().Point({way->x * plate.width(), way->y * plate.height(), 0}));
  PointBack(label, eye);
  return true;
}

// From the label's edge to where the point is seen behind its plane.
void AngleLabels::PointBack(const AngleLabel& label, const Node& eye) {
  constexpr float Thick = 3;
  const Node& text = label.text->node();
  const Vector3 there = label.at - eye.position();
  const float depth = Dot(there, eye.forward()), near = Dot(text.position() - eye.position(), eye.forward());
  label.line->node().SetActive(depth > 0);
  if (depth <= 0) return;
  const Vector3 end = text.world().Inverse().Point(eye.position() + there * (near / depth));
  const Vector2 half = label.plate->box().size() / 2;
  const float covered = 1 / std::max({std::abs(end.x) / half.x, std::abs(end.y) / half.y, 1.0f});  // of the way
  label.line->box().SetAnchoredPosition(Vector2{end.x, end.y} * covered);
  label.line->box().SetSize({std::hypot(end.x, end.y) * (1 - covered), Thick});
  label.line->node().SetLocalRotation(Quaternion::Around(Forward, std::atan2(end.y, end.x) * ToDegrees));
}

}  // namespace Quelt::Interactables
