/*
 * Builds a world canvas with a single label and translates between metres and the canvas's own
 * units. The plate's small scale does most of this, and SetSize and LetterSize use one factor in
 * opposite directions. ReadableText, on the same node, takes the corners and the number of lines
 * from that label.
 */
#include "app/space/nodes/ElementText.h"

#include "app/interface/kit/QueltUIFactory.h"
#include "app/people/pointing/Readable.h"
#include "engine/interface/canvas/Canvas.h"

using namespace Quelt::UI;

namespace {
// UnitsPerSize is 0.1 / 0.005 = 20, so size 1 gives letters of 20 units, which the scale of the
// plate turns into 0.1 metres.
constexpr float Unit = 0.005f, UnitsPerSize = 0.1f / Unit;  // metres, and letters as large as on any other label

struct ReadableText final : Component, Readable {
  std::optional<Words> ToRead() const override {
    constexpr float LineHeight = 1.25f;
    const ElementText& text = *node().Get<ElementText>();
    if (!text.isSign || !text.Visible() || text.label->text().empty()) return std::nullopt;
    // Half of what the words take up, not of the box, which is far larger. The corners are in
    // canvas units until the world matrix turns them into metres.
    const Vector2 half = text.label->Preferred(text.label->box().width()) / 2;
    const auto corner = [&](float x, float y) { return node().world().Point({x * half.x, y * half.y, 0}); };
    // The height divided by that of a line: 50 units with letters of 20 make 50 / (1.25 * 20) = 2
    // lines. The least size of 1 avoids a division by zero.
    return Words{{corner(-1, -1), corner(-1, 1), corner(1, 1), corner(1, -1)},
                 2 * half.y / (LineHeight * std::max(text.label->format().size, 1.0f))};
  }
};

}  // namespace

ElementText& ElementText::Build(Node& parent) {
  Node& plate = parent.AddChild("Text");
  plate.Add<Canvas>([](Canvas& canvas) { canvas.SetKind(Canvas::Kind::World); });
  plate.SetLocalScale(One * Unit);
  // At the plate's scale this is 20 by 10 metres.
  plate.Need<Box>().SetSize({4000, 2000});
  Label& label = QueltUIFactory::Text(plate, "Words", TextRole::BodyStrong, "", "", Align::MiddleCenter);
  QueltUIFactory::Stretch(label.box());
  label.pointerTarget = false;
  auto* themed = label.node().Get<QueltThemedText>();
  themed->keepAuthoredSize = true;
  themed->manageColor = false;
  plate.Add<ReadableText>();
  // The methods use the label without a check, so it is set as the component is added.
  return plate.Add<ElementText>([&](ElementText& text) { text.label = label; });
}

void ElementText::SetText(std::string_view text) { label->SetText(text); }

void ElementText::SetSize(float size) { label->SetSize(size * UnitsPerSize); }

float ElementText::LetterSize() const { return label->format().size / UnitsPerSize; }

void ElementText::SetVisible(bool visible) { node().Get<Canvas>()->SetEnabled(visible); }

bool ElementText::Visible() const { return node().Get<Canvas>()->enabled() && label->node().active(); }

Vector2 ElementText::Size() const {
  if (label->text().empty()) return {};
  Vector2 size = label->Preferred(label->box().width());
  Vector3 scale = node().worldScale();
  // A mirrored thing has a negative scale, but its words still have a positive size.
  return {size.x * std::abs(scale.x), size.y * std::abs(scale.y)};
}
