/*
 * Keeps the handlers of script effects by kind and brings effects to them. Send hands an effect to
 * the transport in a room, or also while the line is down; otherwise it applies it here if the
 * audience includes this device. Apply looks the handler up and keeps its exceptions from the
 * caller. Beside that stand tables of which blocks cause which others, filled by registration and
 * searched by those who ask what may have led to an effect.
 */
#include "app/blocks/language/ScriptEffects.h"

#include <map>

#include "base/Waiting.h"
#include "base/data/Json.h"

namespace {
struct Effect {
  ScriptEffects::Handler handler;
  // Views only: the text behind them has to outlive the table, as literals do. The same goes for
  // the tables below.
  std::vector<std::string_view> blocks;
  std::optional<ScriptEffects::Lasting> lasting;
  std::optional<float> lapses;
};
PerRun<ByName<Effect>> handlers;
// Kept from effect to cause: Causes("a", {"b", "c"}) stores b with a and c with a, so WithCauses
// can search by what was caused.
PerRun<std::multimap<std::string_view, std::string_view>> causes;  // blocks by what they cause
PerRun<std::vector<std::pair<ScriptEffects::Doing, std::vector<std::string_view>>>> doings;
}  // namespace

void ScriptEffects::Register(std::string_view kind, Handler handler, std::vector<std::string_view> blocks,
                             std::optional<Lasting> lasting, std::optional<float> lapses) {
  // A second registration of a kind replaces the first whole, with its blocks and its times.
  if (handler && !kind.empty()) (*handlers)[std::string(kind)] = {handler, std::move(blocks), lasting, lapses};
}

bool ScriptEffects::IsOver(std::string_view kind, double age) {
  const auto effect = handlers->find(std::string(kind));
  // A kind that is unknown or has no lapse is never over. The limit itself still counts as in
  // time: with a lapse of 5, age 5 isn't over and 5.1 is.
  return effect != handlers->end() && effect->second.lapses && age > *effect->second.lapses;
}

const ScriptEffects::Lasting* ScriptEffects::LastingOf(std::string_view kind) {
  const auto effect = handlers->find(std::string(kind));
  return effect == handlers->end() || !effect->second.lasting ? nullptr : &*effect->second.lasting;
}

std::string_view ScriptEffects::KindKept(std::string_view name) {
  const auto effect = std::ranges::find_if(
      *handlers, [&](const auto& one) { return one.second.lasting && name.starts_with(one.second.lasting->kept); });
  // The view points at the key in the table, so it holds only as long as that entry stays.
  return effect == handlers->end() ? std::string_view() : effect->first;
}

const std::vector<std::string_view>& ScriptEffects::BlocksOf(std::string_view kind) {
  // Static because a reference is returned, which must outlast the call.
  static const std::vector<std::string_view> none;
  auto effect = handlers->find(std::string(kind));
  return effect == handlers->end() ? none : effect->second.blocks;
}

void ScriptEffects::Causes(std::string_view block, std::vector<std::string_view> others) {
  for (std::string_view other : others) causes->emplace(other, block);
}

void ScriptEffects::Causes(Doing doing, std::vector<std::string_view> blocks) {
  doings->emplace_back(doing, std::move(blocks));
}

bool ScriptEffects::CausedBy(const RoomPlayer* by, std::span<const std::string_view> blocks) {
  return std::ranges::any_of(doings.Get(), [&](const auto& one) {
    // The function is asked about the player only if its blocks share one with those given.
    return std::ranges::find_first_of(one.second, blocks) != one.second.end() && one.first(by);
  });
}

std::vector<std::string_view> ScriptEffects::WithCauses(std::span<const std::string_view> blocks) {
  std::vector<std::string_view> all(blocks.begin(), blocks.end());
  // The list grows while it is walked, so causes of causes are found too: if a causes b and b
  // causes c, then c becomes c, b and then c, b, a. An index is used because push_back may move
  // the elements. Skipping blocks already in the list is what ends the loop when blocks cause each
  // other.
  for (size_t i = 0; i < all.size(); ++i) {
    const auto [first, last] = causes->equal_range(all[i]);
    for (auto cause = first; cause != last; ++cause) {
      if (!std::ranges::count(all, cause->second)) all.push_back(cause->second);
    }
  }
  return all;
}

void ScriptEffects::Send(std::string_view kind, const std::string& payload, const Audience& audience,
                         const ScriptRun* run) {
  ScriptRun cause = run ? *run : ScriptRun();
  // Without a transport the effect falls to the branch below, even in a room.
  if ((ScriptAuthority::Online() || *ScriptAuthority::Away) && Transport.Get()) {
    Transport.Get()(std::string(kind), payload, audience, cause);
  } else if (ScriptAuthority::Reaches(audience, &cause)) {
    // Of the run only the actor and the depth go on to the handler; its token and context stay
    // behind.
    Apply(kind, payload, cause.TriggerActor, cause.Depth);
  }
}

void ScriptEffects::Apply(std::string_view kind, const std::string& payload, int32_t triggerActor, int32_t depth) {
  if (kind.empty()) return;
  auto handler = handlers->find(std::string(kind));
  if (handler == handlers->end()) {
    Log::Warning("[ScriptEffects] No handler for effect '" + std::string(kind) + "'.");
    return;
  }
  // One failing handler is logged and ends here, so that whoever sent or delivered the effect can
  // go on.
  try {
    handler->second.handler(payload, {.TriggerActor = triggerActor, .Depth = depth});
  } catch (...) {
    LogEscaped("An effect of a script", std::current_exception());
  }
}
