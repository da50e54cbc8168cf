#pragma once
#include "app/activity/screens/QueltObjectScreen.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/panels/FeatureTab.h"

namespace Quelt::Creator {

// Where a creator says what a screen shows, how it looks and where it lies on its thing.
class ScreenTab final : public FeatureTab<QueltObjectScreen> {
 public:
  static constexpr size_t MostLines = 6, MostValues = 4, MostPictures = 12;
  static constexpr int LineLength = 80, TitleLength = 40;
  ScreenTab() : FeatureTab(QueltObjectScreen::Kind, "screens.tab") {}
  bool Applies(const RuntimeMadeObject& object) const override;
  static void Register();

 protected:
  void Show(Node& page, QueltObjectScreen& screen) override;

 private:
  template <class Values, class Say, class Of>
  void AddList(Node& page, const std::string& key, const Values& values, Say say, Of of);  // `of`: a value of a block
  void AddLines(Node& page);
  void AddLine(Node& page, size_t index);
  void AddWhoseValues(Node& page);
  void PickValue(Box& at, size_t line);
  void AddPictures(Node& page);
  void AddPictureButton(Node& row, const char* type, const char* key, const char* icon);
  void AddRanking(Node& page);
  void AddPlace(Node& page);
  template <class F>
  void EditLine(size_t index, F change, bool rebuild);

  std::string language_;
};

}  // namespace Quelt::Creator
