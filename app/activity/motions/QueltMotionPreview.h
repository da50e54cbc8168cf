#pragma once
#include "app/activity/motions/CharacterMotion.h"
#include "app/activity/motions/MotionStage.h"
#include "engine/interface/canvas/Events.h"
#include "engine/interface/graphics/Image.h"

namespace Quelt::Creator {

// Somebody in a panel who shows a motion, again and again. One turns them by dragging and comes closer with the wheel.
//
//   auto& preview = QueltMotionPreview::Make(card, 330, 560);
//   preview.Play("anim:wave");
class QueltMotionPreview final : public Component, public DragHandler, public ScrollHandler {
 public:
  // Fills it. The size is in pixels, for panels in the world; over the screen it is as sharp as the screen.
  static QueltMotionPreview& Make(Node& parent, int width, int height);

  // Without a look it is what the person here wears. Heights in metres.
  void Show(std::string look, float height = 1.78f);
  std::string Look() const;  // who stands there
  void Frame(float height);
  void Play(const std::string& motion, float speed = 1);
  void Play(QueltAnimations::Entry entry);  // with settings of its own
  void ShowBase(CharacterMotion::Slot slot);
  void Restart();
  bool held = false;                                               // one that has ended doesn't begin again
  float walkSpeed = 1.35f, runSpeed = 3.2f;                        // metres a second
  const QueltAnimations::Entry& entry() const { return trying_; }  // that plays with settings of its own
  MotionStage* stage() const { return stage_->Get(); }             // none until somebody stands there
  float height() const { return tall_; }

  Node* Body() const { return *stage_ ? (*stage_)->Body() : nullptr; }
  CharacterMotion* Motion() const { return motion_.Get(); }
  Event<> BodyReady, BodyFailed;

  void OnStart() override;
  void OnLateFrame() override;
  void OnDrag(PointerEvent& event) override { yaw_ -= event.delta.x * 0.4f; }
  void OnPointerScroll(PointerEvent& event) override;

 private:
  Task<> Build();
  bool IsCovered() const;
  int width_ = 0, height_ = 0;
  std::string look_, playing_;
  CharacterMotion::Slot base_ = CharacterMotion::Standing;  // while nothing plays
  QueltAnimations::Entry trying_;
  Live<Own<MotionStage>> stage_;
  Ref<CharacterMotion> motion_;
  Live<Own<MotionHandle>> handle_;
  Ref<TextureImage> view_;
  float tall_ = 1.78f, distance_ = 4.4f, yaw_ = 20, speed_ = 1;
  float upright_ = 1;  // of their height: less while they sit
  double again_ = 0;
  int builds_ = 0;
  bool covered_ = false;
};

}  // namespace Quelt::Creator
