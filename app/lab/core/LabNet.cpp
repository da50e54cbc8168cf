#include "app/lab/core/LabNet.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/lab/core/LabBatch.h"
#include "app/lab/core/LabDeeds.h"
#include "app/lab/core/LabEdit.h"
#include "app/lab/core/LabEvents.h"
#include "app/network/Multiplayer.h"
#include "base/Numbers.h"
#include "base/PerRoom.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"

namespace Quelt::Interactables {

using Creator::QueltPlayers;
using Net = Creator::QueltCreatorNet;

namespace {

PerRoom<std::vector<Ref<LabObject>>> waiting;  // to be written
PerRun<double> nextSend;

bool IsWaiting(const LabObject& lab) {
  return std::ranges::find(waiting.Get(), &lab, &Ref<LabObject>::Get) != waiting->end();
}

void OnRoomChanged(const RoomTable& changes) {
  bool access = false;
  std::vector<LabObject*> stale;
  for (const auto& [key, value] : changes) {
    const std::string* name = key.text();
    if (!name || !name->starts_with('l')) continue;
    access |= name->starts_with(LabNet::LockPrefix) || name->starts_with(LabNet::ClaimPrefix);
    if (!name->starts_with(LabNet::LivePrefix)) continue;
    if (LabObject* lab = LabObject::Find(std::string_view(*name).substr(3))) stale.push_back(lab);
  }
  LabDeeds::Follow(std::move(stale));
  if (access) (*LabEvents::AccessChanged)();
}

}  // namespace

void LabNet::Boot() {
  Net::RoomChanged->Listen(&OnRoomChanged);
  Net::MasterChanged->Listen([] { LabDeeds::Follow(LabObject::Present()); });
  // As a session ends, what runs would otherwise write its old values once more before the room has answered.
  Net::InRoomChanged->Listen(Action<bool>([](bool in) {
    if (in) LabDeeds::Follow(LabObject::Present());
  }));
}

double LabNet::Clock() { return Net::Online() ? Multiplayer::Client().Seconds() : ::Clock::Time(); }

int32_t LabNet::MyActor() {
  const RoomPlayer* me = Net::Me();
  return me ? me->actor : -1;
}

// ---- what play has changed

Json LabNet::Read(std::string_view id) {
  const std::string_view text = id.empty() ? std::string_view() : Net::RoomInfo(LivePrefix + std::string(id));
  if (text.empty()) return Json::object();
  Reading<Json> live = ReadJson(text);
  return live && live->is_object() ? std::move(*live) : Json::object();
}

void LabNet::Write(LabObject& lab) {
  if (!lab.Id().empty() && !IsWaiting(lab)) waiting->emplace_back(lab);
}

void LabNet::Forget(LabObject& lab) {
  std::erase_if(waiting.Get(), [&](const Ref<LabObject>& one) { return one == &lab; });
}

// Values that this device has written, and not yet sent, are newer than the room's.
void LabNet::Refresh(LabObject& lab) {
  if (!IsWaiting(lab)) LabBatch::Now()->Replace(lab, Read(lab.Id()));
}

void LabNet::Tick() {
  if (waiting->empty() || ::Clock::RealTime() < nextSend) return;
  nextSend = ::Clock::RealTime() + SendEvery;
  RoomTable changes;
  for (const Ref<LabObject>& lab : std::exchange(waiting.Get(), {})) {
    if (lab && !lab->Id().empty()) changes[LivePrefix + lab->Id()] = WriteJson(lab->LiveValues());
  }
  // If this device has just ceased to decide, the next one does it.
  if (Net::Decides()) Net::SetRoomInfo(changes);
}

// ---- one at a time

int32_t LabNet::Holder(const LabObject& lab) {
  const auto parts = Text::Split(Net::RoomInfo(LockPrefix + lab.Id()), ":");
  if (parts.size() < 2) return 0;
  const auto actor = Numbers::ParseInt(parts[0]);
  const auto since = Numbers::ParseLong(parts[1]);
  if (!actor || !since || Clock() - static_cast<double>(*since) > LockSeconds) return 0;
  return Net::Online() && !Net::Find(*actor) ? 0 : *actor;
}

bool LabNet::TakenByOther(const LabObject& lab) {
  const int32_t holder = lab.Block().locking == LabBlock::Together ? 0 : Holder(lab);
  return holder && holder != MyActor();
}

bool LabNet::TryTake(LabObject& lab) {
  if (lab.Id().empty()) return false;
  if (lab.Block().locking == LabBlock::Together || LabEdit::Owner() || QueltPlayers::HostsHere()) return true;
  if (TakenByOther(lab)) return false;
  if (lab.MayUse()) LabDeeds::Ask(lab, "take");  // others only read its card
  return true;
}

// Also if it isn't known yet that we have it: who closes a card at once would keep everybody else away.
void LabNet::Release(LabObject& lab) {
  if (lab.Block().locking != LabBlock::Together && !TakenByOther(lab) && !QueltPlayers::HostsHere())
    LabDeeds::Ask(lab, "release");
}

}  // namespace Quelt::Interactables
