/*
 * Shows short news one after another on a card, each kind with its own shortest stay and patience.
 * `Show` queues an item by kind, or puts a barred one up at once in place of what is there.
 * `OnFrame` times the card on show or, without one, drops what is outdated and begins the first
 * item that may come. The queue, the card and its times live in one component, which the first
 * `Show` creates.
 */
#include "app/interface/notices/ScreenNews.h"

#include "app/interface/kit/QueltMotion.h"
#include "app/interface/notices/MeantInRoom.h"
#include "app/interface/notices/ReadingTime.h"
#include "app/interface/notices/ScreenMessage.h"
#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/screen/DeviceManager.h"
#include "base/Only.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::UI {

namespace {

Only<ScreenNews> theNews;

struct Rule {
  double seconds, patience;  // for which it stays, and for which it waits for its turn
  bool overTalk;             // also while somebody talks
};
constexpr double Always = 1e9;
constexpr Rule RuleOf(ScreenNews::Kind kind) {
  switch (kind) {
    case ScreenNews::Barred: return {4, Always, true};
    case ScreenNews::Task: return {2.3, Always, false};
    case ScreenNews::TaskNow: return {2.3, Always, true};
    case ScreenNews::Badge: return {4, Always, true};
    case ScreenNews::Greeting: break;
  }
  return {3, 5, false};
}

bool IsTask(ScreenNews::Kind kind) { return kind == ScreenNews::Task || kind == ScreenNews::TaskNow; }

constexpr double Longest = 15;  // seconds for which news wait for words

// Somebody reads the new task on its card. On touch screens, that leaves no room for a second card of its size.
bool IsTaskRead() { return DeviceManager::IsMobile() && (*MeantInRoom::IsTaskNew)(); }

}  // namespace

bool ScreenNews::CanShow(Kind kind) {
  // This stops even the two kinds that otherwise come over windows and talk.
  if ((*Wait)()) return false;
  if (kind == Barred || kind == TaskNow) return true;
  return !Quiet::Now() && !(*ScreenPlaces::WindowOpen)() && (RuleOf(kind).overTalk || !ScreenPlaces::Talking());
}

bool ScreenNews::AreSeen() { return theNews && theNews->card_ && theNews->card_->node().shown(); }

bool ScreenNews::WaitsForWords(double since) {
  constexpr double Moment = 0.5;  // seconds, within which the line begins that belongs to it
  const double waits = Clock::RealTime() - since;
  // The first half second is waited in any case, then only while the task is read or words are
  // said, and from 15 seconds on no longer.
  return waits < Moment || (waits < Longest && (IsTaskRead() || WordsInRoom::AreSaid()));
}

void ScreenNews::Show(Kind kind, Fill fill, std::function<bool()> holds) {
  if (!theNews) theNews = Scenes::Active().Add("ScreenNews").Add<ScreenNews>();
  Item item{kind, std::move(fill), std::move(holds), Clock::RealTime()};
  ScreenNews& news = *theNews;
  if (kind != Barred || !CanShow(kind)) {
    // The order of the enum is the order of the queue; upper_bound puts an item behind those of
    // its own kind, so that they come as they were told.
    const auto place = std::ranges::upper_bound(news.waiting_, kind, {}, &Item::kind);
    return (void)news.waiting_.insert(place, std::move(item));
  }
  // News that are interrupted early come again later.
  const bool early = news.card_ && news.now_.kind != Barred && news.until_ - Clock::RealTime() > 1;
  // A copy, as `Begin` overwrites `now_`. If its time ends at 10, it is queued again when
  // interrupted at 8, but not at 9.5.
  if (early) news.waiting_.insert(news.waiting_.begin(), news.now_);
  if (news.card_) DestroyNow(news.card_->node());
  news.Begin(std::move(item));
}

void ScreenNews::OnFrame() {
  const double now = Clock::RealTime();
  if (card_) {
    // Nobody reads it under what has come since, or while somebody speaks: it goes on afterwards.
    const bool covered =
        now_.kind != Barred && now_.kind != TaskNow &&
        (Quiet::Now() || (*ScreenPlaces::WindowOpen)() || (!RuleOf(now_.kind).overTalk && ScreenPlaces::Talking()));
    card_->node().Get<ScreenMessage>()->HoldBack(covered);
    // While its message has no turn or its place no room, both limits move on by the length of the
    // frame: what was left of its stay is still left afterwards.
    if (covered || !card_->node().active() || ScreenPieces::Waits(*card_->node().parent()->Get<Box>())) {
      least_ += Clock::RealDelta();
      until_ += Clock::RealDelta();
      return;
    }
    if (now >= until_ || (now >= least_ && now_.holds && !now_.holds())) End();
    return;
  }
  // Where there is a `holds`, it alone decides and patience doesn't count. A greeting without one
  // is dropped after 5 seconds.
  std::erase_if(waiting_, [&](const Item& item) {
    return item.holds ? !item.holds() : now - item.since > RuleOf(item.kind).patience;
  });
  const auto waits = [now](const Item& item) {
    constexpr double ForGains = 6;  // seconds: they may never end
    const double since = now - item.since;
    if (item.kind == Greeting) return since < Longest && IsTaskRead();
    return item.kind == Badge && ((since < ForGains && (*GainShows)()) || WaitsForWords(item.since));
  };
  // What can't come yet is passed over and stays queued: while somebody talks, a badge may
  // overtake a task.
  const auto next =
      std::ranges::find_if(waiting_, [&](const Item& item) { return CanShow(item.kind) && !waits(item); });
  if (next == waiting_.end()) return;
  Item item = std::move(*next);
  waiting_.erase(next);
  Begin(std::move(item));
}

void ScreenNews::Begin(Item item) {
  now_ = std::move(item);
  card_ = ScreenPlaces::Add(ScreenPlace::News, "News");
  // Called from a copy: if `fill` came to replace `now_` through `Show`, the function would
  // otherwise be destroyed while it runs.
  const Fill fill = now_.fill;
  fill(card_->body());
  card_->node().Add<ScreenMessage>().Begin(
      {.weight = now_.kind == Barred ? ScreenMessage::Urgent : ScreenMessage::News});
  const double now = Clock::RealTime(), shortest = now + RuleOf(now_.kind).seconds;
  // A task that is done isn't announced any longer, nor a way that has opened.
  least_ = IsTask(now_.kind) || now_.kind == Barred ? now : shortest;
  // This needs the filled body. A badge that takes 6 seconds to read may go after 4 if it no
  // longer holds, and goes after 6 in any case.
  until_ = std::max(shortest, now + ReadingTime(card_->body()));
}

void ScreenNews::End() {
  const bool outdated = now_.holds && !now_.holds();
  Node& card = card_->node();
  // Cleared at once, so that `OnFrame` can begin the next while this one leaves. `Leave` keeps
  // this message from giving way, so the next card stays switched off, with its times standing
  // still, until this node is gone.
  card_ = nullptr;
  card.Get<ScreenMessage>()->Leave();
  if (IsTask(now_.kind) && !outdated && !QueltMotion::Reduced()) return FlyToTask(card);
  if (Ref<Tween> fading = QueltMotion::FadeOut(card.Get<Group>())) {
    fading->OnDone({&card, [&card] { Destroy(card); }});
  } else {
    Destroy(card);
  }
}

void ScreenNews::FlyToTask(Node& card) {
  const ScreenCard* task = ScreenPlaces::Task();
  card.Need<LayoutSize>().SetIgnored(true);
  const float seconds = QueltMotion::Slow();
  // Without a task card to fly to, it only fades where it is.
  if (task) {
    const Vector2 middle = task->node().Get<Box>()->rect().center();
    Tween::MoveTo(card, task->node().world().Point({middle.x, middle.y, 0}), seconds)
        .SetEase(Ease::InCubic)
        .InRealTime();
    Tween::ScaleTo(card, 0.2f, seconds).SetEase(Ease::InCubic).InRealTime();
  }
  // The fade takes as long as the flight, so that its end can destroy the card for both.
  Tween::FadeTo(*card.Get<Group>(), 0, seconds).SetEase(Ease::InCubic).InRealTime().OnDone({&card, [&card] {
                                                                                              Destroy(card);
                                                                                            }});
}

}  // namespace Quelt::UI
