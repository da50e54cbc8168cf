#pragma once
#include "app/interface/cards/QueltCardFactory.h"
#include "app/making/catalogue/CatalogueActions.h"

namespace Quelt::UI {

// The card of one thing of the catalogue. It says whether the thing is on this device and in the toolbox, and shows a
// download as it goes.
class QueltMediaCard final : public Component, public ClickHandler {
 public:
  static constexpr double StateEvery = 0.2;      // seconds
  static Node& Build(Node& parent, bool whole);  // whole: its picture is seen to its edges
  static void SeeWhole(QueltCardView& view);
  static void StandOnFloor(QueltCardView& view);  // pictures that were brought standing

  void Show(const CatalogueActions::Item& item);
  const CatalogueActions::Item& Item() const { return item_; }
  static std::string Length(float seconds);         // "2.5 s", "1:05"
  static bool Generic(const std::string& picture);  // no picture of the thing itself

  void OnFrame() override;
  void OnEnable() override;
  void OnDisable() override { LetGo(); }
  void OnPointerClick(PointerEvent& event) override;

 private:
  void Dress();
  void BringPicture();
  void Pictured();
  void LetGo();
  void State(bool force);
  void Say(const std::string& words, std::string_view icon, bool lit);
  void Menu(Vector2 at);
  Own<Sprite> Poster() const;

  Ref<QueltCardView> view_;
  CatalogueActions::Item item_;
  int shown_ = -1;
  double nextState_ = 0;
};

}  // namespace Quelt::UI
