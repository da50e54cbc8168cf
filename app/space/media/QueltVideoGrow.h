#pragma once
#include "app/people/pointing/ClickableThing.h"
#include "app/people/pointing/QueltWorldClicks.h"
#include "engine/film/FilmPlayer.h"
#include "engine/physics/WorldPointer.h"

// Lets people open a film of a room in a window over the whole screen: with a click from near enough, with its prompt,
// or by a script.
class QueltVideoGrow final : public Component, public PointerTarget, public WorldClickable, public ClickedFromNearby {
 public:
  static constexpr double WatchSeconds = 0.5;

  void Grow();
  bool ClickWouldOpen() override { return MayOpen() && Within(); }
  bool OpensFromNearer() override { return MayOpen() && !Within(); }
  std::string Title() const;
  FilmPlayer* Film() const { return node().Below<FilmPlayer>(); }

  void OnStart() override { Watch(); }
  void OnFrame() override;
  void OnPointer(Message message) override;
  bool Hears(Message message) const override { return message == Press && Reach() >= 0; }

 private:
  float Reach() const;  // metres; 0: from anywhere, below 0: never
  bool Within() const;  // near enough to open it
  bool MayOpen() const;
  void Watch();
  void Area(Bounds& area);
  static bool CanPressNow();
  double nextWatch_ = 0;
};
