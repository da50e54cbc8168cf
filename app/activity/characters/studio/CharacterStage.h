#pragma once
#include "app/activity/characters/QueltCharacterBody.h"
#include "app/activity/motions/QueltMotionPreview.h"
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// The character that somebody makes, as it is at this moment. It stands, walks and talks beside all tabs of the studio.
class CharacterStage final : public Object {
 public:
  explicit CharacterStage(Node& place);
  void Show(const CharacterDef& character);  // changes only what is another one now
  void ShowBase(CharacterMotion::Slot slot);
  void Play(const std::string& motion);
  Task<> Say(CharacterPhrase phrase, size_t variant, std::string language);

  Event<> Ready;   // a body stands there
  Event<> Failed;  // this one can't
  // The support of the face; none until the body stands.
  const std::optional<QueltCharacterBody::Support>& support() const { return support_; }
  std::string Photograph();  // as a PNG; empty without a body

 private:
  void OnReady();
  void Fit();
  CharacterDef character_;
  std::string shown_;  // the model that it shows, or is about to
  std::optional<QueltCharacterBody::Support> support_;
  Ref<QueltMotionPreview> preview_;
  Ref<Box> plate_, bubble_;
  Ref<Label> name_, role_, words_;
  std::vector<QueltButton*> bases_;
  int said_ = 0;
};

}  // namespace Quelt::Creator
