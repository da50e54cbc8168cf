#include "app/blocks/language/ScriptEffects.h"

#include "base/Json.h"
#include "base/Waiting.h"

namespace {
PerRun<ByName<ScriptEffects::Handler>> handlers;
}

void ScriptEffects::Register(std::string_view kind, Handler handler) {
  if (handler && !kind.empty()) (*handlers)[std::string(kind)] = handler;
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
    handler->second(payload, {.TriggerActor = triggerActor, .Depth = depth});
  } catch (...) {
    LogEscaped("An effect of a script", std::current_exception());
  }
}
