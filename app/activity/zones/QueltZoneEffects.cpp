/*
 * Applies the effects of zones to the person on this device. Entering a zone leads to `Greet`,
 * which hands a title to `QueltZoneHud` or queues a short note; the frame loop then runs the
 * sound, the voices and the barrier at intervals and shows the queued notes once the screen is
 * free.
 */
#include "app/activity/zones/QueltZoneEffects.h"

#include <set>

#include "app/activity/zones/QueltZoneHud.h"
#include "app/activity/zones/QueltZonePresence.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/interface/notices/ScreenNews.h"
#include "app/interface/screen/DeviceManager.h"
#include "base/PerRoom.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

namespace {
PerRoom<std::set<std::string>> greeted;  // by zones that greet once
}

void QueltZoneEffects::Boot() { Scenes::Kept().Add("QueltZoneEffects").Add<QueltZoneEffects>(); }

void QueltZoneEffects::OnCreate() {
  ambience_ = node().AddChild("ZoneAmbient").Add<ZoneAmbience>();
  keepOut_ = node().Add<ZoneKeepOut>();
  voices_ = Make<ZoneVoices>();
  QueltZonePresence::LocalEntered->Listen(this, &QueltZoneEffects::Greet);
}

void QueltZoneEffects::OnFrame() {
  const double now = Clock::RealTime();
  if (now < nextCheck_) return;
  nextCheck_ = now + CheckSeconds;
  ambience_->Choose();
  voices_->Apply();
  voices_->Decide();
  keepOut_->Look();
  SayNotes();
}

void QueltZoneEffects::Greet(QueltZone& zone) {
  const MessageEffect& message = zone.block().effects.message;
  if (!ZoneState::EffectOn(&zone, ZoneState::Message)) return;
  const std::string title = message.title.Get(), line = message.line.Get();
  if (title.empty() && line.empty()) return;
  // A zone is put into `greeted` by `shown`, when its words really appear. Who leaves before that
  // is greeted at the next visit.
  if (message.show != MessageEffect::Always && greeted->contains(zone.Id())) return;
  const Action<> shown([id = zone.Id()] { greeted->insert(id); });
  // On a headset a note is shown as a title as well, so `notes_` stays empty there.
  if (message.style != MessageEffect::Note || DeviceManager::IsHeadset())
    return QueltZoneHud::PlaceTitle(zone, title, line, shown);
  notes_.push_back({Ref<QueltZone>(zone),
                    title.empty()  ? line
                    : line.empty() ? title
                                   : UI::QueltLoc::Get("zones.message.note", {title, line}),
                    shown});
}

// Shows the short messages of zones. They wait, as long as the player stands there: a newcomer may have to choose a
// role first.
void QueltZoneEffects::SayNotes() {
  std::erase_if(notes_, [](const Note& note) { return !QueltZonePresence::AmIn(note.zone.Get()); });
  if (notes_.empty() || !UI::ScreenNews::CanShow(UI::ScreenNews::Greeting)) return;
  // The queue is emptied before the first note is shown, so a note queued meanwhile waits for the
  // next check instead of disturbing this loop.
  for (const Note& note : std::exchange(notes_, {})) {
    note.shown();
    UI::PlayNotice::ShowIcon(note.words, "location_on");
  }
}

}  // namespace Quelt::Creator
