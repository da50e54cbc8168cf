#pragma once
#include "app/blocks/language/PageDocument.h"
#include "base/Only.h"
#include "base/Task.h"
#include "engine/scene/Component.h"

// Saves pages a while after their last edit, and before somebody leaves. A version that somebody else saved meanwhile
// is never overwritten unasked. What can't be saved stays here, and is tried again.
class AutoSaveManager final : public Component {
 public:
  static constexpr double DebounceSeconds = 10, StuckSaveTimeoutSeconds = 60;
  static constexpr double LongestSeconds = 30;  // who works on and on isn't kept waiting
  static inline Only<AutoSaveManager> Instance;

  void MarkDirty(const std::string& pageId);      // somebody here has edited it
  void SaveForOthers(const std::string& pageId);  // what somebody edited who is gone; nobody is asked about it
  bool IsDirty(const std::string& pageId) const;
  bool IsSaving(const std::string& pageId) const;
  bool IsReadOnlySession() const { return readOnly_; }  // the person may not save here
  void TryAgain() { readOnly_ = false; }                // they may do so by now, or else hear again that they may not
  void FlushPage(const std::string& pageId);            // now, also one that was given up
  void FlushAll();
  void SaveBeforeEnd();  // the world closes: nobody can be asked any more
  void AskBeforeOverwriting(const std::string& pageId);
  void DropEdits(const std::string& pageId);  // they don't count: the room has another state of the page
  void ForgetPage(const std::string& pageId);
  Task<> DeletePage(std::string pageId);  // from the backend
  Event<const std::string&, int64_t> OnPageSaved;
  Event<const std::string&, const std::string&> OnPageSaveFailed;

  static bool SavingBeforeLeaving();  // begins to, if anything is left to save
  static size_t CountUnsaved();       // pages that couldn't be saved
  static Task<bool> SaveAll();        // tries those again
  static void LetGo();                // the person doesn't want to save them

  void OnCreate() override;
  void OnFrame() override;

 private:
  struct Page {
    std::optional<double> edited;  // while it isn't saved
    int64_t edit = 0;              // the last one's number: several may fall into one frame
    double sent = 0, since = 0;    // the second: the first edit that wasn't sent; 0: none
    bool saving = false, parked = false, failed = false, adopted = false, ask = false, asking = false, deleted = false,
         forOthers = false;
    bool letGo = false;
    bool again = false;   // somebody wants it saved with what was edited while a save was under way
    bool beside = false;  // somebody else's version stays, so ours becomes a page of its own before one leaves
  };
  enum class How { Normally, OverOthers };
  Task<> Save(std::string pageId, int64_t over, How how);
  void Saved(const std::string& pageId, int64_t last, const UnifiedPageDocument& page, How how);
  void Failed(const std::string& pageId, const std::string& why, How how);
  Task<> Settle(std::string pageId, std::string why, How how);
  bool StillAsks(const std::string& pageId);
  Task<> KeepOurs(std::string pageId);
  void MarkSessionReadOnly(const std::string& why);

  std::map<std::string, Page> pages_;
  std::string asked_;  // the page about which the popup asks now
  int64_t edits_ = 0;
  bool readOnly_ = false, ending_ = false;
};
