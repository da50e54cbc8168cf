/*
 * Turns an avatar link into a shown and, where possible, animated node below a parent. LoadAsync
 * settles the link, takes the model from memory if somebody still wears it, and otherwise joins or
 * starts one Acquire, which gets the bytes from ReadBytes and parses them. ReadBytes tries the
 * program's own people, then the copy on disk, then the network. The map of imports, keyed by the
 * settled link, lets wearers share one model and one download. It does not own the models in
 * general, so the handle on each avatar's root keeps them alive.
 */
#include "app/people/avatars/QueltAvatarLoader.h"

#include <filesystem>
#include <map>

#include "app/backend/client/Online.h"
#include "app/files/models/GlbScenes.h"
#include "app/files/models/QueltMeshLods.h"
#include "app/files/pictures/MemoryOptimizer.h"
#include "app/people/avatars/QueltAvatarAccount.h"
#include "app/people/avatars/QueltHumanoid.h"
#include "app/people/avatars/QueltSkeletons.h"
#include "base/Log.h"
#include "base/PerRun.h"
#include "base/Text.h"
#include "base/Workers.h"
#include "base/data/Assets.h"
#include "base/data/Files.h"
#include "base/data/Hash.h"
#include "content/people/PersonModel.h"
#include "engine/files/ModelData.h"
#include "engine/render/SkinnedRenderer.h"
#include "rooms/web/PublicFile.h"

namespace {

void Warn(const std::string& text) { Log::Warning("[QueltAvatar] " + text); }
// Only the beginning counts, so the plain link passes as well as a numbered one.
bool IsOwn(std::string_view link) { return link.starts_with(QueltAvatarDefaults::AvatarUrl); }
constexpr size_t LargestFile = 256 << 20;  // bytes
// Looks at the first four bytes alone; whether the rest can be read is left to the parser in
// Acquire.
bool IsGlb(std::string_view bytes) { return bytes.starts_with("glTF"); }

// The file of a link while anybody wears it, or it is on its way.
struct Import {
  Ref<Model> model;
  Own<Model> kept;  // of the one that everybody falls back to
  // Shared by all who ask while it runs. Its result owns the model, so it has to be emptied
  // afterwards or the model would stay in memory.
  Task<Own<Model>> coming;
};
PerRun<std::map<std::string, Import, std::less<>>> imports;

}  // namespace

// Own links pass unchanged. A web link needs an address that could be parsed, for which a port
// other than 0 is the sign. Everything else, such as an empty text, becomes AvatarUrl.
std::string QueltAvatarDefaults::OrDefault(std::string_view link) {
  std::string trimmed = Text::Trim(link);
  bool web = trimmed.starts_with("https://") || trimmed.starts_with("http://");
  Web::Address address = web ? Web::Parse(trimmed) : Web::Address();
  bool refused = !RefusedHost->empty() && Text::Lower(address.host).ends_with(Text::Lower(*RefusedHost));
  return IsOwn(trimmed) || (address.port && !refused) ? trimmed : std::string(AvatarUrl);
}

Task<Ref<Node>> QueltAvatarLoader::LoadAsync(std::string url, Ref<Node> parent) {
  std::string link = QueltAvatarDefaults::OrDefault(url);
  Import& import = imports.Get()[link];
  // Owned from here on, so that the model survives the waits below even if its last wearer leaves
  // meanwhile.
  Own<Model> model(import.model.Get());
  if (!model) {
    // A finished task here belongs to an earlier attempt, so a new one starts; one still running
    // is joined.
    if (!import.coming || import.coming.Done()) import.coming = Acquire(link);
    // A copy of the task, because another who waits for the same link may empty the entry first.
    Task<Own<Model>> coming = import.coming;
    model = co_await coming;
    imports.Get()[link].coming = {};  // from now on those who wear it keep it
  }
  // The parent may have gone during the wait.
  if (!model || !parent) co_return nullptr;
  Ref<Node> root = co_await QUELT::GlbTools::GlbScenes::InstantiateAsync(model, parent);
  if (!root) co_return nullptr;
  root->name = "Avatar";
  root->Add<QueltAvatarHandle>([&](QueltAvatarHandle& handle) {
    handle.url = link;
    handle.model = model;
  });
  std::vector<Ref<Mesh>> meshes;
  for (const SkinnedRenderer* skin : root->AllBelow<SkinnedRenderer>()) meshes.emplace_back(skin->mesh().Get());
  QUELT::GlbTools::QueltMeshLods::Generate(std::move(meshes)).Forget();  // people far away need less detail
  // A model without a human body is shown all the same; it only can't be animated.
  if (!QueltHumanoid::Build(*root)) Warn(link + " is not a humanoid avatar this project can animate.");
  root->SetActive(true);
  co_return root;
}

// Parsing runs on a worker. A file that can't be read, or in which no node has a mesh, is replaced
// by a tree of one nameless joint, in which no bone can be recognised.
Task<bool> QueltAvatarLoader::IsPerson(std::string file) {
  const QueltSkeletons::Tree tree = co_await Workers::Run([file = std::move(file)] {
    ModelData model;
    const bool read = ModelData::Read({reinterpret_cast<const uint8_t*>(file.data()), file.size()}, model).empty();
    const bool seen = std::ranges::any_of(model.nodes, [](const ModelData::Node& node) { return node.mesh >= 0; });
    return read && seen ? QueltSkeletons::TreeOf(model) : QueltSkeletons::Tree{{{}}, {-1}};
  });
  co_return bool(Humanoid::Build(tree.joints, QueltHumanoid::Bones(tree.Names()), "The file"));
}

// The path comes from the exact text of the link, so ReadBytes finds the file only under the same
// spelling.
void QueltAvatarLoader::Keep(const std::string& link, std::string_view file) {
  if (IsGlb(file)) Store(CachePath(link), file);
}

Task<Own<Model>> QueltAvatarLoader::Acquire(std::string link) {
  // Asked before ReadBytes, which stores a download at this same path and would make every file
  // look like an old copy.
  bool kept = Files::Exists(CachePath(link));
  std::string bytes = co_await ReadBytes(link);
  if (bytes.empty()) co_return nullptr;
  Own<Model> model = Model::Load(std::vector<uint8_t>(bytes.begin(), bytes.end()),
                                 {.clips = false, .pictures = MemoryOptimizer::ModelPictures()});
  co_await model->task();
  if (!model->problem.empty()) {
    Warn("The file at " + link + " could not be parsed: " + model->problem);
    // Without this, the next turn would read the same broken copy again. Once it is gone, kept is
    // false there, and a second failure ends with null.
    Files::Remove(CachePath(link));
    if (!kept) co_return nullptr;
    co_return co_await Acquire(link);  // only the copy on this device may be damaged
  }
  Import& import = imports.Get()[link];
  import.model = Ref<Model>(model.Get());
  // Owned by the entry itself, so the fallback stays in memory even while nobody wears it.
  if (link == QueltAvatarDefaults::AvatarUrl) import.kept = model;
  co_return model;
}

// The hash makes a file name of fixed length from a link of whatever length and characters.
std::string QueltAvatarLoader::CachePath(std::string_view link) {
  return Files::Data() + "/QueltAvatars/" + Text::Hex(Hash::Sha1(link)) + ".glb";
}

Task<std::string> QueltAvatarLoader::ReadBytes(std::string link) {
  if (IsOwn(link)) {
    // "quelt:visitor" has 13 characters, so "quelt:visitor/7" is read from position 14 and gives
    // 7. The plain link ends before that; the minimum keeps the start inside it, and the empty
    // rest gives 0, the template.
    int number = std::atoi(link.substr(std::min(link.size(), QueltAvatarDefaults::AvatarUrl.size() + 1)).c_str());
    co_return co_await Workers::Run([number] {
      // The build has made those whom one meets often: that takes a third of a second for each.
      const std::string name = number > 0 ? "visitor-" + std::to_string(number) : "template";
      if (std::optional<std::string> made = Files::Read(Assets::Made("samples/" + name + ".glb")); made && IsGlb(*made))
        return std::move(*made);
      std::vector<uint8_t> file =
          PersonModel(number > 0 ? PersonLook::Number(static_cast<uint32_t>(number)) : PersonLook{}).Glb();
      return std::string(file.begin(), file.end());
    });
  }
  std::string path = CachePath(link);
  if (std::optional<std::string> kept = Files::Read(path)) {
    if (IsGlb(*kept)) {
      std::error_code ignored;  // its time says when it was last used
      // Store removes the files with the oldest times first, so a copy in use must look new.
      std::filesystem::last_write_time(path, std::filesystem::file_time_type::clock::now(), ignored);
      co_return std::move(*kept);
    }
    Warn("The copy of " + link + " on this device is not an avatar; downloading it again.");
    Files::Remove(path);
  }
  // Each program says itself what its person wears, and all others ask there: not for what is in the network here.
  const std::string& studio = *QueltAvatarAccount::NirkFiles;
  // The slash makes sure that the whole studio address matches, and not just the beginning of a
  // longer one.
  const std::string& own = !studio.empty() && link.starts_with(studio + "/") ? studio : Online::Backend().address;
  Reading<std::string> file = co_await PublicFile::Get(
      Online::Way(), {.url = link, .own = own, .most = LargestFile, .seconds = TimeoutSeconds});
  if (!file) {
    Warn("Could not load " + link + ": " + file.why);
    co_return "";
  }
  // Other bytes are still returned, for the parser to refuse, but they don't get into the cache.
  if (IsGlb(*file)) Store(path, *file);
  co_return std::move(*file);
}

void QueltAvatarLoader::Store(const std::string& path, std::string_view bytes) {
  if (!Files::Write(path, bytes)) return;
  using Entry = std::pair<std::filesystem::file_time_type, std::filesystem::path>;
  std::vector<Entry> files;
  std::error_code ignored;
  for (const auto& entry : std::filesystem::directory_iterator(std::filesystem::path(path).parent_path(), ignored)) {
    if (entry.path().extension() == ".glb") files.emplace_back(entry.last_write_time(ignored), entry.path());
  }
  std::ranges::sort(files);
  // Oldest first, until DiskCacheFiles are left: of 26 files, those at 0 and 1 go and 24 stay.
  for (size_t i = 0; i + DiskCacheFiles < files.size(); ++i) std::filesystem::remove(files[i].second, ignored);
}
