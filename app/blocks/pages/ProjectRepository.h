#pragma once
#include "app/blocks/language/PageDocument.h"
#include "app/blocks/pages/EditDeltas.h"
#include "base/Event.h"
#include "base/PerRun.h"

// The pages of the open scene, as they were loaded and edited since, with the version that the backend has of each.
// Who reads one for long takes the shared document: an edit never changes what somebody else holds.
class ProjectRepository {
 public:
  using Page = std::shared_ptr<const UnifiedPageDocument>;
  static ProjectRepository& Instance();

  const std::string& SceneId() const { return sceneId_; }
  void SetSceneId(const std::string& id);  // another scene's pages go
  void Clear();
  bool IsHydrated() const { return hydrated_; }  // a page came since then

  Page TryGetPage(std::string_view pageId) const;  // none if unknown
  Page GetOrCreatePage(const std::string& pageId, const std::string& name = {});
  std::vector<std::string> PageIds() const;  // in the order in which they came
  void UpsertPage(UnifiedPageDocument page);
  bool RemovePage(const std::string& pageId);
  bool RenamePage(const std::string& pageId, const std::string& name);
  void SetAutoStart(const std::string& pageId, bool autoStart);
  int64_t GetVersion(std::string_view pageId) const;            // 0: the backend has none
  void SetVersion(const std::string& pageId, int64_t version);  // it only rises

  // Edits, from here or from others. False where what they name isn't there; then nothing changed.
  bool ApplyBlockCreate(const BlockCreatePayload& create);
  bool ApplyBlockMove(const BlockMovePayload& move);
  bool ApplyBlockDelete(const std::string& pageId, const std::string& guid);
  bool ApplyBlockLock(const std::string& pageId, const std::string& guid, bool locked);
  bool ApplyBlockComment(const std::string& pageId, const std::string& guid, const std::string& comment);
  bool ApplyParamChange(const std::string& pageId, const std::string& guid, const std::string& key,
                        const std::string& rawValue);
  bool ApplyVariableCrud(const VariableCrudPayload& edit);
  bool ApplyMessageCrud(const MessageCrudPayload& edit);  // in every page: messages belong to the program
  bool ApplyBatch(const BatchPayload& batch);             // of one page; false if some of it didn't fit
  // A name from one of the lists that blocks choose from is another now. Answers the pages that had it.
  std::vector<std::string> RenameChoice(std::string_view list, const std::string& from, const std::string& to);

  Event<const std::string&> OnPageUpserted, OnPageRemoved, OnPageRenamed;
  Event<const std::string&, int64_t> OnVersionChanged;

 private:
  struct Kept {
    std::string id;
    std::shared_ptr<UnifiedPageDocument> page;
  };
  Kept* Find(std::string_view pageId);
  UnifiedPageDocument* Edit(std::string_view pageId);  // a copy of its own, if somebody else holds it
  template <class F>
  bool EditBlock(const std::string& pageId, const std::string& guid, F change);
  std::vector<Kept> pages_;
  std::map<std::string, int64_t, std::less<>> versions_;
  std::string sceneId_;
  bool hydrated_ = false;
};

// The page that is open in the editor, or none.
class PageOpenRegistry {
 public:
  static const std::string& OpenPageId();
  static bool IsOpen(std::string_view pageId) { return !pageId.empty() && pageId == OpenPageId(); }
  static void SetOpen(const std::string& pageId);
  static inline PerRun<Event<const std::string&, const std::string&>> OnOpenPageChanged;  // old and new
};

// Numbers the live edits of each page, and tells which of those that arrive are in it already.
class PageSeqTracker {
 public:
  static PageSeqTracker& Instance();
  int32_t NextOutbound(const std::string& pageId);
  int32_t PeekOutbound(std::string_view pageId) const;
  bool TryAccept(const std::string& pageId, int32_t seq);
  int32_t LastApplied(std::string_view pageId) const;
  void OverrideFromSnapshot(const std::string& pageId, int32_t seq);
  void Reset(const std::string& pageId) { pages_.erase(pageId); }
  void ResetAll() { pages_.clear(); }

 private:
  struct Numbers {
    int32_t outbound = 0, applied = 0;
  };
  std::map<std::string, Numbers, std::less<>> pages_;
};
