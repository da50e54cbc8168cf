#pragma once
#include "app/lab/stations/LabStation.h"
#include "base/Task.h"

namespace Quelt::Interactables {

// Copies of a station with all that stands on it, for the other teams. They fill a grid whose first place is the
// station's own: to its right, then row by row behind it.
struct StationCopies {
  int count = 4, columns = 4;
  float gap = 0.4f;  // metres between two of them

  Vector3 Offset(const LabStation& station, int cell) const;
  // The next cells in which no station stands yet, as many as are to be made.
  std::vector<Vector3> FreeCells(const LabStation& station) const;
  void Make(const LabStation& station) const;  // one step for undo
};

}  // namespace Quelt::Interactables
