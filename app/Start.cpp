#include "app/Start.h"

#include "app/entry/Start.h"
#include "app/interface/Start.h"
#include "app/people/Start.h"
#include "app/space/Start.h"
#include "engine/Start.h"

void StartQuelt(Start& start) {
  StartEngine(start);
  StartInterface(start);
  StartEntry(start);
  StartPeople(start);
  StartSpace(start);
}
