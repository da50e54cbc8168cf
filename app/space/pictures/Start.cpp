#include "app/people/pointing/QueltWorldClicks.h"
#include "app/space/pictures/ViewImageOnClickManager.h"
#include "engine/scene/Program.h"

void StartSpacePictures(Start& start) {
  start.BeforeFirstScene([] { QueltWorldClicks::covered->Add(&ViewImageOnClickManager::IsOpen); });
}
