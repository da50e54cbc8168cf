#include "app/space/elements/SharedProps.h"

#include <algorithm>

#include "app/space/elements/QueltBlob.h"
#include "engine/scene/Clock.h"

namespace {

// A member may lie deeper in its block, as "/title/fr": one person writes the English, another the French.
using Path = Json::json_pointer;

const Json& At(const Json& tree, const Path& place) {
  static const Json none;
  return tree.contains(place) ? tree.at(place) : none;
}

template <class F>
void EachName(const Json& before, const Json& after, F visit) {
  for (const auto& [name, value] : before.items()) visit(name, value, PartOf(after, name));
  for (const auto& [name, value] : after.items()) {
    if (!before.contains(name)) visit(name, Json(), value);
  }
}

template <class F>
void EachChange(const Path& place, const Json& before, const Json& after, const F& visit) {
  if (before == after) return;
  if (!before.is_object() || !after.is_object()) return visit(place.to_string(), before, after);
  EachName(before, after,
           [&](const std::string& name, const Json& was, const Json& is) { EachChange(place / name, was, is, visit); });
}

}  // namespace

std::vector<SharedProps::Change> SharedProps::Between(const Json& before, const Json& after) {
  std::vector<Change> changes;
  EachName(before, after, [&](const std::string& block, const Json& old, const Json& now) {
    EachChange(Path(), old, now, [&](std::string member, const Json& was, const Json& is) {
      changes.push_back({block, std::move(member), is, {was}});
    });
  });
  return changes;
}

void SharedProps::Put(Json& tree, const Change& change) {
  const Path member(change.member);
  Json& place = member.empty() ? tree : tree[change.block][member.parent_pointer()];
  const std::string name = member.empty() ? change.block : member.back();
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
    const Path member(change.member);
    const Json& block = PartOf(theirs, change.block);
    if (!member.empty() && !At(block, member.parent_pointer()).is_object()) return true;  // they took all of it away
    const Json& there = At(block, member);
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
