#pragma once
#include <unordered_map>
#include <unordered_set>

#include "app/network/poses/EditPose.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "base/Event.h"
#include "base/Holders.h"
#include "base/Only.h"
#include "base/Task.h"
#include "engine/scene/Component.h"

class RuntimeMadeObject;
struct TP;

// What of the open space isn't saved yet: what was added, changed and removed since its document was read. It can be
// taken back, which can be undone.
class QueltSceneChanges final : public Component {
 public:
  enum class Kind { Added, Changed, Removed };
  struct Entry {
    QueltSceneChanges::Kind Kind = Kind::Added;
    std::string Id, Name;
    Ref<RuntimeMadeObject> Made;                // none when it was removed
    std::shared_ptr<const IQueltRecord> Saved;  // none when it was added
    int32_t What = 0;                           // QueltObjectRecord::Changes
    std::vector<std::string> Keys;              // the groups of its settings that changed
  };
  static constexpr double LookSeconds = 0.5;

  static QueltSceneChanges& Ensure();
  static inline PerRun<Event<>> Changed;          // the list
  static inline PerRun<Event<>> BaselineChanged;  // the space was read again

  const std::vector<Entry>& Entries() const { return entries_; }
  size_t Count() const { return entries_.size(); }
  size_t CountNow();  // with what was changed since the last look
  std::shared_ptr<const IQueltRecord> SavedOf(const std::string& id) const;
  // As it is saved, where it once stood like that in this room and doesn't any longer.
  std::shared_ptr<IQueltRecord> BeforeItChanged(const RuntimeMadeObject& element) const;
  void Refresh();  // measures everything anew in the next frame
  Task<> Known();  // the list tells what differs from the space as it was read last
  static Task<> Revert(std::vector<Entry> entries);
  // To what others have saved. That is no change of ours, and none to undo.
  static Task<> TakeOver(std::vector<Entry> entries);

  // The list stays as it is as long as the holder lives: changes that others have saved are still being brought in.
  void Pause(const Object* holder) { pausing_->Add(holder); }

  static bool BelongsToScene(const RuntimeMadeObject& element);  // and is saved with it
  static std::string NameOf(const RuntimeMadeObject* element, const IQueltRecord& record);
  static std::string Tidy(std::string_view name);

  void OnCreate() override;
  void OnFrame() override;

 private:
  struct Track {
    Quelt::Editing::EditPose pose;  // when it was measured
    std::optional<Entry> entry;     // none while it is as it was saved
    bool stale = true;
  };
  void Measure(RuntimeMadeObject& element, Track& track);
  void Touch(RuntimeMadeObject& element) { touched_.insert(&element); }
  void TakeBaseline();
  static Task<> Bring(std::vector<Entry> entries, bool ours);
  void FindMembers();
  void Look();
  void Measure();
  void Forget();
  size_t Signature() const;

  static inline Only<QueltSceneChanges> instance_;
  std::unordered_map<std::string, std::shared_ptr<const IQueltRecord>> saved_;
  std::vector<std::pair<Ref<RuntimeMadeObject>, Track>> tracks_;
  std::unordered_set<const RuntimeMadeObject*> touched_;  // since the last look
  std::unordered_set<std::string> stoodAsSaved_;
  std::vector<Entry> entries_;
  std::shared_ptr<const TP> baselineOf_;
  Live<Holders> pausing_;
  bool surroundings_ = false;  // they were changed
  int contentSeen_ = -1;
  double nextLook_ = 0;
  bool dirty_ = true;
  size_t signature_ = 0;
};
