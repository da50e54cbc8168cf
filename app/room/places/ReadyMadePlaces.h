#pragma once
#include "app/interface/panels/CreatorModal.h"
#include "app/room/places/PlayersPositionChanger.h"
#include "app/space/surroundings/EnvironementSelector.h"
#include "base/Only.h"

class QueltSpaceVideo;
class Surroundings;

// The offers of a ready-made space to those who are in it, where its plan says so: areas to gather in, several ways to
// set the room, pictures to look at closely, a film, a door that leads outside.
class ReadyMadePlaces final : public Component {
 public:
  static inline Only<ReadyMadePlaces> Here;
  static void AddTools();                               // for those who lead the class
  static inline PerRun<Event<ReadyMadePlaces&>> Built;  // all of it stands in its scene, to be made usable

  PlayersPositionChanger& Gathering() const { return *gathering_; }
  EnvironementSelector& Arrangement() const { return *arrangement_; }

  void OnCreate() override;

 private:
  void Build(Surroundings& ground);
  void AddAreas(Surroundings& ground);
  void AddCloseViews(Surroundings& ground);
  void AddFilm(Surroundings& ground);
  void AddPictures(Surroundings& ground);
  void AddBalls(Surroundings& ground);
  static Task<> BringStill(Ref<QueltSpaceVideo> film, std::string link);
  void AddWayOut(Surroundings& ground);
  void ChooseArrangement();
  Ref<PlayersPositionChanger> gathering_;
  Ref<EnvironementSelector> arrangement_;
  Own<Quelt::Creator::CreatorModal> choice_;
};
