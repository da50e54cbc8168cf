#pragma once
#include "app/activity/seats/QueltSeat.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/panels/FeatureTab.h"

namespace Quelt::Creator {

// Where a creator says who may sit on a thing, and where on it.
class SeatTab final : public FeatureTab<QueltSeat> {
 public:
  SeatTab() : FeatureTab(QueltSeat::Kind, "seats.tab") {}
  void Tick(RuntimeMadeObject& object) override;
  static void Register();

  // So many places, side by side, all looking to where the viewer is.
  static void Spread(const Node& thing, SeatBlock& block, size_t places);

 protected:
  void Show(Node& page, QueltSeat& seat) override;

 private:
  void AddPlaceCard(Node& page, int place);
  void AddExact(Node& card, int place);
  void AddPlace();
  void Remove(int place);
  void Pick(int place);
  void Restyle();
  struct Card {
    Ref<Box> card;
    Ref<Node> more;
  };
  std::vector<Card> cards_;
  bool added_ = false;  // the last place is new: the page shows it
};

}  // namespace Quelt::Creator
