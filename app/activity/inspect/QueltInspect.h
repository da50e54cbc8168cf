#pragma once
#include "app/activity/cards/QueltInfo.h"
#include "app/activity/inspect/InspectBlock.h"
#include "app/space/elements/RuntimeMadeObject.h"

class QueltHandTouch;

namespace Quelt::Creator {

// A thing that people can look at closely: in a view of its own, or in a headset as a copy in their hand. Each does so
// for themselves, and nobody else sees anything of it.
class QueltInspect final : public PlacedFeature<QueltInspect, InspectBlock> {
 public:
  static constexpr const char *Kind = "inspect", *OpenNotice = "inspect.open", *CloseNotice = "inspect.close";

  static std::vector<QueltInspect*> Present() { return QueltRecords::All<QueltInspect>(Kind); }
  bool IsFixed() const override { return false; }
  std::string Title() const;
  QueltInfo* Info() const { return node().Get<QueltInfo>(); }

  // A thing that is used by its prompt is looked at by a click.
  bool OpensByPress() const;
  bool RealGrab() const;  // in a headset it is taken itself
  bool CanLook() const;   // whoever plays here, now
  void Begin();
  void Try();  // for its maker, also while the space is edited; nobody hears of it

  // Outside a room it is here, whoever was meant.
  void OpenFor(const std::vector<RoomPlayer*>& people);
  static void CloseFor(const std::vector<RoomPlayer*>& people);
  static void CloseHere();

  static inline PerRun<Event<QueltInspect&>> Inspected;  // by who plays here
  static inline PerRun<Event<>> ListChanged;

  static void Boot();
  void OnCreate() override;
  void OnStart() override;
  void OnDestroy() override;

 private:
  void Available(bool& may);
  void Grip(bool leftHand);
  void Told();
  Ref<QueltInteractable> use_;
  Ref<QueltHandTouch> touch_;
  Ref<Node> spot_;
};

}  // namespace Quelt::Creator
