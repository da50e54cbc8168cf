/*
 * Stores records back to back in one string, with an entry for each receiver rule. Positions and
 * byte offsets count from the log's beginning, so they outlast Trim, which moves `first_` and
 * `cut_`. A position must lie between `first_` and `end()`.
 */
#include "service/rooms/RoomLog.h"

void RoomLog::Add(std::string_view record, int32_t except, int32_t only, int32_t streamOf) {
  entries_.push_back({cut_ + bytes_.size(), static_cast<uint32_t>(record.size()), except, only, streamOf});
  bytes_ += record;
}

void RoomLog::AlsoTo(int32_t only) {
  // Both entries point to the same bytes. There must be a last entry.
  Entry entry = entries_.back();
  entry.only = only;
  entries_.push_back(entry);
}

void RoomLog::Take(uint64_t& position, uint64_t end, int32_t actor, bool lagging, std::string& into,
                   size_t most) const {
  auto at = static_cast<size_t>(position - first_), count = static_cast<size_t>(end - first_);
  // For those who lag: how many streams of each view are passed over.
  std::unordered_map<int32_t, int> over;
  if (lagging) {
    for (size_t i = at; i < count; ++i) {
      // Counting starts at -6: nine streams of a view give 3, so the three oldest are passed over;
      // four give -2, and none is.
      if (entries_[i].streamOf) ++over.try_emplace(entries_[i].streamOf, -LatestStreams).first->second;
    }
  }
  // The limit is checked before each record, so the last one may go beyond it.
  for (; at < count && into.size() < most; ++at) {
    const Entry& entry = entries_[at];
    if (lagging && entry.streamOf && over[entry.streamOf]-- > 0) continue;
    if (entry.except == actor || (entry.only && entry.only != actor)) continue;
    into.append(bytes_, static_cast<size_t>(entry.at - cut_), entry.size);
  }
  position = first_ + at;
}

bool RoomLog::Trim(uint64_t position) {
  auto count = static_cast<size_t>(position - first_);
  if (count == 0) return false;
  entries_.erase(entries_.begin(), entries_.begin() + static_cast<std::ptrdiff_t>(count));
  first_ = position;
  if (entries_.empty()) {
    cut_ += bytes_.size();
    bytes_.clear();
    // Bytes go once more than half are unneeded: of 1000, 400 stay and 501 are erased.
    if (bytes_.capacity() > 1 << 20) bytes_.shrink_to_fit();
  } else if (auto gone = static_cast<size_t>(entries_.front().at - cut_); gone > bytes_.size() / 2) {
    bytes_.erase(0, gone);
    cut_ += gone;
  }
  return true;
}

size_t RoomLog::Behind(uint64_t position) const {
  // At the end there is no entry to look up.
  if (position == end()) return 0;
  return bytes_.size() - static_cast<size_t>(entries_[static_cast<size_t>(position - first_)].at - cut_);
}
