#pragma once
#include "app/making/editing/QueltEditTarget.h"

// Stands on a new thing until it can be measured: only then is it known how large it has to be, and how high, to stand
// on the floor. Whoever moves it meanwhile has the last word on its place. What has nothing to show goes again.
class QueltSpawnLanding final : public Component {
 public:
  static constexpr double ContentSeconds = 45, ShownSeconds = 1;  // until it is here; from then until it is seen
  float target = 0;                // metres along its largest side, or QueltSpawnSizing::KeepSize; 0: as it came
  std::optional<Vector3> onFloor;  // below its middle
  bool nearby = false;             // or on what one looks at, where there is room for it
  bool onTables = true;            // nearby; else it stays on the floor
  bool hangs = false;              // at the wall at which one looks, if one is near
  std::optional<Vector3> towards;  // the point at which one looks; none: in the middle of the picture
  Vector3 outwards = Up;           // away from that floor, or from a wall
  bool settles = false;            // on what is near, where things do so
  static inline PerRun<Event<RuntimeMadeObject&>> Landed;  // it has come to stand or hang, and can be measured
  // The flat part of a model that is made for words. They are read along its z.
  static constexpr std::string_view Lettering = "Lettering";
  // For things that others have made: onto what one looks at, or onto that floor.
  static QueltSpawnLanding& WhereOneLooks(Node& thing, Vector3 otherwise);
  // As a thing with this box, in metres along its own axes, rests on a surface: upright on a floor, flat on a wall.
  static void Rest(Quelt::Editing::EditPose& pose, const Bounds& box, Vector3 point, Vector3 outwards);
  void OnCreate() override;
  void OnFrame() override;

 private:
  using EditPose = Quelt::Editing::EditPose;
  void Settle(EditPose& pose, const Bounds& box) const;
  bool HangUp(EditPose& pose, const Bounds& box) const;
  void StandAsFurniture(EditPose& pose, const Bounds& box);
  void TakeAway();
  std::optional<EditPose> arrived_;
  std::optional<double> built_;
  double until_ = 0;
};
