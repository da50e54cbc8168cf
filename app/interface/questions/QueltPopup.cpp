/*
 * Shows one modal card and carries its answer back. Ensure builds the card once, hidden, on an
 * overlay of its own; every question, notice and busy message then passes through Show, which
 * refills that same card. Buttons, Escape, Enter and Close all end in Finish, which hides the card
 * and tells the callback, the waiting task and whoever waits in Free. The pending task, the
 * callbacks and the flags are shared by one question after the other, so the order in which Show
 * and Finish swap them matters.
 */
#include "app/interface/questions/QueltPopup.h"

#include "app/interface/cards/QueltThumbFill.h"
#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltSkeleton.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/questions/QuestionCard.h"
#include "app/interface/screen/QueltOverlay.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/interface/widgets/QueltDialogFrame.h"
#include "app/interface/widgets/QueltLayoutFits.h"
#include "app/interface/widgets/QueltSwitch.h"
#include "base/Only.h"
#include "base/Text.h"
#include "engine/input/Keyboard.h"
#include "engine/interface/canvas/EventSystem.h"
#include "engine/interface/graphics/Masks.h"

namespace Quelt::UI {

namespace {
Only<QueltPopup> instance;
using Factory = QueltUIFactory;
}  // namespace

// Builds the card ahead of the first question, which would otherwise have to wait for it.
void QueltPopup::Bootstrap() { Ensure(); }

QueltPopup& QueltPopup::Ensure() {
  if (!instance.Get()) {
    instance = MakeOverlay("QueltPopup", 31000).node().Add<QueltPopup>();
    instance->Build();
  }
  return *instance.Get();
}

// Neither of these two builds the popup: before its first use both say false.
bool QueltPopup::IsOpen() { return instance.Get() && instance->view_ && instance->view_->panel->node().active(); }
bool QueltPopup::IsBusy() { return instance.Get() && instance->busy_; }

// A card in the middle of a dimmed screen: picture, title, words, and the answers at its foot.
void QueltPopup::Build() {
  Image& blocker = QueltDialogFrame::Veil(node(), "Blocker");
  // Show fades the whole popup in through this group, as the panel hangs below it.
  blocker.node().Add<Group>();
  Box& panel = QuestionCard::Make(blocker.node(), "Panel");

  Box& frame = Factory::Rect(panel.node(), "ScenePicture");
  Factory::Size(frame.node(), -1, PictureHeight, 1);
  // This rounded image gives the mask its shape and is also the ground that is seen while the
  // picture is missing.
  Image& mask = frame.node().Add<Image>();
  mask.SetSprite(QueltSprites::Rounded(14)).SetMode(Image::Mode::Sliced);
  frame.node().Add<QueltThemedImage>([](QueltThemedImage& ground) { ground.role = ColorRole::SurfaceSunken; });
  frame.node().Add<ShapeMask>();
  Box& pictureBox = Factory::Rect(frame.node(), "Picture");
  Factory::Stretch(pictureBox);
  Image& picture = pictureBox.node().Add<Image>([](Image& image) { image.pointerTarget = false; });
  pictureBox.node().Add<QueltThumbFill>();
  pictureBox.node().Add<QueltShowWhenSprited>();  // it may still be on its way

  // The texts start empty, because one card serves all questions: Show fills them and hides those
  // without words.
  Label& title = QuestionCard::Title(panel.node(), "");
  Label& message = QuestionCard::Words(panel.node(), "Message", "");
  Label& description = QuestionCard::Words(panel.node(), "Description", "");
  description.SetOverflow(Overflow::Ellipsis).SetMaxLines(DescriptionLines);

  Box& busy = Factory::Rect(panel.node(), "Busy");
  Factory::Size(busy.node(), -1, 44);
  Label& wheel = Factory::Icon(busy.node(), "Icon", 0xE627, 30, ColorRole::Accent);
  wheel.box().SetAnchors({1, 0.5f}).SetPivot({1, 0.5f}).SetSize({32, 32});  // where the answers stand
  wheel.node().Add<QueltSpinner>();

  auto button = [&](std::string name, ButtonVariant variant) -> QueltButton& {
    QueltButton& made = QuestionCard::Answer(panel.node(), std::move(name), "", variant);
    DestroyNow(*made.node().Get<QueltPressLock>());  // it answers at once
    return made;
  };
  QueltButton& cancel = button("CancelButton", ButtonVariant::Secondary);
  QueltButton& confirm = button("ConfirmButton", ButtonVariant::Primary);
  confirm.clicked.Listen(this, &QueltPopup::Confirm);
  cancel.clicked.Listen(this, &QueltPopup::Cancel);

  view_ = node().Add<QueltPopupView>([&](QueltPopupView& view) {
    view.blocker = blocker;
    view.panel = panel;
    view.titleText = title;
    view.messageText = message;
    view.descriptionText = description;
    view.confirmButton = confirm;
    view.confirmLabel = confirm.label;
    view.cancelButton = cancel;
    view.cancelLabel = cancel.label;
    view.busyIndicator = busy.node();
    view.picture = picture;
  });
  QueltPhoneSize::On(*node().Get<Canvas>(), {QuestionCard::Width, 0});
  QueltFitOnScreen::On(&panel);
  // IsOpen goes by the panel's own active flag, so a freshly built popup must start switched off.
  panel.node().SetActive(false);
  blocker.node().SetActive(false);
  panel.node().Add<QueltHoldsFocus>([&](QueltHoldsFocus& focus) {
    focus.escape = {this, &QueltPopup::Escape};
    focus.mayComeByItself = true;
  });
}

Task<Answer> QueltPopup::Ask(const Question& question) { return Ensure().Show(question); }

void QueltPopup::Ask(std::string_view title, std::string_view message, std::string_view confirmLabel,
                     std::string_view cancelLabel, Action<> onConfirm, Action<> onCancel, bool destructive) {
  // The task is dropped here, so only the callbacks carry the answer.
  Ensure()
      .Show({.title = title,
             .message = message,
             .confirm = confirmLabel,
             .cancel = cancelLabel,
             .destructive = destructive},
            std::move(onConfirm), std::move(onCancel))
      .Forget();
}

void QueltPopup::Notify(std::string_view title, std::string_view message, std::string_view okLabel, Action<> onClose) {
  std::string ok = okLabel.empty() ? QueltLoc::Get("common.ok") : std::string(okLabel);
  // Without a cancel button Escape finishes with Yes, so onClose is called whichever way somebody
  // dismisses the notice.
  Ensure().Show({.title = title, .message = message, .confirm = ok}, onClose, onClose).Forget();
}

void QueltPopup::Busy(std::string_view title, std::string_view message) {
  // With busy set the row of answers is hidden, and Escape and Enter are ignored, so nobody can
  // dismiss it by hand.
  Ensure().Show({.title = title, .message = message}, {}, {}, true).Forget();
}

void QueltPopup::Reword(std::string_view message) {
  if (!IsOpen()) return;
  Box& panel = *instance->view_->panel;
  // The height is true only after a rebuild, so the layout is settled both before and after the
  // words change.
  const auto height = [&] {
    Layout::Rebuild(panel.node());
    return panel.height();
  };
  const float before = height();
  instance->view_->messageText->SetText(message);
  // It grows upwards: somebody may be about to press an answer.
  const float higher = (height() - before) / panel.node().parent()->Get<Box>()->height();
  // Moving up by half the growth keeps the lower edge in place when a panel grows evenly from its
  // middle. From 300 to 340 in a parent of 800 the growth is 0.05, so the anchors rise by 0.025,
  // which is 20 units. Show puts them back to the middle.
  panel.SetAnchors(panel.anchorMin() + Vector2{0, higher / 2});
}

// Looks again after every wake-up, because another question may have opened before this task goes
// on.
Task<> QueltPopup::Free() {
  while (IsOpen()) co_await instance->free_.task();
}

Task<Answer> QueltPopup::Show(const Question& question, Action<> onConfirm, Action<> onCancel, bool busy) {
  // The former question is set aside here and completed only at the very end. Whoever wakes up
  // then may ask again at once, and must find this question fully in place to replace it.
  TaskSource<Answer> before = std::exchange(asked_, {});
  // Taken now, because a Show that is started by completing `before` would exchange asked_ once
  // more.
  Task<Answer> asked = asked_.task();
  QueltPopupView& view = *view_;
  bool wasOpen = view.panel->node().active();
  // Overwriting the former callbacks is what keeps a replaced question from calling them.
  onConfirm_ = std::move(onConfirm);
  onCancel_ = std::move(onCancel);
  busy_ = busy;
  harmful_ = question.destructive;
  // With cancel "Cancel" and other "Save", the second button reads "Save" and answers Other.
  second_ = question.other.empty() ? Answer::No : Answer::Other;
  seen_ = false;
  view.titleText->SetText(question.title);
  view.titleText->node().SetActive(!question.title.empty());
  view.messageText->SetText(question.message);
  view.messageText->node().SetActive(!question.message.empty());

  view.picture->node().parent()->SetActive(question.picture || question.bringPicture);
  // Set even when it is null: a replaced question doesn't pass through Finish, and its picture
  // would otherwise remain until bringPicture delivers.
  view.picture->SetSprite(question.picture);
  question.bringPicture(*view.picture);
  std::string description = Text::Trim(question.description);
  view.descriptionText->SetText(description);
  view.descriptionText->node().SetActive(!description.empty());

  auto answer = [&](Button& button, Label& label, std::string_view words) {
    button.node().SetActive(!busy && !words.empty());
    label.SetText(words);
  };
  answer(*view.confirmButton, *view.confirmLabel, question.confirm);
  answer(*view.cancelButton, *view.cancelLabel, question.other.empty() ? question.cancel : question.other);
  view.confirmButton->node().parent()->SetActive(!busy);
  view.busyIndicator->SetActive(busy);
  if (auto* themed = As<QueltButton>(*view.confirmButton)) {
    themed->SetVariant(question.destructive ? ButtonVariant::Danger : ButtonVariant::Primary);
  }
  // In a destructive question the focus begins at the second button, so that a hasty Enter does no
  // harm.
  view.panel->node().Get<QueltHoldsFocus>()->first = question.destructive ? view.cancelButton : view.confirmButton;
  // Look and opening motion belong to a popup that comes up. A question that replaces another only
  // changes the card that already stands there.
  if (!wasOpen) QuestionCard::BeLight(view.panel->node(), !busy && QuestionCard::IsAboutPlay());
  view.blocker->node().SetActive(true);
  view.panel->node().SetActive(true);
  view.panel->SetAnchors({0.5f, 0.5f});
  if (!wasOpen) {
    QueltMotion::FadeIn(view.blocker->node().Get<Group>());
    QueltMotion::Rise(view.panel.Get(), 16);
  }
  before.Complete(Answer::Replaced);
  return asked;
}

void QueltPopup::Close() {
  // Replaced calls neither callback, and a popup that was never made isn't built just to be
  // closed.
  if (instance && instance->view_) instance->Finish(Answer::Replaced);
}

// All state moves into locals and the card is hidden before anybody is told, because the callback
// may ask the next question at once. Were the fields cleared after told(), that new question would
// lose its task and its callbacks. Other and Replaced reach only the task.
void QueltPopup::Finish(Answer answer) {
  Action<> told = answer == Answer::Yes ? onConfirm_ : answer == Answer::No ? onCancel_ : Action<>();
  TaskSource<Answer> asked = std::exchange(asked_, {});
  TaskSource<> free = std::exchange(free_, {});
  busy_ = false;
  onConfirm_ = onCancel_ = nullptr;
  view_->panel->node().SetActive(false);
  view_->blocker->node().SetActive(false);
  view_->picture->SetSprite(nullptr);
  told();
  asked.Complete(answer);
  free.Complete();
}

// It goes past second_, so it gives No even where the second button would answer Other.
void QueltPopup::Escape() {
  if (busy_) return;
  Finish(view_->cancelButton->node().shown() ? Answer::No : Answer::Yes);  // a message has but one answer
}

// If the question was opened by the pointer, no button has the focus: Enter then gives the harmless answer. The Enter
// that opened the question doesn't answer it.
void QueltPopup::OnFrame() {
  // The exchange uses up the first open frame. A destructive question has no such shortcut, and a
  // selected control deals with Enter itself.
  if (!IsOpen() || !std::exchange(seen_, true) || busy_ || harmful_ || EventSystem::Selected()) return;
  if (!Keyboard::WentDown(Key::Enter) && !Keyboard::WentDown(Key::PadEnter)) return;
  // Something else holds the focus now, and Enter belongs to it.
  if (QueltHoldsFocus::Current() != view_->panel->node().Get<QueltHoldsFocus>()) return;
  // Both keys are taken before the answer is given, so that whatever the answer opens doesn't hear
  // the same press.
  Keyboard::Take(Key::Enter);
  Keyboard::Take(Key::PadEnter);
  Confirm();
}

}  // namespace Quelt::UI
