#include "app/lab/optics/AngleLabels.h"

#include "app/interface/kit/QueltUIFactory.h"
#include "app/people/pointing/QueltViewer.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/scene/Scene.h"

namespace Quelt::Interactables {

void AngleLabels::Show(const std::vector<const BeamPaths*>& light) {
  const bool any = std::ranges::any_of(
      light, [](const BeamPaths* paths) { return std::ranges::any_of(paths->marks, &BeamPaths::Mark::show); });
  if (!Instance && !any) return;
  if (!Instance) Instance = Scenes::Active().Add("Angles").Add<AngleLabels>();
  Instance->Fill(light);
}

bool AngleLabels::Said(const BeamPaths::Mark& mark, const std::string& words) const {
  constexpr float SameSurface = 0.04f;
  return std::ranges::any_of(std::span(labels_).first(count_), [&](const AngleLabel& one) {
    return Distance(one.at, mark.point) < SameSurface && one.text->label->text() == words;
  });
}

void AngleLabels::Fill(const std::vector<const BeamPaths*>& light) {
  count_ = 0;
  for (const BeamPaths* paths : light) {
    for (const BeamPaths::Mark& mark : paths->marks) {
      if (!mark.show) continue;
      const std::string words = mark.Words();
      if (Said(mark, words)) continue;
      AngleLabel& label = NeedLabel(count_++);
      label.at = mark.point;
      label.text->SetText(words);
    }
  }
  for (size_t i = 0; i < labels_.size(); ++i) labels_[i].text->node().parent()->SetActive(i < count_);
  seenFrom_ = {};
  Wake();
}

AngleLabels::AngleLabel& AngleLabels::NeedLabel(size_t number) {
  while (labels_.size() <= number) {
    // Small letters have round edges only on a canvas with many units to the metre.
    constexpr float Finer = 0.1f, LetterSize = 0.18f;
    constexpr int OverLight = 2;
    Node& holder = node().AddChild("Angle");
    holder.SetLocalScale(One * Finer);
    ElementText& text = ElementText::Build(holder);
    text.node().Get<Canvas>()->SetOrder(OverLight);
    text.SetSize(LetterSize / Finer);
    text.SetColor({1, 1, 1, 1});
    text.label->SetTags(false).SetWrap(false);
    Image& plate = UI::QueltUIFactory::Panel(text.node(), "Plate", UI::ColorRole::Surface, 10);
    Destroy(*plate.node().Get<UI::QueltThemedImage>());
    plate.SetColor({0.09f, 0.14f, 0.18f, 0.85f});
    plate.pointerTarget = false;
    plate.node().SetIndex(0);
    labels_.push_back({text, plate, {}});
  }
  return labels_[number];
}

void AngleLabels::OnLateFrame() {
  if (count_ == 0) return Rest();
  const Node* eye = QueltViewer::Eye();
  if (!eye || eye->world() == seenFrom_) return;
  seenFrom_ = eye->world();
  Arrange(*eye);
}

// Beside the point, and before whatever stands there: a little closer to who looks.
void AngleLabels::Arrange(const Node& eye) {
  constexpr float Aside = 0.06f, Above = 0.03f, Closer = 0.12f;  // metres
  constexpr float High = 0.034f, Wide = 0.13f;                   // of a label, with some room
  const Vector3 right = eye.rotation() * Right, up = eye.rotation() * Up;
  std::vector<Vector2> taken;
  for (AngleLabel& label : std::span(labels_).first(count_)) {
    const Vector3 towards = eye.position() - label.at;
    Vector3 place = label.at + right * Aside + up * Above + towards.Unit() * std::min(Closer, towards.Length() / 4);
    Vector2 seen{Dot(place, right), Dot(place, up)};
    while (std::ranges::any_of(
        taken, [&](Vector2 other) { return std::abs(other.x - seen.x) < Wide && std::abs(other.y - seen.y) < High; })) {
      seen.y += High / 4;
      place += up * (High / 4);
    }
    taken.push_back(seen);
    Node& holder = *label.text->node().parent();
    holder.SetPosition(place);
    holder.SetRotation(Quaternion::Looking(place - eye.position(), up));
    label.plate->box().SetSize(label.text->label->Preferred(1000) + Vector2{16, 6});
  }
}

}  // namespace Quelt::Interactables
