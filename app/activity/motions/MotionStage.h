#pragma once
#include "app/making/library/preview/QueltModelStage.h"
#include "engine/interface/graphics/Image.h"

namespace Quelt::Creator {

// A person on a stage of their own, far from every space, who can be moved and photographed.
class MotionStage final : public Object {
 public:
  // Puts a body on the stage, with a look named as for avatars, for pictures of this size. False: nobody stands there.
  Task<bool> Load(std::string look, int width, int height);
  Node* Body() const { return stage_ ? stage_->Standing() : nullptr; }
  const Own<RenderTarget>& Film() const { return stage_->Film(); }
  bool Sits() const;  // when it was drawn last
  // From so far away, in front of them and `yaw` degrees to their side, at that height.
  void Draw(float yaw, float height, float distance);
  Pixels Taken() const { return stage_ ? stage_->Taken() : Pixels(); }  // what was drawn last
  bool IsSeen() const { return stage_ && stage_->IsSeen(); }            // in the image that shows it
  // On that image from now on, with as many pixels as are seen of it, but at most so many a side.
  void ShowIn(TextureImage& image, float most);
  // The same as a picture of that size, for a file.
  Pixels Photograph(int width, int height, float yaw, float above, float distance);

 private:
  Own<QueltModelStage> stage_;
};

}  // namespace Quelt::Creator
