#pragma once
#include "app/activity/kit/KitFinder.h"
#include "rooms/notebooks/Notebook.h"

namespace Quelt::Creator {

class QueltInfo;
class QueltItem;

// The player points at a thing and reads what it says of itself: an item, or one with an info card.
class KitScanner final : public KitFinder {
 public:
  static constexpr float Reach = 8, Angle = 4;  // metres; degrees beside the middle of the view

  static void Open();
  void Scan();
  Component* aimed() const { return aimed_.Get(); }

  void OnCreate() override;
  void OnDisable() override;

 protected:
  std::string_view Tool() const override;
  void Watch() override;
  void Press() override { Scan(); }
  void Escape() override;
  bool Listens() const override { return !card_ || !card_->IsShown(); }

 private:
  void Build();
  void ShowItem(const QueltItem& item);
  void ShowCard(const QueltInfo& info);
  void ShowReading();
  void Hide();

  Ref<Component> aimed_;  // a QueltItem or a QueltInfo
  Ref<Label> plate_;
  Ref<Box> ring_;
  Own<CreatorModal> card_;
  NotePin reading_;  // what the card says
};

}  // namespace Quelt::Creator
