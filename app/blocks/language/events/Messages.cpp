/*
 * Lets scripts wake each other by message, and shows people notices that scripts can hear too. A
 * broadcast raises a shared event, and each waiting listener compares the message with its own
 * before it signals. A notice leaves as a record through ScriptEffects under the name "notify";
 * Show, registered under that name, reads it back, displays it and then raises received for the
 * listening scripts. The run that caused a notice goes along with it, so that its depth can end a
 * chain of notices answering each other.
 */
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/EventCommand.h"
#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/language/MessagesManager.h"
#include "app/blocks/language/MissedMessages.h"
#include "app/blocks/language/ScriptEffects.h"
#include "app/blocks/language/ScriptText.h"
#include "app/blocks/language/events/Events.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/interface/notices/ScreenMessage.h"
#include "base/Text.h"

using Quelt::UI::PlayNotice;
using Quelt::UI::ScreenMessage;
using Quelt::UI::ToastKind;

namespace {

// Senders and listeners keep the message itself: it may be renamed meanwhile.
Own<BlockMessage> MessageOf(BlockParameters& inputs) {
  return Own<BlockMessage>(MessagesManager::Instance().GetByName(inputs.GetDropdown("msg")));
}

class BroadcastMessageEventCommand final : public ExecutableCommand {
 public:
  explicit BroadcastMessageEventCommand(BlockParameters& inputs) : message_(MessageOf(inputs)) {}
  Task<> OnEnterAsync(ScriptRun run) override {
    // Without a message the block does nothing; otherwise its run goes along as the cause.
    if (message_) MessageHandler::RaiseEvent(message_->Value, &run);
    return {};
  }

 private:
  Own<BlockMessage> message_;
};

class ReceiveMessageEventCommand final : public EventCommand {
 public:
  explicit ReceiveMessageEventCommand(BlockParameters& inputs) : message_(MessageOf(inputs)) {}
  Task<> OnEnterAsync(ScriptRun run) override {
    // Heard only during the wait below, so Stop has to follow it.
    MessageHandler::EvtHandler->Listen(this, &ReceiveMessageEventCommand::OnReceiveMessage);
    co_await ListenAsync(TriggerScope::Local);
    MessageHandler::EvtHandler->Stop(this);
  }

 private:
  void OnReceiveMessage(const BlockMessage& message, const ScriptRun* cause) {
    // Compared by value: two message objects with the same value match.
    if (!message_ || message_->Value != message.Value) return;
    ScriptRun nobody;
    // Looked at before Signal, so that a run which this message starts isn't taken for one already
    // under way.
    NoteIfMissed();
    Signal(cause ? cause : &nobody);
  }
  void NoteIfMissed() const {
    const BlockProgram* program = run().Context ? run().Context->program.Get() : nullptr;
    if (!program) return;
    for (const BlockProgram::Script& script : program->scripts) {
      if (script.trigger == this && script.running > 0) MissedMessages::Note(run().Context->PageId(), script.guid);
    }
  }
  Own<BlockMessage> message_;
};

// ---- notices to people; scripts can hear them too

constexpr int32_t MaxHops = 4;  // a notice that came through so many others starts no script
PerRun<Event<const std::string&, const ScriptRun&>> received;

// What travels from SendNotification to Show; both go by the short names.
struct Notice {
  std::string Text;
  int32_t Kind = 0;
  FIELDS(Named("t", Text), Named("k", Kind))
};

// Case and outer spaces don't matter, so " Warning " is a warning; any unknown word gives Info.
ToastKind ParseSeverity(std::string_view severity) {
  std::string word = Text::Lower(Text::Trim(severity));
  if (word == "success") return ToastKind::Success;
  if (word == "warn" || word == "warning") return ToastKind::Warning;
  return word == "error" ? ToastKind::Error : ToastKind::Info;
}

void SendNotification(ScriptRun run, std::string message, Choice severity, Choice target) {
  // Cut after the filling in, so that the limit of 500 also covers what the values add.
  std::string text = Text::Cut(ScriptText::Fill(message, run), 500);
  if (Text::IsBlank(text)) return;
  Audience audience = ScriptAuthority::ParseAudience(target, Audience::TriggeringPlayer);
  // An answer to everyone from a run that a notice started is still shown, but OnReceived turns
  // its depth of 4 away. Only this copy of the run is changed.
  if (run.FromNotification && audience == Audience::Everyone) run.Depth = MaxHops;
  ScriptEffects::Send("notify", Record::Write(Notice{text, static_cast<int32_t>(ParseSeverity(severity))}), audience,
                      &run);
}

void Show(const std::string& payload, const ScriptRun& cause) {
  auto notice = Record::Read<Notice>(payload);
  if (!notice || notice->Text.empty()) return;
  // Longer texts stay longer: 50 characters give 3 + 2.5 = 5.5 seconds, up to 16 stay at 3.5, and
  // from 125 on it is 10.
  float seconds = std::clamp(0.06f * static_cast<float>(Text::Length(notice->Text)) + 2.5f, 3.5f, 10.f);
  const ScreenMessage::OneAfterAnother inOrder;
  // The kind comes out of the payload, so it is brought into 0 to 3 before the cast.
  PlayNotice::Show(notice->Text, static_cast<ToastKind>(std::clamp(notice->Kind, 0, 3)), seconds);
  (*received)(notice->Text, cause);
}

class OnNotificationReceivedCommand final : public EventCommand {
 public:
  Task<> OnEnterAsync(ScriptRun run) override {
    received->Listen(this, &OnNotificationReceivedCommand::OnReceived);
    co_await ListenAsync(TriggerScope::Local);
    received->Stop(this);
  }

 private:
  void OnReceived(const std::string&, const ScriptRun& cause) {
    if (cause.Depth >= MaxHops) return;
    // The script runs for the person at this device, not for the sender, and takes over the depth
    // so that the count of hops isn't lost.
    ScriptRun own{.TriggerActor = ScriptAuthority::LocalActor(), .Depth = cause.Depth, .FromNotification = true};
    Signal(&own);
  }
};

}  // namespace

void RegisterMessages() {
  BlockCommandRegistry::Register<BroadcastMessageEventCommand>("events_broadcast_message");
  BlockCommandRegistry::Register<ReceiveMessageEventCommand>("events_receive_message");
  BlockCommandRegistry::Register("events_send_notification", {"message", "severity", "target"}, &SendNotification);
  BlockCommandRegistry::Register<OnNotificationReceivedCommand>("events_on_notification_received");
  ScriptEffects::Register("notify", &Show, {"events_send_notification"});
}
