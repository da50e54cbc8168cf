#include "app/entry/entering/Start.h"

#include "app/entry/content/PersistentLoadingCamera.h"
#include "app/entry/entering/LoadingCanvas.h"
#include "app/entry/entering/QueltBackdrop.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

using namespace Quelt::UI;

namespace {

void AddTemplates() { Templates::Add(std::string(PersistentLoadingCamera::CanvasTemplate), BuildLoadingCanvas); }

void PreparePicture() {
  PersistentLoadingCamera* cover = PersistentLoadingCamera::Instance.Get().Get();
  auto* picture = cover && cover->loadingCanvas ? cover->loadingCanvas->node().Below<QueltBackdrop>() : nullptr;
  if (picture) picture->Prepare();
}

}  // namespace

void StartEntering(Start& start) {
  start.Loaded(AddTemplates);
  start.AfterFirstScene(PreparePicture);
}
