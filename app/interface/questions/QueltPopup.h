#pragma once
#include <functional>
#include <string_view>

#include "base/Event.h"
#include "base/PerRun.h"
#include "engine/interface/controls/Control.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::UI {

// The parts of the popup that is shown.
class QueltPopupView final : public Component {
 public:
  Ref<Graphic> blocker;
  Ref<Box> panel;
  Ref<Label> titleText, messageText, confirmLabel, cancelLabel, descriptionText;
  Ref<Button> confirmButton, cancelButton;
  Ref<Node> busyIndicator;
  Ref<Image> picture;
};

// The one modal popup: a question, a notice, or word that something is under way. A new one replaces what it shows.
class QueltPopup final : public Component {
 public:
  static constexpr float PictureHeight = 210;
  static constexpr int DescriptionLines = 4;
  struct Media {
    Own<Sprite> sprite;
    std::string imageUrl, description;
  };

  static void Bootstrap();
  static bool IsOpen();
  static bool IsBusy();
  // Labels are texts to show; an empty one leaves its button out.
  static void Ask(std::string_view title, std::string_view message, std::string_view confirmLabel,
                  std::string_view cancelLabel, Action<> onConfirm, Action<> onCancel = {}, bool destructive = false);
  static void Ask(std::string_view title, std::string_view message, std::string_view confirmLabel,
                  std::string_view cancelLabel, Action<> onConfirm, Action<> onCancel, const Media& media,
                  bool destructive = false);
  static void Notify(std::string_view title, std::string_view message, std::string_view okLabel = {},
                     Action<> onClose = {});
  static void Busy(std::string_view title, std::string_view message);  // until Close, or until something replaces it
  static void Close();                                                 // answers nobody
  void OnFrame() override;

 private:
  struct Request {
    std::string_view title, message, confirm, cancel;
    Action<> onConfirm, onCancel;
    Media media;
    bool busy = false, destructive = false;
  };
  static QueltPopup& Ensure();
  void Build();
  void Show(Request request);
  void Answer(bool confirmed);
  void Confirm() { Answer(true); }
  void Cancel() { Answer(false); }
  void Escape();

  Ref<QueltPopupView> view_;
  Action<> pendingConfirm_, pendingCancel_;
  bool busy_ = false, harmful_ = false, seen_ = false;
};

}  // namespace Quelt::UI
