#pragma once
#include "app/activity/characters/studio/CharacterStudio.h"

namespace Quelt::Creator {

// The studio's page for the looks and the name of a character.
class BodyPage final : public CharacterPage {
 public:
  static constexpr uint64_t LargestFile = 30 << 20;
  explicit BodyPage(CharacterStudio& studio);
  void Rebuild() override { CreatorUI::Refill(*page_, {this, &BodyPage::Build}); }
  void OnBody() override { BuildFace(); }

  // Checks the file on this device, then uploads it. Until that is done the old body stays.
  Task<> Upload(std::string path);

 private:
  const CharacterBody& body() const { return studio_->character().body; }
  void Build();
  void BuildSources();
  void BuildModel();
  void BuildPresets();
  void BuildUpload();
  void BuildRole(Node& group);
  void BuildSize(Node& group);
  void BuildFace();

  Ref<CharacterStudio> studio_;
  Ref<Box> page_, sources_, model_, face_;
  bool uploading_ = false;
};

}  // namespace Quelt::Creator
