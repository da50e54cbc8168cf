#pragma once
#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/pages/PageStore.h"
#include "app/blocks/pages/ProjectRepository.h"
#include "base/Only.h"
#include "engine/scene/Component.h"

// One page of the open scene's program. What stands on it is its document in the ProjectRepository.
struct PageData final : Object {
  std::string Id, Name, GroupName;
  bool AutoStart = true;
  Own<ExecutableContext> Context;
  Own<::VariablesManager> VariablesManager;
  bool IsExecuting = false;
};

// The pages of the open scene: names, makes and deletes them, runs and stops them. All of that happens on every device
// of the room, unless it says "WithoutBroadcast"; which of a page's scripts run where is said by ScriptAuthority.
class PageManager final : public Component {
 public:
  static inline Only<PageManager> Instance;               // none outside a world
  static constexpr std::string_view PagesList = "pages";  // the list from which blocks choose one

  const std::vector<Own<PageData>>& Pages() const { return pages_; }
  PageData* GetPage(std::string_view id) const;
  PageData* GetPageByName(std::string_view name) const;  // in any case
  std::string ResolveUniqueName(const std::string& name, const PageData* exclude = nullptr) const;
  Event<PageData&> OnPageCreated, OnPageRenamed, OnPageDeleted, OnPageExecutionChanged;
  Event<> OnPagesListed;  // all that the backend has are here

  Own<PageData> CurrentPage;  // the one that the editor shows; there is one as soon as there are pages
  void SwitchToPage(PageData& page);
  Event<> OnPageLeaving, OnPageSwitched;  // the first while the old one is still open

  PageData& CreatePage(std::string name = {});
  void RenamePage(PageData& page, const std::string& name);
  void SetAutoStart(PageData& page, bool on);
  void DeletePage(PageData& page);  // never the last one
  void MakeFirstPage();             // of a new scene: the same on every device
  PageData& CreatePageWithoutBroadcast(std::string name, std::string id = {});
  void RenamePageWithoutBroadcast(PageData& page, const std::string& name);
  void DeletePageWithoutBroadcast(PageData& page);
  void Apply(const PageCrudPayload& edit, int32_t by);               // as somebody else did it
  Event<const UnifiedPageDocument&, int32_t> OnPageDeletedByOthers;  // by whom; it is the open one until then

  // Checked, a page whose loops never wait isn't started, and the person hears why. Unsaved edits are saved first, so
  // that all others can have them.
  void ExecutePage(PageData& page, bool validate = false);
  void StopPage(PageData& page);
  void ExecuteCurrentPage();
  void StopCurrentPage();
  void ExecuteAll() { Run(StartAll()); }
  void StopAll();
  void ExecutePageWithoutBroadcast(PageData& page, bool joiningRun = false);  // joining: it runs in the room already
  void StopPageWithoutBroadcast(PageData& page);

  void Take(UnifiedPageDocument page);  // a copy from elsewhere, for its next start
  // The page as it is now, to save or send. Whoever edits it in another form is asked for it first.
  std::optional<UnifiedPageDocument> Document(const std::string& pageId);
  static inline PerRun<Event<const std::string&>> Wanted;

  void OnCreate() override;
  void OnDestroy() override;

 private:
  void Rename(PageData& page, const std::string& name, bool tells);
  Routine StartAll();
  Routine SaveAndStart(Own<PageData> page);
  void Launch(PageData& page);
  Routine ResetVariables(Own<PageData> page);

  std::vector<Own<PageData>> pages_;
};
