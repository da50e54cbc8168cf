/*
 * Entering the zone round an arch looks up the clip of its poem and appends it to the queue of the
 * shared speaker, which plays it when its turn comes. Without a clip or a speaker, the queue stays
 * as it was.
 */
#include "app/worlds/museum/SDK_Poesie_AudioTriggering.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/worlds/OwnZone.h"
#include "app/worlds/museum/SDK_Poesie_SpeakerManager.h"
#include "engine/bundles/Resources.h"

void SDK_Poesie_AudioTriggering::OnCreate() {
  constexpr float Reach = 2.2f;  // metres
  node().Add<OwnZone>([this](OwnZone& zone) {
    zone.reach = Reach;
    zone.Entered.Listen(this, &SDK_Poesie_AudioTriggering::OnEnter);
  });
}

Own<SoundClip> SDK_Poesie_AudioTriggering::Recording(int poem) {
  return Resources::Get<SoundClip>("poems/" + Quelt::UI::QueltLoc::Language() + "/" + std::to_string(poem));
}

void SDK_Poesie_AudioTriggering::OnEnter() {
  if (Own<SoundClip> clip = Recording(poem); clip && speakerManager) speakerManager->sources.push_back(std::move(clip));
}
