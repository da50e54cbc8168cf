#pragma once
#include "app/interface/panels/CreatorUI.h"
#include "base/Task.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Share {

// The dialog in which one types the code of a scene, or pastes its link, to go there.
class QueltJoinCodeSheet final : public Object {
 public:
  static constexpr float Width = 520;
  static constexpr int Order = 29005;
  static void Open();
  static void Close();
  static bool IsOpen();
  static void Toggle() { IsOpen() ? Close() : Open(); }

 private:
  void Tidy(const std::string& text);
  void RefreshButton();
  void Submit();
  Task<> Ask(std::string code);
  std::string_view Answer(int status, const std::string& body);  // the key of what is wrong; empty when they are led on
  Own<Creator::CreatorModal> modal_;
  Ref<TextField> field_;
  Ref<Label> status_;
  Ref<UI::QueltButton> openButton_;
  bool asking_ = false;
};

}  // namespace Quelt::Share
