#pragma once
#include "app/activity/hands/TakeableThings.h"
#include "app/people/pointing/LabelSpot.h"
#include "app/people/pointing/QueltInteractable.h"
#include "base/Only.h"

namespace Quelt::Creator {

// How people reach for items with keys, mouse and fingers: one prompt says what can be done with the thing that they
// look at, or with what they hold. Some things are taken by walking into them.
class QueltItemInput final : public Component {
 public:
  static constexpr float Reach = 1.8f, TouchReach = 0.6f, ChestHeight = 1.1f, FarAway = 8;  // metres
  static constexpr float AimAngle = 24;                                                     // degrees
  static inline Only<QueltItemInput> Instance;

  enum class Offer : uint8_t { None, Take, ToBag, Collect, Found, PutOn, GiveTo, PutDown };
  static bool HasKey() { return Instance && QueltInteractable::Focused() == Instance->prompt_.Get(); }  // E does it
  static Offer Offered() { return Instance ? Instance->offer_ : Offer::None; }                          // now
  static const ItemUnit* LookedAt();                                        // what the prompt is about
  static void OfferAlso(const std::vector<QueltWorldPrompt::Deed>& deeds);  // beside what E does
  static void Use();       // does what is offered, also where E does something else
  static void PutInBag();  // what the hand holds, else what one looks at
  static bool FitsBag();   // that can be done with it
  static void LookCloser();
  static bool Free();

  void OnCreate() override;
  void OnFrame() override;

 private:
  void Available(bool& may);
  void OfferHeld(bool& may);
  void OfferAimed(bool& may);
  void Say(Offer offer, const std::string& name = {});
  void Act();
  Takeable Best();
  void Touch();
  void Keys();
  bool HasActed() const;  // by the tap that is heard now
  bool LookWhereTapped();
  bool PutWhereTapped();
  void HearPress();
  void HearPressOnPlace();

  Ref<QueltInteractable> prompt_;
  Ref<Node> spot_;
  Takeable aimed_;
  Ref<QueltDropSpot> putInto_;
  Offer offer_ = Offer::None, said_ = Offer::None;
  std::string saidName_;
  std::optional<ItemUnit> about_;
  std::set<std::string> touching_;
  double nextBest_ = 0, nextTouch_ = 0;
  double pointedAt_ = 0;  // when the pointer last lay on what is aimed at
  int64_t actedAt_ = -1;  // the frame
  LabelSpot label_;
};

}  // namespace Quelt::Creator
