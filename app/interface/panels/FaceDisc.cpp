#include "app/interface/panels/FaceDisc.h"

#include "app/interface/panels/CreatorUI.h"
#include "content/people/FaceExpression.h"
#include "engine/interface/canvas/Layout.h"
#include "engine/interface/graphics/Masks.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

FaceDisc& FaceDisc::Add(Node& parent, float size) {
  Image& disc = CreatorUI::Dot(parent, Wall, size);
  disc.node().name = "Face";
  disc.node().Add<ShapeMask>();
  Box& picture = Factory::Rect(disc, "Picture");
  picture.node().Add<AspectFitter>().SetMode(AspectFitter::Cover);
  Image& image = picture.node().Add<Image>([](Image& made) { made.pointerTarget = false; });
  disc.node().SetActive(false);
  return disc.node().Add<FaceDisc>([&](FaceDisc& face) { face.picture_ = image; });
}

void FaceDisc::Show(const std::string& name) {
  Show(*FaceOf && !name.empty() ? (*FaceOf)(name, Looks::Calm) : Picture());
}

void FaceDisc::ShowSpeaking(const std::string& name) {
  Show(name);  // this picture is there already, while the one with the mood may have to be taken
  speaks_ = name;
  FaceExpression::Changed->Listen(this, &FaceDisc::FollowMood);
  FollowMood();
}

void FaceDisc::FollowMood() {
  if (!face_ || speaks_.empty()) return;
  const Picture face = (*FaceOf)(speaks_, Looks::AsInRoom);
  if (!face) return;  // they have left: what they said still stands there
  face_ = face;
  if (node().shown()) Run(Fetch());
}

void FaceDisc::Show(Picture face) {
  speaks_.clear();
  node().SetActive(false);
  face_ = std::move(face);
  picture_->SetColor({1, 1, 1, 0});
  node().SetActive(bool(face_));  // its place is kept: words don't move when it comes
}

void FaceDisc::OnEnable() { Run(Fetch()); }

Routine FaceDisc::Fetch() {
  const int fetch = ++fetches_;
  const Own<Sprite> sprite = co_await face_();
  if (fetch != fetches_) co_return;  // their mood has changed since
  if (!sprite) {
    node().SetActive(false);
    co_return;
  }
  picture_->SetSprite(sprite).SetColor({1, 1, 1, 1});
  picture_->node().Get<AspectFitter>()->SetAspect(sprite->size().x / sprite->size().y);
}

}  // namespace Quelt::Creator
