#pragma once
#include "app/activity/zones/QueltZone.h"
#include "app/making/editing/marks/EditPointerClaims.h"
#include "app/space/nodes/ElementText.h"

namespace Quelt::Creator {

// Handles on the sides of the zone that is selected: pulled, they make it larger or smaller. The opposite side stays.
class ZoneHandles final : public Component, public Editing::IEditPointerClaim {
 public:
  static constexpr float PickPixels = 26, LeastMove = 0.02f;  // metres
  struct Handle {
    enum Kind : uint8_t { Width, Depth, Radius, Height } kind = Height;
    Vector3 place, out;  // seen from the zone
  };
  static std::vector<Handle> HandlesOf(const ZoneShape& shape);
  // Pulled outwards by that many metres; answers how far the middle of the zone goes along with it.
  static float Resize(ZoneShape& shape, const Handle& handle, float metres);

  static void Boot();
  void OnEnable() override;
  void OnDisable() override;
  void OnLateFrame() override;
  bool TryPress(Vector2 point, const Camera& view) override;
  void Drag(Vector2 point, const Camera& view) override;
  void Release(bool completed) override;

 private:
  void Build(QueltZone* zone);
  void Place();
  void TellPlaces(std::vector<Rect>& places);
  float Pulled(Vector2 point, const Camera& view) const;
  static Task<> Keep(Ref<QueltZone> zone, ZoneShape shape, Vector3 place);
  static std::string Words(const ZoneShape& shape);

  Ref<QueltZone> zone_;
  std::string shape_;  // for which they were built
  std::vector<Handle> handles_;
  std::vector<Ref<Node>> marks_;
  Ref<ElementText> size_;
  struct Held {
    size_t handle;
    float from, metres;
    Vector3 place, out;
    ZoneShape before;
  };
  std::optional<Held> held_;
};

}  // namespace Quelt::Creator
