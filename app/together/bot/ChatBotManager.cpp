/*
 * Runs the chat-bot: its body, its name plate, its window and the talk with the service. A
 * question goes from the window through Ask to the service; the answer then reaches Queue either
 * directly or, if it is for everybody, through a call to the room that ends in DiffuseMessage.
 * CheckQueue writes the queued exchanges one at a time and lets the body gesture meanwhile. Looks
 * load separately under a ticket, so the bot can talk without a body. After each wait the code
 * asks Ended() before it touches its members, since the bot may be gone by then.
 */
#include "app/together/bot/ChatBotManager.h"

#include "app/activity/characters/QueltCharacterFace.h"
#include "app/activity/characters/QueltCharacterPlate.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/ScreenBusy.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/network/Multiplayer.h"
#include "app/people/avatars/QueltAvatarLoader.h"
#include "app/people/avatars/TopOfHead.h"
#include "app/people/moving/PeopleBefore.h"
#include "app/people/moving/TalkView.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/together/bot/AvatarDestroyer.h"
#include "app/together/bot/ChatBotWindow.h"
#include "app/together/bot/InteractionObjectSpawner.h"
#include "base/Log.h"
#include "base/Random.h"
#include "base/Text.h"
#include "base/data/Settings.h"
#include "content/motions/BodyPlans.h"
#include "engine/input/Keyboard.h"
#include "engine/physics/Collider.h"
#include "engine/scene/AskWhileWanted.h"
#include "engine/scene/Waits.h"

using namespace Quelt::Creator;
using Shown = ChatBotWindow::Shown;

namespace {

constexpr const char* TwoLooks = "quelt:visitor/48 quelt:visitor/76";
constexpr float Height = 1.7f, Thickness = 0.3f, PlateOver = 0.24f;  // metres
constexpr double BodyPatience = 6;                                   // seconds that the room waits for it
enum Status { Stands, Talks };

// Makers stand still while they edit, but have no quiz or film before them.
bool IsBusy() { return ScreenBusy::Now() && !EditMode::IsOn(); }

// The readable part of a tool's answer, if somebody sends it as it came.
std::string Said(const std::string& result) {
  // Plain text passes unchanged. Of a list of actions, the description of the last one with a
  // known kind remains, or nothing if none has one.
  const auto actions = BotAnswer::Actions(result);
  if (!actions) return result;
  std::string last;
  for (const InteractionObject& one : *actions) {
    if (one.Kind()) last = one.description;
  }
  return last;
}

}  // namespace

void ChatBotManager::OnCreate() {
  if (!Instance) Instance = this;
  cover_.Begin("the chat-bot", BodyPatience);
  Answer(std::string(BotAnswer::Call), &ChatBotManager::DiffuseMessage);
  // Looks are separated by spaces. Empty pieces from doubled spaces are left out, as the position
  // in this list is the number of the look.
  for (const std::string& link : Text::Split(Settings::Text(LooksKey, TwoLooks), " ")) {
    if (!link.empty()) avatarsLinks.push_back(link);
  }
  body_ = node().AddChild("Bot");
  PeopleBefore::Add(*body_);
  body_->Add<BotFollow>();
  spawner_ = body_->Add<InteractionObjectSpawner>();
  body_->Add<Collider>([](Collider& shape) {  // its makers click on it; nobody bumps into it
    shape.SetCapsule(Up * (Height / 2), Thickness, Height);
    shape.SetTrigger(true);
  });
  auto& plate = QueltCharacterPlate::Make();
  plate.Show(Name, "");
  plate_ = plate.node();
  // The plate is a node of its own, not a child of the body, and would otherwise stay behind when
  // the body goes.
  body_->Add<AvatarDestroyer>().totalAvatarObjects = plate_;
  window_ = ChatBotWindow::Make();
  window_->ShowLooks(static_cast<int>(avatarsLinks.size()), 0);
  window_->closing.Listen(this, &ChatBotManager::onClickReturn);
  window_->follow.Listen(this, &ChatBotManager::OnClickFollow);
  window_->send.Listen(this, &ChatBotManager::sendMessage);
  window_->sendAll.Listen(this, &ChatBotManager::OnClickDiffuse);
  window_->lookChosen.Listen(this, &ChatBotManager::OnClickSpawnAvatar);
  // People near the bot can ask it.
  body_->AddChild("BotUiDetector").Add<QueltInteractable>([&](QueltInteractable& near) {
    near.icon = "forum";
    near.promptKey = "chatbot.open";
    near.distance = 3;
    near.height = Height + PlateOver / 2;  // nearer than its name, which makes way
    near.target = *body_;
    // While only the messages are shown the prompt stays, so that one can still open the whole
    // window.
    near.available = {this, [this](bool& may) { may = window_->shown() != Shown::All && !ScreenBusy::Now(); }};
    near.Interacted.Listen(this, &ChatBotManager::onClickUiBtn);
  });
}

// The bot's name and window are hidden with it.
void ChatBotManager::OnDisable() {
  if (plate_) plate_->SetActive(false);
  if (window_) onClickReturn();
}

void ChatBotManager::OnDestroy() {
  if (window_) Destroy(window_->node());
}

BotFollow* ChatBotManager::botFollow() const { return body_ ? body_->Get<BotFollow>() : nullptr; }

void ChatBotManager::OnBlock() {
  // The block's look counts only as long as none is set. A later change to the block doesn't
  // replace the body that is there.
  if (look_ < 0) {
    window_->ShowLooks(static_cast<int>(avatarsLinks.size()), block().look);
    OnClickSpawnAvatar(block().look);
  }
}

// ---- what it looks like

void ChatBotManager::OnClickSpawnAvatar(int look) {
  if (avatar_) Destroy(*avatar_);
  anim_ = nullptr;
  look_ = look;
  // Makes every load still under way outdated, also when the new look is no valid one.
  ++ticket_;
  // Without a valid look there is nothing to load, so the room needn't wait for a body.
  if (look < 0 || look >= static_cast<int>(avatarsLinks.size())) return cover_.End();
  window_->look = avatarsLinks[static_cast<size_t>(look)];
  window_->LetChooseLook(false);
  LoadLook(look, ticket_).Forget();
}

Task<> ChatBotManager::LoadLook(int look, int ticket) {
  // True only for the newest load of a bot that still exists. Choosing look 0 and then look 1
  // leaves the first with an old ticket.
  const auto wanted = [&] { return !Ended() && ticket == ticket_; };
  const Ref<Node> model = co_await AskWhileWanted(
      [&] { return QueltAvatarLoader::LoadAsync(avatarsLinks[static_cast<size_t>(look)], body_); },
      [&] {
        if (wanted()) LookAnswered();  // without a body it answers all the same
        return wanted();
      });
  if (!wanted()) {
    // It came too late and nobody else holds it; left alone, it would stand there beside the newer
    // body.
    if (model) Destroy(*model);
    co_return;
  }
  LookAnswered();
  if (model) Wear(*model);
}

void ChatBotManager::LookAnswered() {
  window_->LetChooseLook(true);
  cover_.End();
}

void ChatBotManager::Wear(Node& model) {
  avatar_ = model;
  model.name = Name;
  QueltCharacterBody::Fit(model, Height);
  if (Animator* animator = model.Below<Animator>()) {
    anim_ = animator;
    animator->SetPlan(BodyPlans::ChatBot());
    // A bot that was walking when its look changed goes on walking in the new one.
    botFollow()->SetAnimator(*animator);
  }
  model.Add<QueltCharacterFace>();
}

void ChatBotManager::Gesture(int status, int from, int to) {
  // Without a body the words are written all the same. "Status" is shared with BotFollow, which
  // sets 0 and 2 there; 1 is for talking.
  if (!anim_) return;
  anim_->SetInt("Anim", static_cast<int>(Random::Shared().Whole(from, to + 1)));
  anim_->SetInt("Status", status);
}

void ChatBotManager::OnLateFrame() {
  if (plate_) {
    const bool named = body_->Child("BotUiDetector")->Get<QueltInteractable>()->IsShowing();  // by its prompt
    plate_->SetActive(body_->shown() && !named);
    const std::optional<Vector3> head = avatar_ ? TopOfHead::Of(*avatar_) : std::nullopt;
    // Until there is a body, or if its head can't be found, the plate hangs above the assumed
    // height of 1.7 metres.
    plate_->Get<QueltCharacterPlate>()->Place(head.value_or(body_->position() + Up * Height), PlateOver);
  }
  // Who writes to it sees it beside the window.
  constexpr float Face = 1.56f;  // metres above its feet
  if (avatar_ && avatar_->shown() && window_->shown() == Shown::All && !EditMode::IsOn())
    TalkView::Frame(body_->position() + Up * Face, false);
  auto* face = avatar_ ? avatar_->Get<QueltCharacterFace>() : nullptr;
  // Set anew each frame, because both the body and the player's head may be replaced or missing.
  if (face) face->lookAt = PlayerNetworkSetup::Instance ? PlayerNetworkSetup::Instance->head() : nullptr;
}

void ChatBotManager::OnClickFollow() {
  BotFollow& bot = *botFollow();
  bot.SetFollowPlayer(!bot.follow());
  window_->ShowFollowing(bot.follow());
}

// ---- the window

void ChatBotManager::onClickUiBtn() {
  // Only the step to the whole window begins the talk view; pressing again while it is open
  // doesn't begin it twice.
  if (window_->shown() != Shown::All) TalkView::Begin();
  window_->Show(Shown::All);
}
void ChatBotManager::onClickReturn() { window_->Show(Shown::Nothing); }
void ChatBotManager::setMessageInField(const std::string& text) { window_->messageField->SetText(text); }

void ChatBotManager::OnFrame() {
  if (!Instance) Instance = this;  // another one has gone
  // With several bots in a room only one answers the key.
  if (Instance == this && !IsBusy() && Keyboard::WentDown(Key::F3)) onClickUiBtn();
}

// ---- asking

void ChatBotManager::Ask(bool everybody) {
  const std::string text = window_->messageField->text();
  if (Text::IsBlank(text)) return Log::Error("You can't send an empty message");
  RoomClient& client = Multiplayer::Client();
  // The time serves as the question's id. The window and the queue find the question again by it.
  sentMessage asked{.id = client.Milliseconds(), .message = text, .username = client.me().nickname};
  window_->messageField->SetText("");
  window_->Ask(asked);
  Ask(std::move(asked), everybody).Forget();
}

Task<> ChatBotManager::Ask(sentMessage asked, bool everybody) {
  constexpr size_t Remembered = 5;  // what "it" is may have been said before
  asked_.push_back(asked.message);
  // The sixth question pushes out the first. The whole list is sent each time, the newest last.
  if (asked_.size() > Remembered) asked_.erase(asked_.begin());
  const auto reply = co_await QueltCreatorApi::Post<GPTMessageResult>("/chat/get", GPTMessagePost{asked_});
  if (Ended() || !window_) co_return;
  if (!reply) {
    Log::Error("[ChatBot] " + reply.why);
    // Or it would go along a second time once it is asked again.
    if (const auto kept = std::ranges::find(asked_, asked.message); kept != asked_.end()) asked_.erase(kept);
    if (window_->messageField->text().empty()) {
      // With the field still empty the question goes back into it, to be sent again without
      // typing.
      window_->Withdraw(asked.id);
      window_->messageField->SetText(asked.message);
    } else {
      window_->Answered(asked.id);  // something else is being written: the question stays among the messages
    }
    co_return Quelt::UI::QueltToasts::ShowKey("chatbot.failed", Quelt::UI::ToastKind::Warning, 5);
  }
  asked.result = reply->message;
  // Some answers are orders for the spawner. What it reports after carrying them out replaces the
  // raw text, while reply keeps the original for the comparison below.
  if (std::optional<std::vector<InteractionObject>> actions = BotAnswer::Actions(asked.result)) {
    const Ref<InteractionObjectSpawner> spawner = spawner_;
    asked.result = co_await spawner->DoTheAction(*std::move(actions));
    if (Ended()) co_return;
  }
  // The others hear it once the line is back.
  while (everybody && !Multiplayer::InRoom() && Multiplayer::Client().MayReturn()) {
    // The wait ends when the room is back or can't come back any more. In the latter case the
    // answer is shown only here.
    co_await RealSeconds(0.2f);
    if (Ended()) co_return;
  }
  // The room passes on what the service has answered; what went otherwise is for who asked.
  if (everybody && Multiplayer::InRoom() && BotAnswer::MayEndAs(reply->message, asked.result))
    node().Get<NetView>()->view().Call(CallTo::Everyone, BotAnswer::Call, asked.id, asked.username, asked.message,
                                       asked.result, asked.language);
  else
    Queue(std::move(asked));
}

void ChatBotManager::DiffuseMessage(int32_t id, const std::string& username, const std::string& message,
                                    const std::string& result, int32_t language) {
  // The text comes from another person's program, so the question is cut to the allowed length
  // here too. The id is kept as sent, since Queue and the window compare it.
  Queue({.id = id,
         .message = Text::Cut(message, BotAnswer::LongestQuestion),
         .username = username,
         .result = Said(result),
         .language = language,
         .isDifused = true});
}

// ---- answering, one question after the other

void ChatBotManager::Queue(sentMessage exchange) {
  // An exchange that is already waiting or being written isn't added a second time.
  if (std::ranges::any_of(messageQueue, [&](const sentMessage& one) { return one.isEqual(exchange); })) return;
  messageQueue.push_back(std::move(exchange));
  // Only one CheckQueue may run, or two answers would be written at once. A running one finds the
  // new entry by itself.
  if (!alreadyTyping) CheckQueue().Forget();
}

Task<> ChatBotManager::CheckQueue() {
  alreadyTyping = true;
  size_t late = 0;  // how many have waited for the screen: there is no more typing to watch
  while (!messageQueue.empty()) {
    // A copy, because the list may grow and move in memory during the waits below.
    const sentMessage next = messageQueue.front();
    if (next.isDifused && window_->shown() == Shown::Nothing) {
      // Nothing comes up over a quiz or a film, however long it is.
      while (window_->shown() == Shown::Nothing && (IsBusy() || !ActiveAndEnabled())) {
        co_await RealSeconds(0.2f);
        if (Ended() || !window_) co_return;
        // Everything that piled up until now counts as late. With three waiting, the first two
        // appear at once and the last is typed as usual, because late is then down to 1.
        late = messageQueue.size();
      }
      // It may have been opened by hand during the wait, and then stays as it is. Otherwise just
      // the messages come up, without the field.
      if (window_->shown() == Shown::Nothing) window_->Show(Shown::Messages);
    }
    co_await TypeMessageResult(next, late > 1);
    if (Ended() || !window_) co_return;
    if (late > 0) --late;
    // Removed only after it has been written: until then Queue recognises repeats by it, and
    // TypeMessageResult marks its progress on the first entry.
    messageQueue.erase(messageQueue.begin());
  }
  alreadyTyping = false;
}

float ChatBotManager::TypingSeconds(std::string_view text) {
  // A one-word answer still takes a second and a very long one no more than twelve, so the queue
  // keeps moving.
  return std::clamp(static_cast<float>(Text::Length(text)) / answerSpeed, 1.0f, 12.0f);
}

Task<> ChatBotManager::TypeMessageResult(sentMessage exchange, bool atOnce) {
  // True if the question was asked in this window, where it already stands. Someone else's
  // question has to be written first.
  const bool mine = window_->Answered(exchange.id);
  if (!mine) {
    const float seconds = atOnce ? 0 : static_cast<float>(Text::Length(exchange.message)) / playerMessageSpeed;
    co_await window_->Write(exchange.username, exchange.message, false, seconds);
    if (Ended() || !window_) co_return;
  }
  // The first entry is still this exchange, as only CheckQueue removes any and it waits for this
  // to finish.
  messageQueue.front().messageTalked = true;
  Gesture(Talks, 2, 12);
  co_await window_->Write(Name, exchange.result, false, atOnce ? 0 : TypingSeconds(exchange.result));
  if (Ended() || !window_) co_return;
  messageQueue.front().resultTalked = true;
  Gesture(Stands, 0, 2);
}
