#pragma once
#include "app/activity/seats/QueltSeat.h"
#include "app/making/editing/marks/EditPointerClaims.h"
#include "base/Only.h"

namespace Quelt::Creator {

// Handles on the place of a seat that its maker has chosen: arrows and a disc move it, a ring turns it. A figure shows
// how people will sit there.
class SeatHandles final : public Component, public Editing::IEditPointerClaim {
 public:
  enum class Part : uint8_t { None, X, Y, Z, Ring, Middle };
  static void Showing(QueltSeat& seat);  // for a moment: who has its page open says it again and again
  static bool ShowsOn(const QueltSeat& seat) { return instance_ && instance_->Target() == &seat; }

  void OnCreate() override;
  void OnEnable() override { Editing::EditPointerClaims::Add(this); }
  void OnDisable() override;
  void OnLateFrame() override;
  bool TryPress(Vector2 point, const Camera& view) override;
  void Drag(Vector2 point, const Camera& view) override;
  void Release(bool completed) override;

 private:
  QueltSeat* Target() const;
  float ArmAt(Vector3 place, const Camera& view) const;
  Part PartUnder(Vector2 point, const Camera& view, const QueltSeat& seat, int place) const;
  void Draw(const Camera& view, const QueltSeat& seat, int place, Part active) const;
  void DrawGhost(const QueltSeat& seat, int place) const;
  void Cancel();

  static inline Only<QueltSeat> shown_;
  static inline PerRun<double> shownAt_{-10.0};
  static inline Only<SeatHandles> instance_;
  struct Held {
    Ref<QueltSeat> seat;
    int place;
    Part part;
    Vector3 start, now, axis;
    float startYaw, nowYaw, along, angle, sense;
    std::optional<Vector3> ground;
    bool dragged = false;
  };
  std::optional<Held> held_;
};

}  // namespace Quelt::Creator
