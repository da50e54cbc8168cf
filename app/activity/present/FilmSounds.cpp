/*
 * Loads the sounds of the present films ahead of time. Boot lets three change events set one
 * shared flag, and Fetch turns it into a single pass over narration, music and spoken acts,
 * however many changes came in between.
 */
#include "app/activity/present/FilmSounds.h"

#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/characters/QueltSpeech.h"
#include "app/activity/present/QueltCutscene.h"
#include "app/activity/present/QueltPresent.h"
#include "app/activity/voices/QueltVoices.h"
#include "app/interface/cover/QueltLoadingCover.h"

namespace Quelt::Creator {

namespace {

PerRun<bool> stale{false};

void Fetch(const LocText& text, const IVoiced& voice) {
  QueltVoices::Prepare(voice, QueltSpeech::LanguageFor(text, voice));
}

// Acts other than Say, and phrases that aren't found, are passed over.
void FetchPhrase(const ActClip& act) {
  const QueltCharacter* character = act.kind == ActClip::Say ? QueltCharacter::Get(act.character) : nullptr;
  const CharacterPhrase* phrase = character && character->Def() ? character->Def()->Phrase(act.value) : nullptr;
  if (!phrase) return;
  for (const PhraseVariant& variant : phrase->variants) Fetch(variant.text, variant);
}

}  // namespace

void FilmSounds::Fetch() {
  // While the cover shows, the flag stays set, so the work is put off and not lost.
  if (!*stale || UI::QueltLoadingCover::IsShowing) return;
  // Cleared before the pass, so a change during it leads to another.
  stale = false;
  const PresentBlock& pieces = QueltPresent::Pieces();
  for (const QueltCutscene* film : QueltCutscene::Present()) {
    for (const NarrationClip& clip : film->block().narration) {
      if (const NarrationLine* line = pieces.Line(clip.line)) Creator::Fetch(line->text, *line);
    }
    for (const MusicClip& clip : film->block().music) {
      const MusicTrack* track = pieces.Track(clip.cue.track);
      if (track && !track->url.empty()) QueltVoices::Load(track->url).Forget();
    }
    for (const ActClip& act : film->block().acts) FetchPhrase(act);
  }
}

void FilmSounds::Boot() {
  const Action<> changed([] { stale = true; });
  QueltCutscene::Changed->Listen(changed);
  QueltPresent::PiecesChanged->Listen(changed);
  QueltCharacter::PresentChanged->Listen(changed);
}

}  // namespace Quelt::Creator
