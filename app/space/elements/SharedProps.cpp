#include "app/space/elements/SharedProps.h"

#include <algorithm>

#include "app/space/elements/QueltBlob.h"
#include "engine/scene/Clock.h"

namespace {

template <class F>
void EachName(const Json& before, const Json& after, F visit) {
  for (const auto& [name, value] : before.items()) visit(name, value, PartOf(after, name));
  for (const auto& [name, value] : after.items()) {
    if (!before.contains(name)) visit(name, Json(), value);
  }
}

}  // namespace

std::vector<SharedProps::Change> SharedProps::Between(const Json& before, const Json& after) {
  std::vector<Change> changes;
  EachName(before, after, [&](const std::string& block, const Json& old, const Json& now) {
    if (old == now) return;
    if (!old.is_object() || !now.is_object()) return changes.push_back({block, "", now, {old}});
    EachName(old, now, [&](const std::string& member, const Json& was, const Json& is) {
      if (was != is) changes.push_back({block, member, is, {was}});
    });
  });
  return changes;
}

void SharedProps::Put(Json& tree, const Change& change) {
  Json& place = change.member.empty() ? tree : tree[change.block];
  const std::string& name = change.member.empty() ? change.block : change.member;
  if (change.value.is_null())
    place.erase(name);
  else
    place[name] = change.value;
}

void SharedProps::Set(const std::string& before, std::string text, bool inRoom) {
  for (Change& change : Between(QueltBlob::Parse(before), QueltBlob::Parse(text))) {
    change.inRoom = inRoom;
    auto same = std::ranges::find_if(
        mine_, [&](const Change& one) { return one.block == change.block && one.member == change.member; });
    if (same == mine_.end()) {
      mine_.push_back(std::move(change));
      continue;
    }
    if (std::ranges::find(same->older, same->value) == same->older.end()) same->older.push_back(same->value);
    same->value = std::move(change.value);
    same->inRoom = inRoom;
    same->heard = -1;
  }
  said_ = text;
  text_ = std::move(text);
}

bool SharedProps::LayOver(Json& theirs) {
  bool missing = false;
  std::erase_if(mine_, [&](const Change& change) {
    const Json& block = PartOf(theirs, change.block);
    if (!change.member.empty() && !block.is_object()) return true;  // they took all of it away
    const Json& there = change.member.empty() ? block : PartOf(block, change.member);
    if (there == change.value) return false;
    // Who changed the same is right, unless the room has yet to tell what was said here.
    const bool aware = std::ranges::find(change.older, there) == change.older.end();
    if (aware && (change.heard >= 0 || !change.inRoom)) return true;
    Put(theirs, change);
    missing = true;
    return false;
  });
  return missing;
}

bool SharedProps::Hear(std::string text, bool ours) {
  const double now = Clock::RealTime();
  if (ours) {
    if (text != said_) return false;  // a newer one is on its way
    for (Change& change : mine_) {
      if (change.heard < 0) change.heard = now;
    }
    // What others said just before it is missing in it.
    if (!text_ || Between(QueltBlob::Parse(text), QueltBlob::Parse(*text_)).empty()) return false;
    said_ = *text_;
    return true;
  }
  std::erase_if(mine_, [&](const Change& one) { return one.heard >= 0 && now - one.heard > GuardSeconds; });
  if (!mine_.empty()) {
    Json theirs = QueltBlob::Parse(text);
    if (LayOver(theirs)) {
      text_ = said_ = QueltBlob::Write(theirs);
      return true;
    }
  }
  text_ = std::move(text);
  return false;
}
