/*
 * Adds the objects that downloads need to the kept scene before the first scene starts: the
 * loading cover with its canvas, the bundle loader, the cache and a watcher that tells people when
 * the disk was full.
 */
#include "app/files/downloads/CacheSystem.h"
#include "app/interface/cover/PersistentLoadingCamera.h"
#include "app/interface/notices/QueltToasts.h"
#include "base/data/Files.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Program.h"

namespace {

// Whoever finds no room on this device goes on without; here people hear of it, once they can see it.
class FullDisk final : public Component {
 public:
  void OnFrame() override {
    // While the cover is up, quietUntil_ stays untouched, so the notice isn't lost but waits.
    // After one was shown, the next comes 60 seconds later at the earliest.
    if (PersistentLoadingCamera::CoverUp() || !Files::WasFull() || Clock::RealTime() < quietUntil_) return;
    quietUntil_ = Clock::RealTime() + 60;
    Quelt::UI::QueltToasts::ShowKey("device.full", Quelt::UI::ToastKind::Warning, 10);
  }

 private:
  double quietUntil_ = 0;
};

void AddLoaders() {
  Node& cover = Scenes::Kept().Add("PersistentLoadingCamera");
  Node* canvas = Templates::Make(PersistentLoadingCamera::CanvasTemplate, &cover);
  cover.Add<PersistentLoadingCamera>([&](PersistentLoadingCamera& made) {
    if (canvas) made.loadingCanvas = canvas->Get<Canvas>();
  });
  Scenes::Kept().Add("BundleLoader").Add<BundleLoader>();
  Scenes::Kept().Add("CacheSystem").Add<CacheSystem>();
  Scenes::Kept().Add("FullDisk").Add<FullDisk>();
}

}  // namespace

void StartFilesDownloads(Start& start) { start.BeforeFirstScene(AddLoaders); }
