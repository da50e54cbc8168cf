/*
 * Builds a canvas with a text on a plate and keeps it in the player's language. Add lays out
 * canvas, click area and label, then attaches the component, whose OnCreate writes the words and
 * has them written again when the language changes.
 */
#include "app/worlds/museum/PrintedWords.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/physics/Collider.h"

using namespace Quelt::UI;

void PrintedWords::Add(Node& thing, const Plate& plate, std::string title, std::vector<std::string> below) {
  constexpr float Unit = 0.001f, Thick = 0.02f, Smallest = 10, Largest = 32;
  constexpr Color Ink{0.16f, 0.18f, 0.21f};
  Node& canvas = thing.AddChild("PrintedWords");
  canvas.Add<Canvas>([](Canvas& made) { made.SetKind(Canvas::Kind::World); });
  canvas.SetLocalPose(plate.middle, Quaternion::Around(Up, 180) * Quaternion::Around(Right, plate.leans), One * Unit);
  // The canvas counts in thousandths of a metre: a plate of 0.5 by 0.58 becomes 500 by 580, scaled
  // back by Unit.
  canvas.Need<Box>().SetSize(plate.size / Unit);
  canvas.Add<Collider>([&](Collider& plateItself) {  // for clicks
    plateItself.SetBox({}, {plate.size.x / Unit, plate.size.y / Unit, Thick / Unit});
    plateItself.SetTrigger(true);
  });
  Label& label = QueltUIFactory::Text(canvas, "Words", TextRole::Body, "", "", Align::UpperLeft);
  label.node().Get<QueltThemedText>()->SetEnabled(false);
  label.SetTags(true).SetWrap(true).SetAutoSize(Smallest, Largest).SetColor(Ink);
  label.pointerTarget = false;
  QueltUIFactory::Stretch(label.box());
  // Added last, with its keys set here, because OnCreate writes at once into the label below.
  canvas.Add<PrintedWords>([&](PrintedWords& made) {
    made.title_ = std::move(title);
    made.below_ = std::move(below);
  });
}

void PrintedWords::OnCreate() {
  QueltLoc::Changed().Listen(this, &PrintedWords::Write);
  Write();
}

void PrintedWords::Write() {
  std::string words = "<b>" + QueltLoc::Get(title_) + "</b><size=75%>";
  // The first text follows on the line after the title, later ones after an empty line.
  for (const std::string& key : below_) words += (key == below_.front() ? "\n" : "\n\n") + QueltLoc::Get(key);
  node().Below<Label>()->SetText(words);
}
