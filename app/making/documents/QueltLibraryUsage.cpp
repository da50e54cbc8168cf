/*
 * Collects the library documents that the open scene uses and tells the backend about them after a
 * save. Sources are registered by name, and SceneUses merges what they return into one sorted
 * list. ReportScene starts Report in the background, which waits for the sources that have to read
 * first and then sends the list, unless the backend has already accepted the same one. The
 * sources, the report count and the last accepted list are shared in the per-run state.
 */
#include "app/making/documents/QueltLibraryUsage.h"

#include <set>

#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/TPSaver.h"
#include "app/making/saving/SceneSaver.h"
#include "base/Log.h"
#include "base/Text.h"

namespace Quelt::Creator {

namespace {

constexpr std::string_view FromLibrary = "lib:";

struct Registered {
  std::string name;
  QueltLibraryUsage::Source source;
  QueltLibraryUsage::Ready ready;
};
struct UsageState {
  std::vector<Registered> sources;
  std::string lastSent;  // what the backend has accepted
  int reports = 0;
};
PerRun<UsageState> usage;

Task<> Report(int scene) {
  const int report = ++usage->reports;
  // A copy, since a source may be registered while this waits, which would change the vector under
  // the loop.
  const std::vector<Registered> sources = usage->sources;
  for (const Registered& source : sources) {
    if (!source.ready || co_await source.ready(scene)) continue;
    Log::Warning("[QueltLibraryUsage] What scene " + std::to_string(scene) + " uses is not known: " + source.name);
    co_return;
  }
  // Meanwhile they may have gone elsewhere, or saved once more.
  if (TPSaver::SceneId() != scene || report != usage->reports) co_return;
  const QueltLibraryUsage::Uses uses = QueltLibraryUsage::SceneUses();
  // The scene is part of the key, so "12|quizzes:q1" and "13|quizzes:q1" count as different. It is
  // kept only once accepted, so a failed report is sent again next time.
  const std::string key = std::to_string(scene) + "|" + Text::Join(uses, ",");
  if (key == usage->lastSent) co_return;
  const QueltCreatorApi::Reply reply =
      co_await QueltCreatorApi::Insist("Library/sceneUsage/" + std::to_string(scene), WriteJson({{"uses", uses}}));
  if (reply.ok)
    usage->lastSent = key;
  else
    Log::Warning("[QueltLibraryUsage] The scene's library use was not recorded: " + reply.reason);
}

}  // namespace

std::string QueltLibraryUsage::Item(std::string_view kind, std::string_view id, std::string_view version) {
  if (kind.empty() || id.empty()) return {};
  std::string item = std::string(kind) + ":" + std::string(id);
  if (version.empty() || version == "latest") return item;
  // "v3" and "3" both end as "@3". The min is for a version of nothing but "v", where the search
  // gives npos.
  version.remove_prefix(std::min(version.find_first_not_of('v'), version.size()));
  return item + "@" + std::string(version);
}

QueltLibraryUsage::Uses QueltLibraryUsage::Animations(const std::vector<std::string>& motions) {
  Uses uses;
  for (std::string_view motion : motions) {
    if (!motion.starts_with(FromLibrary)) continue;
    motion.remove_prefix(FromLibrary.size());
    const size_t at = motion.find('@');
    const bool pinned = at != std::string_view::npos && at > 0;
    // "lib:wave@v2" becomes "animations:wave@2", and "lib:wave" becomes "animations:wave".
    std::string use =
        Item("animations", motion.substr(0, pinned ? at : motion.size()), pinned ? motion.substr(at + 1) : "");
    if (!use.empty()) uses.push_back(std::move(use));
  }
  return uses;
}

void QueltLibraryUsage::RegisterScene(std::string name, Source source, Ready ready) {
  // Registering a name again replaces its source instead of adding a second one.
  std::erase_if(usage->sources, [&](const Registered& known) { return known.name == name; });
  usage->sources.push_back({std::move(name), std::move(source), std::move(ready)});
}

QueltLibraryUsage::Uses QueltLibraryUsage::SceneUses() {
  std::set<std::string> all;
  for (const Registered& known : usage->sources) {
    // A source that throws is logged and passed over, so the others still count.
    try {
      for (std::string& use : known.source()) {
        if (!use.empty()) all.insert(std::move(use));
      }
    } catch (...) {
      LogEscaped(("[QueltLibraryUsage] " + known.name).c_str(), std::current_exception());
    }
  }
  return {all.begin(), all.end()};
}

void QueltLibraryUsage::ReportScene() {
  if (const int scene = TPSaver::SceneId(); scene > 0) Report(scene).Forget();
}

void QueltLibraryUsage::Boot() { SceneSaver::SceneSaved->Listen(Action<>(&QueltLibraryUsage::ReportScene)); }

}  // namespace Quelt::Creator
