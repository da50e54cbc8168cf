#include "app/space/elements/SharedProps.h"

#include <algorithm>

#include "app/space/elements/QueltBlob.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "engine/scene/Clock.h"

void SharedProps::Set(const std::string& before, std::string text, uint64_t saidAt) {
  for (Merge::Change& change : Merge::Between(*QueltObjectRecord::Blob(before), *QueltObjectRecord::Blob(text))) {
    auto same = std::ranges::find(mine_, change.place, &Change::place);
    if (same == mine_.end()) {
      Json old = change.before;
      mine_.push_back({std::move(change), {std::move(old)}, saidAt});
      continue;
    }
    if (std::ranges::find(same->older, same->after) == same->older.end()) same->older.push_back(same->after);
    same->after = std::move(change.after);
    same->saidAt = saidAt;
    same->heard = -1;
  }
  said_ = text;
  text_ = std::move(text);
}

bool SharedProps::LayOver(Json& theirs, uint64_t at) {
  bool missing = false;
  std::erase_if(mine_, [&](Change& change) {
    if (!Merge::Reaches(theirs, change.place)) return true;  // they took all of it away
    if (Merge::Holds(theirs, change.place, change.after)) return false;
    // The last change of a value counts, unless the room has yet to confirm ours.
    const bool aware =
        std::ranges::none_of(change.older, [&](const Json& old) { return Merge::Holds(theirs, change.place, old); });
    if (aware && (change.saidAt ? change.saidAt < at : change.heard >= 0)) return true;
    // Another entry, which got the same id somewhere else.
    if (aware && change.AddsEntry()) Merge::Rename(change);
    Merge::Put(theirs, change);
    missing = true;
    return false;
  });
  return missing;
}

// From now on others may change them, although a newer text is still on its way.
void SharedProps::NoteNewEntries(const std::string& told) {
  const auto isNew = [](const Change& change) { return change.heard < 0 && change.AddsEntry(); };
  if (std::ranges::none_of(mine_, isNew)) return;
  const Json tree = QueltBlob::Parse(told);
  for (Change& change : mine_) {
    if (isNew(change) && Merge::Find(tree, change.place)) change.heard = Clock::RealTime();
  }
}

bool SharedProps::Hear(std::string text, bool ours, uint64_t at) {
  const double now = Clock::RealTime();
  if (ours) {
    if (text != said_) {  // a newer one is on its way
      NoteNewEntries(text);
      return false;
    }
    for (Change& change : mine_) {
      if (at) change.saidAt = 0;  // it has reached the room
      if (change.heard < 0 && !change.saidAt) change.heard = now;
    }
    // Changes that others told just before are missing in it.
    if (!text_ || text == *text_ || Merge::Between(QueltBlob::Parse(text), QueltBlob::Parse(*text_)).empty())
      return false;
    said_ = *text_;
    return true;
  }
  std::erase_if(mine_, [&](const Change& one) { return one.heard >= 0 && now - one.heard > GuardSeconds; });
  if (!mine_.empty()) {
    Json theirs = QueltBlob::Parse(text);
    if (LayOver(theirs, at)) {
      text_ = said_ = QueltBlob::Write(theirs);
      return true;
    }
  }
  text_ = std::move(text);
  return false;
}
