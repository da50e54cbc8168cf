#pragma once
#include "engine/render/SkinnedRenderer.h"

// Takes the head of one's own avatar out of one's own sight: who looks out of it would see it from within. Everybody
// else, mirrors and shadows still have it.
class QueltFirstPersonHead {
 public:
  static constexpr const char* LayerName = "LocalAvatarHead";
  static constexpr float HeadShare = 0.5f;  // of what moves a corner: so much on the head's bones, and it belongs to it
  static int Layer();                       // -1: there is none
  static bool Hide(Node* avatar, Node* headBone = nullptr);  // false: it has no head that one could find
  static Node* FindHeadBone(Node& root);
  static void Split(SkinnedRenderer& skin, const Node& headBone, int layer);
  static bool IsHeadName(std::string_view name);  // of a part that is worn on the head
};

// The head that was cut from a body, and looks like it.
class QueltFirstPersonHeadCopy final : public Component {
 public:
  static constexpr int Order = 300;  // after all that makes faces
  Ref<SkinnedRenderer> source;       // what is left of the body
  void OnLateFrame() override;
};
