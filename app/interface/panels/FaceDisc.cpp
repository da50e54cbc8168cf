#include "app/interface/panels/FaceDisc.h"

#include "app/interface/panels/CreatorUI.h"
#include "engine/interface/graphics/Masks.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

FaceDisc& FaceDisc::Add(Node& parent, float size) {
  Image& disc = CreatorUI::Dot(parent, Wall, size);
  disc.node().name = "Face";
  disc.node().Add<ShapeMask>();
  Box& picture = Factory::Rect(disc, "Picture");
  Factory::Stretch(picture);
  Image& image = picture.node().Add<Image>([](Image& made) { made.pointerTarget = false; });
  image.SetKeepsAspect(true);
  disc.node().SetActive(false);
  return disc.node().Add<FaceDisc>([&](FaceDisc& face) { face.picture_ = image; });
}

void FaceDisc::Show(const std::string& name) {
  node().SetActive(false);
  face_ = *FaceOf && !name.empty() ? (*FaceOf)(name) : Picture();
  picture_->SetColor({1, 1, 1, 0});
  node().SetActive(bool(face_));  // its place is kept: words don't move when it comes
}

void FaceDisc::OnEnable() { Run(Fetch()); }

Routine FaceDisc::Fetch() {
  const Own<Sprite> sprite = co_await face_();
  if (sprite)
    picture_->SetSprite(sprite).SetColor({1, 1, 1, 1});
  else
    node().SetActive(false);
}

}  // namespace Quelt::Creator
