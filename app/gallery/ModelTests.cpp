/*
 * Runs a chosen GLB file through one of three treatments and shows a picture of the resulting
 * model. A press on the button opens the file dialog, whose choice goes to the Handle of the
 * derived class; that reads the file, imports it and calls Place. The header test rewrites the
 * bytes before the import, the normalizer test changes the model after it, and the raw test does
 * neither. The first two also write their result to disk. The work runs in coroutines, so after
 * each wait they ask Ended before they touch the component again.
 */
#include "app/gallery/ModelTests.h"

#include <chrono>
#include <filesystem>

#include "app/files/models/GlbHeaderRewriter.h"
#include "app/files/models/GlbNormalizer.h"
#include "app/interface/files/FileDialog.h"
#include "base/Log.h"
#include "base/Workers.h"
#include "base/data/Files.h"

using namespace QUELT::GlbTools;

namespace Quelt::UI {

namespace {

using Bytes = GlbNormalizer::Bytes;

std::string NameOf(const std::string& path) { return std::filesystem::path(path).stem().string(); }

// Nothing comes back only when reading failed, and the callers then ask Files::WhyNot for the
// reason. An empty file counts as read and gives empty bytes.
std::optional<Bytes> Read(const std::string& path) {
  const std::optional<std::string> file = Files::Read(path);
  return file ? std::optional(Bytes(file->begin(), file->end())) : std::nullopt;
}

// Whole kilobytes, rounded down: 1536 bytes give "1 KB" and 1023 give "0 KB".
std::string Kilobytes(size_t bytes) { return std::to_string(bytes / 1024) + " KB"; }

std::string Fixed(float value) {
  char text[32];
  std::snprintf(text, sizeof text, "%.3f", static_cast<double>(value));
  return text;
}

}  // namespace

// The button has to be set before this runs, since the click is connected only here.
void ModelTest::OnCreate() {
  if (pickButton) pickButton->clicked.Listen(this, &ModelTest::OnPickClicked);
}

void ModelTest::OnPickClicked() {
  FileDialog::Open({.titleKey = titleKey_,
                    .buttonKey = "gallery.models.select",
                    .extensions = {".glb"},
                    .chosen = {this, [this](const QueltFilePicker::Paths& paths) { Handle(paths.front()).Forget(); }},
                    .dropped = {this, [this] { SetStatus(Cancelled()); }}});
}

// Tags are off because the text carries file names and paths, which must appear letter by letter
// and not be read as markup. The prefix goes to the log alone.
void ModelTest::SetStatus(const std::string& text) {
  if (statusText) statusText->SetTags(false).SetText(text);
  Log::Info(prefix_ + text);
}

// Takes the place of the model shown before. Under a spawn point position and rotation are reset
// but the scale is kept, as the normalizer's result may lie in it. The new model is remembered
// even when no picture can be drawn, so that the next call can still destroy it.
void ModelTest::Place(const Ref<Node>& model) {
  if (spawnPoint) {
    model->SetParent(spawnPoint.Get());
    model->SetLocalPose({}, {}, model->localScale());
  }
  if (_currentSpawn) Destroy(*_currentSpawn);
  _currentSpawn = model;
  stage_ = Make<QueltModelStage>();
  if (!view || !stage_->Load(*model, 360, 260)) return;
  stage_->Draw(-28, 18, 0.95f);
  view->SetTexture(stage_->Film());
  // The page gives the empty view a faint grey tint; full white lets the picture show in its own
  // colours.
  view->SetColor({1, 1, 1, 1});
}

// With the subfolder "GlbHeaderNormalized", the name "chair_header.glb" ends up in that folder
// below Files::Data().
std::string ModelTest::Target(const std::string& name) const {
  return Files::Data() + "/" + exportSubfolder + "/" + name;
}

// ---- the three

Task<> GlbHeaderRewriterTestController::HandleAsync(std::string path) {
  const std::string name = NameOf(path);
  SetStatus("[Header] Reading " + name + ".glb ...");
  const std::optional<Bytes> file = Read(path);
  if (!file) co_return SetStatus("[Header] Read failed: " + Files::WhyNot());
  SetStatus("[Header] Rewriting the JSON chunk alone; nothing is imported ...");
  struct Rewritten {
    Bytes glb;
    std::string reason;
    int64_t milliseconds;
  };
  // The worker gets a copy of the bytes, and the original stays here because its size is reported
  // at the end. The clock runs inside the worker, so waiting for a free one is not counted.
  const Rewritten made = co_await Workers::Run([file = *file] {
    const auto began = std::chrono::steady_clock::now();
    Rewritten result;
    result.glb = GlbHeaderRewriter::Normalize(file, 1, result.reason);
    result.milliseconds =
        std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now() - began).count();
    return result;
  });
  if (Ended()) co_return;
  // Empty bytes are the sign that the rewriter declined; the reason was filled in by the same
  // call.
  if (made.glb.empty())
    co_return SetStatus("[Header] Rewrite skipped: " + made.reason +
                        "\n(in real upload flow this triggers Option-A fallback)");
  const std::string took = std::to_string(made.milliseconds);
  SetStatus("[Header] Rewrite OK in " + took + " ms. Importing for preview...");
  const Ref<Node> model = co_await GlbNormalizer::ImportAsync(made.glb, name + "_header");
  if (Ended()) co_return;
  if (!model) co_return SetStatus("[Header] Import of rewritten bytes failed.");
  Place(model);
  const std::string target = Target(name + "_header.glb");
  // With an error code the call does not throw. A folder that could not be made shows up as a
  // failed write just below.
  std::error_code ignored;
  std::filesystem::create_directories(std::filesystem::path(target).parent_path(), ignored);
  if (!Files::Write(target, {reinterpret_cast<const char*>(made.glb.data()), made.glb.size()}))
    co_return SetStatus("[Header] Rewrite OK but disk write failed: " + Files::WhyNot());
  SetStatus("[Header] Done in " + took + " ms.\nIn: " + Kilobytes(file->size()) +
            "  Out: " + Kilobytes(made.glb.size()) + "\nFile: " + target);
}

void GlbNormalizerTestController::OnCreate() {
  ModelTest::OnCreate();
  SetStatus("Idle. Click 'Pick GLB' to choose a file.");
}

Task<> GlbNormalizerTestController::HandlePickedAsync(std::string path) {
  const std::string name = NameOf(path);
  SetStatus("Importing " + name + ".glb ...");
  std::optional<Bytes> file = Read(path);
  if (!file) co_return SetStatus("Read failed: " + Files::WhyNot());
  const Ref<Node> model = co_await GlbNormalizer::ImportAsync(std::move(*file), name);
  if (Ended()) co_return;
  if (!model) co_return SetStatus("Import failed (see console).");
  SetStatus("Normalizing...");
  // Comes before Place, so that the picture and the export both show the changed model.
  GlbNormalizer::Normalize(model.Get(), 1);
  // Place leaves the pose alone when there is no spawn point, so the position is cleared here.
  if (!spawnPoint) model->SetPosition({});
  Place(model);
  const std::string target = Target(name + "_normalized.glb");
  SetStatus("Exporting to " + target + " ...");
  const bool written = co_await GlbNormalizer::ExportAsync(model, target);
  // Another file picked during the export makes Place destroy this model, so the reference is
  // asked as well as the component.
  if (Ended() || !model) co_return;
  if (!written) co_return SetStatus("Export failed (see console). Model is still spawned.");
  const Vector3 scale = model->localScale();
  SetStatus("Done. Spawned & exported.\nRoot scale: (" + Fixed(scale.x) + ", " + Fixed(scale.y) + ", " +
            Fixed(scale.z) + ")\nFile: " + target);
  Log::Info("[GlbNormalizerTest] Exported: " + target);
}

Task<> GlbRawSpawnTestController::HandleAsync(std::string path) {
  const std::string name = NameOf(path);
  SetStatus("[Raw] Importing " + name + ".glb as-is...");
  std::optional<Bytes> file = Read(path);
  if (!file) co_return SetStatus("[Raw] Read failed: " + Files::WhyNot());
  const Ref<Node> model = co_await GlbNormalizer::ImportAsync(std::move(*file), name + "_raw");
  if (Ended()) co_return;
  if (!model) co_return SetStatus("[Raw] Import failed.");
  Place(model);
  SetStatus("[Raw] Spawned untouched. Pivot/size are whatever the GLB has.\nFile: " + path);
}

}  // namespace Quelt::UI
