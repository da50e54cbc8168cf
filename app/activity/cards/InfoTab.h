#pragma once
#include "app/activity/cards/QueltInfo.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/panels/FeatureTab.h"

namespace Quelt::Creator {

// Where a creator writes the card of a thing.
class InfoTab final : public FeatureTab<QueltInfo> {
 public:
  InfoTab() : FeatureTab(QueltInfo::Kind, "info.tab") {}
  static void Register();  // the page, and the role by which a thing gets a card

 protected:
  void Show(Node& page, QueltInfo& card) override;

 private:
  void AddWords(Node& page, const InfoBlock& block);
  void AddPictures(Node& page, const InfoBlock& block);
  void AddSound(Node& page, const InfoBlock& block);
  void AddWays(Node& page, const InfoBlock& block);
  void AddClue(Node& page, const InfoBlock& block);
  void AddActions(Node& page);
  template <class F>
  void Change(F change, bool rebuild = false);  // for everybody
  void Clip(LocText& text, const std::string& typed, size_t most) const;
  std::string language_;  // that is being written
};

}  // namespace Quelt::Creator
