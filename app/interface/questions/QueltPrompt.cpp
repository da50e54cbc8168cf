/*
 * Builds a card with text fields, checks what was typed and hands it on. Ask destroys a prompt
 * that is still there and makes a new one, so no state carries over. Submit gathers the values in
 * the order of the fields and lets the check refuse them; then it closes and passes them on or,
 * with `waits` set, stays open so that the receiver can call Retry or Close. Close destroys the
 * component at once, which is why Submit and Cancel first copy the action they are going to call.
 */
#include "app/interface/questions/QueltPrompt.h"

#include "app/interface/focus/QueltField.h"
#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltSkeleton.h"
#include "app/interface/questions/QuestionCard.h"
#include "app/interface/screen/QueltOverlay.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/interface/widgets/QueltDialogFrame.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "app/interface/widgets/QueltSwitch.h"
#include "base/Only.h"
#include "engine/input/Keyboard.h"

namespace Quelt::UI {

namespace {
Only<QueltPrompt> live;
using Factory = QueltUIFactory;
}  // namespace

// A prompt is open as long as it exists; unlike the popup it is never kept hidden for later.
bool QueltPrompt::IsOpen() { return bool(live.Get()); }
QueltPrompt* QueltPrompt::Current() { return live.Get(); }
void QueltPrompt::Close() {
  if (live.Get()) DestroyNow(live.Get()->node());
}

void QueltPrompt::Ask(std::string_view title, std::string_view message, const std::vector<Field>& fields,
                      std::string_view confirmKey, Check validate, Action<const Values&> done, Action<> cancel) {
  Close();
  if (!QueltThemes::Current()) return;
  QueltPrompt& prompt = MakeOverlay("QueltPrompt", 30900).node().Add<QueltPrompt>();
  live = prompt;
  prompt.check_ = std::move(validate);
  prompt.answered_ = std::move(done);
  prompt.cancelled_ = std::move(cancel);
  const bool light = QuestionCard::IsAboutPlay();
  prompt.node().Add<QueltHoldsFocus>().escape = {&prompt, &QueltPrompt::Cancel};
  prompt.Build(title, message, fields, confirmKey);
  QuestionCard::BeLight(*prompt.node().Child("Card"), light);
}

void QueltPrompt::Build(std::string_view title, std::string_view message, const std::vector<Field>& fields,
                        std::string_view confirmKey) {
  QueltPhoneSize::On(*node().Get<Canvas>(), {QuestionCard::Width, 0});
  Image& dim = QueltDialogFrame::Veil(node(), "Dim");
  Box& card = QuestionCard::Make(node(), "Card");
  QueltBackdropDismiss& dismiss =
      dim.node().Add<QueltBackdropDismiss>([&](QueltBackdropDismiss& made) { made.dialog = card; });
  // Copied, because a click beside the card comes long after the caller's fields may be gone.
  std::vector<std::string> given;
  for (const Field& field : fields) given.emplace_back(field.value);
  // A click beside it throws away nothing that somebody has typed.
  dismiss.dismissed.Listen(Action<>(this, [this, given] {
    // One changed field is enough to keep the prompt: if "Ann" has become "Anna", the card only
    // nudges. With all values as they were given, the click cancels.
    for (size_t i = 0; i < boxes_.size(); ++i) {
      if (!boxes_[i] || boxes_[i]->Value() == given[i]) continue;
      QueltMotion::Nudge(node().Child("Card")->Get<Box>());
      return;
    }
    Cancel();
  }));

  QuestionCard::Title(card.node(), "", title);
  if (!message.empty()) QuestionCard::Words(card.node(), "Message", "", message);
  for (size_t i = 0; i < fields.size(); ++i) AddField(card.node(), fields[i], i);

  auto button = [&](std::string name, std::string_view key, ButtonVariant variant) -> QueltButton& {
    QueltButton& made = QuestionCard::Answer(card.node(), std::move(name), key, variant);
    DestroyNow(*made.node().Get<QueltPressLock>());  // it answers at once
    return made;
  };
  button("Cancel", "common.cancel", ButtonVariant::Secondary).clicked.Listen(this, &QueltPrompt::Cancel);
  button("Confirm", confirmKey, ButtonVariant::Primary).clicked.Listen(this, &QueltPrompt::Submit);

  Layout::Rebuild(card.node());
  QueltMotion::Rise(&card, 16);
  // Without fields there is nothing to focus, and OnFrame hears Enter instead.
  if (boxes_.empty()) return;
  boxes_.front()->Focus();
  // All of it is selected, so that typing replaces the given value.
  boxes_.front()->input->SelectAll();
}

// Fields must be added in the order of the caller's list: the check, the receiver and the
// comparison with the given values all go by that index.
void QueltPrompt::AddField(Node& card, const Field& field, size_t index) {
  QueltFieldRefs built =
      Factory::Field(card, "Field" + std::to_string(index), field.labelKey, field.placeholderKey, field.secret);
  TextField& input = built.input;
  if (field.multiline) {
    input.SetLines(TextField::Lines::EnterBreaks);
    Factory::Size(input.node(), -1, 96);
    input.node().Child("Row")->Get<RowLayout>()->SetPadding({14, 14, 12, 12});
    input.label()->SetWrap(true).SetAlign(AlignX::Left, AlignY::Top);
    static_cast<Label*>(input.placeholder())->SetWrap(true).SetAlign(AlignX::Left, AlignY::Top);
  }
  // A limit of 0 leaves the field the one it was built with.
  if (field.limit > 0) input.limit = field.limit;
  input.SetQuietly(field.value);
  // In a field of several lines Enter breaks the line, so it can't submit as well.
  if (!field.multiline)
    input.submitted.Listen(Action<const std::string&>(this, [this](const std::string&) { Submit(); }));
  boxes_.push_back(built.field);
}

void QueltPrompt::Submit() {
  // A second click or Enter must not hand over the same values twice.
  if (closing_ || waiting_) return;
  Values values;
  // A field that is gone counts as empty, so that the others keep their index.
  for (const auto& box : boxes_) values.push_back(box ? box->Value() : "");
  std::string problem = check_ ? check_(values) : "";
  // A refusal leaves the prompt open. Its words stand at the first field, whichever one the check
  // objected to.
  if (!problem.empty()) {
    if (boxes_.empty()) return;
    boxes_.front()->ShowError(problem);
    return boxes_.front()->Focus();
  }
  Action<const Values&> answer = answered_;
  if (waits)
    Wait();
  else {
    closing_ = true;
    Close();
  }
  // Called last, since the receiver may open another prompt or, while this one waits, call Retry
  // or Close from within.
  answer(values);
}

void QueltPrompt::Wait() {
  waiting_ = true;
  // The wheel is made at the first wait only; Retry hides it, and the next wait shows it again.
  if (!busy_) {
    Label& wheel = Factory::Icon(*node().Child("Card/Buttons"), "Busy", 0xE627, 24, ColorRole::Accent);
    wheel.node().Add<QueltSpinner>();
    wheel.node().Add<Group>();
    wheel.node().SetIndex(0);
    busy_ = wheel.node();
  }
  busy_->SetActive(true);
  QueltMotion::FadeIn(busy_->Get<Group>(), -1, 0.3f);  // most answers are here by then
}

void QueltPrompt::Retry(std::string_view problem, bool wrong) {
  // This lets Submit through again.
  waiting_ = false;
  if (busy_) busy_->SetActive(false);
  // The problem takes the place of the message, so a prompt that may need Retry has to be asked
  // with one.
  if (Node* message = node().Child("Card/Message")) {
    message->Get<Label>()->SetText(problem);
    message->Get<QueltThemedText>()->SetColor(ColorRole::Danger);
  }
  for (const auto& box : boxes_) {
    // Wrong values are emptied in all fields; after any other failure what was typed stays, to be
    // sent again.
    if (wrong) box->SetValue("");
  }
  if (!boxes_.empty()) boxes_.front()->Focus();
  QueltMotion::Nudge(node().Child("Card")->Get<Box>());
}

void QueltPrompt::Cancel() {
  // Only closing_ is looked at, so one can still cancel while the prompt waits, and the action is
  // called just once.
  if (std::exchange(closing_, true)) return;
  Action<> answer = cancelled_;
  Close();
  answer();
}

// Serves Enter while no field is being typed in. A field that has the cursor submits or breaks its
// line by itself, and acting here too would count one press twice.
void QueltPrompt::OnFrame() {
  if (closing_ || (!Keyboard::WentDown(Key::Enter) && !Keyboard::WentDown(Key::PadEnter))) return;
  if (QueltHoldsFocus::Current() != node().Get<QueltHoldsFocus>()) return;  // a question lies over it
  for (const auto& box : boxes_) {                                          // a field hears Enter itself
    if (box && box->input && box->input->typing()) return;
  }
  Submit();
}

}  // namespace Quelt::UI
