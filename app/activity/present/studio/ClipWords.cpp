/*
 * Turns clips into localized words. A text key is put together from a fixed beginning and the
 * clip's kind or action, and the name or value that belongs to it is looked up and added. Of gives
 * the full name, Brief the value alone where there is one, and TitleOf an icon with its heading.
 * Nothing is kept between calls, so words already on the screen stay old until they are asked for
 * again.
 */
#include "app/activity/present/studio/ClipWords.h"

#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/present/QueltPresent.h"
#include "app/activity/present/studio/ActValues.h"
#include "app/interface/kit/QueltLoc.h"
#include "base/Text.h"

namespace Quelt::Creator {

using UI::QueltLoc;

namespace {

// The word is the end of the text key itself, so a new kind or action needs its own text under
// that beginning.
std::string Say(const char* beginning, const std::string& word) { return QueltLoc::Get(beginning + word); }
// Without a value the words stand alone, with no label left waiting for its other half.
std::string With(const std::string& words, const std::string& value) {
  return value.empty() ? words : QueltLoc::Get("common.labelValue", {words, value});
}
// Empty for a cue other than Play and for a track that is not found; With and Brief both take that
// as having no value.
std::string TrackOf(const MusicClip& clip) {
  const MusicTrack* track = clip.cue.action == MusicCue::Play ? QueltPresent::Editing().Track(clip.cue.track) : nullptr;
  return track ? track->name : "";
}
// Upper case first, so that "#ffffff" counts as white. The short "#fff" matches neither and is
// called other.
std::string ColourOf(const FadeClip& fade) {
  const std::string colour = Text::Upper(fade.colour);
  return QueltLoc::Get(colour == "#000000"   ? "present.colour.black"
                       : colour == "#FFFFFF" ? "present.colour.white"
                                             : "present.colour.other");
}

}  // namespace

std::string ClipWords::Of(const ShotClip& shot) {
  return shot.name.empty() ? Say("present.shot.kind.", shot.kind) : shot.name;
}

std::string ClipWords::Of(const ActClip& act) { return With(Say("present.act.", act.kind), ActValues::Say(act)); }

std::string ClipWords::Of(const NarrationClip& clip) {
  const NarrationLine* line = QueltPresent::Editing().Line(clip.line);
  return line ? line->Name() : QueltLoc::Get("present.clip.chooseLine");
}

std::string ClipWords::Of(const MusicClip& clip) { return With(Say("present.music.", clip.cue.action), TrackOf(clip)); }

std::string ClipWords::Of(const CardClip& clip) {
  const CardDef* card = QueltPresent::Editing().Card(clip.card);
  return card ? card->Name() : QueltLoc::Get("present.clip.chooseCard");
}

// Whatever is not Out reads as a fade in.
std::string ClipWords::Of(const FadeClip& fade) {
  return QueltLoc::Get(fade.dir == FadeClip::Out ? "present.fade.out" : "present.fade.in", {ColourOf(fade)});
}

std::string ClipWords::Brief(const FadeClip& fade) { return ColourOf(fade); }

std::string ClipWords::Brief(const ActClip& act) {
  const std::string value = ActValues::Say(act);
  return value.empty() ? Of(act) : value;
}

// A cue without a track falls back on its full name, which is then the action alone.
std::string ClipWords::Brief(const MusicClip& clip) {
  const std::string track = TrackOf(clip);
  return track.empty() ? Of(clip) : track;
}

ClipWords::Title ClipWords::TitleOf(const ShotClip&) { return {"photo_camera_lg", QueltLoc::Get("present.clip.shot")}; }

ClipWords::Title ClipWords::TitleOf(const ActClip& act) {
  const QueltCharacter* character = QueltCharacter::Get(act.character);
  return {"person", character ? character->Name() : QueltLoc::Get("present.track.missing")};
}

ClipWords::Title ClipWords::TitleOf(const NarrationClip&) {
  return {"forum", QueltLoc::Get("present.track.narration")};
}
ClipWords::Title ClipWords::TitleOf(const MusicClip&) { return {"music_note", QueltLoc::Get("present.track.music")}; }
ClipWords::Title ClipWords::TitleOf(const CardClip&) { return {"text_fields_lg", QueltLoc::Get("present.clip.card")}; }
ClipWords::Title ClipWords::TitleOf(const FadeClip&) { return {"dark_mode", QueltLoc::Get("present.clip.fade")}; }

}  // namespace Quelt::Creator
