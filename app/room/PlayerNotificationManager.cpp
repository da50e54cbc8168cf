/*
 * Shows short messages on a fixed stock of strips, with senders that reach others in a room
 * through network calls. What arrives by RPC_Display and what is shown locally meet in Display,
 * which fills a strip and moves it to active_; OnFrame fades it and hands it back to free_.
 * OnStart has to make the strips first, for until then Display finds both lists empty and drops
 * the message. When MaySend refuses, the senders fall back to the screen of the person here.
 */
#include "app/room/PlayerNotificationManager.h"

#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/notices/ScreenMessage.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltOverlay.h"
#include "app/network/FixedViews.h"
#include "app/network/Multiplayer.h"
#include "base/Log.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace QUELT::Notifications {

namespace {
constexpr float OnPhones = 1.35f;  // as toasts
}

void PlayerNotificationManager::OnCreate() {
  // A second instance leaves before it takes the fixed view or adds the call, so calls go to the
  // first.
  if (Instance) {
    Log::Warning("[PlayerNotificationManager] Duplicate instance on '" + node().name + "' — destroying.");
    return Destroy(*this);
  }
  Instance = this;
  RoomView& view = node().Need<NetView>().view();
  view.TakeFixed(FixedViews::Notifications);
  view.calls.Add(Call, this, &PlayerNotificationManager::RPC_Display);
}

void PlayerNotificationManager::OnStart() {
  Canvas& canvas = MakeOverlay("[NotificationCanvas]", canvasSortOrder, false);
  Box& container = Factory::Rect(canvas.node(), "Container");
  container.SetSize({maxWidth, 0});
  if (DeviceManager::IsMobile()) container.node().SetLocalScale(One * OnPhones);
  Factory::Column(container, stackSpacing, {}, Align::UpperCenter).SetExpand(true, false);
  container.node().Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  container_ = container;
  ScreenPieces::Add(container, {.rank = ScreenRank::Toast,
                                .spots = {{.corner = {0.5f, 1}, .inwards = {0, topOffset}, .aside = 400, .down = 500}},
                                .forms = [&container, width = maxWidth](std::vector<Vector2>& sizes) {
                                  sizes.push_back({width, Layout::Preferred(container, 1)});
                                }});
  while (free_.size() < maxConcurrent) free_.push_back(Make());
}

PlayerNotificationManager::NotificationItem PlayerNotificationManager::Make() {
  Image& strip = Factory::Panel(*container_, "Notification", ColorRole::None, 10);
  strip.pointerTarget = false;
  Factory::Row(strip, 0, {padH, padH, padV, padV}).SetExpand(true, false);
  Group& fade = strip.node().Add<Group>();
  fade.SetBlocksHits(false);
  fade.SetInteractable(false);
  Label& text = Factory::Text(strip, "Text", TextRole::Body, "", "", Align::MiddleLeft);
  QueltThemedText& themed = *text.node().Get<QueltThemedText>();
  themed.manageColor = false;
  themed.keepAuthoredSize = true;
  // Without tags, markup in a message that others sent is shown as it was typed.
  text.SetTags(false).SetWrap(true).SetSize(fontSize);
  text.pointerTarget = false;
  Factory::Size(text, -1, -1, 1);
  strip.node().SetActive(false);
  return {strip.node(), fade, strip, text};
}

Color PlayerNotificationManager::GetSeverityColor(Severity severity) const {
  switch (severity) {
    case Severity::Success: return successColor;
    case Severity::Warn: return warnColor;
    case Severity::Error: return errorColor;
    // Display casts whatever number was sent, so values outside the enum land here.
    default: return infoColor;
  }
}

// ---- to others

bool PlayerNotificationManager::MaySend() const { return Multiplayer::InRoom() && node().Get<NetView>()->id() != 0; }

void PlayerNotificationManager::SendToAll(const std::string& message, Severity severity) {
  if (message.empty()) return;
  if (!MaySend()) return ShowLocal(message, severity);
  node().Get<NetView>()->view().Call(CallTo::Everyone, Call, message, static_cast<int32_t>(severity));
}

void PlayerNotificationManager::SendToUser(const std::string& message, Severity severity, const RoomPlayer* target) {
  if (message.empty() || !target) return;
  if (!MaySend()) return ShowLocal(message, severity);
  node().Get<NetView>()->view().CallOne(*target, Call, message, static_cast<int32_t>(severity));
}

void PlayerNotificationManager::RPC_Display(const std::string& message, const int32_t& severity) {
  // Cut on arrival, so the limit holds whatever length was sent.
  Display(Text::Cut(message, LongestMessage), severity);
}

// ---- here

void PlayerNotificationManager::Display(const std::string& message, int32_t severity) {
  if (message.empty() || (free_.empty() && active_.empty())) return;
  // Who wears a headset sees what floats before their eyes, and nobody reads what is said behind a window's veil.
  if (DeviceManager::IsHeadset() || QueltHoldsFocus::Current()) {
    // A number from elsewhere may be no ToastKind: 7 becomes 3 and -1 becomes 0. The event still
    // gets it unchanged.
    QueltToasts::Show(message, static_cast<ToastKind>(std::clamp(severity, 0, 3)), showDuration);
    return OnNotificationDisplayed(message, severity);
  }
  // With no strip free, the oldest message gives up its own: with five on the screen, a sixth
  // takes the strip of the first. The item is copied out before the erase, which invalidates the
  // iterator.
  std::vector<NotificationItem>& from = free_.empty() ? active_ : free_;
  const auto taken = free_.empty() ? from.begin() : from.end() - 1;
  NotificationItem item = *taken;
  from.erase(taken);
  item.background->SetColor(GetSeverityColor(static_cast<Severity>(severity)));
  item.text->SetColor(textColor);
  item.text->SetText(message);
  // Starts unseen; OnFrame raises it from the time noted below.
  item.fade->SetAlpha(0);
  item.node->SetIndex(static_cast<int>(container_->node().children().size()) - 1);  // the newest lies lowest
  constexpr double Patience = 30;  // seconds: it tells what one may do here from now on
  item.node->Need<ScreenMessage>().Begin(
      {.weight = severity > static_cast<int32_t>(Severity::Success) ? ScreenMessage::Urgent : ScreenMessage::Usual,
       .patience = Patience});
  item.shownAt = Clock::RealTime();
  active_.push_back(item);
  if (audioSource && notificationSound) audioSource->PlayOnce(*notificationSound, notificationVolume);
  OnNotificationDisplayed(message, severity);
}

void PlayerNotificationManager::OnFrame() {
  if (active_.empty()) return;
  std::erase_if(active_, [&](NotificationItem& item) {
    ScreenMessage& message = *item.node->Get<ScreenMessage>();
    // While the message waits, its start moves along with the clock, so its age stands still and
    // none of its time is lost.
    if (message.Waits()) item.shownAt += Clock::RealDelta();
    const auto age = static_cast<float>(Clock::RealTime() - item.shownAt), left = fadeInDuration + showDuration - age;
    // With the default times it is fully seen from 0.18 s, begins to fade at 4.18 s and is gone at
    // 4.58 s; at 4.38 s, left is -0.2 and out is 0.5. A duration of zero skips its fade instead of
    // dividing by it.
    const float in = fadeInDuration > 0 ? age / fadeInDuration : 1, out = left >= 0 ? 1
                                                                          : fadeOutDuration > 0
                                                                              ? 1 + left / fadeOutDuration
                                                                              : 0;
    item.fade->SetAlpha(Clamp01(std::min(in, out)));
    // A message that is over goes at once, faded or not.
    if (out > 0 && !message.IsOver()) return false;
    message.End();
    item.node->SetActive(false);
    // Copied into free_ before it is dropped from active_; the others keep their order, so the
    // first stays the oldest.
    free_.push_back(item);
    return true;
  });
}

}  // namespace QUELT::Notifications
