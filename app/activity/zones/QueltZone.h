#pragma once
#include "app/activity/zones/ZoneBlock.h"
#include "app/activity/zones/ZoneDrawing.h"
#include "app/activity/zones/ZoneState.h"
#include "app/space/elements/PlacedFeature.h"
#include "app/space/elements/QueltRecords.h"

namespace Quelt::Creator {

// A region of the space that notices who is inside, and does something to them. Its makers see it; in play it is seen
// only if it says so. `QueltZonePresence` knows who is in which.
class QueltZone final : public PlacedMarker<QueltZone, ZoneBlock> {
 public:
  static constexpr const char* Kind = "zone";

  // Where it is at this moment, for who asks about many places.
  struct Standing {
    const ZoneRegion& region;
    Vector3 origin;
    Quaternion back;
    Vector3 Seen(Vector3 place) const { return back * (place - origin); }
    bool Contains(Vector3 place) const {
      return (place - origin).LengthSquared() <= region.Reach() * region.Reach() && region.Contains(Seen(place));
    }
  };
  Standing Now() const { return {region_, node().position(), Turn().Inverse()}; }
  bool Contains(Vector3 place) const { return Now().Contains(place); }
  bool Crossed(Vector3 from, Vector3 to) const;
  Vector3 NearestOutside(Vector3 place, float margin) const;
  float AwayFrom(Vector3 place) const;  // its floor, in metres
  float Height() const { return region_.height(); }
  std::vector<Vector2> Outline() const { return region_.outline(); }  // seen from the zone: x and z
  float Area() const { return region_.Area(); }
  float Volume() const { return Area() * std::max(Height(), 0.1f); }  // where zones overlap, the smallest counts
  Vector3 Place(Vector3 seen) const { return node().position() + Turn() * seen; }  // in the world
  Quaternion Turn() const;
  Bounds WorldBounds() const;

  Color Colour() const;
  std::string SizeWords() const;
  void SelectAndFrame();

  ZoneState::Switches switches;

  // Somebody came or left, named as by ZoneWho::Key; and how many people are in it now.
  Event<const std::string&> OnEnter, OnLeave;
  Event<> OnFirstIn, OnLastOut;
  Event<int> OnCountChanged;
  static inline PerRun<Event<>> Changed;  // one came, went, or is another now

  void OnBlock() override;
  void OnShown() override;
  void OnHidden() override;
  void OnLateFrame() override;
  void OnDestroy() override;

 private:
  ZoneRegion region_;
  Live<Own<ZoneDrawing>> drawing_;
};

}  // namespace Quelt::Creator
