#pragma once
#include "app/activity/hands/QueltItemInput.h"
#include "app/interface/notices/ScreenCard.h"
#include "app/interface/panels/CreatorUI.h"
#include "base/Only.h"

namespace Quelt::Creator {

// What people see of the things they carry: the hand, the bag, and buttons for what can be done with an item. Phones
// have a round button. Both open the sheet, where one sorts, gives and looks closer.
class ItemBagHud final : public Component {
 public:
  static constexpr float Slot = 60;
  static inline Only<ItemBagHud> Instance;
  static bool Wanted();  // there are things to take, or one carries some
  static void OpenSheet();

  void OnCreate() override;
  void OnFrame() override;

 private:
  void Build();
  void Redraw();
  void FillSheet();
  void AddDetails(Node& page);
  void AddActions(Node& page, const ItemDef& def, const ItemUnit& unit);
  void ChooseSlot(int slot);
  struct Deeds {  // what can be done with an item now
    QueltItemInput::Offer use = QueltItemInput::Offer::None, byButton = QueltItemInput::Offer::None;
    bool toBag = false, stow = false, closer = false, fromBag = false;
    std::string thing;  // what they are about
    bool operator==(const Deeds&) const = default;
  };
  static Deeds FindDeeds();
  void ShowDeeds();
  void NumberKeys();

  Ref<UI::ScreenCard> bar_, keys_;
  Ref<Node> keyRow_;  // as wide as the bar below it
  Deeds deeds_;       // that have buttons
  bool stale_ = true;
  Own<CreatorModal> sheet_;
  int chosen_ = -1;
  ItemUnit picked_;  // what lay in the chosen slot
  int slots_ = 0;    // that the bar has
};

}  // namespace Quelt::Creator
