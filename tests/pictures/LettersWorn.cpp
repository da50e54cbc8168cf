/*
 * Finds text that looks too small through a headset. SmallForWearers picks the root canvases that
 * hang in the room or on the floating screen, and a Look goes through their labels, works out the
 * angle each line fills from the eye, and gathers those below the least size. The result is empty
 * without a headset or an eye.
 */
#include "tests/pictures/LettersWorn.h"

#include <cstdio>

#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/HeadsetLetters.h"
#include "app/people/headset/QueltVirtualScreen.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/carrying/HandHeld.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/graphics/Label.h"

using Quelt::UI::HeadsetLetters;

namespace {

class Look {
 public:
  std::string found;

  Look(const Node& eye, const QueltVirtualScreen* screen) : eye_(eye.position()), screen_(screen) {}

  // Goes down into nested canvases but keeps the same root, which decides how to measure and gives
  // the report its name. Texts of fewer than four bytes and those faded to half or less are left
  // out.
  void Read(Canvas& canvas, const Canvas& root) {
    for (const Canvas::Part& part : canvas.Parts()) {
      if (part.canvas) {
        Read(*part.canvas, root);
      } else if (const auto* label = dynamic_cast<const Label*>(part.visual);
                 label && label->enabled() && label->text().size() >= 4 && Group::Of(label->node()).alpha > 0.5f) {
        Judge(*label, root);
      }
    }
  }

 private:
  void Judge(const Label& label, const Canvas& root) {
    constexpr float Reach = 3;                   // metres
    if (label.node().Above<HandHeld>()) return;  // one lifts it up to read it
    const float size = label.layout().size();
    Vector3 place = label.node().position();
    float high = label.node().world().Direction({0, size, 0}).Length();
    // Letters on the floating screen are measured in its flat picture, then scaled to the panel
    // and judged from the panel's distance. Such roots are only read while that screen floats, so
    // screen_ isn't null here.
    if (root.kind() != Canvas::Kind::World) {
      const Camera& flat = *screen_->UICamera();
      const Node& panel = screen_->Panel()->node();
      high = Distance(flat.ToScreen(place), flat.ToScreen(place + Up * high)) * panel.localScale().y;
      place = panel.position();
    }
    const float away = Distance(eye_, place);
    const float degrees = std::atan(high * HeadsetLetters::LineToSize / away) * ToDegrees;
    if (away > Reach || degrees >= 0.97f * HeadsetLetters::LeastLine) return;
    char words[32];
    std::snprintf(words, sizeof words, "%.2f degrees: ", degrees);
    found += words + root.node().name + " | " + label.text().substr(0, label.text().find('\n')) + "\n";
  }

  Vector3 eye_;
  const QueltVirtualScreen* screen_;
};

}  // namespace

std::string SmallForWearers() {
  const Node* eye = QueltViewer::Eye();
  if (!DeviceManager::IsHeadset() || !eye) return {};
  const QueltVirtualScreen* screen = QueltVirtualScreen::Instance.Get();
  // True only if there is a screen, which is why its camera can be asked for below.
  const bool floats = screen && screen->IsShowing() && !screen->IsDocked();
  Look look(*eye, screen);
  for (Canvas* canvas : Canvas::Sorted()) {
    if (!canvas->isRoot() || !canvas->enabled() || !canvas->node().shown()) continue;
    if (canvas->node().name == "Home") continue;  // built before the headset was there: some letters are a desktop's
    if (canvas->kind() == Canvas::Kind::World || (floats && canvas->view() == screen->UICamera()))
      look.Read(*canvas, *canvas);
  }
  return look.found;
}
