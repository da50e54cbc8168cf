/*
 * Works out how the open space differs from the document it was read from, and can bring entries
 * back to what was saved. OnFrame takes a new baseline when the document is another object, and
 * about every half second lets Look find the elements that need measuring. Measure captures those
 * alone, then rebuilds the whole list from the tracks, the removed ids and the surroundings.
 * Revert and TakeOver share Bring, which claims changed elements before it touches them and asks
 * for a full measure at the end.
 */
#include "app/making/saving/QueltSceneChanges.h"

#include "app/backend/access/ScenePermissionService.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/making/editing/QueltEditRecorder.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/editing/together/EditTogether.h"
#include "app/making/saving/ChangedSurroundings.h"
#include "app/making/saving/RoomBaseline.h"
#include "app/making/saving/SceneRecords.h"
#include "app/space/elements/QueltRemovedObjects.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "app/space/surroundings/QueltSceneLook.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

using Quelt::Editing::EditTogether, Quelt::Editing::EditTransformCommand;

QueltSceneChanges& QueltSceneChanges::Ensure() {
  return instance_ ? *instance_ : Scenes::Kept().Add("QueltSceneChanges").Add<QueltSceneChanges>();
}

void QueltSceneChanges::OnCreate() {
  instance_ = this;
  RuntimeMadeObject::Authored->Listen(this, &QueltSceneChanges::Touch);
}

void QueltSceneChanges::Refresh() {
  // All three are needed: stale tracks are captured again, zero ends the wait for the next look,
  // and dirty_ has the list rebuilt even if no pose differs.
  for (auto& [element, track] : tracks_) track.stale = true;
  nextLook_ = 0;
  dirty_ = true;
}

Task<> QueltSceneChanges::Known() {
  const SceneMaker* maker = SceneMaker::Instance.Get();
  // Waits until OnFrame has taken the newest document and nobody pauses the list. It also ends
  // when the maker is gone or replaced, which is compared before `maker` is read, as the pointer
  // may be stale after a frame.
  while (maker && SceneMaker::Instance == maker && (maker->myTP != baselineOf_ || pausing_->Any()))
    co_await NextFrame();
}

std::shared_ptr<const IQueltRecord> QueltSceneChanges::SavedOf(const std::string& id) const {
  auto found = saved_.find(id);
  return found == saved_.end() ? nullptr : found->second;
}

// ---- what there is

bool QueltSceneChanges::BelongsToScene(const RuntimeMadeObject& element) {
  // Surroundings are left out because they get an entry of their own, and an element without an id
  // can't be matched with a saved record.
  return element.objectData && !element.beingDeleted && !element.MadeByPlay() && !element.isSceneEnvironment &&
         !element.objectApiID.empty();
}

void QueltSceneChanges::OnFrame() {
  SceneMaker* maker = SceneMaker::Instance.Get();
  if (!maker || !maker->myTP || !ScenePermissionService::Instance().MayEditScene()) return Forget();
  // The pointers are compared, not the contents: another document object means another baseline,
  // even if it says the same.
  if (maker->myTP != baselineOf_) {
    baselineOf_ = maker->myTP;
    TakeBaseline();
    (*BaselineChanged)();
  }
  // A pause holds up the look but not the baseline above, so the list is compared with the newest
  // document once the pause ends.
  if (pausing_->Any() || Clock::RealTime() < nextLook_) return;
  nextLook_ = Clock::RealTime() + LookSeconds;
  Look();
}

size_t QueltSceneChanges::CountNow() {
  QueltSceneLook::Flush();
  // OnFrame then looks at once. While the list is paused it doesn't, and the count is that of the
  // last look.
  nextLook_ = 0;
  OnFrame();
  return Count();
}

void QueltSceneChanges::Forget() {
  // OnFrame calls this in each frame without an editable space; after the first time there is
  // nothing left to do.
  if (!baselineOf_) return;
  baselineOf_ = nullptr;
  const bool any = !entries_.empty();
  entries_.clear();
  tracks_.clear();
  saved_.clear();
  stoodAsSaved_.clear();
  surroundings_ = false;
  contentSeen_ = -1;
  // Zero is also what Signature gives for an empty list, so the next empty list raises no Changed.
  signature_ = 0;
  if (any) (*Changed)();
}

void QueltSceneChanges::TakeBaseline() {
  const auto before = std::exchange(saved_, {});
  SceneRecords::Each(*baselineOf_, [&](const IQueltRecord& record) {
    const std::string& id = *record.randomNumber;
    // The pointer shares ownership of the whole document while it points at one record, so a
    // record handed out keeps its document alive.
    saved_[id] = std::shared_ptr<const IQueltRecord>(baselineOf_, &record);
    auto old = before.find(id);
    // A record that is new or differs from the last document loses its mark; its element must
    // first be seen to match the new one.
    if (old == before.end() || QueltObjectRecord::Diff(*old->second, record)) stoodAsSaved_.erase(id);
  });
  // Measuring all of a large space holds up the frame, and most saves change little of it.
  for (auto& [element, track] : tracks_) {
    // A track without an entry matched the old record, and the mark says that the new record is
    // equal to it, so its measure still holds. The others are captured again.
    const bool same = element && !track.entry && saved_.contains(element->objectApiID) &&
                      stoodAsSaved_.contains(element->objectApiID);
    if (!same) track.stale = true;
  }
  nextLook_ = 0;
  dirty_ = true;
}

std::shared_ptr<IQueltRecord> QueltSceneChanges::BeforeItChanged(const RuntimeMadeObject& element) const {
  // Null when the element was never seen to match its saved record, or still matches it. The
  // caller gets a copy, so the baseline stays untouched.
  const auto saved = stoodAsSaved_.contains(element.objectApiID) ? SavedOf(element.objectApiID) : nullptr;
  const auto now = saved ? QueltObjectRecord::Capture(element) : nullptr;
  return now && QueltObjectRecord::Diff(*saved, *now) ? saved->Copy() : nullptr;
}

void QueltSceneChanges::FindMembers() {
  // Old tracks are kept aside by address: elements that remain keep their measure, new ones start
  // stale, and those destroyed since drop out.
  std::unordered_map<const RuntimeMadeObject*, Track> known;
  for (auto& [element, track] : tracks_) {
    if (element) known.emplace(element.Get(), std::move(track));
  }
  tracks_.clear();
  for (RuntimeMadeObject* element : RuntimeMadeObject::All.Get()) {
    // The record of a new element comes later, without any notice.
    if (!element->objectData && !element->beingDeleted) contentSeen_ = -1;
    if (!BelongsToScene(*element)) continue;
    auto before = known.find(element);
    tracks_.emplace_back(element, before == known.end() ? Track() : std::move(before->second));
  }
}

// ---- what changed

void QueltSceneChanges::Look() {
  if (contentSeen_ != RuntimeMadeObject::ContentVersion) {
    // Set before FindMembers, which may put it back to -1 so that the members are searched again
    // at the next look.
    contentSeen_ = RuntimeMadeObject::ContentVersion;
    FindMembers();
    dirty_ = true;
  }
  for (auto& [element, track] : tracks_) {
    if (!element || track.stale) continue;
    // Edits that are announced arrive through touched_, moves are found by comparing poses. What
    // passes both tests is not captured, which keeps a look cheap in a large space.
    if (touched_.contains(element.Get()) ||
        !EditTransformCommand::Matches(QueltObjectRecord::AuthoredPose(*element), track.pose))
      track.stale = dirty_ = true;
  }
  touched_.clear();
  const bool place = ChangedSurroundings::Of(baselineOf_->environnementUnity).has_value();
  if (std::exchange(surroundings_, place) != place) dirty_ = true;
  if (std::exchange(dirty_, false)) Measure();
}

void QueltSceneChanges::Measure(RuntimeMadeObject& element, Track& track) {
  const std::shared_ptr<IQueltRecord> live = QueltObjectRecord::Capture(element);
  track.pose = QueltObjectRecord::AuthoredPose(element);
  track.stale = false;
  // It starts as Added, the default kind, and stays so if the document has no record of this id.
  track.entry = {.Id = element.objectApiID, .Name = NameOf(&element, *live), .Made = Ref(element)};
  Entry& entry = *track.entry;
  entry.Saved = SavedOf(entry.Id);
  if (!entry.Saved) return;
  entry.Kind = Kind::Changed;
  entry.What = QueltObjectRecord::Diff(*entry.Saved, *live, &entry.Keys);
  if (entry.What != 0) return;
  // BeforeItChanged relies on this mark. `entry` refers into track.entry, so its id has to be used
  // before the reset.
  stoodAsSaved_.insert(entry.Id);
  track.entry.reset();
}

void QueltSceneChanges::Measure() {
  entries_.clear();
  std::set<std::string_view> present;
  for (auto& [element, track] : tracks_) {
    if (!element || !BelongsToScene(*element)) continue;
    if (track.stale) Measure(*element, track);
    // Noted for unchanged elements too, otherwise the loop below could take them for removed.
    present.insert(element->objectApiID);
    if (track.entry) entries_.push_back(*track.entry);
  }
  for (const auto& [id, record] : saved_) {
    // A saved record without an element is no proof of a removal; the id must have been noted as
    // removed.
    if (present.contains(id) || !QueltRemovedObjects::WasRemoved(id)) continue;
    entries_.push_back({.Kind = Kind::Removed, .Id = id, .Name = NameOf(nullptr, *record), .Saved = record});
  }
  if (const auto place = ChangedSurroundings::Of(baselineOf_->environnementUnity)) {
    entries_.push_back({.Kind = place->element ? Kind::Changed : Kind::Removed,
                        .Id = ChangedSurroundings::Removed,
                        .Name = Quelt::UI::QueltLoc::Get("objects.type.environment"),
                        .Made = place->element,
                        .Saved = place->saved,
                        .What = place->element ? QueltObjectRecord::Moved : QueltObjectRecord::None});
  }
  std::ranges::stable_sort(entries_, [](const Entry& a, const Entry& b) {
    // The order of the kinds is added, changed, removed, so an added "tree" stands before a
    // changed "Bench". Case is ignored within a kind.
    return a.Kind != b.Kind ? a.Kind < b.Kind : Text::Lower(a.Name) < Text::Lower(b.Name);
  });
  if (const size_t now = Signature(); std::exchange(signature_, now) != now) (*Changed)();
}

size_t QueltSceneChanges::Signature() const {
  // Each part multiplies the sum by 31, so the order counts: from 2 entries and a first part of 5
  // comes 2 * 31 + 5 = 67. Poses are not part of it; an element already listed as moved can move
  // on without raising Changed.
  size_t sum = entries_.size();
  for (const Entry& entry : entries_) {
    for (size_t part : {std::hash<std::string>()(entry.Id), std::hash<std::string>()(entry.Name),
                        static_cast<size_t>(entry.Kind), static_cast<size_t>(entry.What), entry.Keys.size()})
      sum = sum * 31 + part;
  }
  return sum;
}

// ---- names

std::string QueltSceneChanges::NameOf(const RuntimeMadeObject* element, const IQueltRecord& record) {
  constexpr int FewWords = 28;
  // The name in the scene comes first, then the opening words of a text, then the record's own
  // name. A removed element has no node, so its record decides.
  if (element && !element->node().name.empty()) return Tidy(element->node().name);
  auto* words = dynamic_cast<const TPTexte*>(&record);
  if (words && !words->Text.value_or("").empty()) return Text::Cut(*words->Text, FewWords);
  return Tidy(record.RecordName());
}

std::string QueltSceneChanges::Tidy(std::string_view name) {
  constexpr int Longest = 40;
  // Trimmed after the replacing, so "Chair (Clone)" becomes "Chair" without a space at its end.
  return Text::Cut(Text::Trim(Text::Replace(std::string(name), "(Clone)", "")), Longest);
}

// ---- taking back

namespace {

// Their owners give them away, unless they are in somebody's hands.
Task<> Claim(std::vector<Ref<RuntimeMadeObject>> elements) {
  constexpr double Patience = 3;  // seconds
  auto target = [](const Ref<RuntimeMadeObject>& element) {
    return element ? element->node().Get<QueltEditTarget>() : nullptr;
  };
  for (const auto& element : elements) {
    // All are claimed before any waiting, so the three seconds are for all together. After that
    // the caller goes on, whether or not they were given.
    if (auto* one = target(element)) one->Claim();
  }
  auto waits = [&](const auto& element) { return target(element) && !target(element)->CanWrite(); };
  for (const double until = Clock::RealTime() + Patience;
       Clock::RealTime() < until && std::ranges::any_of(elements, waits);)
    co_await NextFrame();
}

}  // namespace

Task<> QueltSceneChanges::Revert(std::vector<Entry> entries) { return Bring(std::move(entries), true); }
Task<> QueltSceneChanges::TakeOver(std::vector<Entry> entries) { return Bring(std::move(entries), false); }

Task<> QueltSceneChanges::Bring(std::vector<Entry> entries, bool ours) {
  using Did = QueltExistenceCommand::Did;
  QueltEditRecorder& recorder = *QueltEditRecorder::Instance;
  recorder.Flush();
  std::vector<Ref<RuntimeMadeObject>> changed;
  for (const Entry& entry : entries) {
    if (entry.Kind == Kind::Changed && entry.Made) changed.push_back(entry.Made);
  }
  co_await Claim(std::move(changed));
  std::vector<QueltRecordStep> steps;
  std::vector<QueltKeptObject> added, removed;
  for (const Entry& entry : entries) {
    // The surroundings are not in the elements' records: their note is dropped and the maker is
    // asked to set them up again. This adds no command, so it is not part of the undo step.
    if (entry.Kind == Kind::Removed && entry.Id == ChangedSurroundings::Removed) {
      QueltRemovedObjects::Forget(entry.Id);
      if (SceneMaker* maker = SceneMaker::Instance.Get())
        maker->SpawnEnvironmentIfMissing(maker->myTP->environnementUnity).Forget();
    } else if (entry.Kind == Kind::Removed) {
      removed.push_back({entry.Saved->Copy()});
    } else if (entry.Made && entry.Kind == Kind::Added) {
      if (auto kept = QueltKeptObject::Of(*entry.Made)) added.push_back(std::move(*kept));
    } else if (entry.Made) {
      // Captured after the claim, so the step holds the state just before the change, as well as
      // the saved one to go to.
      if (auto now = QueltObjectRecord::Capture(*entry.Made))
        steps.push_back({entry.Id, entry.Made, std::move(now), entry.Saved->Copy()});
    }
  }
  // Lives until the function ends, so the commands below run under it when the changes are those
  // of others.
  std::optional<RoomBaseline::Quietly> quietly;
  if (!ours) quietly.emplace();
  std::vector<Own<Quelt::Editing::IEditCommand>> done;
  auto act = [&](Own<Quelt::Editing::IEditCommand> command) {
    command->Redo();
    done.push_back(std::move(command));
  };
  if (!steps.empty()) act(Make<QueltRecordCommand>(std::move(steps), true));
  if (!added.empty()) {
    {
      // Keeps the recorder quiet while elements go one by one; the command made below stands for
      // all of them.
      const QueltEditRecorder::Quietly oneEntry;
      for (const QueltKeptObject& one : added) {
        if (RuntimeMadeObject* element = QueltKeptObject::Find(one.Id())) QueltKeptObject::Remove(*element);
      }
    }
    // Not run through `act`, because the elements are gone already; a Redo would delete them a
    // second time.
    done.push_back(Make<QueltExistenceCommand>(Did::Deleted, std::move(added)));
  }
  if (!removed.empty()) act(Make<QueltExistenceCommand>(Did::Placed, std::move(removed)));
  // Everything becomes one undo step. For TakeOver the commands are dropped after they have run.
  if (ours && !done.empty()) recorder.Push(Make<EditTogether>(std::move(done), EditTogether::StaleWith::All));
  Ensure().Refresh();
}
