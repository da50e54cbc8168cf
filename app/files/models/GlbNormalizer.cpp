/*
 * Brings GLB models into the scene, centres and scales them there and makes files of them again.
 * ImportAsync keeps the source bytes on the root it creates, and Normalize sets the offset of a
 * pivot child and the scale of the root. The export doesn't write the nodes: it adds these two
 * values to the kept bytes as a new root, through GlbHeaderRewriter. Therefore only a root with
 * those bytes can be exported, and other changes to its nodes don't reach the file.
 */
#include "app/files/models/GlbNormalizer.h"

#include <filesystem>

#include "app/files/models/GlbHeaderRewriter.h"
#include "app/files/models/GlbScenes.h"
#include "base/Log.h"
#include "base/Workers.h"
#include "base/data/Files.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Scene.h"

namespace QUELT::GlbTools {

namespace {

constexpr const char* Name = "[GlbNormalizer] ";

// The file from which a node was made.
class GlbSource final : public Component {
 public:
  std::shared_ptr<const GlbNormalizer::Bytes> file;
};

std::optional<GlbNormalizer::Bytes> ReadFile(const std::string& path) {
  const std::optional<std::string> file = Files::Read(path);
  return file ? std::optional(GlbNormalizer::Bytes(file->begin(), file->end())) : std::nullopt;
}

}  // namespace

Task<Ref<Node>> GlbNormalizer::ImportAsync(Bytes glb, std::string rootName) {
  // Shared and const, so that the component and an export on a worker can use the same bytes
  // without a copy.
  auto file = std::make_shared<const Bytes>(std::move(glb));
  const Own<Model> import = Model::Load(*file);
  co_await import->task();
  if (!import->problem.empty()) {
    Log::Error(std::string(Name) + "Failed to parse GLB data.");
    co_return nullptr;
  }
  const Ref<Node> root = Scenes::Active().Add(std::move(rootName));
  const Ref<Node> placed = co_await GlbScenes::InstantiateAsync(import, root);
  // The root may have been destroyed during the wait; then there is nothing left to clean up.
  if (!root) co_return nullptr;
  if (!placed) {
    Log::Error(std::string(Name) + "Failed to instantiate GLB scene.");
    Destroy(*root);
    co_return nullptr;
  }
  placed->SetActive(true);
  root->Add<GlbSource>([&](GlbSource& made) { made.file = file; });
  co_return root;
}

Task<Ref<Node>> GlbNormalizer::ImportFromFileAsync(std::string path, std::string rootName) {
  if (!Files::Exists(path)) {
    Log::Error(std::string(Name) + "File not found: " + path);
    co_return nullptr;
  }
  std::optional<Bytes> file = co_await Workers::Run([path] { return ReadFile(path); });
  if (!file) co_return nullptr;
  co_return co_await ImportAsync(std::move(*file), std::move(rootName));
}

bool GlbNormalizer::TryGetCombinedBounds(const Node& root, Bounds& bounds) {
  bounds = {};
  for (const Renderer* part : root.AllBelow<Renderer>()) {
    // Parts that are switched off don't count, so they change neither the centre nor the size.
    if (part->ActiveAndEnabled() && part->mesh()) bounds.Add(part->WorldBounds());
  }
  return !bounds.Empty();
}

void GlbNormalizer::Normalize(Node* root, float targetSize) {
  if (!root) return;
  // Turn and scale are reset before measuring. A second call thus measures the model at its own
  // size again instead of scaling what was scaled.
  root->SetLocalPose(root->localPosition(), {}, One);
  Node* pivot = root->Child(PivotChildName);
  if (pivot) {
    pivot->SetLocalPose({}, {}, One);
  } else {
    // Copied before the pivot is added: SetParent changes the list of children, and the pivot must
    // not become its own child.
    const std::vector<Node*> before(root->children().begin(), root->children().end());
    pivot = &root->AddChild(std::string(PivotChildName));
    for (Node* child : before) child->SetParent(pivot);
  }
  Bounds bounds;
  if (!TryGetCombinedBounds(*pivot, bounds))
    return Log::Warning(std::string(Name) + "No renderers found; skipping normalization.");
  // Moves the middle of the model onto the root's position: with the middle at 3 and the root at
  // 1, the pivot moves by -2. This comes before the scaling, which works around the root's
  // position and so leaves the middle there.
  pivot->SetPosition(pivot->position() + root->position() - bounds.center());
  const Vector3 size = bounds.size();
  const float largest = std::max({size.x, size.y, size.z});
  // Catches NaN as well as zero. The centring above stays even when the scale is skipped.
  if (!(largest > std::numeric_limits<float>::denorm_min()))
    return Log::Warning(std::string(Name) + "Bounds are degenerate; skipping scale.");
  root->SetLocalScale(One * (targetSize / largest));
}

Task<std::optional<GlbNormalizer::Bytes>> GlbNormalizer::ExportToBytesAsync(Ref<Node> root) {
  if (!root) {
    Log::Error(std::string(Name) + "Cannot export null root.");
    co_return std::nullopt;
  }
  const auto* source = root->Get<GlbSource>();
  const std::shared_ptr<const Bytes> file = source ? source->file : nullptr;
  const Node* pivot = root->Child(PivotChildName);
  // A point q below the pivot p shows at scale * (q + p), so as a translation the pivot's offset
  // has to be scaled too: 2 at a scale of 0.5 is 1. The root's own position is left out. All is
  // read before the wait, since the root may be gone after it.
  const Vector3 scale = root->localScale(), moved = pivot ? pivot->localPosition() * scale : Vector3{};
  const std::string name = root->name;
  std::string reason;
  Bytes made;
  // Files are right-handed: there x runs the other way.
  if (file)
    made = co_await Workers::Run([file, name, moved, scale] {
      std::string why;
      return GlbHeaderRewriter::AddRoot(*file, name, {-moved.x, moved.y, moved.z}, scale, why);
    });
  if (made.empty()) {
    Log::Error(std::string(Name) + "In-memory export failed.");
    co_return std::nullopt;
  }
  co_return made;
}

Task<bool> GlbNormalizer::ExportAsync(Ref<Node> root, std::string path) {
  const std::optional<Bytes> made = co_await ExportToBytesAsync(root);
  if (!made) co_return false;
  // An error is passed over here because the write then fails as well, and that is logged.
  std::error_code ignored;
  std::filesystem::create_directories(std::filesystem::path(path).parent_path(), ignored);
  if (Files::Write(path, {reinterpret_cast<const char*>(made->data()), made->size()})) co_return true;
  Log::Error(std::string(Name) + "Export failed for path: " + path);
  co_return false;
}

Task<std::optional<GlbNormalizer::Bytes>> GlbNormalizer::NormalizeBytesToBytesAsync(Bytes glb, float targetSize) {
  const Ref<Node> root = co_await ImportAsync(std::move(glb), "GlbNormalizeTemp");
  if (!root) co_return std::nullopt;
  Normalize(root.Get(), targetSize);
  std::optional<Bytes> made = co_await ExportToBytesAsync(root);
  // The root was only needed for measuring, so it goes whether the export gave bytes or not.
  if (root) Destroy(*root);
  co_return made;
}

Task<std::optional<GlbNormalizer::Bytes>> GlbNormalizer::NormalizeFileToBytesAsync(std::string path, float targetSize) {
  std::optional<Bytes> file = ReadFile(path);
  if (!file) {
    Log::Error(std::string(Name) + "Failed to read source: " + Files::WhyNot());
    co_return std::nullopt;
  }
  co_return co_await NormalizeBytesToBytesAsync(std::move(*file), targetSize);
}

}  // namespace QUELT::GlbTools
