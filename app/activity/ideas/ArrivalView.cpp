/*
 * Turns spawn points in place so that they face a spot a few metres ahead of the maker's start,
 * which stands for the middle of the activity. A point is left alone if it already looks roughly
 * that way, is too far off or has no open floor towards the spot.
 */
#include "app/activity/ideas/ArrivalView.h"

#include "app/activity/paths/QueltPoint.h"
#include "app/making/guidance/QueltSceneCheck.h"
#include "app/making/saving/SceneSaver.h"
#include "app/people/moving/FreeFloor.h"

namespace Quelt::Creator {

Task<> TurnArrivals() {
  constexpr float Before = 3, Far = 15, InView = 35;  // metres, degrees
  const auto start = QueltSceneCheck::Start();        // from where its maker tries it, and sees all of it
  if (!start) co_return;
  const Vector3 middle = start->place + Quaternion::Around(Up, start->heading) * Forward * Before;
  std::vector<Ref<QueltPoint>> points;  // some may be deleted meanwhile
  for (QueltPoint* point : QueltPoints::All()) points.emplace_back(point);
  bool turned = false;
  for (const Ref<QueltPoint>& point : points) {
    if (!point || !point->block().spawn) continue;
    const Vector3 from = point->Position(), way = middle - from;
    const float yaw = std::atan2(way.x, way.z) * ToDegrees;
    // The difference is wrapped first: a point at 350 degrees with the middle at 10 is 20 off, not
    // 340, and stays as it is.
    const bool isUnseen = std::abs(WrapDegrees(yaw - point->Yaw())) > InView;
    if (!isUnseen || way.Length() > Far || !FreeFloor::OpenBetween(from, middle)) continue;
    turned |=
        co_await (*CreatorEdit::move)(Ref<RuntimeMadeObject>(point->element()), from, Quaternion::Around(Up, yaw));
  }
  if (turned && SceneSaver::Instance) co_await SceneSaver::Instance->SaveLatest();
}

}  // namespace Quelt::Creator
