/*
 * Shows the picture of an element cut to a frame, before a plate, or as it came. Wear remembers
 * the plain sprite, so a change of frame starts from the whole picture and not from an earlier
 * cut. The plate is a child node that is made when first needed and destroyed when no longer
 * wanted.
 */
#include "app/space/looks/PictureFrame.h"

#include "app/space/elements/QueltElementProps.h"
#include "app/space/nodes/QueltTraitsExempt.h"
#include "base/PerRun.h"
#include "engine/device/Texture.h"

namespace {

constexpr float Margin = 1.04f, Behind = 0.01f;  // of the plate: times the picture, metres

const Own<Material>& PlateMaterial() {
  static PerRun<Own<Material>> made;
  if (!made.Get()) {
    made = Material::Of("Unlit/Color");
    made->Get()->name = "QueltFramePlate";
    made->Get()->SetColor({0.06f, 0.07f, 0.09f, 1});
  }
  return made.Get();
}

}  // namespace

float PictureFrame::Aspect(std::string_view frame) {
  return frame == "16:9" ? 16.0f / 9 : frame == "9:16" ? 9.0f / 16 : frame == "1:1" ? 1 : 0;
}

// Keeps the full height of a picture that is too wide, and the full width of one that is too tall.
// At aspect 1, 1600 by 900 gives 900 by 900 from x = 350. The aspect must be above 0.
Rect PictureFrame::Crop(Vector2 picture, float aspect) {
  float height = std::max(picture.y, 1.0f);
  if (aspect < picture.x / height) return {(picture.x - picture.y * aspect) / 2, 0, picture.y * aspect, picture.y};
  return {0, (picture.y - picture.x / aspect) / 2, picture.x, picture.x / aspect};
}

bool PictureFrame::Wear(SpriteRenderer& picture, const QueltElementProps& props) {
  const Own<Sprite> shown = picture.sprite();
  if (!shown || !shown->texture()) return false;
  // Any sprite but our own cut must have been set from outside, so it is the new plain one.
  if (shown != shaped_) plain_ = shown;
  if (framed_ == plain_.Get() && frame_ == props.frame && fit_ == props.fit) return false;
  framed_ = plain_.Get();
  frame_ = props.frame;
  fit_ = props.fit;

  float aspect = Aspect(props.frame);
  Back(picture, props.fit == "plate" ? aspect : 0);
  shaped_ = nullptr;
  if (aspect > 0 && props.fit == "fill") {
    const Own<Texture>& texture = plain_->sharedTexture();
    Rect part = Crop(plain_->size(), aspect);
    // The cut is counted from the corner of the sprite, which may itself lie somewhere within a
    // larger texture: x = 350 in a sprite that begins at 512 becomes 862.
    part.x += plain_->area().x;
    part.y += plain_->area().y;
    shaped_ = Make<Sprite>(texture, part, Sprite::Borders{}, plain_->pixelsPerUnit);
    shaped_->name = "QueltFramed";
  }
  picture.SetSprite(shaped_ ? shaped_ : plain_);
  return true;
}

void PictureFrame::Back(SpriteRenderer& picture, float aspect) {
  if (aspect <= 0) {
    if (plate_) DestroyNow(*plate_);
    return;
  }
  if (!plate_) {
    plate_ = picture.node().AddChild("QueltFramePlate");
    // Keeps QueltPaint from taking the plate for a part of the element.
    plate_->Add<QueltTraitsExempt>();
    plate_->Add<MeshRenderer>([&](MeshRenderer& plate) {
      plate.SetMesh(Mesh::Quad());
      plate.SetMaterial(PlateMaterial());
      plate.shadows = Shadows::Off;
      plate.receivesShadows = false;
      plate.SetEnabled(picture.enabled());
    });
  }
  Vector2 size = plain_->size() / plain_->pixelsPerUnit;
  size.y = std::max(size.y, 0.0001f);
  // The smallest plate of this aspect that holds the whole picture: for 2 by 1 m at aspect 1 it is
  // 2 by 2 m, before the margin.
  size = size.y * aspect < size.x ? Vector2{size.x, size.x / aspect} : Vector2{size.y * aspect, size.y};
  plate_->SetLocalPose({0, 0, Behind}, {}, {size.x * Margin, size.y * Margin, 1});
}
