#pragma once
#include <limits>

#include "app/blocks/language/PageDocument.h"
#include "base/Action.h"
#include "base/Only.h"
#include "base/Task.h"
#include "engine/scene/Component.h"

struct PageData;

// Which copies of its pages a device has, for those who compare.
struct PageVersion {
  std::string PageId, PageName;
  int64_t Version = 0, Seq = 0;
  FIELDS(Named("id", PageId), Named("name", PageName), Named("version", Version), Named("seq", Seq))
};
struct VersionManifest {
  std::vector<PageVersion> Pages;
  bool Ready = false;  // the list is complete
  FIELDS(Named("pages", Pages), Named("ready", Ready))
};

// Brings the pages of the open scene from the backend: all of them at first, asking until it answers, and later those
// that were saved elsewhere. What others do to a page meanwhile waits until it is here.
class PageStateLoader final : public Component {
 public:
  enum class PageLoadState : int32_t { Unknown, Loading, Fresh };
  static inline Only<PageStateLoader> Instance;

  bool HasFetchedPageListForCurrentScene() const { return listed_; }
  // Whether the scripts that begin with the room are still to come: people see it a moment before they do.
  static bool AwaitsFirstScripts();
  PageLoadState StateOf(const std::string& pageId) const;
  bool IsLoading(const std::string& pageId) const { return StateOf(pageId) == PageLoadState::Loading; }
  // Ends when we have this version or know that we can't; asks once, however many wait for it.
  Task<> Fetch(std::string pageId, int64_t version);
  // The page as the others have it now, or at least this version of it. What was done to ours and isn't saved goes.
  Task<> FetchLive(std::string pageId, int64_t version = 0);

  // Applies somebody else's edit to a page, or to all of them: at once, or in its turn when the page is here and the
  // room has told what we missed.
  void WhenHere(const std::string& pageId, Action<> edit);
  void HoldEdits();  // until ReleaseEdits, but no longer than the room may take to answer
  void ReleaseEdits();

  static VersionManifest BuildVersionManifest();
  void ProcessVersionManifest(const VersionManifest& theirs);

  void OnCreate() override { Instance = this; }
  void OnStart() override;
  void OnFrame() override;

 private:
  Routine FetchPageList();
  void Apply(std::vector<struct PageMetadata> list);
  Task<> FetchListed(std::string pageId);
  Task<bool> HasFetched(std::string pageId);
  Task<> Load(std::string pageId);
  Task<> LoadLive(std::string pageId);
  void Replay();

  struct Held {
    std::string pageId;
    Action<> edit;
  };
  bool listed_ = false;
  Ref<PageData> makeshift_;  // the first page, as long as nobody knows which ones are stored
  std::map<std::string, Task<>> loading_;
  std::vector<Held> held_;
  double holdUntil_ = 0, scriptsBy_ = std::numeric_limits<double>::max();
};
