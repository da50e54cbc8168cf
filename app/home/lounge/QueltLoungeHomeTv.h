#pragma once
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

class Canvas;
class Group;
class QueltLoungeMedia;
class QueltVirtualScreen;

// The television on which the headset's panel hangs. The primary button brings the panel to its wearer and sends it
// back. While it is away, the television shows pictures. Its node is as large as its face, which looks against the
// node's forward axis.
class QueltLoungeHomeTv final : public Component {
 public:
  static constexpr float HoldSeconds = 0.45f, FadeOutSeconds = 0.8f, FadeInSeconds = 0.3f;
  void OnStart() override;
  void OnFrame() override;
  void OnDestroy() override;

 private:
  Node& Before(std::string name, Vector3 place);
  void BuildCopy();
  void BuildHint();
  void PlaceHint();
  void Relabel();
  void ShowCopy();
  Ref<QueltLoungeMedia> media_;
  Ref<QueltVirtualScreen> screen_;
  Ref<Canvas> copy_;
  Ref<Group> copyGroup_;
  Ref<TextureImage> picture_;
  Ref<Label> hint_;
  Ref<Node> sign_;
  Vector3 signPlace_;  // while the screen hangs here
  Quaternion signTurn_;
  float copyLevel_ = 0;
  double changedAt_ = -10;
  bool resting_ = false, floating_ = false;
};
