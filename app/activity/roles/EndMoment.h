#pragma once
#include "app/activity/roles/OwnFigure.h"

namespace Quelt::Creator {

// How a lesson, a quiz or a list of tasks ends: the person here, large and lit like the room, and beside them what it
// came to.
//
//   EndMoment end = EndMoment::Add(body, 280);
//   EndMoment::CountUp(CreatorUI::Words(end.words, "40 / 60", TextRole::Display));
//   end.figure.Move(EndMoment::Joy);
struct EndMoment {
  static constexpr const char *Joy = "anim:cheer", *Comfort = "anim:thumbs_up";
  Box& words;  // a column
  OwnFigure& figure;

  static EndMoment Add(Node& parent, float height);
  static void CountUp(Label& words);  // the first number in them rises to what it is
};

}  // namespace Quelt::Creator
