/*
 * Holds the view from above the bench, with back_ as the mark that it is open. Begin() sets up the
 * close-up, the way back and the hold on moving; End() undoes all three, whether the button,
 * OnFrame or OnDisable calls it.
 */
#include "app/worlds/museum/LaserView.h"

#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/lab/card/LabCloseUp.h"
#include "app/people/players/MyFeet.h"
#include "app/people/pointing/QueltSight.h"
#include "app/room/places/CloseViewBack.h"
#include "app/worlds/WorldPlan.h"

using Quelt::Interactables::LabCloseUp;

void LaserView::Begin() {
  const std::optional<Vector3> feet = MyFeet();
  if (IsClose() || !feet) return;
  Bounds bench;
  for (const char* piece : {"laser", "glass block", "half disc", "prism", "mirror", "target"})
    bench.Add(QueltSight::DrawnArea(&WorldPlan::Piece(piece)));
  constexpr float Heading = -90;  // the bench stands at a wall
  LabCloseUp::Over(bench, Heading);
  if (!LabCloseUp::Active()) return;  // they look through their own eyes
  feet_ = *feet;
  back_ = CloseViewBack::Show({this, &LaserView::End}).node();
  QueltMoveLock::Hold(this);
}

void LaserView::End() {
  if (!IsClose()) return;
  // back_ is emptied before the node goes, so a further call to End() finds the view closed and
  // does nothing.
  Destroy(*std::exchange(back_, nullptr));
  QueltMoveLock::Drop(this);
  LabCloseUp::End();
}

void LaserView::OnFrame() {
  constexpr float Moved = 1;  // metres, by somebody else
  const std::optional<Vector3> feet = MyFeet();
  if (IsClose() && (EditMode::IsOn() || (feet && Distance(*feet, feet_) > Moved))) End();
}
