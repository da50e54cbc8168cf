/*
 * Shares one table of page locks through a single room property. held_ has the pages this device
 * claims, locks_ the records last known. A claim counts at once; Write then replaces the whole
 * table on condition that the old one still stands, and Compare confirms the claim, writes again
 * or reports it lost. OnFrame renews the records, gives up idle pages and compares again when a
 * write stays unanswered.
 */
#include "app/blocks/pages/PageLockManager.h"

#include "app/blocks/pages/AutoSaveManager.h"
#include "app/blocks/pages/ProjectRepository.h"
#include "app/blocks/pages/WorkspaceEditSync.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/network/Multiplayer.h"
#include "engine/scene/Clock.h"

using Quelt::UI::QueltToasts;

namespace {

// A device whose write of a room's property loses hears nothing of it.
constexpr double AnswerPatience = 1;  // seconds
// Read takes no more rows than this, however many the property has.
constexpr size_t MostPages = 1000;

JoinedRoom* Room() { return Multiplayer::Client().room(); }
int32_t Me() { return Multiplayer::Client().me().actor; }

}  // namespace

void PageLockManager::OnCreate() {
  Instance = this;
  RoomClient& client = Multiplayer::Client();
  client.RoomPropertiesChanged.Listen(this, &PageLockManager::HearRoom);
  client.RoomJoined.Listen(this, &PageLockManager::Compare);
  PageOpenRegistry::OnOpenPageChanged->Listen(this, &PageLockManager::HearPage);
  // The room may have been joined before this began to listen.
  Compare();
}

// With nothing held, Write marks our records as lapsed, so others needn't wait for the timeout.
void PageLockManager::OnDestroy() {
  held_.clear();
  Write();
}

// ---- who has it

bool PageLockManager::IsMine(const LockInfo& lock) const {
  // Somebody may be here twice, with two devices.
  return lock.ActorNumber > 0 ? lock.ActorNumber == Me() : lock.UserId == Multiplayer::Client().me().userId;
}

bool PageLockManager::IsActive(const LockInfo& lock) const {
  if (!Room() || (lock.ActorNumber > 0 && !Room()->Find(lock.ActorNumber))) return false;
  // The subtraction is unsigned so that it survives the clock's wrap: a heartbeat at 2147483647
  // and a clock at -2147483639 are 10 ms apart. The age may be negative when the clocks differ,
  // hence the absolute value.
  auto age = static_cast<int32_t>(static_cast<uint32_t>(Multiplayer::Client().Milliseconds()) -
                                  static_cast<uint32_t>(lock.HeartbeatMs));
  return std::abs(static_cast<double>(age)) <= LockTimeoutSeconds * 1000;
}

const PageLockManager::LockInfo* PageLockManager::GetLockHolder(const std::string& pageId) const {
  auto found = locks_.find(pageId);
  return found != locks_.end() && IsActive(found->second) ? &found->second : nullptr;
}

bool PageLockManager::IsLockedByMe(const std::string& pageId) const {
  const LockInfo* lock = GetLockHolder(pageId);
  return lock && IsMine(*lock);
}

bool PageLockManager::IsLockHolder(const std::string& pageId, int32_t actor) const {
  const LockInfo* lock = GetLockHolder(pageId);
  // A free page lets everybody's edits count; an empty id lets nobody's.
  if (!lock || pageId.empty()) return !pageId.empty();
  if (lock->ActorNumber > 0) return lock->ActorNumber == actor;
  // Room() can't be null here, since GetLockHolder finds no holder without a room.
  const RoomPlayer* player = Room()->Find(actor);
  return player && !lock->UserId.empty() && player->userId == lock->UserId;
}

bool PageLockManager::Refuses(const std::string& pageId) {
  if (!Instance || !Instance->IsLockedByOther(pageId)) return false;
  const std::string& name = Instance->GetLockHolder(pageId)->UserName;
  QueltToasts::ShowKeyWith("flow.lockedBy", Quelt::UI::ToastKind::Info,
                           {name.empty() ? Quelt::UI::QueltLoc::Get("flow.anotherUser") : name});
  return true;
}

bool PageLockManager::StillHas(const std::string& pageId) {
  const Table table = Room() ? Read(Room()->properties).value_or(Table()) : Table();
  auto found = table.find(pageId);
  // Time plays no part: a lapsed record of somebody else still shows that he has had the page. No
  // record at all counts as still ours.
  return found == table.end() || found->second.ActorNumber == Me();
}

// ---- taking and giving up

void PageLockManager::Stamp(const std::string& pageId) {
  RoomPlayer& me = Multiplayer::Client().me();
  // An actor number below 0 is stored as 0, for which IsMine and IsLockHolder go by UserId
  // instead.
  locks_[pageId] = {me.userId.empty() ? me.nickname : me.userId, me.nickname, Multiplayer::Client().Milliseconds(),
                    std::max(me.actor, 0)};
  held_[pageId].written = Clock::RealTime();
}

bool PageLockManager::TryAcquireLock(const std::string& pageId) {
  if (pageId.empty()) return false;
  if (!Room()) {
    // While the line is down, others may take what we don't have.
    if (Multiplayer::Client().MayReturn() && !held_.contains(pageId)) return false;
    held_[pageId].touched = Clock::RealTime();
    return true;
  }
  if (IsLockedByOther(pageId)) return false;
  // A page already held passes; one that is behind can't be taken anew.
  if (!held_.contains(pageId) && WorkspaceEditSync::Instance && WorkspaceEditSync::Instance->IsBehind(pageId))
    return false;
  held_[pageId].touched = Clock::RealTime();
  // Taking the page again cancels a release that was still waiting for the room's answer.
  held_[pageId].leaving = false;
  Stamp(pageId);
  beatAt_ = Clock::RealTime();
  Write();
  OnLockChanged(pageId);
  return true;
}

void PageLockManager::TouchHeldLock(const std::string& pageId) {
  if (auto held = held_.find(pageId); held != held_.end()) held->second.touched = Clock::RealTime();
}

void PageLockManager::ReleaseLock(const std::string& pageId) {
  // While the line is down nobody hears of it. Back in the room, it must be known whose edits these were.
  if (!Room() && Multiplayer::Client().MayReturn()) return TouchHeldLock(pageId);
  const auto held = held_.find(pageId);
  if (held == held_.end()) return;
  const bool dirty = AutoSaveManager::Instance && AutoSaveManager::Instance->IsDirty(pageId);
  // Unsaved edits on an unconfirmed page are not flushed yet. Compare calls ReleaseLock again once
  // the room confirms the page, or drops it as lost.
  if (Room() && dirty && !held->second.confirmed) {
    held->second.leaving = true;  // it may turn out to be somebody else's
    return;
  }
  // The page must leave held_ before Write, which lapses our records only for pages no longer
  // held.
  held_.erase(held);
  bool told = locks_.erase(pageId);
  Write();
  if (dirty) AutoSaveManager::Instance->FlushPage(pageId);
  if (told) OnLockChanged(pageId);
}

bool PageLockManager::TryAcquireCurrentPage() {
  const std::string& open = PageOpenRegistry::OpenPageId();
  // Without a manager or an open page there is nothing to guard, so the change may go on.
  if (!Instance || open.empty()) return true;
  if (!Instance->IsLockedByMe(open)) return Instance->TryAcquireLock(open);
  Instance->TouchHeldLock(open);
  return true;
}

void PageLockManager::TouchCurrentPage() {
  if (Instance) Instance->TouchHeldLock(PageOpenRegistry::OpenPageId());
}

void PageLockManager::HearPage(const std::string& before, const std::string&) { ReleaseLock(before); }

void PageLockManager::OnFrame() {
  // compareAt_ keeps this running after the last page is given up, until the write that says so is
  // answered.
  if (held_.empty() && compareAt_ == 0) return;
  double now = Clock::RealTime();
  // The ids are copied first because ReleaseLock erases from held_.
  std::vector<std::string> idle;
  for (const auto& [id, held] : held_) {
    if (IdleReleaseSeconds > 0 && now - held.touched > IdleReleaseSeconds) idle.push_back(id);
  }
  for (const std::string& id : idle) ReleaseLock(id);
  if (!Room()) return;
  if (compareAt_ > 0 && now >= compareAt_) {
    // Adds one for each page whose latest record the room hasn't told back.
    for (auto& [id, held] : held_) held.misses += held.written > held.heard;
    Compare();
  }
  if (held_.empty() || now - beatAt_ < HeartbeatSeconds) return;
  beatAt_ = now;
  for (const auto& [id, held] : held_) Stamp(id);
  Write();
}

// ---- the room's table

std::optional<PageLockManager::Table> PageLockManager::Read(const RoomTable& properties) {
  const std::string* text = properties.Get<std::string>(RoomPropertyKey);
  // A missing or empty property is an empty table. Only text that isn't a JSON object gives
  // nullopt; a single unreadable row is skipped.
  if (!text || text->empty()) return Table();
  auto tree = ReadJson(*text);
  if (!tree || !tree->is_object()) return std::nullopt;
  Table table;
  for (const auto& [page, row] : tree->items()) {
    auto lock = Record::Read<LockInfo>(row);
    if (lock && row.is_object() && table.size() < MostPages) table[page] = std::move(*lock);
  }
  return table;
}

void PageLockManager::Write() {
  if (!Room()) return;
  const RoomValue* before = Room()->properties.Find(RoomPropertyKey);
  auto read = Read(Room()->properties);
  if (!read) Log::Warning("[PageLockManager] Lock table unreadable, rebuilding it.");
  Table old = read.value_or(Table()), table;
  // Our record stays when we give a page up, as one that has lapsed: who comes back from a dropped line sees by it that
  // somebody else has had the page.
  for (const auto& [page, lock] : old) {
    table[page] = lock;
    // Sets the heartbeat back by 10 * 1000 + 1 = 10001 ms, just past what IsActive accepts. A
    // record that has lapsed already isn't set back again.
    if (!held_.contains(page) && IsMine(lock) && IsActive(lock))
      table[page].HeartbeatMs -= static_cast<int32_t>(LockTimeoutSeconds * 1000) + 1;
  }
  for (const auto& [page, held] : held_) table[page] = locks_[page];
  std::string text = Record::Write(table);
  const std::string* now = before ? before->As<std::string>() : nullptr;
  // Nothing is sent when the text is unchanged, or when there is neither a property nor a row to
  // put in it.
  if (now ? *now == text : table.empty()) return;
  compareAt_ = Clock::RealTime() + AnswerPatience;
  // The second table is the value expected to be there still, null if there was none. If another
  // device wrote first, this write loses, and compareAt_ brings the check.
  Multiplayer::Client().SetRoomProperties({{RoomPropertyKey, text}},
                                          {{RoomPropertyKey, before ? *before : RoomValue(nullptr)}});
}

void PageLockManager::HearRoom(const RoomTable& changes) {
  if (changes.Find(RoomPropertyKey)) Compare();
}

void PageLockManager::Compare() {
  if (!Room()) return;
  auto table = Read(Room()->properties);
  if (!table) return Log::Warning("[PageLockManager] The table of locks can't be read.");
  compareAt_ = 0;
  std::vector<std::pair<std::string, double>> lost;
  bool again = false;
  for (auto& [page, held] : held_) {
    if (!locks_.contains(page)) Stamp(page);  // taken before there was a room
    auto row = table->find(page);
    bool known = row != table->end();
    if (known && IsMine(row->second)) {
      held.confirmed = true;
      held.misses = 0;
      if (row->second.HeartbeatMs == locks_[page].HeartbeatMs) held.heard = held.written;
    } else if (held.misses > MaxWriteRetries || (known && (held.confirmed || IsActive(row->second)))) {
      lost.emplace_back(page, held.heard);
    }
    again = again || held.heard < held.written;
  }
  for (const auto& [page, since] : lost) held_.erase(page);
  std::vector<std::string> changed;
  for (const auto& [page, lock] : *table) {
    // For held pages our own stamp in locks_ stays, as Write sends it.
    if (held_.contains(page)) continue;
    LockInfo& known = locks_[page];
    if (known.ActorNumber != lock.ActorNumber || known.UserId != lock.UserId) changed.push_back(page);
    known = lock;
    again = again || (IsMine(lock) && IsActive(lock));  // we have given it up
  }
  std::erase_if(locks_, [&](const auto& known) {
    bool gone = table->find(known.first) == table->end() && !held_.contains(known.first);
    if (gone) changed.push_back(known.first);
    return gone;
  });
  // Listeners hear only after the loops, as they may take or release pages and so change these
  // maps.
  if (again) Write();
  for (const std::string& page : changed) OnLockChanged(page);
  for (const auto& [page, since] : lost) {
    const LockInfo* holder = GetLockHolder(page);
    Log::Warning("[PageLockManager] Lock race lost on page '" + page + "' — held by '" +
                 (holder ? holder->UserName : "") + "'. Revoking local hold.");
    Lost(page, since);
  }
  std::vector<std::string> left;
  for (const auto& [page, held] : held_) {
    if (held.leaving && held.confirmed) left.push_back(page);
  }
  // Releases that waited for confirmation are finished here, with their unsaved edits flushed.
  for (const std::string& page : left) ReleaseLock(page);
}
