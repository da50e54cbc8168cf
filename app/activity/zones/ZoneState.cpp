/*
 * Tells whether a zone and its effects are on, by laying the room's values over what the zone's
 * block has saved. Setting a switch writes the room's value and reads that zone again at once.
 * When the room's entries change, all zones present are read first and Changed is told after, so
 * listeners find the new switches.
 */
#include "app/activity/zones/ZoneState.h"

#include "app/activity/zones/QueltZone.h"
#include "app/network/hub/RoomEntries.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

PerRun<Own<RoomEntries<std::string>>> switches;

std::string KeyOf(const QueltZone& zone, std::string_view effect = {}) {
  // Zone "a1" has "zo.a1" for itself and "zo.a1.voice" for its voice effect.
  std::string key = std::string(ZoneState::Key).append(zone.Id());
  if (!effect.empty()) key.append(".").append(effect);
  return key;
}

bool Switched(const std::string& key, bool saved) {
  const std::string_view now = Net::RoomInfo(key);
  // Only "0" can turn off what was saved as on; an empty value leaves the saved one standing.
  return now == "1" || (saved && now != "0");
}

// A value as its makers saved it doesn't have to stand in the room.
void Write(QueltZone& zone, const std::string& key, bool on, bool saved) {
  // Saved as on: switching off writes "0", switching on again writes an empty value.
  Net::SetRoomInfo(key, on == saved ? RoomValue() : RoomValue(on ? "1" : "0"));
  ZoneState::Read(zone);
}

}  // namespace

bool ZoneState::IsOn(const QueltZone* zone) { return zone && zone->switches.on; }

bool ZoneState::EffectOn(const QueltZone* zone, std::string_view effect) {
  if (!IsOn(zone)) return false;
  const auto place = std::ranges::find(Effects, effect);
  // Effects and the remembered switches share one order. An unknown name is off.
  return place != Effects.end() && zone->switches.effects[static_cast<size_t>(place - Effects.begin())];
}

bool ZoneState::Saved(const QueltZone& zone, std::string_view effect) {
  const ZoneEffects& effects = zone.block().effects;
  return effect == Voice     ? effects.voice.on
         : effect == Message ? effects.message.on
         : effect == Ambient ? effects.ambient.on
                             : effect == KeepOut && effects.keepOut.on;
}

void ZoneState::SetOn(QueltZone* zone, bool on) {
  if (zone) Write(*zone, KeyOf(*zone), on, zone->block().on);
}

void ZoneState::SetEffect(QueltZone* zone, std::string_view effect, bool on) {
  if (zone && std::ranges::find(Effects, effect) != Effects.end())
    Write(*zone, KeyOf(*zone, effect), on, Saved(*zone, effect));
}

void ZoneState::Read(QueltZone& zone) {
  zone.switches.on = Switched(KeyOf(zone), zone.block().on);
  for (size_t i = 0; i < Effects.size(); ++i)
    zone.switches.effects[i] = Switched(KeyOf(zone, Effects[i]), Saved(zone, Effects[i]));
}

void ZoneState::Boot() {
  switches = Make<RoomEntries<std::string>>(std::string(Key));
  (*switches)->Changed.Listen([](auto&&...) {
    for (QueltZone* zone : QueltZone::Present()) Read(*zone);
    (*Changed)();
  });
  (*switches)->Refilled.Listen([] { (*Changed)(); });
}

}  // namespace Quelt::Creator
