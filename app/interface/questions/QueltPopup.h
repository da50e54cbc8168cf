#pragma once
#include <string_view>

#include "base/AnyOf.h"
#include "base/PerRun.h"
#include "base/Task.h"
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

// What came of a question: an answer, or something else took its place on the screen.
enum class Answer { Yes, Other, No, Replaced };

// The one modal popup: a question, a notice, or word that something is under way. A new one replaces what it shows.
// `if (co_await QueltPopup::Ask({.title = ..., .confirm = ...}) != Answer::Yes) co_return;`
class QueltPopup final : public Component {
 public:
  static constexpr float PictureHeight = 210;
  static constexpr int DescriptionLines = 4;
  struct Question {
    std::string_view title, message;
    std::string_view confirm, cancel;  // an empty one leaves its button out
    // In place of `cancel`, an answer that does something. The Escape key never gives it: that is always `No`, which
    // must change nothing.
    std::string_view other;
    Own<Sprite> picture;
    Action<Image&> bringPicture;  // in place of one that is here
    std::string_view description;
    bool destructive = false;
  };
  // Whether people play behind it: then it looks like all that they read and answer.
  static inline PerRun<AnyOf<>> OverPlay;
  static void Bootstrap();
  static bool IsOpen();
  static bool IsBusy();
  static Task<Answer> Ask(const Question& question);  // always answered
  static Task<> Free();                               // nothing is shown any more: to ask again
  // The same with callbacks, which a popup that takes its place silences.
  static void Ask(std::string_view title, std::string_view message, std::string_view confirmLabel,
                  std::string_view cancelLabel, Action<> onConfirm, Action<> onCancel = {}, bool destructive = false);
  static void Notify(std::string_view title, std::string_view message, std::string_view okLabel = {},
                     Action<> onClose = {});
  static void Reword(std::string_view message);                        // of the question that is shown
  static void Busy(std::string_view title, std::string_view message);  // until Close, or until something replaces it
  static void Close();                                                 // who asked hears that it was replaced
  void OnFrame() override;

 private:
  static QueltPopup& Ensure();
  void Build();
  Task<Answer> Show(const Question& question, Action<> onConfirm = {}, Action<> onCancel = {}, bool busy = false);
  void Finish(Answer answer);
  void Confirm() { Finish(Answer::Yes); }
  void Cancel() { Finish(second_); }
  void Escape();

  Ref<QueltPopupView> view_;
  TaskSource<Answer> asked_;
  TaskSource<> free_;
  Action<> onConfirm_, onCancel_;
  Answer second_ = Answer::No;  // what the second button says
  bool busy_ = false, harmful_ = false, seen_ = false;
};

}  // namespace Quelt::UI
