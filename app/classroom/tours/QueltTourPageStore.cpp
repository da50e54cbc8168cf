/*
 * Keeps script pages in memory and stands in for the backend's page store while it is installed.
 * Pages are found by their id alone; the scene id that comes with a call plays no part. Installing
 * makes a new, empty store and sets the repository's scene id, and giving back undoes both.
 */
#include "app/classroom/tours/QueltTourPageStore.h"

#include "app/backend/session/QueltTutorialSession.h"
#include "app/blocks/pages/ProjectRepository.h"
#include "engine/scene/Waits.h"

namespace Quelt::Tutorial {

namespace {
PerRun<bool> installed{false};
}

void QueltTourPageStore::Install() {
  IPageStore::Use(std::make_shared<QueltTourPageStore>());
  ProjectRepository::Instance().SetSceneId(std::to_string(QueltTutorialSession::SceneId));
  installed = true;
}

void QueltTourPageStore::GiveBack() {
  // Only the first call after Install does something, so it may be called again, or without any
  // store installed.
  if (!std::exchange(installed.Get(), false)) return;
  IPageStore::Use(nullptr);
  ProjectRepository::Instance().SetSceneId("");
}

// Answers come in a later frame, as the backend's do.
Task<Reading<UnifiedPageDocument>> QueltTourPageStore::Load(std::string sceneId, std::string pageId) {
  const auto page = pages_.find(pageId);
  // The answer is copied before the wait, so a page that is saved or deleted meanwhile doesn't
  // change it.
  auto answer = page == pages_.end() ? Reading<UnifiedPageDocument>::Failed("404 not found")
                                     : Reading<UnifiedPageDocument>(page->second);
  co_await NextFrame();
  co_return answer;
}

Task<Reading<UnifiedPageDocument>> QueltTourPageStore::Save(std::string sceneId, UnifiedPageDocument page) {
  // All pages share one count: saving A, B and A again gives 1, 2 and 3. The caller gets the page
  // back with its new version and time.
  page.Version = ++version_;
  page.UpdatedAt = UnifiedPageDocument::Now();
  pages_[page.PageId] = page;
  co_await NextFrame();
  co_return std::move(page);
}

Task<Reading<std::vector<PageMetadata>>> QueltTourPageStore::List(std::string sceneId) {
  std::vector<PageMetadata> list;
  for (const auto& [id, page] : pages_) list.push_back({id, page.PageName, page.UpdatedAt, page.Version, page});
  co_await NextFrame();
  co_return std::move(list);
}

Task<Reading<bool>> QueltTourPageStore::Delete(std::string sceneId, std::string pageId) {
  // A page that isn't there counts as deleted, too.
  pages_.erase(pageId);
  co_await NextFrame();
  co_return true;
}

}  // namespace Quelt::Tutorial
