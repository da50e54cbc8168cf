/*
 * Small components for panels, mostly independent of each other: entrances, backdrops, waiting,
 * copying, labels, lists and drop-downs. Many look at their node or list late in the frame and act
 * only when something differs from what they remember. Those that listen to a button or to the
 * language do so from enable to disable. Copying is split in two: the clipboard helper records how
 * the last copy went, and the feedback component reads that record a frame after the click.
 */
#include "app/interface/widgets/QueltSmallWidgets.h"

#include <algorithm>
#include <cmath>

#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltSkeleton.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/widgets/lists/QueltListSources.h"
#include "base/Text.h"
#include "engine/input/Clipboard.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Waits.h"

namespace Quelt::UI {

void QueltAppear::Play() { QueltMotion::Rise(node().Get<Box>(), distance, delay); }

void QueltAppear::OnEnable() {
  // The first enable plays; later ones play only with replayOnEnable.
  if (std::exchange(*played_, true) && !replayOnEnable) return;
  Play();
}

// Judged by where the press began, if that is known: a drag that starts in the dialog and is let
// go over the backdrop dismisses nothing. The backdrop itself must have been hit, not a child, and
// the point must lie outside the dialog.
void QueltBackdropDismiss::OnPointerClick(PointerEvent& event) {
  Node* hit = event.pressHit.node ? event.pressHit.node.Get() : event.over();
  if (hit != &node()) return;
  Vector2 at = event.pressPosition == Vector2{} ? event.position : event.pressPosition;
  Canvas* canvas = dialog ? Canvas::Of(dialog->node()) : nullptr;
  if (!dialog || !dialog->Contains(at, canvas ? canvas->view() : nullptr)) dismissed();
}

// While roomLoading answers true, one caller per frame gets a turn. In frame 100 the first
// exchange returns an older frame and succeeds; the second returns 100 and fails, so that caller
// has to ask again later.
bool QueltBuildTurns::Take() {
  static PerRun<int64_t> takenOnFrame{-1};
  if (!(*roomLoading)()) return true;
  return std::exchange(takenOnFrame.Get(), Clock::Frame()) != Clock::Frame();
}

void QueltIndeterminateBar::OnEnable() {
  if (band) band->SetAnchors({0, 0}, {width, 1}).SetOffsetMin({}).SetOffsetMax({});
}

void QueltIndeterminateBar::OnLateFrame() {
  if (!band) return;
  // The lower limit for period keeps the division away from zero. Whole turns are taken off while
  // still in double, so the motion stays smooth after a long run.
  double turns = Clock::RealTime() / std::max(period, 0.2f);
  // Runs from -width to 1, so the band enters and leaves completely. With width 0.3 it starts at
  // -0.3, is at 0.35 halfway and ends at 1; clamping both anchors cuts off what would stick out.
  float left = (width + 1) * SmoothStep(0, 1, static_cast<float>(turns - std::floor(turns))) - width;
  band->SetAnchors({Clamp01(left), 0}, {Clamp01(left + width), 1}).SetOffsetMin({}).SetOffsetMax({});
}

// ---- busy

void QueltBusyOverlay::OnLateFrame() {
  Group* group = node().Get<Group>();
  if (!group) return;
  bool asked =
      std::any_of(asking.begin(), asking.end(), [](const auto& question) { return question && question->shown(); });
  // A group that cannot be interacted with is the sign of waiting. An open question stops the
  // clock, as then the wait is for the user, and the time starts from zero afterwards.
  if (group->interactable() || asked) {
    waitingSince_ = -1;
    return Show(false);
  }
  double now = Clock::RealTime();
  if (waitingSince_ < 0) waitingSince_ = now;
  // Gives the controls back when the wait has lasted too long. A giveUpAfter of zero or less waits
  // without limit.
  if (giveUpAfter > 0 && now - waitingSince_ > giveUpAfter) {
    group->SetInteractable(true);
    waitingSince_ = -1;
    Show(false);
    return QueltToasts::ShowKey("common.tryAgain", ToastKind::Warning);
  }
  // Waits shorter than patience show no veil, so quick work does not flicker.
  Show(now - waitingSince_ >= patience);
}

void QueltBusyOverlay::OnDisable() {
  waitingSince_ = -1;
  Show(false);
}

// Acts on changes only. The veil is built when first needed, and asks for the last place among its
// siblings at each showing, since others may have been added meanwhile.
void QueltBusyOverlay::Show(bool shown) {
  if (std::exchange(showing_, shown) == shown) return;
  if (shown && !veil_) Build();
  if (!veil_) return;
  veil_->SetActive(shown);
  if (shown) veil_->SetIndex(INT32_MAX);
}

void QueltBusyOverlay::Build() {
  using Factory = QueltUIFactory;
  QueltTheme* theme = QueltThemes::Current();
  Image& veil = Factory::Panel(node(), "Busy", ColorRole::Background, 0);
  veil.node().Get<QueltThemedImage>()->opacity = 0.62f;
  veil.node().Get<QueltThemedImage>()->Apply();
  Factory::Stretch(veil.box());
  // The node may lay out its children; the veil must cover them, not take a place in the row.
  Factory::Size(veil.node()).SetIgnored(true);
  float radius = theme ? theme->metrics.radiusMedium : 10;
  Image& stack = Factory::Panel(veil.node(), "Stack", ColorRole::SurfaceRaised, radius);
  stack.box().SetSize({240, 136});
  Factory::Column(stack.node(), 14, {24, 24, 24, 24}, Align::MiddleCenter).SetExpand(false, false);
  Factory::Size(Factory::Outline(stack.node(), "Edge", ColorRole::Border, radius).node()).SetIgnored(true);
  Box& spinner = Factory::Rect(stack.node(), "Spinner");
  Factory::Size(spinner.node(), 30, 30);
  Label& icon = Factory::Icon(spinner.node(), "Icon", 0xE627, 26, ColorRole::Accent);
  Factory::Stretch(icon.box());
  spinner.node().Add<QueltSpinner>();
  Label& label = Factory::Text(stack.node(), "Label", TextRole::BodySmall, messageKey, "", Align::MiddleCenter);
  Factory::Size(label.node(), -1, 22, 1);
  veil_ = veil.node();
}

// ---- clipboard

namespace {
struct LastCopy {
  int64_t frame = -1;
  bool succeeded = false;
};
PerRun<LastCopy> lastCopy;
}  // namespace

// The attempt is recorded as failed before anything is tried, so an empty text is reported as a
// failure too.
bool QueltClipboard::Copy(std::string_view text) {
  lastCopy = LastCopy{Clock::Frame(), false};
  if (text.empty()) return false;
  std::string reason;
  lastCopy->succeeded = Clipboard::Write(std::string(text), &reason);
  if (!lastCopy->succeeded) Log::Warning("[QueltClipboard] The clipboard refused the text: " + reason);
  return lastCopy->succeeded;
}

// A copy counts for four frames: one made in frame 100 is reported up to frame 103. Empty means no
// recent copy, which is not the same as a failed one.
std::optional<bool> QueltClipboard::Reported() {
  if (lastCopy->frame < 0 || Clock::Frame() - lastCopy->frame >= 4) return {};
  return lastCopy->succeeded;
}

void QueltCopyFeedback::OnEnable() {
  button_ = Ref<Button>(node().Get<Button>());
  if (button_) button_->clicked.Listen(this, &QueltCopyFeedback::Hear);
}
void QueltCopyFeedback::OnDisable() {
  if (button_) button_->clicked.Stop(this);
}
void QueltCopyFeedback::Hear() { Run(Say()); }

Routine QueltCopyFeedback::Say() {
  // The handler that copies may hear the same click after this one, so its result is read a frame
  // later.
  co_await NextFrame();
  std::optional<bool> done = QueltClipboard::Reported();
  // Nothing was reported, so the clipboard itself is asked: text with "quelt" or "http" in it
  // counts as copied.
  if (!done) {
    std::string text = Clipboard::Read();
    done = text.find("quelt") != std::string::npos || text.find("http") != std::string::npos;
  }
  QueltToasts::ShowKey(*done ? successKey : failureKey, *done ? ToastKind::Success : ToastKind::Warning);
}

// ---- labels

void QueltFallbackText::OnEnable() {
  if (!label) label = Ref<Label>(node().Get<Label>());
  QueltLoc::Changed().Listen(this, &QueltFallbackText::Forget);
}
void QueltFallbackText::OnDisable() { QueltLoc::Changed().Stop(this); }

// Clears the label only if it shows the fallback in some language; text from elsewhere stays.
void QueltFallbackText::Forget() {
  if (label && QueltLoc::IsAnyTranslationOf(key, label->text())) label->SetText("");
}

// Sleeps after one look until the label is rewritten. While the key is empty it does not rest, so
// a key set later is still noticed.
void QueltFallbackText::OnLateFrame() {
  if (!label || key.empty()) return;
  label->rewritten.Listen(this, &QueltFallbackText::Wake);
  Rest();
  if (label->text().find_first_not_of(" \t\r\n") != std::string::npos) return;
  label->SetText(QueltLoc::Get(key));
}

// ---- lists

void QueltCountLabel::OnEnable() {
  QueltLoc::Changed().Listen(this, &QueltCountLabel::CountAgain);
  CountAgain();  // the language may have changed meanwhile
}
void QueltCountLabel::OnDisable() { QueltLoc::Changed().Stop(this); }

void QueltCountLabel::OnLateFrame() {
  Label* label = node().Get<Label>();
  if (!label || !content) return;
  auto children = static_cast<int>(content->children().size());
  // A changed number of children is counted at once. Otherwise it looks every 0.25 s, because rows
  // can be switched on or off without that number changing.
  if (children == lastChildren_ && shown_ >= 0 && Clock::RealTime() < nextCount_) return;
  lastChildren_ = children;
  nextCount_ = Clock::RealTime() + 0.25;
  IQueltListSource* source = QueltListSources::For(content.Get());
  // A list with a source is asked for its total; otherwise active rows are counted, less the
  // placeholders of a loading list.
  auto count =
      source ? source->Total()
             : static_cast<int>(std::count_if(content->children().begin(), content->children().end(), [](Node* child) {
                 return child->active() && !child->Get<QueltSkeleton::Placeholder>();
               }));
  if (std::exchange(shown_, count) == count) return;
  label->SetText(
      count == 0 ? "" : Text::Replace(QueltLoc::Get(count == 1 ? oneKey : manyKey), "{0}", std::to_string(count)));
}

void QueltEmptyState::OnEnable() {
  waited_ = 0;
  everFilled_ = false;
  if (message) message->SetActive(false);
}

void QueltEmptyState::OnLateFrame() {
  if (!content || !message) return;
  bool filled =
      std::any_of(content->children().begin(), content->children().end(), [](Node* child) { return child->active(); });
  // A list that has not been filled since enabling gets the grace time, as it may still be
  // loading. One that had rows and lost them shows the message at once.
  waited_ = filled ? 0 : everFilled_ ? grace : waited_ + Clock::RealDelta();
  everFilled_ |= filled;
  message->SetActive(!filled && waited_ >= grace);
}

// Listens from creation to destruction, not from enable to disable: Look switches off its own node
// and must still be called to switch it on again.
void QueltEmptyWhenIdle::OnCreate() { Loop::Now().beforeCanvases.Listen(this, &QueltEmptyWhenIdle::Look); }
void QueltEmptyWhenIdle::OnDestroy() { Loop::Now().beforeCanvases.Stop(this); }

void QueltEmptyWhenIdle::Look() {
  if (!list) return;
  bool empty = list->children().empty();
  if (std::exchange(was_, empty) != empty) node().SetActive(empty);
}

// ---- drop-downs

void QueltDropdownFit::OnEnable() {
  dropdown_ = Ref<DropDown>(node().Get<DropDown>());
  counted_ = -1;
}

void QueltDropdownFit::OnLateFrame() {
  if (!dropdown_) return;
  auto count = static_cast<int>(dropdown_->options().size());
  // The pattern is resized only when the number of options changes. With row 40, padding 8 and
  // atMost 300, three options give 128, and ten give 300 instead of 408.
  if (std::exchange(counted_, count) != count && dropdown_->pattern) {
    dropdown_->pattern->Get<Box>()->SetSize(1, std::min(row * static_cast<float>(count) + padding, atMost));
  }
  Node* list = node().Child("Dropdown List");
  if (!list) return;
  Lift(*list);
  // Fades in once for each list that opens; while the same one stays open, the references are
  // equal.
  if (!(std::exchange(open_, Ref<Node>(list)) == list)) QueltMotion::FadeIn(&list->Need<Group>(), QueltMotion::Fast());
}

// Finds the highest order among the canvases around the drop-down and puts the list above it, with
// the blocker just below the list. If the highest is 500, the list gets 510 and the blocker 509. A
// list that is already higher is left alone, so calling this every frame changes nothing more.
void QueltDropdownFit::Lift(Node& list) {
  Canvas* canvas = list.Get<Canvas>();
  if (!canvas) return;
  int highest = 0;
  Canvas* root = nullptr;
  for (Canvas* above = Canvas::Of(node()); above; above = above->Above()) {
    highest = std::max(highest, above->order());
    root = above;
  }
  if (canvas->order() > highest) return;
  canvas->SetOwnOrder(true);
  canvas->SetOrder(highest + 10);
  Node* blocker = root ? root->node().Child("Blocker") : nullptr;
  Canvas* under = blocker ? blocker->Get<Canvas>() : nullptr;
  if (under && under->order() <= highest) {
    under->SetOwnOrder(true);
    under->SetOrder(highest + 9);
  }
}

}  // namespace Quelt::UI
