/*
 * Declares the inspector page for gates: Show fills it with the help of the Add methods, while the
 * static calls register it and place new gates. For a gate that is drawn, its tab comes first and
 * the physics settings are hidden.
 */
#pragma once
#include "app/activity/gates/QueltGate.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/panels/FeatureTab.h"

namespace Quelt::Creator {

// Where a creator says what kind of gate a thing is, how it opens, and for whom.
class GateTab final : public FeatureTab<QueltGate> {
 public:
  GateTab() : FeatureTab(QueltGate::Kind, "gates.tab") {}
  bool OpensFirst(const RuntimeMadeObject& object) const override { return IsDrawn(object); }
  bool HidesPhysics(const RuntimeMadeObject& object) const override { return IsDrawn(object); }
  static void Register();
  static Task<Ref<RuntimeMadeObject>> Place(const char* kind, CreatorEdit::Spot spot);

 protected:
  void Show(Node& page, QueltGate& gate) override;

 private:
  static bool IsDrawn(const RuntimeMadeObject& object);
  void AddSizes(Node& page);
  void AddOpening(Node& page);
  void AddMore(Node& page);
  void AddTurnstile(Node& page);
  void AddKey(Node& page);
  void AddMessage(Node& page);
  void AddTry(Node& page);
  template <class F>
  void AddChoice(Node& page, const char* key, const std::vector<std::string>& values, const std::string& now, F set,
                 bool rebuild = false, const char* texts = "");
  // The language in which the message is shown and typed. Empty until the first Show, then kept
  // through rebuilds.
  std::string language_;
};

}  // namespace Quelt::Creator
