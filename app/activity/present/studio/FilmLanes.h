#pragma once
#include "app/activity/present/CutsceneBlock.h"
#include "app/interface/kit/QueltTheme.h"

namespace Quelt::Creator {

// A film as its maker sees it on the timeline: a lane for the camera, one for each character, and one each for
// narration, music, cards and fades. Changes keep every clip within the film.
class FilmLanes {
 public:
  static constexpr const char *Camera = "camera", *Narration = "narration", *Music = "music", *Cards = "cards",
                              *Fades = "fades";
  static constexpr std::string_view OfCharacter = "char:";                          // and their id
  static constexpr float ShortestClip = 0.3f, ShortestFilm = 2, LongestFilm = 600;  // seconds

  struct Lane {
    std::string key, name;
    const char* icon;
    Color colour, mark;  // of the clips, and of the icon before the name
    bool operator==(const Lane&) const = default;
  };
  static std::vector<Lane> Of(const CutsceneBlock& film);
  static std::vector<std::string> Cast(const CutsceneBlock& film);  // also characters that only have something to do

  // Calls `use` with each clip of a lane as what it is: a ShotClip, an ActClip ...
  template <class Film, class F>
  static void Each(Film& film, std::string_view lane, F use);
  // The same with one clip. False: there is none with this id.
  template <class Film, class F>
  static bool With(Film& film, std::string_view id, F use);

  // ---- changing it
  static float Snap(float seconds) { return std::nearbyint(seconds * 10) / 10; }
  struct Span {
    float at = 0, len = 0;
  };
  static Span Fit(const CutsceneBlock& film, Span wanted);
  static void SetLength(CutsceneBlock& film, float seconds);
  static std::string Add(CutsceneBlock& film, std::string_view lane, float time);  // the new clip's id
  static void Remove(CutsceneBlock& film, std::string_view id);  // a character keeps their lane without anything to do

  // ---- where an editor begins
  static std::string FirstShot(const CutsceneBlock& film);
  static float FirstPicture(const CutsceneBlock& film);  // once it has faded in
  static CameraPose View(float aside = 0);               // what one sees now, or from so many metres to the right
};

template <class Film, class F>
void FilmLanes::Each(Film& film, std::string_view lane, F use) {
  const auto all = [&](auto& clips) {
    for (auto& clip : clips) use(clip);
  };
  if (lane == Camera) return all(film.shots);
  if (lane == Narration) return all(film.narration);
  if (lane == Music) return all(film.music);
  if (lane == Cards) return all(film.cards);
  if (lane == Fades) return all(film.fades);
  for (auto& act : film.acts) {
    if (act.character == lane.substr(OfCharacter.size())) use(act);
  }
}

template <class Film, class F>
bool FilmLanes::With(Film& film, std::string_view id, F use) {
  const auto found = [&](auto& clips) {
    for (auto& clip : clips) {
      if (clip.id == id) return use(clip), true;
    }
    return false;
  };
  return !id.empty() && (found(film.shots) || found(film.acts) || found(film.narration) || found(film.music) ||
                         found(film.cards) || found(film.fades));
}

}  // namespace Quelt::Creator
