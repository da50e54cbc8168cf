#pragma once
#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/pages/PageStore.h"
#include "app/blocks/pages/ProjectRepository.h"
#include "base/Only.h"
#include "engine/scene/Component.h"
#include "rooms/Cause.h"

class RoomPlayer;

// One page of the open scene's program. What stands on it is its document in the ProjectRepository.
struct PageData final : Object {
  std::string Id, Name, GroupName;
  bool AutoStart = true;
  Own<ExecutableContext> Context;
  Own<::VariablesManager> VariablesManager;
  bool IsExecuting = false;
};

// The pages of the open scene: fetches them when the world is ready, starts those that start by themselves, and runs
// and stops them. A page runs on every device of the room; which of its scripts run where is said by ScriptAuthority.
class PageManager final : public Component {
 public:
  static inline Only<PageManager> Instance;  // none outside a world

  const std::vector<Own<PageData>>& Pages() const { return pages_; }
  Own<PageData> CurrentPage;  // the one that the editor shows
  PageData* GetPage(std::string_view id) const;
  PageData* GetPageByName(std::string_view name) const;  // in any case
  PageData& CreatePageWithoutBroadcast(std::string name, std::string id = {});
  std::string ResolveUniqueName(const std::string& name, const PageData* exclude = nullptr) const;
  Event<PageData&> OnPageCreated, OnPageExecutionChanged;
  Event<> OnPagesListed;  // all that the backend has are here

  // On every device of the room. Checked, a page whose loops never wait isn't started, and the person hears why.
  void ExecutePage(PageData& page, bool validate = false);
  void StopPage(PageData& page);
  void ExecuteAll() { Run(StartAll()); }
  void StopAll();

  // On this device. Joining: it runs in the room already.
  void ExecutePageWithoutBroadcast(PageData& page, bool joiningRun = false);
  void StopPageWithoutBroadcast(PageData& page);

  void Take(UnifiedPageDocument page);  // as it was fetched, for its next start

  void OnCreate() override;
  void OnStart() override;
  void OnDestroy() override;

 private:
  Routine FetchPages();
  void Apply(std::vector<PageMetadata> list);
  Routine StartAll();
  Routine ResetVariables(Own<PageData> page);
  // Who runs the room's scripts may change at any time.
  void SettleScripts();
  void OnMaster(RoomPlayer*) { SettleScripts(); }
  void OnJoined();
  void OnDropped(Cause);

  std::vector<Own<PageData>> pages_;
  bool foundRunning_ = false;  // others were in the room before us
};
