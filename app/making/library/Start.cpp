#include "app/home/start/LoginManager.h"
#include "app/making/library/QueltLibrary.h"
#include "app/space/media/QueltPdfLibrary.h"
#include "engine/scene/Program.h"

void StartMakingLibrary(Start& start) {
  start.BeforeFirstScene([] {
    LogoutManager::SignedOut->Listen(Action<>(&Quelt::Library::QueltLibrary::Forget));
    LogoutManager::SignedOut->Listen(Action<>(&QueltPdfLibrary::Forget));
  });
}
