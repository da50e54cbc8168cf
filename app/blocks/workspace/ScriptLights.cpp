/*
 * Gathers the running and the missed scripts of a page from the devices in the room. Of adds what
 * others have told to what is known here, and while it is being called it sends out a question
 * from time to time. OnAsked notes who wants to know, Tell answers them as the state changes, and
 * OnTold keeps the answers. Both sides forget what isn't renewed, so nobody has to sign off.
 */
#include "app/blocks/workspace/ScriptLights.h"

#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/language/MissedMessages.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "base/PerRoom.h"
#include "engine/scene/Clock.h"

using Net = Quelt::Creator::QueltCreatorNet;
using Heads = ScriptLights::Heads;

namespace {

constexpr const char *AskKind = "scripts.lights", *TellKind = "scripts.run";
// Lasts is more than twice AsksEvery, so one lost question doesn't end the answers. TellsEvery
// limits them to about five a second for each asker.
constexpr double AsksEvery = 2, Lasts = 5, TellsEvery = 0.2;  // seconds

struct Lights {
  std::string page;
  Heads heads;
  FIELDS(page, heads)
};

struct Asker {
  std::string page;
  double askedAt = 0, toldAt = 0;
  Heads told;
};
struct Told {
  Lights lights;
  double at = 0;
};
struct Devices {
  // So far back that the first call of Of asks at once, even when the clock is near zero.
  double askedAt = -Lasts;
  std::map<int32_t, Asker> askers;  // by actor number, as are the next
  std::map<int32_t, Told> told;
};
PerRoom<Devices> devices;

Heads Here(const std::string& page) {
  const ExecutableContext* context = PageExecutionRegistry::GetContext(page);
  return context ? Heads{context->RunningScripts(), MissedMessages::Of(page)} : Heads();
}

void OnAsked(RoomPlayer* by, const std::string& page) {
  if (!by || by == Net::Me()) return;
  Asker& asker = devices->askers[by->actor];
  // Another page starts a new record: with toldAt back at zero, the answer doesn't wait for a
  // change.
  if (asker.page != page) asker = {.page = page};
  asker.askedAt = Clock::RealTime();
}

// Tells those who look at a page where its scripts stand: when that changes, and once after each question.
void Tell() {
  const double now = Clock::RealTime();
  std::erase_if(devices->askers, [now](const auto& one) { return one.second.askedAt + Lasts < now; });
  for (auto& [actor, asker] : devices->askers) {
    if (now < asker.toldAt + TellsEvery) continue;
    Heads heads = Here(asker.page);
    // Unchanged heads are sent again only if they hold something and a question has come since the
    // last answer; this renews them at the asker before they run out. Empty ones are sent once,
    // when they become empty, so that the lights go out without waiting for Lasts.
    if (heads == asker.told && (!heads.Any() || asker.toldAt > asker.askedAt)) continue;
    asker.told = heads;
    asker.toldAt = now;
    if (RoomPlayer* player = Net::Find(actor)) Net::Notice(TellKind, Lights{asker.page, std::move(heads)}, player);
  }
}

void OnTold(RoomPlayer* by, const Lights& lights) {
  if (by) devices->told[by->actor] = {lights, Clock::RealTime()};
}

}  // namespace

// Meant to be called again and again: the call itself keeps the questions going. They share one
// time, so changing the page doesn't send more of them.
Heads ScriptLights::Of(const std::string& page) {
  Heads heads = Here(page);
  if (!Net::Online()) return heads;
  const double now = Clock::RealTime();
  if (devices->askedAt + AsksEvery < now) {
    devices->askedAt = now;
    Net::Notice(AskKind, page);
  }
  for (const auto& [actor, told] : devices->told) {
    // A device's last answer may still be about a page looked at before, or be too old.
    if (told.lights.page != page || told.at + Lasts <= now) continue;
    const auto& [running, missed] = told.lights.heads;
    heads.running.insert(heads.running.end(), running.begin(), running.end());
    heads.missed.insert(heads.missed.end(), missed.begin(), missed.end());
  }
  return heads;
}

void ScriptLights::Boot() {
  Net::OnNotice(AskKind, &OnAsked, &Net::Anybody);
  Net::OnNotice(TellKind, &OnTold, &Net::Anybody);
  FrameMethods::UpdateEvent->Listen(Action<>(&Tell));
}
