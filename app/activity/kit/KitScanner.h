#pragma once
#include "app/activity/kit/KitFinder.h"
#include "rooms/notebooks/Notebook.h"

class RuntimeMadeObject;

namespace Quelt::Creator {

class QueltInfo;
class QueltItem;

// The player points at a thing and reads what it says of itself: an item, or one with an info card. Where the mouse
// points, that is what is under the pointer, on a phone what one taps, else what is in the middle of the view.
class KitScanner final : public KitFinder {
 public:
  static constexpr float Reach = 8, Angle = 4;  // metres; degrees beside where one points

  static void Open();
  static bool CanRead(const RuntimeMadeObject& thing);
  void Scan();
  Component* aimed() const { return aimed_.Get(); }

  void OnCreate() override;
  void OnDisable() override;

 protected:
  std::string_view Tool() const override;
  void Opened() override;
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
  void Follow();
  bool Tapped();

  Ref<Component> aimed_;  // a QueltItem or a QueltInfo
  Ref<Label> plate_;
  Ref<Box> pointer_, ring_;
  Vector2 at_;           // where one points, in pixels
  bool turned_ = false;  // the mouse turned the view until the card came
  Own<CreatorModal> card_;
  NotePin reading_;  // what the card says
};

}  // namespace Quelt::Creator
