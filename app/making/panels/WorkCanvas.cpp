/*
 * Makes a canvas through CreatorUI and gives it the work lettering and finger sizes before
 * anything is put on it.
 */
#include "app/making/panels/WorkCanvas.h"

#include "app/interface/kit/QueltWorkLetters.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/screen/QueltFingerSize.h"

namespace Quelt::Creator {

Canvas& WorkCanvas(std::string name) {
  Canvas& canvas = CreatorUI::Canvas(std::move(name));
  canvas.node().Add<UI::QueltWorkLetters>();
  UI::QueltFingerSize::On(canvas);
  return canvas;
}

}  // namespace Quelt::Creator
