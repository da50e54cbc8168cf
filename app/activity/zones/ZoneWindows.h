#pragma once
#include "app/activity/zones/QueltZone.h"
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// Where the maker of a zone sets one thing that it does: voices, message, sound, keeping people out. Each control
// writes at once.
class ZoneWindows final : public Object {
 public:
  static void Open(QueltZone& zone, std::string_view effect);
  static void Switch(ZoneBlock& block, std::string_view effect, bool on);

 private:
  static ZoneWindows& Ensure();
  template <class F>
  void Save(F change);
  template <class F>
  Action<int> Saves(F change);
  void Build();
  void Fill();
  void BuildVoice();
  void BuildMessage();
  void BuildAmbient();
  void BuildKeepOut();
  void AddLanguages(const char* labelKey);
  void AddWords(const char* placeholderKey, const LocText& words, int longest, LocText& (*in)(ZoneEffects&));
  void AddChoice(const char* labelKey, const std::vector<std::string>& choices, int chosen, const Action<int>& changed);
  Node& body() const { return *modal_->body; }

  Own<CreatorModal> modal_;
  Ref<QueltZone> zone_;
  std::string effect_, language_;
};

}  // namespace Quelt::Creator
