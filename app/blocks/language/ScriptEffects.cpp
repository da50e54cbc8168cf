#include "app/blocks/language/ScriptEffects.h"

#include "base/Json.h"
#include "base/Waiting.h"

namespace {
struct Effect {
  ScriptEffects::Handler handler;
  std::vector<std::string_view> blocks;
};
PerRun<ByName<Effect>> handlers;
}  // namespace

void ScriptEffects::Register(std::string_view kind, Handler handler, std::vector<std::string_view> blocks) {
  if (handler && !kind.empty()) (*handlers)[std::string(kind)] = {handler, std::move(blocks)};
}

const std::vector<std::string_view>& ScriptEffects::BlocksOf(std::string_view kind) {
  static const std::vector<std::string_view> none;
  auto effect = handlers->find(std::string(kind));
  return effect == handlers->end() ? none : effect->second.blocks;
}

void ScriptEffects::Send(std::string_view kind, const std::string& payload, const Audience& audience,
                         const ScriptRun* run) {
  ScriptRun cause = run ? *run : ScriptRun();
  if (ScriptAuthority::Online() && Transport.Get()) {
    Transport.Get()(std::string(kind), payload, audience, cause);
  } else if (!audience.IsGroup() || audience.Contains(ScriptAuthority::LocalActor())) {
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
  try {
    handler->second.handler(payload, {.TriggerActor = triggerActor, .Depth = depth});
  } catch (...) {
    LogEscaped("An effect of a script", std::current_exception());
  }
}
