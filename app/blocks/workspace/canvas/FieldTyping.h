#pragma once
#include "app/blocks/workspace/canvas/BlockField.h"
#include "engine/interface/controls/TextField.h"

// The one text field with which people type on blocks and their comments. It lies over what it changes for as long.
class FieldTyping final : public Component {
 public:
  static void Begin(BlockField& field);
  static void Comment(BlockView& block);  // an empty one goes again
  static void End();                      // what was typed counts
  static bool IsOn(const BlockField& field);
  static bool IsOnComment(const BlockView& block);
  static bool Active();

  void OnLateFrame() override;
  void OnDisable() override;

 private:
  void HearChange(const std::string& text);
  void HearEnd(const std::string&) { ended_ = true; }
  void Finish();
  void Follow();
  void Next(bool backwards);
  static FieldTyping& Open(BlockView& block, BlockField* field, const Color& color, const Action<TextField&>& prepare);
  std::string& value() const;  // what is typed
  Ref<TextField> text_;
  Ref<BlockField> field_;  // none: the comment
  Ref<BlockView> block_;
  std::string before_;
  bool ended_ = false, finished_ = false;
};
