#pragma once
#include "engine/film/FilmPlayer.h"

// Players for films that rooms, lessons and libraries show on a texture.
class QueltVideoPlayers {
 public:
  // Asleep until it is opened. Without a texture it makes its own in the film's size.
  static FilmPlayer& Make(Node& parent, std::string name, bool sound, const Own<Texture>& target = nullptr);
  static void Aim(FilmPlayer& player, std::string address);
  static void Open(FilmPlayer* player, std::string address);  // gets it ready; the caller plays it
  static void Discard(FilmPlayer* player, bool freeTexture);
};
