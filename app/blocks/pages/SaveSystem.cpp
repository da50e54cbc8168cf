/*
 * Turns the pages of the open scene into JSON text and puts them back from such text. Writing
 * collects the documents that the PageManager gives out, the scene's reserved page included.
 * Reading parses the whole text before it touches the scene, so text that fails to parse changes
 * nothing. Both ways of replacing all pages go through Replace, whose flag decides whether the new
 * pages and the deletions also go to the others in the room.
 */
#include "app/blocks/pages/SaveSystem.h"

#include "app/blocks/language/MessagesManager.h"
#include "app/blocks/pages/AutoSaveManager.h"
#include "app/blocks/pages/PageManager.h"
#include "app/blocks/pages/WorkspaceEditSync.h"

namespace {

template <class T>
std::string AsText(const T& document, bool pretty) {
  std::string compact = Record::Write(document);
  return pretty ? ReadJson(compact)->dump(2) : compact;
}

}  // namespace

std::string SaveSystem::SerializeProject(bool pretty) {
  UnifiedProjectDocument project;
  project.SavedAt = UnifiedPageDocument::Now();
  if (PageManager* manager = PageManager::Instance.Get()) {
    for (const Own<PageData>& page : manager->Pages()) project.Pages.push_back(*manager->Document(page->Id));
    project.Pages.push_back(*manager->Document(std::string(ReservedPageIds::SceneScope)));
  }
  return AsText(project, pretty);
}

std::string SaveSystem::SerializeCurrentPage(bool pretty) {
  PageManager* manager = PageManager::Instance.Get();
  // Without an open page the result is the text of an empty document, not an empty string.
  bool open = manager && manager->CurrentPage;
  return AsText(open ? *manager->Document(manager->CurrentPage->Id) : UnifiedPageDocument(), pretty);
}

Reading<bool> SaveSystem::DeserializeProject(std::string_view text) { return Replace(text, false); }

Reading<bool> SaveSystem::ReplaceForAll(std::string_view text) { return Replace(text, true); }

Reading<bool> SaveSystem::Replace(std::string_view text, bool forAll) {
  auto project = Record::Read<UnifiedProjectDocument>(text);
  if (!project) return Reading<bool>::Failed(project.why);
  const auto isReserved = [](const UnifiedPageDocument& page) { return ReservedPageIds::IsReserved(page.PageId); };
  // all_of is also true for an empty list, so a text without pages fails here too. Otherwise the
  // loop at the end would delete the pages of everybody.
  if (forAll && std::ranges::all_of(project->Pages, isReserved)) return Reading<bool>::Failed("it has no pages");
  PageManager* manager = PageManager::Instance.Get();
  if (!manager) return Reading<bool>::Failed("no scene is open");
  MessagesManager::Instance().Clear();
  if (std::ranges::none_of(project->Pages, isReserved)) SceneVariablesManager::Instance().Clear();
  std::vector<std::string> kept;
  for (UnifiedPageDocument& page : project->Pages) {
    // The id is copied before the page is moved away. The reference holds for this round, as the
    // list grows again only in the next.
    const std::string& id = kept.emplace_back(page.PageId);
    // What is counted in this scene goes on, wherever the text comes from.
    page.Version = ProjectRepository::Instance().GetVersion(id);
    page.Seq = PageSeqTracker::Instance().PeekOutbound(id);
    manager->Take(std::move(page));
    if (!forAll) continue;
    PageSeqTracker::Instance().NextOutbound(id);
    WorkspaceEditSync::Instance->BroadcastPage(id);
    AutoSaveManager::Instance->MarkDirty(id);
  }
  // Goes through a copy of the list, since deleting pages changes the manager's own.
  for (const Own<PageData>& page : std::vector(manager->Pages())) {
    if (std::ranges::find(kept, page->Id) != kept.end()) continue;
    forAll ? manager->DeletePage(*page) : manager->DeletePageWithoutBroadcast(*page);
  }
  return true;
}

Reading<bool> SaveSystem::DeserializePageIntoCurrent(std::string_view text) {
  auto page = UnifiedPageDocument::Read(text);
  if (!page) return Reading<bool>::Failed(page.why);
  if (!PageManager::Instance) return Reading<bool>::Failed("no scene is open");
  PageManager::Instance->Take(std::move(*page));
  return true;
}
