/*
 * Decides which of the messages in one shared list is on screen, with a separate slot for those
 * that ask something. `Begin` enters a message switched off and fills its slot at once if it may;
 * `Choose` goes over both slots again. `OnFrame` adds up the time in sight, and whether that was
 * enough to read the words decides how easily a message gives way.
 */
#include "app/interface/notices/ScreenMessage.h"

#include <algorithm>
#include <vector>

#include "app/interface/notices/ReadingTime.h"
#include "base/PerRun.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Node.h"

namespace Quelt::UI {

namespace {
PerRun<std::vector<Ref<ScreenMessage>>> messages;  // the newest last
PerRun<uint32_t> count;                            // of all that ever came
PerRun<int> inOrder;                               // callers who tell something one after another
}  // namespace

// A counter rather than a flag, so that scopes may nest: when the inner of two ends, 1 is left and
// `Now` still holds.
ScreenMessage::OneAfterAnother::OneAfterAnother() { ++*inOrder; }
ScreenMessage::OneAfterAnother::~OneAfterAnother() { --*inOrder; }
bool ScreenMessage::OneAfterAnother::Now() { return *inOrder > 0; }

void ScreenMessage::Begin(const Turn& turn) {
  End();
  turn_ = turn;
  leaves_ = false;
  number_ = ++*count;
  seconds_ = 0;
  seenAt_ = Clock::RealTime();
  waits_ = true;
  node().SetActive(false);
  messages->emplace_back(*this);
  ChooseOne(turn.asks);
}

void ScreenMessage::End() {
  // `Begin` comes through here first, so that a message told again stands in the list once, at its
  // end.
  std::erase_if(*messages, [this](const auto& one) { return !one || one == this; });
  waits_ = false;
}

bool ScreenMessage::WasRead() const {
  constexpr double ToNotice = 0.6;  // seconds
  return seconds_ >= ToNotice + ReadingTime(node());
}

bool ScreenMessage::IsOver() const {
  return waits_ &&
         (leaves_ || (!turn_.stays && !heldBack_ && WasRead()) || Clock::RealTime() - seenAt_ > turn_.patience);
}

// What came before it got its turn can wait, unless that is weightier. What is new answers what was done last: once
// this has been read, it comes at once.
bool ScreenMessage::GivesWayTo(const ScreenMessage& other) const {
  if (heldBack_) return true;
  if (isHeld || leaves_ || (other.WasRead() && !WasRead())) return false;
  if (turn_.inOrder && other.turn_.inOrder) return WasRead();
  if (other.number_ < newest_) return other.turn_.weight > turn_.weight;
  // Once read, it counts as Usual at most: a read News message yields to a new Usual one, an
  // unread one only to News or Urgent.
  return other.turn_.weight >= (WasRead() ? std::min(turn_.weight, Usual) : turn_.weight);
}

bool ScreenMessage::WaitsForEarlier() const {
  return turn_.inOrder && std::ranges::any_of(*messages, [this](const auto& one) {
           return one && one->turn_.inOrder && one->waits_ && !one->heldBack_ && !one->IsOver() &&
                  one->number_ < number_;
         });
}

bool ScreenMessage::AnySeen() {
  return std::ranges::any_of(*messages, [](const auto& one) { return one && one->node().shown(); });
}

void ScreenMessage::Choose() {
  if (messages->empty()) return;
  for (const bool asks : {false, true}) ChooseOne(asks);
}

void ScreenMessage::ChooseOne(bool asks) {
  ScreenMessage *now = nullptr, *next = nullptr;
  for (const auto& one : *messages) {
    if (one && one->turn_.asks == asks && !one->waits_) now = one.Get();
  }
  for (const auto& one : *messages) {
    if (!one || one->turn_.asks != asks || !one->waits_ || one->heldBack_ || one->WaitsForEarlier()) continue;
    if (now && !now->GivesWayTo(*one)) continue;
    // With >=, the later of two equally heavy ones wins, as the newest stand last.
    if (!next || one->turn_.weight >= next->turn_.weight) next = one.Get();
  }
  // Who loses the turn waits again and keeps `seconds_`, so reading adds up over several turns.
  // One held back goes even if nobody follows.
  if (now && (next || now->heldBack_)) {
    now->waits_ = true;
    now->isHeld = false;
    now->node().SetActive(false);
  }
  if (!next) return;
  next->waits_ = false;
  next->newest_ = *count;
  next->node().SetActive(true);
}

void ScreenMessage::OnFrame() {
  seconds_ += Clock::RealDelta();
  seenAt_ = Clock::RealTime();
}

}  // namespace Quelt::UI
