/*
 * Keeps a copy of effects that were applied for one person, and applies them anew when the copy is
 * heard again. Keep stamps each copy with the network clock, and ApplyAgain compares that time
 * with the last one the room was told. An effect has to be added before its copies are heard, as
 * unknown ones are skipped.
 */
#include "app/blocks/world/EffectsForOne.h"

#include "app/blocks/language/SceneTargets.h"
#include "app/blocks/language/ScriptEffects.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/ForPeople.h"

using Quelt::Creator::ForPeople;
using Net = Quelt::Creator::QueltCreatorNet;

namespace {

constexpr const char* Kind = "effects.forOne";

struct Kept {
  std::string effect, thing, payload;
  int64_t at = 0;
  FIELDS(effect, thing, payload, at)
};

PerRun<std::map<std::string, EffectsForOne::ToldAt, std::less<>>> effects;
PerRun<bool> again;  // it is kept already

void ApplyAgain(RoomPlayer*, const Kept& kept) {
  const auto effect = effects->find(kept.effect);
  const Node* thing = SceneTargets::Find(kept.thing);
  // For a copy kept at 500, a room told at 600 wins and the copy is dropped; a room told at 500 or
  // before lets it through.
  if (effect == effects->end() || !thing || effect->second(*thing) > static_cast<uint64_t>(kept.at)) return;
  // Applying leads to Keep again; the flag stops that from storing the same copy with a newer
  // time.
  again = true;
  ScriptEffects::Apply(kept.effect, kept.payload, 0, 0);
  again = false;
}

}  // namespace

void EffectsForOne::Add(std::string_view effect, ToldAt toldAt) { (*effects)[std::string(effect)] = toldAt; }

void EffectsForOne::Keep(std::string_view effect, const Node& thing, std::string_view side,
                         const std::string& payload) {
  if (again) return;
  const Kept kept{std::string(effect), SceneTargets::KeyOf(&thing), payload,
                  static_cast<int64_t>(Multiplayer::Client().Now())};
  // The side is part of the key, so two sides of one thing don't overwrite each other.
  ForPeople::Keep(Kind, kept.effect + std::string(side) + "/" + kept.thing, payload.empty() ? "" : Record::Write(kept));
}

void EffectsForOne::Boot() {
  Net::OnNotice(Kind, &ApplyAgain, &Net::IsDecider);
  ForPeople::HearAgain(Kind);
}
