#pragma once
#include "app/blocks/workspace/canvas/BlockField.h"
#include "engine/interface/controls/TextField.h"

// The one text field with which people type on blocks. It lies over the field of the block for as long.
class FieldTyping final : public Component {
 public:
  static void Begin(BlockField& field);
  static void End();  // what was typed counts
  static bool IsOn(const BlockField& field);
  static bool Active();

  void OnLateFrame() override;
  void OnDisable() override;

 private:
  void HearChange(const std::string& text);
  void HearEnd(const std::string&) { ended_ = true; }
  void Finish();
  void Follow();
  void Next(bool backwards);
  Ref<TextField> text_;
  Ref<BlockField> field_;
  Ref<BlockView> block_;
  std::string before_;
  bool ended_ = false, finished_ = false;
};
