#pragma once
#include "app/activity/items/ItemUnit.h"
#include "app/interface/kit/KeyLine.h"
#include "app/interface/notices/ScreenCard.h"
#include "app/interface/panels/CreatorUI.h"
#include "base/Only.h"

namespace Quelt::Creator {

// What people see of the things they carry: the hand, the bag, and which keys do something with an item. Phones have a
// round button. Both open the sheet, where one sorts, gives and looks closer.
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
  std::string KeysWords() const;
  void NumberKeys();

  Ref<UI::ScreenCard> bar_, keys_;
  Ref<UI::KeyLine> keysLine_;
  bool stale_ = true;
  Own<CreatorModal> sheet_;
  int chosen_ = -1;
  ItemUnit picked_;  // what lay in the chosen slot
  int slots_ = 0;    // that the bar has
};

}  // namespace Quelt::Creator
