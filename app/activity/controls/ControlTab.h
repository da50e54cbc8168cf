#pragma once
#include "app/activity/controls/QueltControl.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/panels/FeatureTab.h"

namespace Quelt::Creator {

// Where a creator says what kind of control a thing is, how one uses it, and how each of its states looks.
class ControlTab final : public FeatureTab<QueltControl> {
 public:
  ControlTab() : FeatureTab(QueltControl::Kind, "objects.tab.use") {}
  std::string_view Id() const override { return "use"; }
  std::string Said(const RuntimeMadeObject& object) const override;
  static void Register();

 protected:
  void Show(Node& page, QueltControl& control) override;

 private:
  using Values = std::vector<std::pair<std::string, std::string>>;  // with what people read
  template <class F>
  void AddList(Node& page, const char* key, float width, const Values& values, const std::string& now, F set);
  template <class F>
  void AddWords(Node& page, const char* placeholder, const LocText& words, int longest, F of);
  template <class F>
  void AddNumber(Node& row, const char* key, float value, F set);
  void AddStates(Node& page);
  void AddState(Node& page, size_t row);
  void AddLamps(Node& card, const ControlState& state, size_t row);
  void AddKeypad(Node& page);
  void SetCode();
  void AddDial(Node& page);
  void AddUse(Node& page);
  template <class F>
  void EditState(size_t row, F change, bool rebuild = false);
  ControlState* StateIn(ControlBlock& block, size_t row) const;  // none: somebody has removed it

  Ref<TextField> codeField_;
  std::string language_, code_, codeFor_;  // a code that is being typed, and for whom
  std::vector<std::string> states_;        // the name of each row's state, as it is by now
};

}  // namespace Quelt::Creator
