#pragma once
#include "app/activity/seats/SeatBlock.h"
#include "app/activity/seats/SeatPlaces.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/space/elements/PlacedFeature.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"

namespace Quelt::Creator {

// A thing on which people sit. Each of its places offers itself to who is near and may go there.
class QueltSeat final : public PlacedFeature<QueltSeat, SeatBlock>, public SeatPlaces {
 public:
  static constexpr const char* Kind = "seat";
  static constexpr float Reach = 1.6f;  // metres

  bool IsFixed() const override { return false; }  // people may carry a chair
  Node& Where() const override { return node(); }
  std::string_view SeatId() const override { return Id(); }
  int PlaceCount() const override { return static_cast<int>(block().places.size()); }
  int PlaceKey(int place) const override { return block().KeyOf(static_cast<size_t>(place)); }
  Vector3 PlacePoint(int place) const override;
  Quaternion PlaceTurn(int place) const override;
  bool Available(int place) const;  // to who plays here
  void Toggle(int place);           // gets up, or sits down if that is possible

  // ---- for its makers
  int highlight = -1;  // the place that is being set
  void Preview(int place, Vector3 point, float yaw);
  void EndPreview();

  void OnBlock() override;
  void OnShown() override;
  void OnHidden() override;
  void OnLateFrame() override;
  void OnDestroy() override;

 private:
  void BuildPrompts();
  void PlacePrompts();
  void DrawMarkers(bool editing);
  struct Prompt {
    Ref<QueltInteractable> use;
    bool stands = false;  // it offers to get up
  };
  Live<std::vector<Prompt>> prompts_;
  Live<std::vector<Ref<Node>>> markers_;
  struct Shown {
    int place = -1;
    Vector3 local;
    float yaw = 0;
  };
  Live<Shown> preview_;
  Live<Matrix4> placed_;
  Live<double> nextMeasure_;
  bool editing_ = false;
};

}  // namespace Quelt::Creator
