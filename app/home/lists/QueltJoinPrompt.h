/*
 * Declares a prompt of which one instance is made when first needed and then filled anew by each
 * Show, the only way in for other code.
 */
#pragma once
#include "app/home/lists/QueltSpaceScene.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "base/Only.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::UI {

// Asks whether to enter a ready-made space, with its picture and what it runs on.
class QueltJoinPrompt final : public Component {
 public:
  static constexpr float Width = 560, CoverHeight = 260;
  static void Show(const Own<QueltSpaceScene>& space, Action<> join);
  void OnLateFrame() override;

 private:
  static QueltJoinPrompt& Ensure();
  void Build();
  void BuildActions(Node& card);
  void Present(Action<> join);
  void Accept();
  void Cancel();
  void Dismiss();

  static inline Only<QueltJoinPrompt> instance_;
  Ref<Group> group_;
  Ref<Box> card_;
  Ref<Image> cover_;
  Ref<Label> title_, platforms_;
  Ref<Node> downloadNote_;
  Ref<QueltButton> confirm_;
  // Held on to because its picture may arrive after Show; OnLateFrame looks for it.
  Own<QueltSpaceScene> space_;
  // Runs if the user accepts; Cancel empties it unrun.
  Action<> pending_;
};

}  // namespace Quelt::UI
