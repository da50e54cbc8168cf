#include "app/activity/paths/QueltMoves.h"
#include "app/activity/paths/QueltPath.h"
#include "app/activity/paths/QueltPoint.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityPaths(Start& start) {
  start.Loaded([] {
    QueltRecords::Add<QueltPoint>(QueltPoint::Kind, &QueltPoint::FromOlder);
    QueltRecords::Add<QueltPath>(QueltPath::Kind);
    QueltPaths::Boot();
    QueltMoves::Boot();
  });
}
