#include "app/space/elements/QueltRemovedObjects.h"

void QueltRemovedObjects::NextVisit() {
  ++visit.Get();
  removed->clear();
}

void QueltRemovedObjects::Note(const std::string& id, int bornInVisit) {
  // What ends with its world was not removed from it.
  if (!id.empty() && bornInVisit == visit) removed->insert(id);
}
