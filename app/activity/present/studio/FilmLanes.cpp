/*
 * Sorts a film's clips into lanes and changes them so that they stay within the film. It keeps no
 * state: each method works on the film it is given, and new clips take their first content from
 * the pieces being edited, the points and the main camera. A lane's key ties the methods together,
 * as Of makes it, and Each and Add choose the list of clips by it; for a character it is a prefix
 * and their id.
 */
#include "app/activity/present/studio/FilmLanes.h"

#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/paths/QueltPoint.h"
#include "app/activity/present/QueltPresent.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/making/panels/NewNumber.h"
#include "engine/render/Camera.h"

namespace Quelt::Creator {

using UI::QueltLoc;

namespace {

FilmLanes::Lane MakeLane(std::string key, std::string name, const char* icon, const char* colour, const char* mark) {
  return {std::move(key), std::move(name), icon, UI::QueltTheme::Hex(colour), UI::QueltTheme::Hex(mark)};
}

template <class Piece>
std::string First(const std::vector<Piece>& pieces) {
  // Empty if there is nothing yet; the new clip then refers to no piece.
  return pieces.empty() ? "" : pieces.front().id;
}

}  // namespace

std::vector<FilmLanes::Lane> FilmLanes::Of(const CutsceneBlock& film) {
  const auto say = [](const char* lane) { return QueltLoc::Get("present.track." + std::string(lane)); };
  std::vector<FilmLanes::Lane> lanes{MakeLane(Camera, say(Camera), "photo_camera_lg", "#3A76CC", "#6FA8FF")};
  for (const std::string& id : Cast(film)) {
    const QueltCharacter* character = QueltCharacter::Get(id);
    // A character who no longer exists keeps a lane under a substitute name, so that their clips
    // can still be seen and removed.
    lanes.push_back(MakeLane(std::string(OfCharacter) + id, character ? character->Name() : say("missing"), "person",
                             "#B84C73", "#F08AAE"));
  }
  lanes.push_back(MakeLane(Narration, say(Narration), "forum", "#7458C6", "#AE97F2"));
  lanes.push_back(MakeLane(Music, say(Music), "music_note", "#1F8052", "#3CCB8C"));
  lanes.push_back(MakeLane(Cards, say(Cards), "text_fields_lg", "#94690B", "#F0B93A"));
  lanes.push_back(MakeLane(Fades, say(Fades), "dark_mode", "#5F6E7C", "#A9B6C2"));
  return lanes;
}

// Those listed in the film come first, then those who only act, in the order of the acts, each
// once. A cast of "a" with acts of "b", "a" and "b" gives "a", "b".
std::vector<std::string> FilmLanes::Cast(const CutsceneBlock& film) {
  std::vector<std::string> cast;
  const auto add = [&](const std::string& id) {
    if (!id.empty() && !std::ranges::count(cast, id)) cast.push_back(id);
  };
  for (const std::string& id : film.cast) add(id);
  for (const ActClip& act : film.acts) add(act.character);
  return cast;
}

// ---- changing it

FilmLanes::Span FilmLanes::Fit(const CutsceneBlock& film, Span wanted) {
  // The length is settled first, because the latest possible start depends on it. In a film of 10
  // s, a wish for 2.26 s at 9.04 becomes 2.3 s at 7.7: the clip is moved and not cut.
  const float len = std::clamp(Snap(wanted.len), ShortestClip, std::max(film.length, ShortestClip));
  return {std::clamp(Snap(wanted.at), 0.0f, std::max(film.length - len, 0.0f)), len};
}

// Clips are never dropped, only moved and cut. When a film shrinks to 10 s, a clip of 4 s at 8
// keeps its start and lasts 2 s, and one at 12 moves to 9.7 with 0.3 s. Lengthening the film again
// doesn't bring the old values back.
void FilmLanes::SetLength(CutsceneBlock& film, float seconds) {
  film.length = std::clamp(seconds, ShortestFilm, LongestFilm);
  const auto fit = [&](auto& clips) {
    for (Clip& clip : clips) {
      clip.at = std::clamp(clip.at, 0.0f, film.length - ShortestClip);
      clip.len = std::clamp(clip.len, ShortestClip, std::max(film.length - clip.at, ShortestClip));
    }
  };
  fit(film.shots);
  fit(film.acts);
  fit(film.narration);
  fit(film.music);
  fit(film.cards);
  fit(film.fades);
}

std::string FilmLanes::Add(CutsceneBlock& film, std::string_view lane, float time) {
  const PresentBlock& pieces = QueltPresent::Editing();
  // Starts at least a second before the end, so that there is something to take hold of. At 9.6 in
  // a film of 10 s, a new shot begins at 9 and gets 1 s instead of its usual 4.
  const float at = Snap(std::min(time, std::max(film.length - 1, 0.0f))), left = film.length - at;
  const auto add = [&](auto& clips, std::string_view stem, float len, auto fill) {
    auto clip = typename std::remove_reference_t<decltype(clips)>::value_type();
    clip.id = film.FreeId(stem);
    clip.at = at;
    clip.len = std::max(std::min(len, left), ShortestClip);
    fill(clip);
    clips.push_back(clip);
    return clip.id;
  };
  if (lane == Camera) {
    return add(film.shots, "s", 4, [&](ShotClip& shot) {
      shot.name = NewName("present.shot.defaultName", film.shots, &ShotClip::name);
      // A new shot begins with what the creator sees now and glides 2 m to the right.
      shot.from = View();
      shot.to = View(2);
    });
  }
  if (lane == Narration) {
    const NarrationLine* line = pieces.lines.empty() ? nullptr : &pieces.lines.front();
    // A clip lasts as long as its line takes to say, but at least 1 s, and 3 s if there is no line
    // yet.
    const float len = line ? std::max(QueltPresent::LengthOf(*line), 1.0f) : 3;
    return add(film.narration, "n", len, [&](NarrationClip& clip) { clip.line = First(pieces.lines); });
  }
  if (lane == Music) {
    return add(film.music, "m", 2, [&](MusicClip& clip) { clip.cue.track = First(pieces.tracks); });
  }
  if (lane == Cards) return add(film.cards, "c", 3.5f, [&](CardClip& clip) { clip.card = First(pieces.cards); });
  if (lane == Fades) {
    // Fades in if it starts in the first half of the film, otherwise out.
    return add(film.fades, "f", 1,
               [&](FadeClip& fade) { fade.dir = at < film.length / 2 ? FadeClip::In : FadeClip::Out; });
  }
  // Any other key is taken for a character's lane, with their id after the prefix.
  return add(film.acts, "a", 1.5f, [&](ActClip& act) {
    act.character = lane.substr(OfCharacter.size());
    const std::vector<QueltPoint*> points = QueltPoints::All();
    if (!points.empty()) act.value = points.front()->Id();
  });
}

void FilmLanes::Remove(CutsceneBlock& film, std::string_view id) {
  const Clip* clip = film.Find(id);
  if (!clip) return;
  const auto act = std::ranges::find(film.acts, id, &ActClip::id);
  // Copied before the clip is removed, since the act is gone afterwards. It stays empty for clips
  // that aren't acts.
  const std::string character = act != film.acts.end() && clip == &*act ? act->character : "";
  film.Remove(*clip);
  // If that was the character's last act and the film doesn't list them, their lane would vanish,
  // so they are added to the cast.
  if (!character.empty() && !std::ranges::count(Cast(film), character)) film.cast.push_back(character);
}

// ---- where an editor begins

std::string FilmLanes::FirstShot(const CutsceneBlock& film) {
  // The earliest in time, which needn't be the first in the list.
  const auto first = std::ranges::min_element(film.shots, {}, &ShotClip::at);
  return first == film.shots.end() ? "" : first->id;
}

float FilmLanes::FirstPicture(const CutsceneBlock& film) {
  // Only a fade in at the very start counts. If it lasts 1.5 s, the editor begins at 1.5 and not
  // on a covered picture; without one it begins at 0.
  const auto fade =
      std::ranges::find_if(film.fades, [](const FadeClip& one) { return one.dir == FadeClip::In && one.at <= 0.01f; });
  return fade == film.fades.end() ? 0 : std::min(fade->End(), film.length);
}

CameraPose FilmLanes::View(float aside) {
  // Within this class, Camera is the key of a lane, so the engine's type needs the leading colons.
  const ::Camera* eye = ::Camera::Main();
  if (!eye) return {};
  const Quaternion turn = eye->node().rotation();
  // Aside means to the right as the camera is turned, not along an axis of the room.
  return CameraPose::Of(eye->node().position() + turn * Right * aside, turn);
}

}  // namespace Quelt::Creator
