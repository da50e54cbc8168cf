/*
 * Puts a small paper with words on a bottle and moves it around the glass to the side of the
 * viewer. AddTo builds it hidden; OnLateFrame then reads the words from the lab object, lets Show
 * fit them, and places the paper anew each frame while there are words and an eye.
 */
#include "app/lab/glass/BottleLabel.h"

#include "app/interface/kit/QueltUIFactory.h"
#include "app/lab/core/LabObject.h"
#include "app/lab/glass/LabVessel.h"
#include "app/people/pointing/QueltViewer.h"
#include "base/Text.h"
#include "engine/interface/canvas/Canvas.h"

namespace Quelt::Interactables {

namespace {

constexpr float Unit = 0.001f;                        // metres
constexpr float Width = 21, Height = 19, Words = 18;  // units; the last: what the words may take of the width
constexpr float Letters = 17, Middle = 0.021f, Wall = 0.0016f;
constexpr Color Paper{0.98f, 0.96f, 0.92f, 1}, Ink{0.024f, 0.133f, 0.165f, 1};

}  // namespace

void BottleLabel::AddTo(Node& bottle) {
  Node& node = bottle.AddChild("Label");
  node.Add<Canvas>([](Canvas& canvas) {
    canvas.SetKind(Canvas::Kind::World);
    canvas.textSharpness = 8;
    canvas.SetEnabled(false);
  });
  // Sizes are in units here; the scale in OnLateFrame turns 21 by 19 of them into 21 by 19 mm.
  node.Need<Box>().SetSize({Width, Height});
  Image& paper = node.Add<Image>([](Image& made) { made.pointerTarget = false; });
  paper.SetColor(Paper);
  Label& words = UI::QueltUIFactory::Rect(node, "Words").node().Add<Label>();
  words.SetTags(false).SetBold(true).SetWrap(false).SetAlign(AlignX::Center, AlignY::Middle);
  words.SetColor(Ink);
  words.pointerTarget = false;
  UI::QueltUIFactory::Stretch(words.box());
  node.Add<BottleLabel>().words_ = words;
}

void BottleLabel::Show(const std::string& words) {
  if (words_->text() == words) return;
  words_->SetText(words).SetSize(Letters);
  // The words are measured at full size first, since the last text may have left a smaller one. A
  // width of 36 then gives 17 * 18 / 36 = 8.5, while short words stay at 17. The lower bound of 1
  // keeps an empty text from dividing by zero.
  words_->SetSize(Letters * std::min(1.0f, Words / std::max(words_->Preferred().x, 1.0f)));
  node().Get<Canvas>()->SetEnabled(!words.empty());
}

void BottleLabel::OnLateFrame() {
  const Node& bottle = *node().parent();
  const auto* lab = bottle.Get<LabObject>();
  const bool isChosen = lab && lab->Block().labelMode == LabBlock::Custom;
  // In other label modes, and when the label is only blanks, the words are empty, which hides the
  // canvas.
  Show(isChosen ? Text::Trim(lab->Block().label.value_or("")) : std::string());
  const Node* eye = QueltViewer::Eye();
  if (!eye || words_->text().empty()) return;
  // Working in the bottle's own space keeps the paper on the glass when the bottle is tilted.
  // Without the height, an eye at (3, 1, 4) gives the direction (0.6, 0, 0.8).
  const Vector3 from = bottle.world().Inverse().Point(eye->position());
  const Vector3 out = Vector3{from.x, 0, from.z}.Unit();
  if (out == Vector3{}) return;  // one looks down on it
  node().SetLocalPose(out * (LabVessel::For("bottle", "").innerR + Wall) + Up * Middle, Quaternion::Looking(-out),
                      One * Unit);
}

}  // namespace Quelt::Interactables
