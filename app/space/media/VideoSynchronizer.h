#pragma once
#include "engine/film/FilmPlayer.h"
#include "rooms/RoomView.h"

// Keeps a film that the room watches together: where it has drifted away from where it is at its owner's, it jumps
// there.
class VideoSynchronizer final : public Component {
 public:
  static constexpr double Drift = 3, Step = 0.5;  // seconds
  static constexpr double Nowhere = -1;           // said while others need not follow
  double Said() const;
  void OnCreate() override;

 private:
  bool Shared() const;
  void Write(RoomList& values);
  void Read(StreamReader& values, const SentBy& by);
  Ref<FilmPlayer> film_;
};
