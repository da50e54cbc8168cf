#pragma once
#include "engine/film/FilmPlayer.h"

// The sound of films that don't sound from a place of their own: it fades as the player who hears it goes away.
class QueltFilmSound {
 public:
  static float Heard(Vector3 point, float volume, bool spatial, float near, float reach);
  static void SetVolume(FilmPlayer& film, float volume) { film.volume = volume; }
};
