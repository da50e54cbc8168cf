/*
 * Duplicates a station together with what stands on it into free cells of a grid. Make first
 * gathers the elements and the offsets, then Copy clones everything cell by cell. Both lists are
 * passed by value, so they outlast the waiting.
 */
#include "app/lab/studio/StationCopies.h"

#include "app/interface/notices/QueltToasts.h"
#include "app/making/editing/QueltEditRecorder.h"
#include "app/space/elements/RuntimeMadeObject.h"

namespace Quelt::Interactables {

namespace {

using Elements = std::vector<Ref<RuntimeMadeObject>>;

// The station comes first, followed by the members that still exist and have an element.
Elements ElementsOf(const LabStation& station) {
  Elements all{Ref<RuntimeMadeObject>(station.Lab().Made())};
  for (const Ref<LabObject>& member : station.Members()) {
    if (member && member->Made()) all.emplace_back(*member->Made());
  }
  return all;
}

// The station's number on the device that copies it, and so its place among all, follows the order of the cells.
Task<> Copy(Elements elements, std::vector<Vector3> offsets) {
  // Held until the coroutine ends, so it spans the clones of all cells.
  const QueltEditRecorder::Together together;
  int made = 0;
  for (const Vector3 offset : offsets) {
    std::vector<Task<Ref<Node>>> coming;
    for (const Ref<RuntimeMadeObject>& element : elements) {
      if (element) coming.push_back(element->CloneObjectAt(element->node().position() + offset));
    }
    bool whole = !coming.empty();
    // The await stands before the &&, so each clone is awaited even after one has failed. A copy
    // counts only if all its parts came.
    for (Task<Ref<Node>>& one : coming) whole = (co_await one) && whole;
    made += whole;
  }
  if (made > 0)
    UI::QueltToasts::ShowKeyWith("lab.station.duplicated", UI::ToastKind::Success, {made});
  else
    UI::QueltToasts::ShowKey("lab.kit.notPlaced", UI::ToastKind::Warning);
}

}  // namespace

Vector3 StationCopies::Offset(const LabStation& station, int cell) const {
  const Quaternion turn = station.node().rotation();
  // With 3 columns, cell 4 is column 1, row 1. At width 2, depth 1 and gap 0.5, that is 2.5 to the
  // right and 1.5 back, in the station's own heading. Needs columns of at least 1.
  const auto column = static_cast<float>(cell % columns), row = static_cast<float>(cell / columns);
  return turn * Right * ((station.Width() + gap) * column) - turn * Forward * ((station.Depth() + gap) * row);
}

std::vector<Vector3> StationCopies::FreeCells(const LabStation& station) const {
  const float near = std::min(station.Width(), station.Depth()) / 2;
  const Vector3 from = station.node().position();
  std::vector<Vector3> free;
  // Cell 0 is the station itself. Taken cells do not count, so the copies may reach further rows
  // than count alone would need.
  for (int cell = 1; static_cast<int>(free.size()) < count; ++cell) {
    const Vector3 offset = Offset(station, cell);
    const bool taken = std::ranges::any_of(LabObject::Present(), [&](const LabObject* other) {
      // Only other stations block a cell, when their origin is nearer than half the shorter side.
      return other->kind == LabStation::KindId && (other->node().position() - from - offset).Length() < near;
    });
    if (!taken) free.push_back(offset);
  }
  return free;
}

void StationCopies::Make(const LabStation& station) const { Copy(ElementsOf(station), FreeCells(station)).Forget(); }

}  // namespace Quelt::Interactables
