#pragma once
#include "base/Only.h"
#include "engine/interface/controls/Control.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::UI {

// The picture or initials of who is signed in, with a panel that drops down from it.
class QueltProfileMenu final : public Component {
 public:
  static inline Only<QueltProfileMenu> Shown, Woken;  // the enabled one; the last that was made or enabled
  Ref<Button> trigger;
  Ref<Box> panel;
  Ref<Label> nameLabel, avatarInitials;
  Ref<Image> avatar;
  Ref<Node> avatarFallback;  // shown while there is no picture
  const Font* initialsFont = nullptr;

  void Toggle();
  void Open();
  void Close();
  void Refresh();
  static std::string Initials(std::string_view name);

  void OnCreate() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnFrame() override;
  void OnLateFrame() override;

 private:
  void WriteInitials(std::string_view name);
  void ShowPicture();
  void AskForPicture();
  bool PressedOutside() const;
  Button* AvatarRow() const;
  void OpenAvatarEditor();
  bool open_ = false, armed_ = false;  // armed: a press beside it closes it
  std::string asked_;                  // for this picture; another one after they changed their avatar
  std::string said_ = "\n";            // the initials that are shown
};

}  // namespace Quelt::UI
