/*
 * Brings saved pages and library documents into the running room, and starts or stops pages there.
 * Replace takes over a whole page, tells the others and starts it again if it was running; it
 * refuses while someone is writing that page. Pages are found by id or by name through the page
 * manager, afresh after each wait. An empty string means success, any other text is the reason for
 * the agent.
 */
#include "app/links/agents/AgentPages.h"

#include "app/activity/characters/QueltCharacters.h"
#include "app/activity/documents/QueltDocs.h"
#include "app/activity/items/QueltItems.h"
#include "app/activity/lines/DialogueLibrary.h"
#include "app/activity/motions/QueltAnimations.h"
#include "app/activity/quizzes/QuizLibrary.h"
#include "app/blocks/pages/AutoSaveManager.h"
#include "app/blocks/pages/ForeverWaitValidator.h"
#include "app/blocks/pages/PageLockManager.h"
#include "app/blocks/pages/PageManager.h"
#include "app/blocks/pages/PhotonCobblenewSync.h"
#include "app/blocks/pages/WorkspaceEditSync.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "engine/scene/Waits.h"

using namespace Quelt::Creator;

namespace Quelt::Mcp {

namespace {

constexpr const char* NotHere = "That page is not in this room.";

PageManager* Manager() { return PageManager::Instance.Get(); }

// Whether somebody else writes the page, or this device has unsaved changes of it.
bool IsBeingWritten(const std::string& id) {
  // A manager that isn't there counts as nobody writing, so a room without one doesn't block
  // changes.
  const AutoSaveManager* saves = AutoSaveManager::Instance.Get();
  return (PageLockManager::Instance && PageLockManager::Instance->IsLockedByOther(id)) ||
         (saves && (saves->IsDirty(id) || saves->IsSaving(id)));
}

}  // namespace

PageData* AgentPages::Find(const std::string& idOrName) {
  if (!Manager()) return nullptr;
  // An id and a name are treated alike, and the first page that fits either one is taken.
  auto isIt = [&](const Own<PageData>& page) { return page->Id == idOrName || page->Name == idOrName; };
  const auto found = std::ranges::find_if(Manager()->Pages(), isIt);
  return found == Manager()->Pages().end() ? nullptr : found->Get();
}

std::vector<std::string> AgentPages::Running() { return PageExecutionRegistry::RunningIds(); }

Task<std::string> AgentPages::Replace(Json change) {
  const std::string id = TextOf(change, "pageId");
  if (!PhotonCobblenewSync::Instance || !Manager()) co_return "The Flow system is not in this room.";
  Reading<UnifiedPageDocument> document = UnifiedPageDocument::FromTree(PartOf(change, "doc"));
  if (FlagOf(change, "fetch")) {  // it was too long for a message
    document = co_await IPageStore::Current().Load(ProjectRepository::Instance().SceneId(), id);
    // The room may have closed during the load, so what was checked before it is checked again.
    if (!PhotonCobblenewSync::Instance || !Manager()) co_return "The Flow system is not in this room.";
  }
  // A document that belongs to another page is refused, or it would overwrite that one under the
  // wrong id.
  if (!document || document->PageId != id) co_return "The page could not be read.";
  // Asked after the load, since somebody may have begun to edit in the meantime.
  if (IsBeingWritten(id)) co_return "Someone is editing that page: it shows the change when the room next opens.";

  const PageData* page = Find(id);
  // A running page starts again unless "restart" is false. One that stands still starts only if
  // "run" is set.
  const bool again = page && FlagOf(change, "restart", true) && PageExecutionRegistry::IsRunning(page->Id);
  // It has to stop before the new content is taken over, and that has to come before the
  // broadcast.
  if (again) Manager()->StopPage(*Manager()->GetPage(page->Id));
  Manager()->Take(*document);
  WorkspaceEditSync::Instance->BroadcastPage(id);
  if (!again && !FlagOf(change, "run")) co_return "";
  co_await RealSeconds(0.5f);  // until everybody has stopped it, and has the new one
  co_return Start(id);
}

std::string AgentPages::Remove(const std::string& id) {
  if (PageData* page = Find(id)) Manager()->DeletePage(*page);
  // The manager may decline to delete, so success is judged by whether the page can still be
  // found.
  if (!Find(id)) return "";
  return "The room kept the page: someone is editing it, or it is the room's only page. It is deleted from the scene, "
         "so it is gone when the room next opens, unless it is saved again there.";
}

std::string AgentPages::Start(const std::string& id) {
  PageData* page = Find(id);
  if (!page) return NotHere;
  Manager()->ExecutePage(*page, true);
  const ProjectRepository::Page document = ProjectRepository::Instance().TryGetPage(page->Id);
  // The check comes after the start and only explains it: the start itself returns no reason.
  const bool refused = document && !ForeverWaitValidator::Validate(*document).empty();
  return refused ? "The page was not started: a loop that runs forever has no wait in it." : "";
}

std::string AgentPages::Stop(const std::string& id) {
  PageData* page = Find(id);
  if (!page) return NotHere;
  Manager()->StopPage(*page);
  return "";
}

void AgentPages::Library(const std::string& kind, const std::string& id) {
  // Sends the store's notice with the id, then loads this user's own documents again without
  // waiting for them.
  auto reload = [&](auto& store) {
    QueltCreatorNet::Notice(store.ChangedNotice(), id);
    store.LoadMine(true).Forget();
  };
  if (kind == "quizzes") return reload(QuizLibrary::Library());
  if (kind == "dialogues") return reload(DialogueLibrary::Library());
  if (kind == "characters") return reload(QueltCharacters::Library());
  if (kind == "items") return reload(QueltItems::Library());
  if (kind == "documents") return reload(QueltDocs::Library());
  if (kind == "animations") return reload(QueltAnimations::Library());
  // Kinds without a store here still send a notice, named after the kind: "rooms" gives
  // "rooms.changed".
  QueltCreatorNet::Notice(kind + ".changed", id);
}

}  // namespace Quelt::Mcp
