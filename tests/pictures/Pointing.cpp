/*
 * Stands a visitor before the picture on the studio's wall and saves, in English and then in
 * French, first the prompt and then the enlarged view.
 */
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/screen/QueltCursor.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/pictures/ViewImageOnClick.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::UI;

namespace {

void Save(Stage& stage, const std::string& name) { Picture::Save(stage, "pointing-" + name); }

}  // namespace

// The picture on the studio's wall: what says that it opens, and how it looks large.
PICTURE("pointing") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  if (!mila.EnterStudio()) return;
  ViewImageOnClick* picture = nullptr;
  // Searches on after a match, so the last "myimage" would win.
  for (RuntimeMadeObject* element : RuntimeMadeObject::All.Get()) {
    if (element->mytype == "myimage") picture = element->node().Get<ViewImageOnClick>();
  }
  Vector3 there = picture->node().position();
  // Stands on the floor, 1.4 further along z than the picture and 0.3 to its side; the half turn
  // makes the camera look back at it.
  PlayerMovement::Instance()->changeMyPosition({there.x + 0.3f, 0, there.z + 1.4f});
  CameraOrbit::Current()->xDeg = 180;
  for (const char* language : {"en", "fr"}) {
    QueltLoc::SetLanguage(language);
    Save(mila.stage, std::string("prompt-") + language);
    picture->Grow();
    Save(mila.stage, std::string("viewer-") + language);
    // Closed before the language changes, so that the next prompt is not covered by the viewer.
    ViewImageOnClickManager::Instance->Close();
  }
}
