#include "app/space/elements/QueltRemovedObjects.h"

void QueltRemovedObjects::NextVisit() {
  ++visit.Get();
  removed->clear();
  taken->clear();
}

void QueltRemovedObjects::Note(const std::string& id, int bornInVisit, bool byPlay) {
  // What ends with its world was not removed from it.
  if (!id.empty() && bornInVisit == visit) (byPlay ? taken : removed)->insert(id);
}

void QueltRemovedObjects::Forget(const std::string& id) {
  removed->erase(id);
  taken->erase(id);
}
