/*
 * Raises short notices in one stack and takes them away when they are over. The Show calls end in
 * Raise, which drops a notice with the same words, makes room, lets Build put the nodes together
 * and adds the two components that decide when the notice may be seen. From then on OnFrame places
 * the stack and removes what has finished, while each QueltToastItem counts its own age and fades.
 * Its sideways offset is written later, in Settle, once the layout has run. Canvas and stack come
 * into being with the first notice, in Ensure.
 */
#include "app/interface/notices/QueltToasts.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/NewsPlate.h"
#include "app/interface/notices/RoomNotice.h"
#include "app/interface/notices/ScreenMessage.h"
#include "app/interface/notices/ScreenNews.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/notices/ToastPlace.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltOverlay.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/interface/sound/QueltUISound.h"
#include "base/Only.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Loop.h"

namespace Quelt::UI {

namespace {

Only<QueltToasts> theToasts;
// Empty until the first Place, so that it differs from either answer and the stack is registered
// with ScreenPieces in any case.
PerRun<std::optional<bool>> standsInRoom;  // or on a window, or before the eyes of who wears a headset

constexpr int UsualOrder = 30001;  // above the loading cover
constexpr float PhoneGrowth = 1.35f, AtTheEdge = 28, BesideFingers = 63;

struct Look {
  ColorRole color;
  std::string_view icon;
  QueltUICue cue;
};
Look LookOf(ToastKind kind) {
  switch (kind) {
    case ToastKind::Success: return {ColorRole::Success, "check_circle", QueltUICue::Success};
    case ToastKind::Warning: return {ColorRole::Warning, "warning", QueltUICue::Warning};
    case ToastKind::Error: return {ColorRole::Danger, "error", QueltUICue::Error};
    default: return {ColorRole::Info, "info", QueltUICue::Notify};
  }
}

// Places count from 0: a top holder at place 1 means two windows, no holder means none.
size_t OpenWindows() {
  const QueltHoldsFocus* top = QueltHoldsFocus::Current();
  return top ? static_cast<size_t>(top->Place()) + 1 : 0;
}

// On each notice. Where a window has opened since, it would look like a part of that: it waits until the window has
// closed. What went wrong is said at once, or nobody would know what it speaks of.
class WaitsBehindWindows final : public Component {
 public:
  bool isUrgent = false, ofRoom = false;

  // Called by Raise and then in each frame by Place. In the first half second fewest_ follows the
  // count, after that it can only fall. A notice raised over one window keeps 1: a second window
  // makes 2 > 1 and holds it back, and closing that one lets it show again. If the first closes as
  // well, fewest_ falls to 0 and the next window to open holds it back.
  void Look(size_t windows) {
    constexpr double OneAct = 0.5;  // seconds: what opens with it belongs to it
    const double now = Clock::RealTime();
    if (began_ < 0) began_ = now;
    if (!ofRoom) fewest_ = now - began_ < OneAct ? windows : std::min(fewest_, windows);
    // Being urgent lifts the rule about windows, but not the wait for words, which concerns
    // notices of the room. For those fewest_ stays 0, so one open window is enough to hold them
    // back.
    const bool waits = (!isUrgent && windows > fewest_) || (ofRoom && ScreenNews::WaitsForWords(began_));
    node().Get<ScreenMessage>()->HoldBack(waits);
  }

 private:
  size_t fewest_ = 0;  // windows that were open since it came; none, if it speaks of the room
  double began_ = -1;
};

// Starts the way out and leaves the list as it is, so callers may go through live_ meanwhile.
// QueltToasts::OnFrame destroys the node later.
void Leave(QueltToastItem& toast) {
  toast.Dismiss();
  toast.node().Get<ScreenMessage>()->Leave();
}

}  // namespace

void QueltToasts::Show(std::string_view message, ToastKind kind, float seconds) {
  // Wanted holds views of the caller's text. That is enough, because Raise ends within this call
  // and the toast's message is a string of its own.
  Raise({.message = message, .kind = kind, .seconds = seconds});
}
void QueltToasts::ShowKey(std::string_view key, ToastKind kind, float seconds) {
  Show(QueltLoc::Get(key), kind, seconds);
}
// Counts repeated news instead of stacking it, if the language has a text under the key with
// ".many". The first call shows the plain message; the second finds times == 1, removes that toast
// and shows the other text with 2, the third with 3. Once the toast is gone from the list,
// counting begins at 1 again.
void QueltToasts::ShowKeyWith(std::string_view key, ToastKind kind, const QueltLoc::Arguments& arguments) {
  const std::string message = QueltLoc::Get(key, arguments), many = std::string(key) + ".many";
  if (!QueltLoc::Exists(many)) return Show(message, kind);
  // Several of them become one that tells their number.
  auto& live = Ensure().live_;
  const auto before = std::ranges::find_if(live, [&](const auto& toast) { return toast && toast->message == many; });
  int times = 1;
  if (before != live.end()) {
    times += (*before)->times;
    (*before)->node().SetActive(false);
    Destroy((*before)->node());
    live.erase(before);
  }
  Show(times > 1 ? QueltLoc::Get(many, {times}) : message, kind);
  // Raise has put the new toast at the end and stored the words it shows. The key replaces them,
  // since the words change with the number and the next call could not find the toast by them.
  live.back()->message = many;
  live.back()->times = times;
}
void QueltToasts::ShowIcon(std::string_view message, std::string_view icon, ToastKind kind, float seconds) {
  Raise({.message = message, .icon = icon, .kind = kind, .seconds = seconds});
}
void QueltToasts::ShowQuiet(std::string_view message, std::string_view icon, float seconds) {
  // The one call that sets quiet, which keeps Raise from playing a cue.
  Raise({.message = message, .icon = icon, .seconds = seconds, .quiet = true});
}
void QueltToasts::ShowPicture(std::string_view message, std::string_view detail,
                              const std::function<void(Image& place)>& picture) {
  Raise({.message = message, .detail = detail, .kind = ToastKind::Success, .picture = picture});
}
void QueltToasts::ShowAction(std::string_view message, std::string_view icon, std::string_view actionLabel,
                             Action<> press, float seconds) {
  Raise({.message = message, .icon = icon, .actionLabel = actionLabel, .seconds = seconds, .press = std::move(press)});
}

void QueltToasts::Dismiss(std::string_view message) {
  if (!theToasts.Get()) return;
  // Goes on after a match: an offer and a plain notice with the same words may stand side by side,
  // and both leave.
  for (const auto& toast : theToasts->live_) {
    if (toast && toast->message == message) Leave(*toast);
  }
}

void QueltToasts::DismissAll() {
  if (!theToasts.Get()) return;
  for (const auto& toast : theToasts->live_) {
    if (toast) Leave(*toast);
  }
}

QueltToasts& QueltToasts::Ensure() {
  if (theToasts.Get()) return *theToasts.Get();
  Canvas& canvas = MakeOverlay("QueltToasts", UsualOrder);
  QueltToasts& toasts = canvas.node().Add<QueltToasts>();
  Box& stack = QueltUIFactory::Rect(canvas.node(), "Stack");
  QueltUIFactory::Column(stack.node(), 10, {}, Align::UpperRight);
  stack.node().Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  if (DeviceManager::IsMobile()) stack.node().SetLocalScale(One * PhoneGrowth);
  // stack_ must be set before Place, which uses it at once. Place works on this object, so
  // theToasts can be set last.
  toasts.stack_ = stack;
  toasts.Place();
  theToasts = toasts;
  return toasts;
}

// Runs in every frame, because windows open, close and resize while notices stand. A focus holder
// comes before a page, and a canvas that floats in the world belongs to neither.
void QueltToasts::Place() {
  const Node* window = nullptr;
  if (node().Get<Canvas>()->kind() != Canvas::Kind::World) {
    if (const QueltHoldsFocus* holder = QueltHoldsFocus::Current())
      window = &holder->node();
    else if (const Node* page = ToastPlace::Page->Get(); page && page->shown())
      window = page;
  }
  // A page without a focus holder counts as 0 windows here, although the stack moves onto it.
  for (const auto& toast : live_) {
    if (toast) toast->node().Get<WaitsBehindWindows>()->Look(window ? OpenWindows() : 0);
  }
  if (!DeviceManager::IsHeadset()) {
    const Canvas* of = window ? Canvas::Of(*window) : nullptr;
    // One above the root canvas of the window, but never below the usual order: a window at 30200
    // gives 30201, one at 100 leaves 30001.
    node().Get<Canvas>()->SetOrder(of ? std::max(UsualOrder, of->Root().order() + 1) : UsualOrder);
  }
  const bool floats = node().Get<Canvas>()->kind() == Canvas::Kind::World, inRoom = !window && !floats;
  // Registers the stack anew just when it changes between room and elsewhere. Outside the room it
  // is given no spots, as the code further down sets its position there.
  if (standsInRoom.Get() != inRoom) {
    standsInRoom = std::optional(inRoom);
    // Left of the bar of a room, in its row. Only where that is full, they come down.
    const float side = QueltPhoneSize::IsPhone() ? BesideFingers : AtTheEdge;
    const ScreenSpot row{.corner = {1, 1}, .inwards = {side, AtTheEdge}, .aside = 900};
    ScreenSpot below = row;
    below.down = 700;
    ScreenPieces::Add(*stack_, inRoom ? ScreenPiece{.rank = ScreenRank::Toast, .spots = {row, below}}
                                      : ScreenPiece{.rank = ScreenRank::Toast});
  }
  if (inRoom) {
    constexpr float Alone = 460, BesideMap = 440, Narrow = 290, OnPhone = 320;
    const bool narrow = node().Get<Box>()->width() < QueltUiScale::Narrow;
    // The first match decides: a mobile device gets 320 even if the canvas is narrow as well.
    // Otherwise a stack pushed further in than the usual 28 from the edge gets 440 instead of 460.
    const float width = DeviceManager::IsMobile()                   ? OnPhone
                        : narrow                                    ? Narrow
                        : stack_->anchoredPosition().x < -AtTheEdge ? BesideMap
                                                                    : Alone;
    if (stack_->width() != width) stack_->SetSize(0, width);
    return;
  }
  const ToastPlace place = window ? ToastPlace::On(*window, *stack_) : ToastPlace::Floating();
  const bool turned = stack_->pivot() != place.from;
  // The exchange stands first so that corner_ takes the new point whatever the other tests say. If
  // point, width and pivot are all unchanged, the box is left alone.
  if (std::exchange(corner_, place.at) == place.at && stack_->width() == place.width && !turned) return;
  stack_->SetAnchors(place.from).SetPivot(place.from).SetSize(0, place.width).SetAnchoredPosition(place.at);
}

void QueltToasts::Raise(const Wanted& wanted) {
  if (wanted.message.empty()) return;
  QueltToasts& toasts = Ensure();
  // Clears references whose toast is gone, since the search and the removal below dereference
  // every entry.
  std::erase_if(toasts.live_, [](const auto& toast) { return !toast; });
  auto remove = [&](std::vector<Ref<QueltToastItem>>::iterator toast) {
    (*toast)->node().SetActive(false);
    Destroy((*toast)->node());
    toasts.live_.erase(toast);
  };
  // A notice said again replaces the old one, so its time starts anew. One with a button and one
  // without count as different.
  const auto same = std::ranges::find_if(toasts.live_, [&](const Ref<QueltToastItem>& toast) {
    return !wanted.press == !toast->press && toast->message == wanted.message;
  });
  if (same != toasts.live_.end()) remove(same);
  while (toasts.live_.size() >= MaxVisible) remove(toasts.live_.begin());
  // At most three are left by now, the oldest having gone first, so the new one is the fourth at
  // most. Those held back behind a window count, too.
  QueltToastItem& made = toasts.Build(wanted);
  made.message = wanted.message;
  toasts.live_.push_back(made);
  // An offer to try again has no kind of its own, only its sign.
  const bool isUrgent = wanted.kind > ToastKind::Success || wanted.icon == "error" || wanted.icon == "warning",
             ofRoom = RoomNotice::Now(), inOrder = ScreenMessage::OneAfterAnother::Now();
  constexpr double News = 10, Several = 30, Lasting = 60;  // seconds
  // Nobody needs so long to read it.
  constexpr float ForHowThingsAre = 20;
  // Whatever can be pressed stays, even with the 8 seconds that ShowAction asks for by default.
  const bool stays = wanted.press || wanted.seconds >= ForHowThingsAre;
  auto& message = made.node().Add<ScreenMessage>();
  auto& waits = made.node().Add<WaitsBehindWindows>([&](WaitsBehindWindows& one) {
    one.isUrgent = isUrgent;
    one.ofRoom = ofRoom;
  });
  // Looks before Begin, so that the windows open at this moment are noted and the notice can be
  // held back from the start. On a floating canvas the first look comes from Place, with 0
  // windows.
  if (toasts.node().Get<Canvas>()->kind() != Canvas::Kind::World) waits.Look(OpenWindows());
  // Urgent goes before the room: a warning raised in a RoomNotice still weighs as Urgent. An offer
  // gets a patience of 60 seconds, news of the room or news in order 30, the rest 10.
  message.Begin({.weight = isUrgent ? ScreenMessage::Urgent
                           : ofRoom ? ScreenMessage::Others
                                    : ScreenMessage::Usual,
                 .patience = stays               ? Lasting
                             : ofRoom || inOrder ? Several
                                                 : News,
                 .stays = stays,
                 .inOrder = inOrder});
  // Comes after HoldBack and Begin, because they settle whether the node is active. A notice that
  // isn't in sight yet makes no sound, unless it is urgent.
  if (!wanted.quiet && (isUrgent || made.node().active())) QueltUISound::Play(LookOf(wanted.kind).cue);
}

QueltToastItem& QueltToasts::Build(const Wanted& wanted) {
  Look look = LookOf(wanted.kind);
  Box& box = QueltUIFactory::Rect(stack_->node(), "Toast");
  box.SetPivot({0, 0.5f});
  Node& row = box.node();
  Image& background = NewsPlate::Under(row);
  QueltTheme* theme = QueltPaper::ThemeAt(row);
  // Without a theme the texts and the accent are white and the letters start from size 14, so a
  // notice can still be read.
  auto color = [&](ColorRole role, Color plain) { return theme ? theme->Resolve(role) : plain; };
  Color accent = color(look.color, {1, 1, 1, 1});
  float small = (theme ? theme->typography.bodySmall : 14) * QueltPhoneSize::ShareOfLetters(stack_->node());

  QueltUIFactory::Row(row, 12, {12, 20, 8, 8});
  row.Need<LayoutSize>().SetMinHeight(56);
  if (wanted.picture) {
    constexpr float Wide = 72, High = 48;
    Image& picture = QueltUIFactory::Panel(row, "Picture", ColorRole::SurfaceSunken, 8);
    QueltUIFactory::Size(picture, Wide, High, 0, 0);
    // Called while the notice is being built, so the callback gets its frame before the first
    // frame is drawn.
    wanted.picture(picture);
  } else {
    Box& icon = QueltUIFactory::Rect(NewsPlate::Sign(row, look.color), "Icon");
    QueltUIFactory::Size(icon.node(), 24, 24);
    // A sign of one's own changes the picture but not the colour, which follows the kind:
    // ShowAction with "error" is treated as urgent and yet has the Info colour.
    QueltIconSprites::Make(icon.node(), "Mark", wanted.icon.empty() ? look.icon : wanted.icon, 22, accent);
  }

  // A press without a label adds no button text, but the notice as a whole can still be pressed.
  const bool acts = wanted.press && !wanted.actionLabel.empty();
  // Then words and button stand below each other: side by side, long words would break in their middle.
  const bool narrow = acts && (DeviceManager::IsMobile() || node().Get<Box>()->width() < QueltUiScale::Narrow);
  const bool below = narrow || !wanted.detail.empty();
  // Either a column of its own or the row itself. The texts below go into whichever it is and
  // needn't know.
  Node& place = below ? QueltUIFactory::Rect(row, "Words").node() : row;
  if (below) {
    QueltUIFactory::Column(place, narrow ? 6 : 2);
    QueltUIFactory::Size(place, -1, -1, 1);
  }
  auto text = [&](std::string name, std::string_view words, AlignX align) -> Label& {
    Label& label =
        QueltUIFactory::Rect(place, std::move(name)).node().Add<Label>([](Label& made) { made.pointerTarget = false; });
    if (theme && theme->typography.medium) label.SetFont(*theme->typography.medium);
    label.SetSize(small).SetAlign(align, AlignY::Middle).SetTags(false).SetText(words);  // word for word
    return label;
  };
  Label& message = text("Message", wanted.message, AlignX::Left);
  message.SetColor(color(ColorRole::TextPrimary, {1, 1, 1, 1}));
  // Asks for the width of the words up to a limit: words of 200 ask for 201, words of 500 for 360.
  QueltUIFactory::Size(message.node(), -1, -1, 1).SetPreferredWidth(std::min(message.Preferred().x + 1, 360.0f));
  if (!wanted.detail.empty()) {
    Label& detail = text("Detail", wanted.detail, AlignX::Left);
    detail.SetMaxLines(2).SetOverflow(Overflow::Ellipsis).SetColor(color(ColorRole::TextSecondary, {1, 1, 1, 1}));
  }
  if (acts) {
    Label& action = text("Action", Text::Upper(wanted.actionLabel) + "  ›", narrow ? AlignX::Left : AlignX::Right);
    action.SetBold(true).SetWrap(false).SetColor(accent);
    // This text doesn't wrap, so its full width is the least it may have. Otherwise a long message
    // could squeeze it.
    action.node().Need<LayoutSize>().SetMinWidth(std::max(60.0f, action.Preferred().x));
  }
  QueltToastItem& item = row.Add<QueltToastItem>([&](QueltToastItem& made) {
    made.press = wanted.press;
    made.target = background;
    made.tinted = false;
    made.forKeys = bool(wanted.press);
  });
  item.Begin(row.Need<Group>(), wanted.seconds);
  return item;
}

// Settle has to run after the layout and before the canvases, which OnFrame can't promise.
void QueltToasts::OnEnable() { Loop::Now().beforeCanvases.Listen(this, &QueltToasts::Settle); }
void QueltToasts::OnDisable() { Loop::Now().beforeCanvases.Stop(this); }

void QueltToasts::Settle() {
  if (live_.empty()) return;
  // The layout puts each toast at its place in the column and would overwrite an offset written
  // earlier. So it is brought up to date first, and the offsets follow.
  Layout::Update();
  for (const auto& toast : live_) {
    if (toast) toast->Settle();
  }
}

void QueltToasts::OnFrame() {
  Place();
  stack_->node().SetActive(!(*ScreenNews::FilmPlays)());  // their time stands still meanwhile
  // Drops dead references and those that are over, whether the item has faded out or its
  // ScreenMessage says so.
  std::erase_if(live_, [](const Ref<QueltToastItem>& toast) {
    const bool isOver = toast && (toast->Finished() || toast->node().Get<ScreenMessage>()->IsOver());
    if (isOver) Destroy(toast->node());
    return !toast || isOver;
  });
}

// ---- one toast

void QueltToastItem::Begin(Group& group, float seconds) {
  group_ = group;
  // Not below 0.8 seconds, so that a zero or negative time still leaves a moment to read. The
  // notice starts unseen and appears with its first OnFrame.
  lifetime_ = std::max(seconds, 0.8f);
  age_ = 0;
  group.SetAlpha(0);
}

void QueltToastItem::Show(float alpha, float offset) {
  if (group_) group_->SetAlpha(alpha);
  // Only remembered here; Settle moves the box after the layout.
  beside_ = offset;
}

void QueltToastItem::Settle() {
  Box& box = *node().Get<Box>();
  box.SetAnchoredPosition({beside_, box.anchoredPosition().y});
}

void QueltToastItem::OnFrame() {
  auto& message = *node().Get<ScreenMessage>();
  message.isHeld = held_;
  float time = Clock::RealDelta(), normal = QueltMotion::Reduced() ? 0 : QueltMotion::Normal();
  // Its age stands still while the stack waits, so no reading time is lost. One that is leaving
  // goes on, or it would never finish.
  if (!leaving_ && ScreenPieces::Waits(*node().parent()->Get<Box>())) return;  // nobody sees it yet
  if (!leaving_) {
    age_ += time;
    // Fast at first, then slow: halfway through, it has 1 - 0.5³ = 0.875 of its opacity and stands
    // 40 × 0.125 = 5 aside. With reduced motion normal is 0, and the lower limit avoids a division
    // by zero.
    float come = 1 - std::pow(1 - Clamp01(age_ / std::max(normal, 1e-3f)), 3.0f);
    Show(come, 40 * (1 - come));
    // Holding doesn't stop the age, it just puts off the end. A toast of 3.5 seconds held until
    // the tenth leaves as soon as it is let go.
    if (!held_ && age_ >= lifetime_) leaving_ = true;
    return;
  }
  message.Leave();
  // Even with reduced motion leaving takes 0.05 seconds. Nothing sets leaving_ back, so a pointer
  // that arrives now can't keep the toast.
  leaveProgress_ += time / std::max(normal, 0.05f);
  Show(1 - Clamp01(leaveProgress_), 32 * Clamp01(leaveProgress_));
  if (leaveProgress_ >= 1) finished_ = true;
}

void QueltToastItem::Press() {
  press();
  Dismiss();
}

}  // namespace Quelt::UI
