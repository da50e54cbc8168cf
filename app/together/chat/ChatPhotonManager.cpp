#include "app/together/chat/ChatPhotonManager.h"

#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/sound/QueltUISound.h"
#include "app/network/FixedViews.h"
#include "app/network/Multiplayer.h"
#include "app/together/chat/ChatManager.h"
#include "app/together/chat/QueltChatBubble.h"
#include "base/Text.h"
#include "base/words/Dates.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/scene/Clock.h"

using namespace Quelt::UI;

namespace {

constexpr float NoticeSeconds = 5;

PerRun<double> enteredAt;  // by the clock of the room; a return after a dropped line doesn't count
PerRun<std::string> entered;

void OnJoined() {
  RoomClient& client = Multiplayer::Client();
  if (std::exchange(*entered, client.room()->name) != client.room()->name) enteredAt = client.Seconds();
}

// At most so many characters; what is cut off shows as dots.
std::string Shortened(const std::string& text, size_t most) {
  if (Text::Length(text) <= most) return text;
  std::string cut = Text::Cut(text, most);
  while (!cut.empty() && cut.back() == ' ') cut.pop_back();
  return cut + "...";
}

}  // namespace

void ChatPhotonManager::WatchRooms() {
  Multiplayer::Client().RoomJoined.Listen(Action<>(&OnJoined));
  Multiplayer::Client().RoomLeft.Listen(Action<>([] {
    if (!Multiplayer::Client().MayReturn()) entered->clear();
  }));
}

void ChatPhotonManager::OnCreate() {
  if (!Instance) Instance = this;
  RoomView& view = node().Need<NetView>().view();
  view.TakeFixed(FixedViews::Chat);
  view.calls.Add(std::string(Chat::Call), this, &ChatPhotonManager::sendChatMessage);
}

void ChatPhotonManager::Write(std::string_view text) {
  std::string said = Text::Cut(Text::Trim(text), Chat::Longest);
  if (!said.empty()) unsent_.push_back(std::move(said));
  OnFrame();
}

// A notice goes when whoever wrote that comes into view, with their bubble.
void ChatPhotonManager::TellOnce() {
  if (!told_) return;
  const bool seen = QueltChatBubble::IsInSight(told_->sender, told_->text);
  if (seen) QueltToasts::Dismiss(Preview(told_->sender, told_->text));
  if (seen || Clock::RealTime() > told_->heardAt + NoticeSeconds) told_.reset();
}

// The room takes no more than it says: what comes faster waits here, not there.
void ChatPhotonManager::OnFrame() {
  TellOnce();
  RoomClient& client = Multiplayer::Client();
  // While a return is under way the room tells everything again. What it hasn't told by its end is called once more:
  // nothing new may be among that.
  if (!client.room() || client.filter) return;
  while (!unsent_.empty() && pace_.Take(Clock::RealTime())) {
    node().Get<NetView>()->view().Call(CallTo::EveryoneInOrderKept, Chat::Call, unsent_.front(), client.me().nickname);
    unsent_.pop_front();
  }
}

void ChatPhotonManager::sendChatMessage(const std::string& text, const std::string& name, const SentBy& by) {
  if (!heard_.insert(std::hash<std::string>()(name + '\n' + std::to_string(by.at) + '\n' + text)).second) return;
  RoomClient& client = Multiplayer::Client();
  const RoomPlayer& me = client.me();
  // One's other device is oneself too.
  const bool mine = name == me.nickname && (!by.sender || by.sender == &me || by.sender->userId == me.userId);
  const double age = client.Seconds() - by.seconds();
  const std::string said = Text::Trim(Text::Cut(text, Chat::Longest));
  (*MessageArrived)(said, mine);
  if (IsFresh(age) && by.sender) QueltChatBubble::Say(*by.sender, name, said);
  messages.push_back({name, said, age, Clock::RealTime(), mine, Ref<RoomPlayer>(by.sender)});
  if (!mine && by.seconds() > *enteredAt) Notify(messages.back());
}

void ChatPhotonManager::Notify(const Message& message) {
  if (ChatManager::IsSeen()) return;
  ++unread;
  // It would lie over a film, or over the clock of a question.
  if (Quiet::Now() || *QueltLoadingCover::IsShowing || (*ScreenPlaces::WindowOpen)()) return;
  QueltUISound::Play(QueltUICue::Notify);
  if (QueltChatBubble::IsInSight(message.sender, message.text)) return;
  QueltToasts::ShowQuiet(Preview(message.sender, message.text), "forum", NoticeSeconds);
  told_ = message;
}

std::string ChatPhotonManager::Message::Time() const { return SentAt(age + Clock::RealTime() - heardAt); }

std::string ChatPhotonManager::SentAt(double age) {
  constexpr double Week = 7 * 24 * 3600;
  const double now = Dates::Seconds(Dates::Now());
  return Dates::FormatLocal(Dates::FromSeconds(age >= 0 && age < Week ? now - age : now), "HH:mm");
}

std::string ChatPhotonManager::Preview(std::string_view sender, std::string_view text) {
  constexpr size_t Longest = 90;
  std::string line(text);
  std::ranges::replace_if(line, [](char c) { return c == '\n' || c == '\r'; }, ' ');
  line = Shortened(Text::Trim(line), Longest);
  return sender.empty() ? line : Quelt::UI::QueltLoc::Get("common.labelValue", {sender, line});
}
