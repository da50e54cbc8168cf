/*
 * Lets people see a picture in the space large. Adopt puts the component on a drawn node; from
 * then on a prompt that OnFrame keeps up and a press that reaches OnPointer both lead to Grow,
 * which hands the viewer a sprite and the words below the picture. Both ways are held back in edit
 * mode and while a viewer is open.
 */
#include "app/classroom/props/QueltSpacePicture.h"

#include "app/interface/focus/EditMode.h"
#include "app/people/pointing/QueltGrowPrompt.h"
#include "app/people/pointing/QueltReach.h"
#include "app/people/pointing/QueltSightGpu.h"
#include "app/space/nodes/ElementText.h"
#include "app/space/physics/PartColliders.h"
#include "app/space/pictures/QueltPictureViewer.h"
#include "base/Text.h"
#include "engine/device/Texture.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Clock.h"

using Quelt::Creator::QueltPictureViewer;

Texture* QueltSpacePicture::Picture(const MeshRenderer& drawn) {
  return drawn.material() ? drawn.material()->picture() : nullptr;
}

QueltSpacePicture* QueltSpacePicture::Adopt(Node& node) {
  // More than one finder may come upon a node: the later one gets what the first has added.
  if (auto* there = node.Get<QueltSpacePicture>()) return there;
  const auto* drawn = node.Get<MeshRenderer>();
  return drawn && Picture(*drawn) ? &node.Add<QueltSpacePicture>() : nullptr;
}

void QueltSpacePicture::OnCreate() {
  drawn_ = Ref<MeshRenderer>(node().Get<MeshRenderer>());
  if (drawn_ && !node().Get<Collider>()) PartColliders::Add(*drawn_, PartColliders::Form::Box, false);
}

bool QueltSpacePicture::CanPressNow() { return !EditMode::IsOn() && !QueltPictureViewer::IsOpen(); }

void QueltSpacePicture::Area(Bounds& area) {
  if (drawn_) area = drawn_->WorldBounds();
}

void QueltSpacePicture::OnFrame() {
  if (Clock::RealTime() < nextLook_) return;
  // The prompt is renewed twice a second, so it may lag up to half a second behind a drawing that
  // is switched off.
  nextLook_ = Clock::RealTime() + 0.5;
  QueltGrowPrompt::Keep(node(), {.on = drawn_ && drawn_->enabled(),
                                 .reach = reach,
                                 .area = {this, &QueltSpacePicture::Area},
                                 .canGrow = {this, [](bool& can) { can = CanPressNow(); }},
                                 .grow = {this, &QueltSpacePicture::Grow}});
}

bool QueltSpacePicture::ClickWouldOpen() {
  const Bounds area = drawn_ ? drawn_->WorldBounds() : Bounds{node().position(), node().position()};
  return CanPressNow() && (reach <= 0 || QueltReach::To(area) <= reach);
}

void QueltSpacePicture::OnPointer(Message message) {
  if (message != Press || !ClickWouldOpen()) return;
  if (QueltSightGpu::PressLandsOn(this)) Grow();
}

void QueltSpacePicture::Grow() {
  Texture* picture = drawn_ ? Picture(*drawn_) : nullptr;
  if (!picture) return;
  // The sprite is kept while the material shows the same texture; a changed one gets a new sprite
  // the next time it grows.
  if (!sprite_ || shown_ != picture) sprite_ = Make<Sprite>(Own<Texture>(picture));
  shown_ = picture;
  QueltPictureViewer::Show(sprite_, Caption());
}

std::string QueltSpacePicture::Caption() const {
  for (const ElementText* words : node().AllBelow<ElementText>(false)) {
    // Blank texts are passed over; the first with words in it wins.
    if (std::string said = Text::Trim(words->label->text()); !said.empty()) return said;
  }
  return {};
}
