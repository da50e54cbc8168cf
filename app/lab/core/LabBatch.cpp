/*
 * Holds back the announcements of changed live values until the outermost batch ends. Each batch
 * makes itself the current one and gives that place back when it ends, so batches have to end in
 * the reverse order of their start. An inner one hands its records to the outer; the outermost
 * compares the kept values with the present ones and raises just the keys that differ.
 */
#include "app/lab/core/LabBatch.h"

#include "app/lab/core/LabEvents.h"
#include "app/lab/core/LabNet.h"
#include "app/network/hub/QueltCreatorNet.h"

namespace Quelt::Interactables {

namespace {

std::vector<std::string> Differing(const Json& before, const Json& now) {
  std::vector<std::string> keys;
  for (const auto& [key, value] : now.items()) {
    if (!before.contains(key) || before[key] != value) keys.push_back(key);
  }
  for (const auto& [key, value] : before.items()) {
    if (!now.contains(key)) keys.push_back(key);
  }
  return keys;
}

}  // namespace

LabBatch::LabBatch() : outer_(std::exchange(now_.Get(), this)) {}

LabBatch::~LabBatch() {
  now_ = outer_;
  if (outer_) {
    outer_->Append(changed_);
    return;
  }
  for (const Changed& one : changed_) {
    if (!one.lab) continue;
    const std::vector<std::string> keys = Differing(one.before, one.lab->LiveValues());
    if (keys.empty()) continue;
    one.lab->Raise(keys);
    // The object may be gone after Raise, so the reference is looked at again.
    if (one.lab && one.lab->IsAsSetUp()) (*LabEvents::Reset)(*one.lab);
  }
}

void LabBatch::Replace(LabObject& lab, Json live) {
  std::vector<Changed> one{{Ref<LabObject>(lab), std::exchange(*lab.live_, std::move(live))}};
  Append(one);
}

void LabBatch::Append(std::vector<Changed>& changes) {
  for (Changed& one : changes) {
    const auto same = [&](const Changed& known) { return known.lab == one.lab; };
    // The first record wins: after A to B to C, A stays the value to compare with and to go back
    // to.
    if (std::ranges::none_of(changed_, same)) changed_.push_back(std::move(one));
  }
}

void LabBatch::Undo() {
  for (Changed& one : changed_) {
    if (one.lab) one.lab->live_ = std::move(one.before);
  }
  // With no records left, the end of this batch raises nothing for them.
  changed_.clear();
}

void LabBatch::Send(RoomTable others) {
  constexpr size_t Most = 256 << 10;  // bytes in a message: only a whole lab that is restored needs several
  size_t bytes = 0;
  for (const Changed& one : changed_) {
    if (!one.lab || one.lab->Id().empty()) continue;
    const Json& live = one.lab->LiveValues();
    std::string text = live.empty() ? std::string() : WriteJson(live);
    // A first text over the limit is not held back: with bytes at 0 there is nothing to send
    // before it.
    if (bytes && bytes + text.size() > Most) {
      Creator::QueltCreatorNet::SetRoomInfo(std::exchange(others, {}));
      bytes = 0;
    }
    bytes += text.size();
    others[LabNet::LivePrefix + one.lab->Id()] = text.empty() ? RoomValue() : RoomValue(std::move(text));
    LabNet::Forget(*one.lab);
  }
  if (!others.empty()) Creator::QueltCreatorNet::SetRoomInfo(others);
}

}  // namespace Quelt::Interactables
