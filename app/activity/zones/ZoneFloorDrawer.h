#pragma once
#include "app/activity/zones/QueltZone.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/editing/marks/EditPointerClaims.h"
#include "base/Only.h"

class LineRenderer;

namespace Quelt::Creator {

// Draws the outline of a zone on the floor, corner by corner. Closed, its corners can be dragged, removed and put
// between others.
class ZoneFloorDrawer final : public Component, public Editing::IEditPointerClaim {
 public:
  static constexpr int Order = -10;  // hears Escape before the editor, which would deselect the zone
  static void Begin(QueltZone& zone);
  static bool Active() { return instance_.Get() != nullptr; }
  static void Finish(bool keep);
  static std::vector<Vector2> Squared(
      const std::vector<Vector2>& corners);  // every corner a right angle, as far as can be

  void OnCreate() override;
  void OnFrame() override;
  void OnDestroy() override;
  bool TryPress(Vector2 point, const Camera& view) override;
  void Drag(Vector2 point, const Camera& view) override;
  void Release(bool completed) override;

 private:
  static constexpr size_t None = SIZE_MAX;
  struct Press {
    Vector2 from, at;
    size_t corner = None;
    double since = 0;
    bool moved = false;
  };
  struct Edge {
    size_t after;
    Vector3 place;
  };
  void Take(QueltZone& zone);
  void Follow();
  void BuildHelp();
  void Redraw();
  void ShowGhost(Vector2 point);
  void Tap(const Press& press);
  std::optional<Edge> EdgeUnder(Vector2 point) const;
  size_t CornerUnder(Vector2 point) const;
  void Remove(size_t corner);
  void SquareCorners();
  void Store();
  Vector2 Snapped(size_t corner, Vector2 place) const;
  Vector3 World(Vector2 corner) const;
  Vector2 Local(Vector3 place) const;
  std::vector<Vector3> Places() const;

  static inline Only<ZoneFloorDrawer> instance_;
  Ref<QueltZone> zone_;
  std::vector<Vector2> corners_;  // seen from the zone
  std::vector<Vector2> kept_;     // those that the zone has
  bool closed_ = false;
  std::optional<Press> press_;
  Ref<Canvas> canvas_;
  Ref<Label> name_, stats_, tip_;
  Ref<Node> marks_;
  Ref<LineRenderer> lines_, ghost_;
};

}  // namespace Quelt::Creator
